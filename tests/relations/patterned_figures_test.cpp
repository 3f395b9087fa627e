// Figures of all kinds, patterned in all ways. Every image must follow the step, the size of the original,
// the direction or centre of the pattern, and a drag of any other image.

#include "tests/support/measures.h"
#include "tests/support/sketch.h"
#include "tests/support/sketch_patterns.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace sketch_solver::test {
namespace {

struct relation {
    dimension_type_code type;
    int first;
    int second;
};

/// What one instance consists of. The relations are stated on every copy; the first part gives its place.
struct outline {
    const char *name;
    std::vector<figure> parts;
    std::vector<relation> relations;
};

// Each entry already satisfies its own relations as written: in the slot, lines at x = 9.5 and
// 10.5 touch circles of radius 0.5 about x = 10. The single line has to stay at an angle to the
// row, since take_step_from divides by the cross product of the two directions, which is 0.8 here
// and would be 0 if they were parallel.
const outline outlines[] = {
    {"point", {{GRX_POINT, {10, 1}}}, {}},
    {"line", {{GRX_LINE, {10, 1}, {0.6, 0.8}}}, {}},
    {"circle", {{GRX_CIRCLE, {10, 1}, {1, 0}, 1}}, {}},
    {"ellipse", {{GRX_ELLIPSE, {10, 1}, {0.6, 0.8}, 1.2, 0.7}}, {}},
    {"slot",
     {{GRX_CIRCLE, {10, 1}, {1, 0}, 0.5},
      {GRX_CIRCLE, {10, 4}, {1, 0}, 0.5},
      {GRX_LINE, {9.5, 2}, {0, 1}},
      {GRX_LINE, {10.5, 2}, {0, 1}}},
     {{GRX_EQUAL_RADIUS, 0, 1},
      {GRX_TANGENT, 2, 0},
      {GRX_TANGENT, 2, 1},
      {GRX_TANGENT, 3, 0},
      {GRX_TANGENT, 3, 1}}},
    {"tooth",
     {{GRX_CIRCLE, {10, 1}, {1, 0}, 0.5},
      {GRX_POINT, {9.5, 3}},
      {GRX_POINT, {10.5, 3}},
      {GRX_LINE, {9.5, 2}, {0, 1}},
      {GRX_LINE, {10.5, 2}, {0, 1}}},
     {{GRX_TANGENT, 3, 0}, {GRX_TANGENT, 4, 0}, {GRX_COINCIDENT, 1, 3}, {GRX_COINCIDENT, 2, 4}}},
};

enum class layout { row, open_ring, closed_ring };
enum class tied_to { original, previous };

// Counts the original, so the images are copies 1 to 4 and a closed ring steps by 72 degrees.
constexpr int copies = 5;

/// Anticlockwise, in [0, 2 pi).
double turn_between(vector2 from, vector2 to) {
    // atan2 answers in [-pi, pi]. From (1, 0) to (0, -1) it gives -pi / 2, which becomes 3 pi / 2.
    const double turn = std::atan2(cross(from, to), dot(from, to));
    return turn < 0.0 ? turn + 2.0 * std::numbers::pi : turn;
}

/// One pattern of `copies` instances. The original is held, the images are drawn roughly.
class patterned_outline {
public:
    patterned_outline(const outline &drawn, layout shape, tied_to tie, double sense = 1.0)
        : outline_(drawn), layout_(shape), sense_(sense), defining_(add_defining()),
          pattern_(drawing.add_pattern(defining_)) {
        for (int copy = 0; copy < copies; ++copy)
            add_copy(copy);
        for (std::size_t part = 0; part < outline_.parts.size(); ++part) {
            for (int copy = 1; copy < copies; ++copy) {
                // Copy 3 is tied to copy 2 by one step, or to the original by three.
                const int from = tie == tied_to::previous ? copy - 1 : 0;
                drawing.patterned(*instances[from][part], *instances[copy][part], pattern_, copy - from);
            }
            // One step past the last copy must be the original again, so five steps make whole
            // turns and no dimension is needed.
            if (layout_ == layout::closed_ring)
                drawing.patterned(*instances.back()[part], *instances.front()[part], pattern_, 1);
        }
    }

    /// The angle, or the distance along the row.
    double step = 0.0;

    // The expected place, worked out from the original and the defining geometry as they stand
    // now, so it follows a redraw or a new radius. It is right only once step holds the expected
    // step.
    figure image(int copy, std::size_t part) const {
        const figure &original = *instances[0][part];
        return layout_ == layout::row ? moved_figure(original, copy * step * defining_.direction)
                                      : moved_figure(original, {}, copy * step, defining_.position);
    }

    /// Gives the step by a dimension between any two copies.
    void dimension_step(int first, int second) {
        first_measured_ = first;
        second_measured_ = second;
        // step and the measured pair have to be set before wanted_measure() reads them. The values
        // differ a little from the 3.9 and 0.66 at which add_copy draws, so the solver has to move
        // the images.
        step = layout_ == layout::row ? 4.0 : 0.7;
        geometry &one = *instances[first][0], &other = *instances[second][0];
        if (one.kind != GRX_LINE)
            measured_ = &drawing.distance(centre_of(one), centre_of(other), wanted_measure());
        else if (layout_ == layout::row)
            measured_ = &drawing.distance(one, other, wanted_measure());
        else
            measured_ = &drawing.add(GRX_ANGLE, {&one, &other}, wanted_measure());
    }

    // Needs dimension_step() first, which sets measured_. It is also called with the step
    // unchanged after the defining geometry has moved, because the same step may then need another
    // measure. The caller evaluates.
    void change_step(double changed) {
        step = changed;
        drawing.set_value(*measured_, wanted_measure());
    }

    /// The one that leads to this copy now.
    void take_step_from(int copy) {
        const figure &one = *instances[0][0], &other = *instances[copy][0];
        const vector2 from = one.position - defining_.position, to = other.position - defining_.position;
        // A line may be placed anywhere along itself, so a shift along its own direction says
        // nothing; the cross products compare only the parts across it. The other kinds simply
        // project on the row. copy must not be 0.
        if (layout_ == layout::row)
            step = one.kind == GRX_LINE
                       ? cross(to - from, one.direction) / cross(defining_.direction, one.direction) / copy
                       : dot(to - from, defining_.direction) / copy;
        else
            step = turn_between(one.kind == GRX_LINE ? one.direction : from,
                                one.kind == GRX_LINE ? other.direction : to) /
                   copy;
    }

    /// Lets the original go, and holds it by its centres and points and one radius.
    dimension &size_original() {
        // Needs a circle among the parts, since the answer is the radius dimension of the first
        // one. Points are passed over, a second circle takes its size from the relations, and
        // these are stated here because add_copy leaves them out for the original.
        dimension *size = nullptr;
        for (geometry *part : instances[0]) {
            if (part->kind == GRX_POINT)
                continue;
            drawing.fix(*part);
            if (part->kind != GRX_CIRCLE)
                continue;
            drawing.fix(centre_of(*part));
            size = size ? size : &drawing.add(GRX_RADIUS, {part}, part->radius);
        }
        for (const relation &stated : outline_.relations)
            drawing.add(stated.type, {instances[0][stated.first], instances[0][stated.second]});
        return *size;
    }

    geometry &defining() { return defining_; }
    /// What the dimension must say for the step.
    double wanted_measure() const {
        // Between centres or points the measure is the straight distance, in a ring the chord:
        // (10, 1) turned by 0.7 about the origin moves 2 * 10.05 * sin(0.35) = 6.89. Lines in a
        // row are measured at right angles, so a step of 4 gives 4 * 0.8 = 3.2 for the direction
        // (0.6, 0.8). In a ring, lines give the angle itself.
        const figure one = image(first_measured_, 0), other = image(second_measured_, 0);
        const vector2 gap = other.position - one.position;
        if (one.kind != GRX_LINE)
            return gap.length();
        return layout_ == layout::row ? std::abs(cross(gap, one.direction))
                                      : (second_measured_ - first_measured_) * step;
    }

    void expect_images() const {
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
        for (int copy = 1; copy < copies; ++copy)
            for (std::size_t part = 0; part < outline_.parts.size(); ++part)
                EXPECT_LT(difference(*instances[copy][part], image(copy, part)), drawing.tolerance())
                    << "part " << part << " of copy " << copy;
    }

    void expect_status(g_status_code wanted) const {
        for (int copy = 1; copy < copies; ++copy)
            for (const geometry *part : instances[copy])
                EXPECT_EQ(drawing.status(*part), wanted) << "copy " << copy;
    }

    sketch drawing;
    std::vector<std::vector<geometry *>> instances;

private:
    // Called while the members are initialised: it reads layout_ and uses drawing, so both have to
    // be declared above defining_.
    geometry &add_defining() {
        return drawing.fix(layout_ == layout::row ? drawing.line({0, -3}, {1, 0}) : drawing.point({0, 0}));
    }

    void add_copy(int copy) {
        // Five steps of 144 degrees would close the ring as well, so the copies are drawn near 72
        // degrees, signed by sense_, to settle which solution is meant.
        const double rough = layout_ == layout::closed_ring ? 2.0 * std::numbers::pi / copies : 0.66;
        std::vector<geometry *> &parts = instances.emplace_back();
        for (const figure &original : outline_.parts) {
            figure drawn = layout_ == layout::row ? moved_figure(original, {3.9 * copy, 0})
                                                  : moved_figure(original, {}, sense_ * rough * copy);
            if (copy > 0)
                drawn = moved_figure(drawn, {0.02, -0.03}, 0.01);
            parts.push_back(&drawing.add(drawn));
            if (copy == 0)
                drawing.fix(*parts.back());
        }
        if (copy > 0)
            for (const relation &stated : outline_.relations)
                drawing.add(stated.type, {parts[stated.first], parts[stated.second]});
    }

    // Adds a new concentric point on every call, except for a point, which is its own centre.
    // Lines are handled apart by the callers.
    geometry &centre_of(geometry &instance) {
        if (instance.kind == GRX_POINT)
            return instance;
        geometry &centre = drawing.point(instance.position);
        drawing.add(GRX_CONCENTRIC, {&centre, &instance});
        return centre;
    }

    const outline &outline_;
    layout layout_;
    double sense_;
    geometry &defining_;
    geometry &pattern_;
    dimension *measured_ = nullptr;
    int first_measured_ = 0;
    int second_measured_ = 1;
};

// Runs the check for 6 outlines, 3 layouts and 2 ties, 36 ways in all. A return inside the check
// skips just that way. The trace lives until the call ends, so each failure names its way.
template <class Check>
void for_each_way(Check check) {
    for (const outline &drawn : outlines)
        for (const layout shape : {layout::row, layout::open_ring, layout::closed_ring})
            for (const tied_to tie : {tied_to::original, tied_to::previous}) {
                SCOPED_TRACE(
                    std::string(drawn.name) +
                    (shape == layout::row         ? " in a row"
                     : shape == layout::open_ring ? " in an open ring"
                                                  : " in a closed ring") +
                    (tie == tied_to::original ? ", tied to the original" : ", each tied to the last"));
                check(drawn, shape, tie);
            }
}

TEST(patterned_figures, follow_a_step_between_any_two_and_what_defines_the_pattern) {
    for_each_way([](const outline &drawn, layout shape, tied_to tie) {
        if (shape == layout::closed_ring)
            return;
        for (const auto &[first, second] : {std::pair(0, 1), {0, 3}, {1, 2}, {1, 4}}) {
            SCOPED_TRACE("measured from " + std::to_string(first) + " to " + std::to_string(second));
            patterned_outline pattern(drawn, shape, tie);
            pattern.dimension_step(first, second);
            pattern.drawing.engine().evaluate();
            pattern.expect_images();
            pattern.expect_status(G_WELL_DEFINED);

            // In a ring this makes 0.805; three steps are then 2.415, still below pi, past which a
            // chord would shrink again as the angle grows.
            pattern.change_step(1.15 * pattern.step);
            pattern.drawing.engine().re_evaluate();
            pattern.expect_images();

            // The original stays where it is while a row gets a new direction and a ring a new
            // centre. change_step() then restates the dimension for the same step, as a chord
            // about the new centre has another length.
            figure moved = pattern.defining();
            moved.position = {0.3, -0.4};
            moved.direction = {std::cos(0.1), std::sin(0.1)};
            pattern.drawing.redraw(pattern.defining(), moved);
            pattern.change_step(pattern.step);
            pattern.drawing.engine().evaluate();
            pattern.expect_images();
            pattern.expect_status(G_WELL_DEFINED);
        }
    });
}

TEST(patterned_figures, close_to_a_ring_of_their_count_in_the_sense_in_which_they_are_drawn) {
    for_each_way([](const outline &drawn, layout shape, tied_to tie) {
        if (shape != layout::closed_ring)
            return;
        for (const double sense : {1.0, -1.0}) {
            patterned_outline pattern(drawn, shape, tie, sense);
            // Only the expectation for image() is set here; the drawing gets no dimension, and the
            // ring closes by its ties alone.
            pattern.step = sense * 2.0 * std::numbers::pi / copies;
            pattern.drawing.engine().evaluate();
            pattern.expect_images();
            pattern.expect_status(G_WELL_DEFINED);
            figure moved = pattern.defining();
            moved.position = {0.5, -0.3};
            pattern.drawing.redraw(pattern.defining(), moved);
            pattern.drawing.engine().evaluate();
            pattern.expect_images();
            pattern.expect_status(G_WELL_DEFINED);
        }
    });
}

TEST(patterned_figures, follow_a_drag_of_any_of_them_where_nothing_gives_the_step) {
    for_each_way([](const outline &drawn, layout shape, tied_to tie) {
        if (shape == layout::closed_ring)
            return;
        for (int dragged = 1; dragged < copies; ++dragged) {
            SCOPED_TRACE("dragging copy " + std::to_string(dragged));
            patterned_outline pattern(drawn, shape, tie);
            pattern.drawing.engine().evaluate();
            // Nothing dimensions the step, so it is read off the dragged copy, and the other
            // copies have to agree with it.
            pattern.take_step_from(dragged);
            pattern.expect_images();
            pattern.expect_status(G_UNDER_DEFINED);

            geometry &pulled = *pattern.instances[dragged][0];
            const double step_before = pattern.step;
            const motion_matrix pull = shape == layout::row ? motion({0.4, 0.0}) : motion({}, 0.1);
            EXPECT_GE(pattern.drawing.drag(pulled, pull), 0);
            pattern.take_step_from(dragged);
            // Catches a drag that moves nothing. If copy 4 follows its pull, the step changes by a
            // quarter of it, 0.1 in a row and 0.025 in a ring, both above 0.01.
            EXPECT_GT(std::abs(pattern.step - step_before), 0.01);
            pattern.expect_images();
        }
    });
}

TEST(patterned_figures, take_the_size_of_the_original) {
    for_each_way([](const outline &drawn, layout shape, tied_to tie) {
        // Leaves circle, slot and tooth, the outlines for which size_original() has a radius to
        // return.
        if (drawn.parts[0].kind != GRX_CIRCLE)
            return;
        patterned_outline pattern(drawn, shape, tie);
        dimension &size = pattern.size_original();
        if (shape == layout::closed_ring)
            pattern.step = 2.0 * std::numbers::pi / copies;
        else
            pattern.dimension_step(0, 2);
        for (const double radius : {0.45, 0.6}) {
            pattern.drawing.set_value(size, radius);
            pattern.drawing.engine().re_evaluate();
            // expect_images() compares with the original only, so this ties the size of the last
            // copy to the dimension itself.
            EXPECT_NEAR(pattern.instances[copies - 1][0]->radius, radius, 1e-6);
            pattern.expect_images();
            pattern.expect_status(G_WELL_DEFINED);
        }
    });
}

} // namespace
} // namespace sketch_solver::test
