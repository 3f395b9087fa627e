/*
 * Writes the dimensions of a sketch as residuals that are zero where they hold, and studies these
 * equations numerically. A formula and its signs are chosen once, from the figures as drawn, and
 * then evaluated at other configurations. Central differences of the residuals give the Jacobian,
 * whose rows a row_space turns into an orthonormal basis that tells what is still free. The same
 * rows and residuals drive a damped Newton iteration towards a solution. Fixed and erased
 * geometries keep their index but have no column, so each loop over unknowns has to skip them.
 */
#include "tests/support/jacobian.h"

#include "tests/support/measures.h"
#include "tests/support/sketch_patterns.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

namespace sketch_solver::test {

namespace {

using end_figures = std::vector<figure>;
using residual_function = std::function<matrix_row(const end_figures &)>;

// Angles enter as arc lengths at this radius, so that one difference width and one tolerance serve
// turns and shifts alike.
constexpr double lever = sketch_equations::lever;

double inner(const matrix_row &a, const matrix_row &b) {
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

// The length of `sum` governs the loop; `row` must have at least as many entries.
void add_multiple(matrix_row &sum, double factor, const matrix_row &row) {
    for (std::size_t i = 0; i < sum.size(); ++i)
        sum[i] += factor * row[i];
}

matrix_row joined(matrix_row first, const matrix_row &second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// The unknowns of a figure

bool is_line(const figure &f) { return f.kind == GRX_LINE; }
bool is_ellipse(const figure &f) { return f.kind == GRX_ELLIPSE; }
bool has_direction(const figure &f) { return is_line(f) || is_ellipse(f); }
vector2 heading(const figure &f) { return unit_vector(f.direction); }

// A line has two unknowns, its shift across itself and its turn, as sliding along itself changes
// nothing. A pattern has only its step, which is kept in `radius`.
int unknowns_of(const figure &f) {
    return is_pattern(f) ? 1 : is_ellipse(f) ? 5 : f.kind == GRX_CIRCLE ? 3 : 2;
}

// Takes an arc length, not an angle. Being a true rotation, it keeps the direction's length
// however often it is applied.
void turn(figure &f, double length) {
    f.direction =
        std::cos(length / lever) * f.direction + std::sin(length / lever) * f.direction.perpendicular();
}

// The numbering of the unknowns is set here, and change_between and differences rely on it: x, y,
// radius, minor radius, turn; for a line, shift and turn. `unknown` must be below unknowns_of(f),
// or the array is read past its end.
void change(figure &f, int unknown, double by) {
    if (is_pattern(f)) {
        f.radius += by;
        return;
    }
    if (is_line(f) && unknown == 0)
        f.position = f.position + by * heading(f).perpendicular();
    else if (is_line(f) || unknown == 4)
        turn(f, by);
    else
        *std::array{&f.position.x, &f.position.y, &f.radius, &f.minor_radius}[unknown] += by;
}

// Residuals

double skew(const figure &a, const figure &b) { return lever * cross(heading(a), heading(b)); }
// Signed, so that it passes smoothly through zero when the point crosses the line.
double height_over(const figure &line, vector2 point) { return cross(heading(line), point - line.position); }

/// The inverse of `change`, for small changes.
double change_between(const figure &from, const figure &to, int unknown) {
    if (is_line(from) && unknown == 0)
        return height_over(from, to.position);
    // A turn comes back as lever times its sine, which equals the arc length only while the turn
    // is small.
    if (is_line(from) || unknown == 4)
        return skew(from, to);
    return std::array{to.position.x - from.position.x, to.position.y - from.position.y,
                      to.radius - from.radius, to.minor_radius - from.minor_radius}[unknown];
}

/// One of the common normals of two figures: the sign with which each part enters its length.
struct normal_choice {
    // Each is 1 or -1. For circles of radii 3 and 2 with centres 10 apart, {1, -1, -1} gives the
    // gap of 5 and {1, 1, 1} the distance of 15 between the far sides.
    double centres, first_radius, second_radius;
};

/// Of an ellipse only towards a line.
double reach(const figure &f, const figure &towards) {
    if (!is_ellipse(f))
        return f.kind == GRX_CIRCLE ? f.radius : 0.0;
    // Half the width of the ellipse measured across the line. With radii 5 and 3 it is 3 when the
    // line runs along the major axis and 5 when it runs across it.
    return std::hypot(f.radius * cross(heading(towards), heading(f)),
                      f.minor_radius * dot(heading(towards), heading(f)));
}

// For two lines the length is taken at b's position, which describes the whole line only if both
// are parallel. Callers therefore add parallel_if_lines.
double normal_length(const figure &a, const figure &b, normal_choice signs) {
    const double between = is_line(a)   ? height_over(a, b.position)
                           : is_line(b) ? height_over(b, a.position)
                                        : (a.position - b.position).length();
    return signs.centres * between + signs.first_radius * reach(a, b) + signs.second_radius * reach(b, a);
}

// An ellipse is covered only together with a line, the one case in which `reach` is right for it.
bool has_normal_formula(const figure &a, const figure &b) {
    return is_line(a) || is_line(b) || !(is_ellipse(a) || is_ellipse(b));
}

/// The normal whose length is not negative and nearest to `wanted`.
normal_choice normal_nearest_to(double wanted, const figure &a, const figure &b) {
    // Some choice is always found, since the sign of `centres` can make that part positive and
    // both radii can be added. With radii 3 and 2, centres 10 apart and 5 wanted, the lengths
    // tried are 15, 11, 9, 5 and their negatives, which are skipped; {1, -1, -1} wins. Among
    // equals the first one tried stays.
    normal_choice best{};
    double least_miss = HUGE_VAL;
    for (const double centres : {1.0, -1.0})
        for (const double first : {1.0, -1.0})
            for (const double second : {1.0, -1.0}) {
                const double length = normal_length(a, b, {centres, first, second});
                if (length >= 0.0 && std::abs(length - wanted) < least_miss) {
                    least_miss = std::abs(length - wanted);
                    best = {centres, first, second};
                }
            }
    return best;
}

/// Two lines have a distance only while they are parallel.
matrix_row parallel_if_lines(const figure &a, const figure &b) {
    return is_line(a) && is_line(b) ? matrix_row{skew(a, b)} : matrix_row{};
}

matrix_row differences(const figure &a, const figure &b) {
    // Lines are compared without regard to their sense, as skew is also zero for opposite
    // headings. Positions are not compared directly, because one line may be given by different
    // points.
    if (is_line(a))
        return {skew(a, b), height_over(a, b.position)};
    matrix_row all{a.position.x - b.position.x, a.position.y - b.position.y, a.radius - b.radius,
                   a.minor_radius - b.minor_radius, is_ellipse(a) ? skew(a, b) : 0.0};
    // Keeps just the entries the kind has: 2 for a point, 3 for a circle, 5 for an ellipse.
    // Entries that are zero by nature would only add empty rows.
    all.resize(static_cast<std::size_t>(unknowns_of(a)));
    return all;
}

// Zero on the ellipse, negative inside, but not the true distance elsewhere. With radii 5 and 3, a
// point 4 out on the minor axis gives 3 * (4/3 - 1) = 1, which is exact; a point 10 out on the
// major axis gives 3 * (2 - 1) = 3 instead of 5.
double off_ellipse(const figure &ellipse, vector2 point) {
    const vector2 offset = point - ellipse.position;
    return ellipse.minor_radius * (std::hypot(dot(heading(ellipse), offset) / ellipse.radius,
                                              cross(heading(ellipse), offset) / ellipse.minor_radius) -
                                   1.0);
}

residual_function distance_residuals(const end_figures &drawn, double value) {
    // The distance of two points has no gradient where they meet: central differences would give
    // 0. Two coordinate equations say the same and keep their rank.
    if (value == 0.0 && drawn[0].kind == drawn[1].kind && drawn[0].kind == GRX_POINT)
        return [](const end_figures &f) { return differences(f[0], f[1]); };
    for (const int e : {0, 1})
        if (value == 0.0 && is_ellipse(drawn[e]) && drawn[1 - e].kind == GRX_POINT)
            return [e](const end_figures &f) { return matrix_row{off_ellipse(f[e], f[1 - e].position)}; };
    if (!has_normal_formula(drawn[0], drawn[1]))
        return {};
    // The signs are settled by the drawn figures. Choosing them anew at each evaluation would let
    // the residual jump between normals during differences and steps.
    return [value, signs = normal_nearest_to(value, drawn[0], drawn[1])](const end_figures &f) {
        return joined({normal_length(f[0], f[1], signs) - value}, parallel_if_lines(f[0], f[1]));
    };
}

/// The third end, if there is one, is the direction line.
residual_function directed_residuals(const end_figures &drawn, const dimension &distance) {
    if (drawn[0].kind != GRX_POINT || drawn[1].kind != GRX_POINT)
        return {};
    const auto length = [kind = distance.direction_kind, fixed = distance.direction](const end_figures &f) {
        // The direction line is read from the ends at each evaluation, so its own turn gets a
        // gradient. A fixed direction has no unknowns.
        const vector2 along = f.size() > 2 ? heading(f[2]) : unit_vector(fixed);
        return dot(f[1].position - f[0].position,
                   kind == GRX_PERPENDICULAR_TO_LINE ? along.perpendicular() : along);
    };
    // The drawn side decides the sign: a value of 10 between points drawn at -3 along the
    // direction becomes -10, so the points are not pulled past each other.
    return [length, value = std::copysign(distance.value, length(drawn))](const end_figures &f) {
        return matrix_row{length(f) - value};
    };
}

/// The shortest normal between the ends a and b is as long as that between c and d.
residual_function equality_residuals(const end_figures &drawn, int a, int b, int c, int d) {
    if (!has_normal_formula(drawn[a], drawn[b]) || !has_normal_formula(drawn[c], drawn[d]))
        return {};
    // Nearest to 0 among the lengths that are not negative means the shortest normal, chosen
    // separately for each pair.
    return [=, first = normal_nearest_to(0.0, drawn[a], drawn[b]),
            second = normal_nearest_to(0.0, drawn[c], drawn[d])](const end_figures &f) {
        return joined({normal_length(f[a], f[b], first) - normal_length(f[c], f[d], second)},
                      joined(parallel_if_lines(f[a], f[b]), parallel_if_lines(f[c], f[d])));
    };
}

/// A point on two parallels that have come together is free to part them again, and then lies between them.
residual_function middle_residuals(const end_figures &drawn) {
    const auto touches_middle = [&](const figure &line) {
        return is_line(line) && std::abs(height_over(line, drawn[2].position)) < 1e-6;
    };
    // Either 1 or -1 for parallels, by whether they run the same way.
    const double sense = dot(heading(drawn[0]), heading(drawn[1]));
    // Away from this special case the signs of the two heights can be read from the drawing. With
    // both heights at zero they can't, and a poor choice would tie the lines together.
    if (!touches_middle(drawn[0]) || !touches_middle(drawn[1]) || std::abs(skew(drawn[0], drawn[1])) > 1e-6)
        return equality_residuals(drawn, 0, 2, 1, 2);
    return [sense](const end_figures &f) {
        // For lines at y = 0 and y = 4 that both run to the right, a point at y = 2 has heights 2
        // and -2, which add up to 0. If one is reversed both heights are equal, and `sense` = -1
        // again gives 0.
        return matrix_row{height_over(f[0], f[2].position) + sense * height_over(f[1], f[2].position)};
    };
}

/// Empty where there is no formula.
residual_function residuals_of(const dimension &stated, const end_figures &drawn) {
    const double value = stated.value;
    // Makes one row from the first and last end. With a single end both are the same figure, which
    // is why radius formulas ignore the second.
    const auto one = [](auto formula) {
        return [formula](const end_figures &f) { return matrix_row{formula(f.front(), f.back())}; };
    };
    switch (stated.type) {
    case GRX_RADIUS:
    case GRX_MAJOR_RADIUS:
        return one([value](const figure &a, const figure &) { return a.radius - value; });
    case GRX_MINOR_RADIUS:
        return one([value](const figure &a, const figure &) { return a.minor_radius - value; });
    case GRX_EQUAL_RADIUS:
        return one([](const figure &a, const figure &b) { return a.radius - b.radius; });
    case GRX_PARALLEL:
        return one(skew);
    case GRX_PERPENDICULAR:
        return one([](const figure &a, const figure &b) { return lever * dot(heading(a), heading(b)); });
    case GRX_ANGLE:
        // The remainder brings the difference into half a turn either way, so that 179 degrees
        // against a value of -179 counts as -2 and not as 358.
        return one([value](const figure &a, const figure &b) {
            const double angle = std::atan2(cross(a.direction, b.direction), dot(a.direction, b.direction));
            return lever * std::remainder(angle - value, 2.0 * std::numbers::pi);
        });
    case GRX_CONCENTRIC:
        // Both ends are reduced to bare points, so that radii and directions don't enter the
        // comparison.
        return [](const end_figures &f) {
            return differences({GRX_POINT, f[0].position}, {GRX_POINT, f[1].position});
        };
    case GRX_COINCIDENT:
    case GRX_IDENTICAL:
        // Figures of one kind must agree in all their unknowns. Otherwise one lies on the other,
        // which is a distance of zero.
        if (drawn[0].kind == drawn[1].kind)
            return [](const end_figures &f) { return differences(f[0], f[1]); };
        return distance_residuals(drawn, 0.0);
    case GRX_TANGENT:
        return distance_residuals(drawn, 0.0);
    case GRX_DISTANCE:
        // Between a line and another figure the normal already sets the direction, so a stated
        // direction is passed over.
        if (stated.direction_kind != GRX_NOT_DIRECTED && !is_line(drawn[0]) && !is_line(drawn[1]))
            return directed_residuals(drawn, stated);
        return distance_residuals(drawn, std::abs(value));
    case GRX_SYMMETRIC:
        // The third end is the axis of the mirror.
        return [](const end_figures &f) { return differences(mirrored(f[0], f[2]), f[1]); };
    case GRX_PATTERNED:
        // The fourth end defines the pattern.
        return [steps = stated.multiplier](const end_figures &f) {
            // With a multiplier of 3 and a step of 10 the instance lies 30 along the defining
            // line, or is turned by 30 / lever about the defining centre.
            const double way = steps * f[2].radius;
            return differences(f[2].kind == GRX_LINEAR_PATTERN
                                   ? moved_figure(f[0], way * heading(f[3]))
                                   : moved_figure(f[0], {}, way / lever, f[3].position),
                               f[1]);
        };
    case GRX_MIDPOINT:
        return middle_residuals(drawn);
    case GRX_EQUAL_DISTANCE:
        return equality_residuals(drawn, 0, 1, 2, 3);
    default:
        // An empty function makes block_of give nothing and `add` mark the equations as
        // incomplete.
        return {};
    }
}

/// Minimises |rows step + residuals|² + damping |step|², by Cholesky's method.
matrix_row damped_step(const std::vector<matrix_row> &rows, const matrix_row &residuals, std::size_t count,
                       double damping) {
    // Holds the products of the columns of `rows` at first. Its lower half is then overwritten by
    // the Cholesky factor, and the upper half is not read again.
    std::vector<matrix_row> normal(count, matrix_row(count));
    matrix_row step(count);
    for (std::size_t r = 0; r < rows.size(); ++r)
        for (std::size_t i = 0; i < count; ++i)
            if (rows[r][i] != 0.0) {
                add_multiple(normal[i], rows[r][i], rows[r]);
                // `step` starts as the right-hand side and is solved in place. For a single row
                // {3} with residual 6 and no damping it goes from -18 to -6 and then to -2, and 3
                // * -2 + 6 = 0.
                step[i] -= rows[r][i] * residuals[r];
            }
    for (std::size_t i = 0; i < count; ++i) {
        for (std::size_t j = 0; j <= i; ++j) {
            const double rest = normal[i][j] - std::inner_product(normal[i].data(), normal[i].data() + j,
                                                                  normal[j].data(), 0.0);
            // Rounding can leave a pivot slightly below zero where equations repeat each other.
            // Cutting it off and adding the damping keeps the root real and the divisor above
            // zero, so `damping` must be positive for dependent rows.
            normal[i][j] = j < i ? rest / normal[j][j] : std::sqrt(std::max(rest, 0.0) + damping);
        }
        // Forward substitution can run along, since row i of the factor is now finished.
        step[i] = (step[i] - std::inner_product(step.data(), step.data() + i, normal[i].data(), 0.0)) /
                  normal[i][i];
    }
    // Back substitution with the transposed factor, hence normal[j][i] from the lower half. An
    // unknown that no equation touches has a right-hand side of 0 and stays where it is.
    for (std::size_t i = count; i-- > 0;) {
        for (std::size_t j = i + 1; j < count; ++j)
            step[i] -= normal[j][i] * step[j];
        step[i] /= normal[i][i];
    }
    return step;
}

} // namespace

row_space::row_space(std::vector<matrix_row> rows) {
    const auto squared_length = [](const matrix_row &row) { return inner(row, row); };
    for (auto rest = rows.begin(); rest != rows.end(); ++rest) {
        // Taking the longest remaining row each time makes the basis well conditioned. It also
        // justifies the early return: if the longest has no new part worth keeping, neither have
        // the others.
        std::iter_swap(rest, std::ranges::max_element(rest, rows.end(), {}, squared_length));
        if (!add(*rest))
            return;
        for (auto later = rest + 1; later != rows.end(); ++later)
            add_multiple(*later, -inner(*later, basis_.back()), basis_.back());
    }
}

// Relies on the basis rows being orthonormal, which `add` ensures.
matrix_row row_space::part_in_null_space(matrix_row row) const {
    // The second round takes out what rounding has left of the first.
    for (int round = 0; round < 2; ++round)
        for (const matrix_row &known : basis_)
            add_multiple(row, -inner(row, known), known);
    return row;
}

bool row_space::add(matrix_row row) {
    // Wide enough for gradients taken at a double root, which is found to half the digits only.
    constexpr double least_new_part = 1e-4;
    row = part_in_null_space(std::move(row));
    const double length = std::sqrt(inner(row, row));
    // Written as a negation so that a length of NaN is refused too. The limit is absolute and
    // applies before the row is scaled to length 1.
    if (!(length > least_new_part))
        return false;
    for (double &entry : row)
        entry /= length;
    basis_.push_back(std::move(row));
    return true;
}

double row_space::share_in_null_space(int column) const {
    double spanned = 0.0;
    for (const matrix_row &known : basis_)
        spanned += known[column] * known[column];
    return std::sqrt(std::max(1.0 - spanned, 0.0));
}

double row_space::tilt_from(const row_space &others) const {
    // Where one freedom turns, that may show in many rows, and only slightly in each. Going back and forth
    // between the two spaces turns any combination into the one that leans farthest.
    constexpr int most_turns = 30;
    if (basis_.empty())
        return 0.0;
    matrix_row leaning(basis_.front().size());
    // The cosine of a whole number is never 0, so the start has a part in every basis row and the
    // same start is used in each run.
    for (std::size_t i = 0; i < basis_.size(); ++i)
        add_multiple(leaning, std::cos(static_cast<double>(i)), basis_[i]);
    double tilt = 0.0;
    for (int turns = 0; turns < most_turns; ++turns) {
        const double length = std::sqrt(inner(leaning, leaning));
        // Nothing of the combination sticks out of the other space any more, and scaling it would
        // divide by zero.
        if (length == 0.0)
            return 0.0;
        for (double &entry : leaning)
            entry /= length;
        leaning = others.part_in_null_space(std::move(leaning));
        // As `leaning` had length 1, this is the sine of its angle to the other space: 0 inside
        // it, 1 at right angles.
        tilt = std::sqrt(inner(leaning, leaning));
        // Taking away the part outside this space projects the vector back into it for the next
        // turn.
        add_multiple(leaning, -1.0, part_in_null_space(leaning));
    }
    return tilt;
}

sketch_equations::sketch_equations(const std::deque<geometry> &geometries) {
    for (const geometry &g : geometries) {
        // Dimensions name their ends by address, so these geometries must stay in place as long as
        // dimensions are looked up.
        index_of_[&g] = drawn_.size();
        drawn_.push_back(g);
        const bool is_free = !g.erased && !g.fixed_at;
        // A free point, a fixed point and a free circle get the columns 0, none and 2, with 5
        // unknowns in all.
        first_column_.push_back(is_free ? unknown_count_ : no_column);
        unknown_count_ += is_free ? unknowns_of(g) : 0;
    }
}

sketch_equations::sketch_equations(const std::deque<geometry> &geometries,
                                   const std::deque<dimension> &dimensions)
    : sketch_equations(geometries) {
    for (const dimension &d : dimensions)
        if (!d.erased)
            add(d);
    // Has to follow the loop, because the steps are found from the blocks added there. `drawn_` is
    // moved from meanwhile, which works as the search reads only its argument and `blocks_`.
    drawn_ = with_pattern_steps(std::move(drawn_));
}

// Sums the squared misses of all instances of one pattern for a trial step, leaving `at`
// untouched. Four ends with the pattern in third place mark the blocks that belong to it.
double sketch_equations::pattern_miss(const configuration &at, std::size_t pattern, double step) const {
    figure stepped = at[pattern];
    stepped.radius = step;
    double sum = 0.0;
    for (const equation_block &block : blocks_)
        if (block.ends.size() == 4 && block.ends[2] == pattern) {
            const matrix_row missed =
                block.residuals({at[block.ends[0]], at[block.ends[1]], stepped, at[block.ends[3]]});
            sum += inner(missed, missed);
        }
    return sum;
}

configuration sketch_equations::with_pattern_steps(configuration at) const {
    for (std::size_t i = 0; i < at.size(); ++i) {
        if (!is_pattern(at[i]))
            continue;
        // Ever finer scans; the first covers a full turn.
        double best = 0.0, least_miss = pattern_miss(at, i, best);
        // Each later scan covers one old spacing to either side of the best step in quarters of
        // it: after 0.25 come nine trials, 0.0625 apart. `around` keeps the middle of a scan in
        // place while `best` moves.
        for (double spacing = 0.25, reach = std::numbers::pi * lever; spacing > 1e-12;
             reach = spacing, spacing /= 4.0)
            for (double around = best, step = around - reach; step <= around + reach; step += spacing)
                if (const double miss = pattern_miss(at, i, step); miss < least_miss) {
                    least_miss = miss;
                    best = step;
                }
        at[i].radius = best;
    }
    return with_smaller_steps(std::move(at));
}

configuration sketch_equations::with_smaller_steps(configuration at) const {
    // Figures that are not patterns get their own radius back and so never pass the comparison.
    for (std::size_t i = 0; i < at.size(); ++i)
        if (const double other = step_half_a_turn_off(at, i); std::abs(other) < std::abs(at[i].radius))
            at[i].radius = other;
    return at;
}

configuration sketch_equations::with_other_steps(configuration at) const {
    for (std::size_t i = 0; i < at.size(); ++i)
        at[i].radius = step_half_a_turn_off(at, i);
    return at;
}

double sketch_equations::step_half_a_turn_off(const configuration &at, std::size_t i) const {
    constexpr double rounding = 1e-18;
    // Goes half a turn towards the other sign: 2.5 * lever becomes about -0.64 * lever. The step
    // is replaced only if the instances fit as well as before, and `rounding` lets an equal fit
    // count although the sums differ in their last digits.
    const double step = at[i].radius, other = step - std::copysign(std::numbers::pi * lever, step);
    return is_pattern(at[i]) && pattern_miss(at, i, other) < pattern_miss(at, i, step) + rounding ? other
                                                                                                  : step;
}

std::optional<sketch_equations::equation_block> sketch_equations::block_of(const dimension &stated) const {
    equation_block block;
    // The order is what the formulas index: the stated ends first, then the figure that defines
    // the pattern or the direction line. `at` throws for a geometry that was not given to the
    // constructor.
    for (const geometry *end : stated.ends)
        block.ends.push_back(index_of_.at(end));
    if (stated.type == GRX_PATTERNED)
        block.ends.push_back(index_of_.at(stated.ends[2]->defining));
    if (stated.direction_line)
        block.ends.push_back(index_of_.at(stated.direction_line));
    end_figures ends;
    for (const std::size_t index : block.ends)
        ends.push_back(drawn_[index]);
    // Signs and special cases are chosen at `drawn_`, even if the block is later evaluated
    // elsewhere.
    block.residuals = residuals_of(stated, ends);
    return block.residuals ? std::optional(std::move(block)) : std::nullopt;
}

bool sketch_equations::add(const dimension &stated) {
    std::optional<equation_block> block = block_of(stated);
    if (!block)
        return is_complete_ = false;
    // Copies made by with_shift and with_kept take these blocks along.
    blocks_.push_back(std::move(*block));
    return true;
}

void sketch_equations::append_gradients(const equation_block &block, const configuration &at,
                                        std::vector<matrix_row> &rows) const {
    constexpr double half_width = 1e-5;
    end_figures ends;
    for (const std::size_t index : block.ends)
        ends.push_back(at[index]);
    const std::size_t first_row = rows.size();
    // New rows start at zero and are appended, so rows of earlier blocks stay as they are. One
    // evaluation tells how many this block needs.
    rows.resize(first_row + block.residuals(ends).size(),
                matrix_row(static_cast<std::size_t>(unknown_count_)));

    for (std::size_t e = 0; e < ends.size(); ++e) {
        const int column = first_column_[block.ends[e]];
        const auto residuals_after = [&](int unknown, double by) {
            change(ends[e], unknown, by);
            matrix_row found = block.residuals(ends);
            // Restoring the end from `at` makes sure that the next difference moves one unknown
            // alone, without a remainder from undoing the change.
            ends[e] = at[block.ends[e]];
            return found;
        };
        for (int unknown = 0; column != no_column && unknown < unknowns_of(ends[e]); ++unknown) {
            const matrix_row above = residuals_after(unknown, half_width);
            const matrix_row below = residuals_after(unknown, -half_width);
            // Added, not assigned, since one geometry may stand at two ends of a block; the
            // gradient is then the sum over both.
            for (std::size_t r = 0; r < above.size(); ++r)
                rows[first_row + r][column + unknown] += (above[r] - below[r]) / (2.0 * half_width);
        }
    }
}

std::vector<matrix_row> sketch_equations::gradients(const dimension &stated) const {
    std::vector<matrix_row> rows;
    if (const std::optional<equation_block> block = block_of(stated))
        append_gradients(*block, drawn_, rows);
    return rows;
}

std::vector<matrix_row> sketch_equations::jacobian(const configuration &at) const {
    std::vector<matrix_row> rows;
    // The rows follow the order of `blocks_`, as in `residuals`. damped_step pairs the two by
    // index.
    for (const equation_block &block : blocks_)
        append_gradients(block, at, rows);
    return rows;
}

row_space sketch_equations::span_of_jacobian(const configuration &at) const {
    return row_space(jacobian(at));
}

// Zero for fixed and erased geometries, which keeps callers from using no_column as an index.
int sketch_equations::unknown_count_of(std::size_t geometry_index) const {
    return first_column_[geometry_index] == no_column ? 0 : unknowns_of(drawn_[geometry_index]);
}

double sketch_equations::looseness(const row_space &span, std::size_t geometry_index) const {
    double largest = 0.0;
    for (int unknown = 0; unknown < unknown_count_of(geometry_index); ++unknown)
        largest = std::max(largest, span.share_in_null_space(first_column_[geometry_index] + unknown));
    return largest;
}

matrix_row sketch_equations::residuals(const configuration &at) const {
    matrix_row all;
    for (const equation_block &block : blocks_) {
        end_figures ends;
        for (const std::size_t index : block.ends)
            ends.push_back(at[index]);
        all = joined(std::move(all), block.residuals(ends));
    }
    return all;
}

configuration sketch_equations::stepped(configuration from, const matrix_row &step) const {
    // Unknowns are applied one after the other, so a line is shifted across its old heading before
    // it turns.
    for (std::size_t i = 0; i < from.size(); ++i)
        for (int unknown = 0; first_column_[i] != no_column && unknown < unknowns_of(from[i]); ++unknown)
            change(from[i], unknown, step[first_column_[i] + unknown]);
    return from;
}

sketch_equations sketch_equations::with_shift(const configuration &from, std::size_t geometry_index,
                                              int unknown, double by) const {
    sketch_equations extended = *this;
    // The start is captured by value, so the equation does not depend on `from` living on.
    const auto shift = [unknown, by, start = from[geometry_index]](const end_figures &f) {
        return matrix_row{change_between(start, f[0], unknown) - by};
    };
    extended.blocks_.push_back({{geometry_index}, shift});
    return extended;
}

sketch_equations sketch_equations::with_kept(const configuration &from, const configuration &to,
                                             std::size_t geometry_index) const {
    sketch_equations extended = *this;
    // Only unknowns that are equal in both configurations are held; the others remain free to
    // move.
    for (int unknown = 0; unknown < unknown_count_of(geometry_index); ++unknown)
        if (std::abs(change_between(from[geometry_index], to[geometry_index], unknown)) < 1e-9)
            extended = extended.with_shift(from, geometry_index, unknown, 0.0);
    return extended;
}

std::optional<configuration> sketch_equations::solution_near(configuration start, double most_miss) const {
    // At a double root each step only halves the error.
    constexpr int most_steps = 50;
    constexpr double least_damping = 1e-13;
    for (int i = 0; i < most_steps; ++i) {
        // Tested before stepping, so a start that already fits comes back unchanged.
        const matrix_row missed = residuals(start);
        const double miss = std::sqrt(inner(missed, missed));
        if (miss < most_miss)
            return start;
        // Equations that repeat each other at a solution do so only roughly beside it. The damping keeps the
        // step from following their difference.
        const double damping = std::max(0.01 * miss, least_damping);
        // The damping shrinks with the miss, from 0.01 at a miss of 1 to its floor at 1e-11, so
        // steps near the solution are hardly held back.
        const matrix_row step =
            damped_step(jacobian(start), missed, static_cast<std::size_t>(unknown_count_), damping);
        start = stepped(std::move(start), step);
    }
    // A miss that has become NaN also ends here, as it never passes the comparison.
    return std::nullopt;
}

double displacement(const figure &from, const figure &to, double lever) {
    // Its instances show whether a pattern has changed; steps that differ may lead to the same ones.
    if (is_pattern(from))
        return 0.0;
    // A line may be given by another of its points, so only the shift across it counts.
    const double shift =
        is_line(from) ? std::abs(height_over(to, from.position)) : (to.position - from.position).length();
    // By the sine, so a reversed direction counts as unchanged. This `lever` is the caller's and
    // hides the constant above: with 50, a turn of 0.01 radians gives about 0.5.
    const double turn = has_direction(from) ? lever * std::abs(cross(heading(from), heading(to))) : 0.0;
    return std::max(
        {shift, turn, std::abs(to.radius - from.radius), std::abs(to.minor_radius - from.minor_radius)});
}

} // namespace sketch_solver::test
