/*
 * Generates random sketches that are rigid and well conditioned, for tests that need many solvable
 * systems. It places figures at random, adds relations that already hold there, and then offers
 * dimensions until only the motions of the whole are left. Every tie passes through `offer`, which
 * compares its numerical gradient with an orthonormal basis of those accepted before. An attempt
 * that runs out of tries is dropped and a new one begins. `draw` then puts a displaced copy into a
 * sketch, with the dimensions of the undisturbed solution.
 */
#pragma once

#include "engine/numeric/dense_matrix.h"
#include "tests/support/measures.h"
#include "tests/support/sketch.h"

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

namespace sketch_solver::test {

/// Each includes the one before.
enum class framework_content { points, lines_and_circles, relations };

/// A random rigid framework, made from a known solution: dimensions are measured on it and taken as long as
/// each says something new. They go to the least tied geometries first, so that hardly anything can be placed
/// from two of them.
class mixed_framework {
public:
    static constexpr double size = 100.0;

    // Needs at least two points: with one, `freedoms - 3` is negative and no attempt could
    // succeed. A new attempt goes on with the random sequence instead of restarting it, or it
    // would fail in the same way again.
    mixed_framework(unsigned seed, int points, framework_content content) : random(seed) {
        while (!generate(points, content)) {
        }
    }

    /// Draws every geometry up to `offset` times the size away from the solution.
    void draw(sketch &target, double offset) {
        std::vector<geometry *> drawn;
        // A copy, so the solution stays as it is and can be drawn again, with other displacements.
        for (figure shape : figures) {
            shape.position += offset * size * uniform() * heading(turn());
            shape.direction = heading(angle_of(shape.direction) + offset * (2.0 * uniform() - 1.0));
            // The factor lies between 1 - `offset` and 1 + `offset`, so an offset below one keeps
            // the radius positive.
            shape.radius *= 1.0 + offset * (2.0 * uniform() - 1.0);
            // Has the order of `figures`, so that the ends of a tie can serve as indices here. The
            // pointers have to outlast the later additions to the sketch.
            drawn.push_back(&target.add(shape));
        }
        for (const tie &each : ties) {
            std::vector<geometry *> ends;
            for (const int end : each.ends)
                ends.push_back(drawn[end]);
            // Measured on the solution, not on the displaced figures, so all dimensions can be met
            // at once.
            target.add(each.type, ends, std::abs(measure(each, 0)));
        }
    }

private:
    // The ends are indices into `figures`, and their order matters to `measure`: a line that is
    // touched, met or mirrored in comes last.
    struct tie {
        dimension_type_code type;
        std::vector<int> ends;
    };

    // The distributions of the standard library differ between its implementations; the engine does not.
    double uniform() { return static_cast<double>(random()) / 4294967296.0; }
    double turn() { return 2.0 * std::numbers::pi * uniform(); }
    int any_figure() { return static_cast<int>(random() % figures.size()); }
    static vector2 heading(double angle) { return {std::cos(angle), std::sin(angle)}; }
    // A quarter turn counterclockwise: (1, 0) becomes (0, 1).
    static vector2 left_of(vector2 direction) { return {-direction.y, direction.x}; }
    static double angle_of(vector2 direction) { return std::atan2(direction.y, direction.x); }
    double gap(int first, int second) const {
        return (figures[first].position - figures[second].position).length();
    }

    /// False when the places have come out too awkward for a well-conditioned framework.
    bool generate(int points, framework_content content) {
        // Removes what a failed attempt has left behind.
        figures.clear();
        loads.clear();
        ties.clear();
        basis.clear();
        freedoms = 0;
        // Estimated before the figures exist, since the first ties are offered while others are
        // still to come and all gradients must have one length.
        room = 3 * (content == framework_content::points ? points : 3 * points);
        for (int i = 0; i < points; ++i)
            add_figure({GRX_POINT, {size * uniform(), size * uniform()}});
        for (int i = 0; content != framework_content::points && i < points / 3; ++i) {
            const int line =
                add_figure({GRX_LINE, figures[i].position, heading(turn())}, GRX_COINCIDENT, {i});
            // The -1 goes no further, because relations are added only for even `i`, which have a
            // circle. Their points are counted from the end, so that no two calls share one.
            const int circle = i % 2 == 0 ? add_tangent_circle(line, size * (0.25 + 0.1 * uniform())) : -1;
            if (content == framework_content::relations && i % 2 == 0)
                add_relations(line, circle, points - 1 - i, points - 2 - i);
        }

        // Asking for much news at first keeps the system well conditioned.
        for (double least_news = 0.5; least_news > 0.05; least_news *= 1.0 - 0.05 / points) {
            // The demand falls from 0.5 to 0.05 in small steps, smaller the more points there are.
            // With 20 points the factor is 0.9975, which allows about 920 tries.
            offer_dimension(least_news);
            // The basis holds one vector for each independent equation. Two shifts and a rotation
            // of the whole remain, and nothing can determine them from within.
            if (std::ssize(basis) == freedoms - 3)
                return true;
        }
        return false;
    }

    int add_figure(const figure &shape) {
        figures.push_back(shape);
        // A circle has its radius as a third freedom. Starting at -1, it needs one tie more than a
        // point to count as equally tied.
        loads.push_back(shape.kind == GRX_CIRCLE ? -1 : 0);
        // A line has only two, as shifting it along itself changes nothing.
        freedoms += shape.kind == GRX_CIRCLE ? 3 : 2;
        return static_cast<int>(figures.size()) - 1;
    }

    /// Adds a figure as the last end of a relation.
    int add_figure(const figure &shape, dimension_type_code type, std::vector<int> ends) {
        // The figure has to be in place before the offer, which measures it. It was placed so that
        // the relation holds already.
        ends.push_back(add_figure(shape));
        offer({type, ends}, 0.0);
        return ends.back();
    }

    int add_tangent_circle(int line, double radius) {
        const vector2 along = figures[line].direction;
        // One radius to the left of the line, so the circle touches it exactly, up to 0.3 times
        // the size further along.
        const vector2 centre =
            figures[line].position + 0.3 * size * uniform() * along + radius * left_of(along);
        const int circle = add_figure({GRX_CIRCLE, centre, {1.0, 0.0}, radius});
        offer({GRX_TANGENT, {circle, line}}, 0.0);
        return circle;
    }

    void add_relations(int line, int circle, int first, int second) {
        // Copied, because adding figures may move the elements of the vector.
        const vector2 along = figures[line].direction;
        const bool parallel = uniform() < 0.5;
        const int other_line = add_figure({GRX_LINE, figures[line].position - 0.4 * size * left_of(along),
                                           parallel ? -along : left_of(along)},
                                          parallel ? GRX_PARALLEL : GRX_PERPENDICULAR, {line});
        offer({GRX_EQUAL_RADIUS, {circle, add_tangent_circle(other_line, figures[circle].radius)}}, 0.0);
        // Points close together would make the relations below badly conditioned.
        if (gap(first, second) < 0.3 * size)
            return;

        const vector2 start = figures[first].position;
        const vector2 chord = figures[second].position - start;
        // `GRX_MIDPOINT` asks only for equal distances to both points. For a chord from (0, 0) to
        // (10, 0) the new point is (5, 4), equally far from either end but not between them.
        add_figure({GRX_POINT, start + 0.5 * chord + 0.4 * left_of(chord)}, GRX_MIDPOINT, {first, second});
        add_figure({GRX_POINT, figures[0].position + gap(first, second) * heading(turn())},
                   GRX_EQUAL_DISTANCE, {first, second, 0});
        // A point near the line would almost coincide with its mirror image.
        if (measure({GRX_DISTANCE, {first, line}}, 0) > 0.15 * size)
            offer({GRX_SYMMETRIC, {first, add_figure(mirrored(figures[first], figures[line])), line}}, 0.0);
    }

    /// The value of a dimension, or the signed error in one row of a relation.
    double measure(const tie &each, int row) const {
        const std::vector<int> &ends = each.ends;
        const figure &first = figures[ends.front()];
        const figure &last = figures[ends.back()];
        const vector2 apart = first.position - last.position;
        switch (each.type) {
        case GRX_RADIUS:
            return first.radius;
        case GRX_EQUAL_RADIUS:
            return first.radius - last.radius;
        // Ranges from 0 to 2 pi: for a quarter turn it is pi - pi / 2. Negating both arguments
        // moves the jump from opposite directions to equal ones.
        case GRX_ANGLE:
            return std::numbers::pi +
                   std::atan2(-cross(first.direction, last.direction), -dot(first.direction, last.direction));
        case GRX_PARALLEL:
            return cross(first.direction, last.direction);
        case GRX_PERPENDICULAR:
            return dot(first.direction, last.direction);
        // Keeps its sign, since an absolute value would have a kink at zero, just where the
        // gradient is taken.
        case GRX_COINCIDENT:
            return cross(last.direction, apart);
        case GRX_MIDPOINT:
            return gap(ends[0], ends[2]) - gap(ends[1], ends[2]);
        case GRX_EQUAL_DISTANCE:
            return gap(ends[0], ends[1]) - gap(ends[2], ends[3]);
        case GRX_SYMMETRIC: {
            const vector2 error = mirrored(first, last).position - figures[ends[1]].position;
            return row == 0 ? error.x : error.y;
        }
        default:
            // The distance between the rims, which is zero for a tangency. Points and lines count
            // with a radius of zero.
            return (last.kind == GRX_LINE ? std::abs(cross(last.direction, apart)) : apart.length()) -
                   first.radius - last.radius;
        }
    }

    void offer_dimension(double least_news) {
        // Draws five figures, possibly the same one repeatedly, and keeps the one with the fewest
        // ties.
        const auto least_tied = [&] {
            int best = any_figure();
            for (int i = 0; i < 4; ++i)
                if (const int other = any_figure(); loads[other] < loads[best])
                    best = other;
            return best;
        };
        int first = least_tied();
        int second = least_tied();
        // Puts a line last. If the first is still a line afterwards, both are, and only an angle
        // makes sense.
        if (figures[first].kind == GRX_LINE)
            std::swap(first, second);

        // The drawing chooses the sides, so it must not be able to get them wrong.
        if (first == second) {
            if (figures[first].kind == GRX_CIRCLE)
                offer({GRX_RADIUS, {first}}, least_news);
        } else if (figures[first].kind == GRX_LINE) {
            // Keeps the lines at least about 17 degrees from parallel, and so away from the jump
            // in the measured angle.
            if (const tie angle{GRX_ANGLE, {first, second}}; std::abs(std::sin(measure(angle, 0))) > 0.3)
                offer(angle, least_news);
        } else if (const tie distance{GRX_DISTANCE, {first, second}}; measure(distance, 0) > 0.25 * size) {
            offer(distance, least_news);
        }
    }

    /// Takes the tie when more than `least_news` of its gradient lies outside the span of those taken.
    void offer(const tie &candidate, double least_news) {
        for (int row = 0; row < (candidate.type == GRX_SYMMETRIC ? 2 : 1); ++row) {
            dense_vector slopes = gradient(candidate, row);
            for (const dense_vector &known : basis)
                add_multiple(slopes.data(), -known.dot(slopes), known.data(), room);
            // As the gradient has length one, this is the sine of its angle to the span: 0.5 means
            // that it rises 30 degrees out of it. Zero means that the tie repeats what is known.
            const double news = std::sqrt(slopes.squared_norm());
            if (news <= least_news)
                return;
            // Scaled back to length one, because the projection above relies on an orthonormal
            // basis.
            basis.push_back(slopes.scaled(1.0 / news));
        }
        ties.push_back(candidate);
        for (const int end : candidate.ends)
            ++loads[end];
    }

    dense_vector gradient(const tie &each, int row) {
        constexpr double step = 1e-6;
        const double value = measure(each, row);
        dense_vector slopes(room);
        for (const int end : each.ends) {
            for (int freedom = 0; freedom < 3; ++freedom) {
                figure &shape = figures[end];
                // The figure is moved in place, where `measure` looks for it, and must be put back
                // before the next freedom is tried.
                const figure unmoved = shape;
                if (freedom < 2)
                    shape.position += step * heading(freedom * std::numbers::pi / 2.0);
                else if (shape.kind == GRX_LINE)
                    shape.direction = heading(angle_of(shape.direction) + step * 2.0 / size);
                else if (shape.kind == GRX_CIRCLE)
                    shape.radius += step;
                slopes[3 * end + freedom] = measure(each, row) - value;
                shape = unmoved;
            }
        }
        return slopes.scaled(1.0 / std::sqrt(slopes.squared_norm()));
    }

    std::mt19937 random;
    std::vector<figure> figures;
    std::vector<int> loads;
    std::vector<tie> ties;
    std::vector<dense_vector> basis; ///< orthonormal, of the gradients of the ties
    int freedoms = 0;
    int room = 0; ///< the length of a gradient: three entries for each figure
};

} // namespace sketch_solver::test
