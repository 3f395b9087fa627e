// Figures that nothing joins but random equations between their values, with a solution near the drawing.

#include "tests/support/jacobian.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

namespace sketch_solver::test {
namespace {

// Builds up to seven values with a known solution, joins them by random equations that hold there,
// and checks solving, undoing, dragging and bounds. Alongside the sketch, span_ collects the
// gradients of the equations and of the given values; what lies outside that span is free to first
// order, which tells which values must come out loose. Values and equations are made in the
// constructor, and the two tests then put each related_values through their own course of solves.
// Faults come back as text, empty when there is none.
constexpr unsigned seeds = 700;

/// What holds a value. An equation does not add angles to the others.
enum class holder { nothing, distance_of_points, distance_of_lines, radius, angle };

class related_values {
public:
    // Either all values are angles or none is. The others are cast from 0 to 3, so angle has to
    // stay the last of the enumerators. There are two to seven values.
    explicit related_values(unsigned seed) : random_(seed) {
        const bool are_angles = random_.one_in(4);
        const std::size_t count = 2 + random_.below(6);
        for (std::size_t i = 0; i < count; ++i)
            add_value(are_angles ? holder::angle : static_cast<holder>(random_.below(4)));
        const std::size_t wanted = 1 + random_.below(count);
        // add_equation may turn down what it has drawn, so the number of tries is limited. A
        // sketch can end with fewer equations than wanted, even with none.
        for (int tries = 0; tries < 40 && drawing.equations().size() < wanted; ++tries)
            add_equation();
    }

    void change_constants() {
        // A change of at most 0.2 percent keeps the solution near. The engine holds no watch on
        // the constant, so it is told of each change before the next re-evaluation.
        for (sketch_equation &stated : drawing.equations()) {
            stated.constant *= random_.between(0.998, 1.002);
            drawing.engine().changed_e(stated.handle, CHANGED_UNTIL_RE_EVALUATE);
        }
    }

    /// Pulls one figure a little way; false when none is loose.
    bool drag() {
        // A value that nothing holds has no figure, and given ones are fixed, so this list can be
        // empty.
        std::vector<geometry *> loose;
        for (geometry &figure : drawing.geometries())
            if (!figure.fixed_at)
                loose.push_back(&figure);
        if (loose.empty())
            return false;
        geometry &dragged = *random_.pick(loose);
        // The motions count from the start of the drag and therefore grow with the step, to
        // (0.003, 0.006) and a turn of 0.003 at the last. The radius is set outright, each time a
        // little above what it has just become.
        for (int step = 1; step <= 3; ++step)
            if (dragged.kind == GRX_CIRCLE)
                drawing.drag(dragged, motion({}), GRX_DT_RADIUS, GRX_STANDARD_SOLVE, dragged.radius + 0.001);
            else
                drawing.drag(dragged, motion({0.001 * step, 0.002 * step}, 0.001 * step, dragged.position));
        return true;
    }

    /// Bounds a loose value closely, and pulls it beyond, back, and beyond on the other side. Answers what is
    /// wrong then, in words.
    std::string fault_at_bounds() {
        // Tries the first value that is suitable and no others; without one there is nothing to
        // find fault with. Given values drop out by themselves, as their share in the null space
        // is zero.
        constexpr double room = 0.02;
        for (std::size_t i = 0; i < values_.size(); ++i) {
            const known_value &known = values_[i];
            // One that hardly moves with the others is at an extremum.
            if (!known.variable->tied || span_.share_in_null_space(static_cast<int>(i)) < 0.3)
                continue;
            // Measured after the solve, so the bounds lie evenly around the place where the value
            // now stands, not around its drawn size.
            const double start = drawing.value(*known.variable);
            sketch_equation bounds;
            bounds.is_inequality = true;
            bounds.terms.push_back({1.0, {known.variable}});
            bounds.minimum = start - room;
            bounds.maximum = start + room;
            drawing.add(bounds);
            drawing.engine().evaluate();
            if (std::string found = fault(false); !found.empty())
                return found;
            // With a room of 0.02 the pulls are 0.006, 0.06, -0.01, -0.04 and 0. The value should
            // reach 0.006, 0.02, -0.01, -0.02 and 0: it stops at a bound and leaves it again when
            // pulled back.
            for (const double pull : {0.3 * room, 3.0 * room, -0.5 * room, -2.0 * room, 0.0}) {
                drag_value(known, start, pull);
                if (std::string found = fault(false); !found.empty())
                    return "pulled by " + std::to_string(pull) + ", " + found;
                const double reached = drawing.value(*known.variable) - start;
                if (!(std::abs(reached - std::clamp(pull, -room, room)) < 1e-5))
                    return "pulled by " + std::to_string(pull) + ", it has gone " + std::to_string(reached);
            }
            return {};
        }
        return {};
    }

    // In the order of creation. fault_of compares two such lists exactly, so an undo has to
    // restore the same numbers, not merely close ones.
    std::vector<double> values() const {
        std::vector<double> all;
        for (const known_value &known : values_)
            all.push_back(drawing.value(*known.variable));
        return all;
    }

    /// What is wrong after a solve, in words; empty when nothing is.
    std::string fault(bool with_definedness) {
        for (const sketch_equation &stated : drawing.equations())
            if (drawing.status(stated) != D_SOLVED)
                return "an equation has the status " + std::to_string(drawing.status(stated));
        // Passing false leaves out this comparison. fault_at_bounds needs that, since the
        // inequality that it adds is not known to span_.
        for (std::size_t i = 0; with_definedness && i < values_.size(); ++i) {
            if (drawing.status(*values_[i].variable) != (is_loose(i) ? G_UNDER_DEFINED : G_WELL_DEFINED))
                return "value " + std::to_string(i) + (is_loose(i) ? " is loose" : " is determined");
        }
        return drawing.is_solved() ? drawing.breach_after_solve() : "a dimension is not solved";
    }

    sketch drawing;

private:
    struct known_value {
        double solution;
        sketch_variable *variable;
    };

    // A value is determined when its own axis lies within the span. The equation v0 + v1 = c alone
    // leaves the direction (1, -1), in which both have a share, so both are loose. If v1 is also
    // given, nothing is left of that direction and v0 is determined.
    bool is_loose(std::size_t value) const {
        return span_.share_in_null_space(static_cast<int>(value)) > 1e-6;
    }

    /// Counts from where the drag began.
    void drag_value(const known_value &dragged, double start, double pull) {
        // The last end is the figure that moves and the first one its fixed base, as add_value has
        // set them. Each kind is pulled along its own measure: a line across its direction, a
        // point along the slope on which it was placed, an angle about the position of the base.
        // The factor (0.6, 0.8) has length one, so the distance changes by the whole pull.
        const dimension &tied = *dragged.variable->tied;
        geometry &figure = *tied.ends.back();
        if (tied.type == GRX_RADIUS)
            drawing.drag(figure, motion({}), GRX_DT_RADIUS, GRX_STANDARD_SOLVE, start + pull);
        else if (tied.type == GRX_ANGLE)
            drawing.drag(figure, motion({}, pull, tied.ends.front()->position));
        else if (figure.kind == GRX_LINE)
            drawing.drag(figure, motion({0.0, pull}));
        else
            drawing.drag(figure, motion(pull * vector2{0.6, 0.8}));
    }

    void add_value(holder kind) {
        const double solution = kind == holder::angle ? random_.between(0.3, 1.2) : random_.between(1.0, 5.0);
        // A value held by nothing has no figure to fix, so it is never given.
        const bool is_given = kind != holder::nothing && random_.one_in(8);
        // A given value is drawn exactly at its solution, because it will be fixed there and the
        // equations are made to hold for that number. The others start up to 3 percent away.
        const double drawn = is_given ? solution : solution * random_.between(0.97, 1.03);
        // A hundred units for each value keep the figures well apart, as sizes go up to about 5.
        const vector2 place{100.0 * static_cast<double>(values_.size()), 0.0};

        geometry *figure = nullptr;
        dimension *tied = nullptr;
        const auto measure_from = [&](dimension_type_code type, geometry &base, geometry &added) {
            figure = &added;
            tied = &drawing.add(type, {&drawing.fix(base), &added}, 1.0);
        };
        switch (kind) {
        case holder::nothing:
            break;
        case holder::distance_of_points:
            measure_from(GRX_DISTANCE, drawing.point(place),
                         drawing.point(place + drawn * vector2{0.6, 0.8}));
            break;
        case holder::distance_of_lines:
            measure_from(GRX_DISTANCE, drawing.line(place, {1, 0}),
                         drawing.line(place + vector2{0, drawn}, {1, 0}));
            break;
        case holder::radius:
            figure = &drawing.circle(place, drawn);
            tied = &drawing.add(GRX_RADIUS, {figure}, 1.0);
            break;
        case holder::angle:
            measure_from(GRX_ANGLE, drawing.line(place, {1, 0}),
                         drawing.line(place, {std::cos(drawn), std::sin(drawn)}));
            break;
        }
        // A fixed figure determines its value, which counts like an equation with a single
        // unknown. The row must be made before the value is pushed, while the size of values_ is
        // still the index of the new one.
        if (is_given) {
            drawing.fix(*figure);
            matrix_row unit(max_values);
            unit[values_.size()] = 1.0;
            span_.add(unit);
        }
        values_.push_back({solution, tied ? &drawing.variable(*tied) : &drawing.variable(drawn)});
    }

    /// Adds a sum of values and products that holds in the solution, unless it says much the same as others.
    void add_equation() {
        sketch_equation described;
        described.gives_derivatives = random_.one_in(2);
        // Filled with the slopes at the solution, term by term, so that a value named twice sums
        // both of its parts.
        matrix_row gradient(max_values);
        std::vector<std::size_t> named;
        for (std::size_t terms = 2 + random_.below(2); terms > 0; --terms)
            named.push_back(random_.below(values_.size()));
        for (const std::size_t one : named) {
            const double factor = random_.pick(std::array{-3.0, -2.0, -1.0, -0.5, 0.5, 1.0, 2.0, 3.0});
            summand term{factor, {values_[one].variable}};
            double product = factor * values_[one].solution;
            gradient[one] += factor;
            // A term may become a product, whose slopes replace the plain ones. With factor 2 and
            // the solutions 3 and 4, the first slope becomes 2 + 2 * (4 - 1) = 8, the second grows
            // by 6, and the product is 24. A value times itself gets both parts, which makes 2 *
            // factor * value, the slope of a square.
            if (random_.one_in(4)) {
                const std::size_t other = random_.pick(named);
                gradient[one] += factor * (values_[other].solution - 1.0);
                gradient[other] += product;
                term.variables.push_back(values_[other].variable);
                product *= values_[other].solution;
            }
            // Taking away each product makes the equation hold exactly in the solution.
            described.constant -= product;
            described.terms.push_back(term);
        }

        // Close to a double root a slight change may leave no solution.
        constexpr double least_share = 0.5;
        constexpr double least_slope = 0.3;
        // A named value must count for something near the solution. This also refuses terms that
        // cancel, such as v - v, and keeps the length below from being zero.
        const auto is_flat = [&](std::size_t one) { return !(std::abs(gradient[one]) > least_slope); };
        if (std::ranges::any_of(named, is_flat))
            return;
        const double length =
            std::sqrt(std::inner_product(gradient.begin(), gradient.end(), gradient.begin(), 0.0));
        for (double &slope : gradient)
            slope /= length;
        // The gradient has length one by now, so this is the share of it that the earlier rows do
        // not cover. A first equation has 1.0, a repetition of it 0.0; anything up to 0.5 is too
        // close to what is already said.
        double new_part = 0.0;
        for (const double slope : span_.part_in_null_space(gradient))
            new_part = std::hypot(new_part, slope);
        if (!(new_part > least_share))
            return;
        // Both are added together, and only for an accepted equation, as is_loose relies on the
        // span matching the sketch.
        span_.add(gradient);
        drawing.add(described);
    }

    // Length of the rows. It has to be at least the greatest number of values, which is seven;
    // columns without a value stay zero.
    static constexpr std::size_t max_values = 8;
    dice random_;
    std::vector<known_value> values_;
    row_space span_;
};

std::string fault_of(unsigned seed) {
    related_values related(seed);
    sketch &drawing = related.drawing;
    drawing.engine().evaluate();
    if (const std::string fault = related.fault(true); !fault.empty())
        return "evaluating: " + fault;
    const std::vector<double> first = related.values();

    related.change_constants();
    drawing.engine().re_evaluate();
    if (const std::string fault = related.fault(true); !fault.empty())
        return "re-evaluating: " + fault;
    const std::vector<double> second = related.values();
    // An undo to the previous state exchanges the two states: the first call leads back to the
    // values before the re-evaluation, and the second returns to those after it. The drag below
    // then starts from second.
    drawing.undo(GRX_UNDO_TO_PREVIOUS);
    if (related.values() != first)
        return "an undo leads elsewhere";
    drawing.undo(GRX_UNDO_TO_PREVIOUS);
    if (related.values() != second)
        return "a second undo leads elsewhere";

    // With nothing to pull, the course ends here without a fault.
    if (!related.drag())
        return {};
    if (const std::string fault = related.fault(false); !fault.empty())
        return "dragging: " + fault;
    // Three drag steps were made, so going back one step would not do. The initial state is the
    // one before the first of them.
    drawing.undo(GRX_UNDO_TO_INITIAL);
    return related.values() == second ? "" : "an undo of the drag leads elsewhere";
}

TEST(related_values, stop_at_bounds_and_leave_them) {
    for (unsigned seed = 0; seed < seeds; ++seed) {
        // Built anew rather than shared with fault_of, because the bounds stay in the sketch.
        related_values related(seed);
        related.drawing.engine().evaluate();
        EXPECT_EQ(related.fault_at_bounds(), "") << "seed " << seed;
    }
}

TEST(related_values, follow_chains_and_systems_of_equations) {
    for (unsigned seed = 0; seed < seeds; ++seed)
        EXPECT_EQ(fault_of(seed), "") << "seed " << seed;
}

} // namespace
} // namespace sketch_solver::test
