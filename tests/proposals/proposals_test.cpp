#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>
#include <set>
#include <sstream>

namespace sketch_solver::test {
namespace {

constexpr int all_types = 1023;

class proposals : public testing::Test {
protected:
    /// A and the first side are fixed; five freedoms are left, or two when it is `square`.
    void draw_rectangle(bool square) {
        const vector2 places[4] = {{0, 0}, {100, 0}, {100, 50}, {0, 50}};
        for (int i = 0; i < 4; ++i)
            corners[i] = &drawing.add({GRX_POINT, places[i]}, std::string(1, static_cast<char>('A' + i)));
        for (int i = 0; i < 4; ++i) {
            sides[i] = &drawing.add({GRX_LINE, places[i], places[(i + 1) % 4] - places[i]},
                                    std::string(1, static_cast<char>('1' + i)));
            drawing.add(GRX_COINCIDENT, {corners[i], sides[i]});
            drawing.add(GRX_COINCIDENT, {corners[(i + 1) % 4], sides[i]});
        }
        drawing.fix(*corners[0]);
        drawing.fix(*sides[0]);
        if (square) {
            drawing.add(GRX_PERPENDICULAR, {sides[0], sides[1]});
            drawing.add(GRX_PERPENDICULAR, {sides[0], sides[3]});
            drawing.add(GRX_PARALLEL, {sides[0], sides[2]});
        }
        engine.evaluate();
    }

    /// The names of the ends of each dimension that was taken, sorted within it.
    std::string taken() const {
        std::string text;
        for (const dimension *added : drawing.proposals.added) {
            std::multiset<std::string> names;
            for (const geometry *end : added->ends)
                names.insert(end->name);
            for (const std::string &name : names)
                text += name;
            text += ' ';
        }
        return text;
    }

    void expect_usable() {
        engine.evaluate();
        EXPECT_EQ(drawing.breach_after_solve(), "");
        EXPECT_EQ(drawing.untold_status(), "");
        const auto live = std::ranges::count(drawing.dimensions(), false, &dimension::erased);
        EXPECT_EQ(engine.list_d_nodes(0, nullptr, nullptr, nullptr) +
                      engine.list_r_nodes(0, nullptr, nullptr, nullptr),
                  live);
    }

    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry *corners[4] = {};
    geometry *sides[4] = {};
};

TEST_F(proposals, come_in_the_order_of_their_weights) {
    draw_rectangle(false);
    int weighed = 0;
    drawing.proposals.weight = [&](dimension_type_code, const geometry *, const geometry *second) {
        EXPECT_TRUE(drawing.proposals.added.empty());
        ++weighed;
        return second->kind == GRX_POINT ? 2.0 : 1.0;
    };
    EXPECT_EQ(engine.autodimension(), GRX_AUTODIM_COMPLETED);
    EXPECT_EQ(taken(), "AC AB AD BC CD ");
    EXPECT_EQ(weighed, 20);
    EXPECT_EQ(drawing.untold_status(), "");
}

TEST_F(proposals, are_not_made_where_the_weight_is_negative_or_no_number) {
    draw_rectangle(true);
    drawing.proposals.weight = [&](dimension_type_code, const geometry *first, const geometry *second) {
        return first->kind == GRX_LINE ? -1.0 : second->kind == GRX_LINE ? std::nan("") : 0.0;
    };
    engine.autodimension();
    EXPECT_EQ(taken(), "AC AB ");
}

TEST_F(proposals, that_are_refused_leave_nothing_behind) {
    draw_rectangle(true);
    int offered = 0;
    drawing.proposals.accepts = [&](dimension &) { return ++offered < 0; };
    drawing.records_calls = true;
    for (const int expected : {16, 32}) {
        EXPECT_EQ(engine.autodimension(), GRX_AUTODIM_COMPLETED);
        EXPECT_EQ(offered, expected);
    }
    engine.evaluate();
    EXPECT_TRUE(drawing.calls.empty());
    expect_usable();
}

TEST(loose_circles, get_one_dimension_for_each_freedom) {
    struct {
        std::vector<vector2> fixed_points;
        std::vector<vector2> centres;
    } const cases[] = {{{{0, 0}, {70, 3}}, {{13, 21}, {37, 45}, {62, 19}, {88, 52}, {21, 77}}},
                       {{}, {{0, 0}, {20, 0}, {40, 0}, {60, 0}, {30, 25}}}};
    for (const auto &[fixed_points, centres] : cases)
        for (const int refused_turn : {1000, 3, 2}) {
            sketch drawing;
            std::vector<geometry *> circles;
            for (const vector2 place : fixed_points)
                drawing.fix(drawing.point(place));
            for (const vector2 centre : centres)
                circles.push_back(&drawing.circle(centre, 5));
            int offered = 0;
            drawing.proposals.accepts = [&](const dimension &) { return ++offered % refused_turn != 0; };
            drawing.engine().evaluate();
            drawing.engine().autodimension();
            // Without fixed geometry they can still move as one.
            EXPECT_EQ(drawing.proposals.added.size(), 3 * circles.size() - (fixed_points.empty() ? 3 : 0))
                << refused_turn;
            EXPECT_EQ(drawing.untold_status(), "");
            drawing.engine().evaluate();
            EXPECT_EQ(drawing.breach_after_solve(), "");
            for (const geometry *circle : circles)
                EXPECT_EQ(drawing.status(*circle) == G_WELL_DEFINED, !fixed_points.empty()) << refused_turn;
        }
}

TEST(a_profile, gets_all_its_dimensions_whichever_way_it_is_turned) {
    for (int degrees = 0; degrees < 360; degrees += 5) {
        const double angle = degrees * std::numbers::pi / 180;
        const vector2 along{std::cos(angle), std::sin(angle)}, up{-along.y, along.x};
        std::vector<vector2> places;
        for (const auto &[x, y] : {vector2{0, 0}, {68, 0}, {68, 10}, {10, 10}, {10, 50}, {0, 50}})
            places.push_back(x * along + y * up);

        sketch drawing;
        std::vector<geometry *> corners, sides;
        for (const vector2 place : places)
            corners.push_back(&drawing.point(place));
        for (std::size_t i = 0; i < places.size(); ++i) {
            const std::size_t next = (i + 1) % places.size();
            sides.push_back(&drawing.line(places[i], places[next] - places[i]));
            drawing.add(GRX_COINCIDENT, {corners[i], sides[i]});
            drawing.add(GRX_COINCIDENT, {corners[next], sides[i]});
        }
        for (std::size_t i = 1; i < sides.size(); ++i)
            drawing.add(GRX_PERPENDICULAR, {sides[i], sides[i - 1]});
        drawing.fix(*corners[0]);
        drawing.fix(*sides[0]);

        drawing.engine().evaluate();
        drawing.engine().autodimension();
        EXPECT_EQ(drawing.proposals.added.size(), 4u) << degrees;
    }
}

TEST_F(proposals, are_limited_by_masks) {
    const double across[2] = {0, 3};
    const auto by_mask = [&](const char *expected, const auto &add_masks) {
        for (dimension *added : std::exchange(drawing.proposals.added, {}))
            drawing.erase(*added);
        engine.evaluate();
        add_masks();
        EXPECT_EQ(engine.autodimension(), GRX_AUTODIM_COMPLETED);
        EXPECT_EQ(taken(), expected);
        expect_usable();
    };
    draw_rectangle(true);
    g_node *const some[2] = {corners[1]->handle, corners[2]->handle}, *const others[2] = {corners[2]->handle,
                                                                                          corners[3]->handle};

    by_mask("AC AB ", [&] {
        engine.add_autodimension_mask(GRX_ADG_POINT, GRX_ADG_POINT, GRX_ADD_DISTANCE, GRX_ADM_ALL);
    });
    by_mask("BC ", [&] {
        engine.add_autodimension_mask(GRX_ADG_ALL, GRX_ADG_ALL, GRX_ADD_ALL, GRX_ADM_INTER_G, 2, some);
    });
    by_mask("BC CD ", [&] {
        engine.add_autodimension_mask(GRX_ADG_ALL, GRX_ADG_ALL, GRX_ADD_DISTANCE, GRX_ADM_BETWEEN_PAIRS, 2,
                                      some, others);
    });
    by_mask("1C 4C ", [&] {
        engine.add_autodimension_mask(GRX_ADG_LINE, GRX_ADG_POINT, GRX_ADD_DISTANCE, GRX_ADM_FROM_G, 1,
                                      others);
    });
    by_mask("", [&] { engine.add_autodimension_mask(GRX_ADG_ALL, GRX_ADG_ALL, GRX_ADD_RADII, GRX_ADM_ALL); });
    by_mask("AC AC ", [&] {
        for (const autodim_dimension code : {GRX_ADD_DIRECTED_PARALLEL, GRX_ADD_DIRECTED_PERPENDICULAR})
            engine.add_autodimension_mask(GRX_ADG_POINT, GRX_ADG_POINT, code, GRX_ADM_ALL, 0, nullptr,
                                          nullptr, nullptr, sides[0]->handle);
    });
    EXPECT_EQ(drawing.proposals.added[0]->direction_kind, GRX_PERPENDICULAR_TO_LINE);
    EXPECT_NEAR(drawing.proposals.added[0]->value, 50, 1e-9);
    by_mask("BC ", [&] {
        engine.add_autodimension_mask(GRX_ADG_POINT, GRX_ADG_POINT, GRX_ADD_DIRECTED_PERPENDICULAR,
                                      GRX_ADM_INTER_G, 2, some, nullptr, across);
    });
    by_mask("13 24 ", [] {});
}

TEST_F(proposals, are_found_by_no_enquiry_until_they_are_added) {
    const geometry &wheel = drawing.circle({0, 0}, 5);
    drawing.point({20, 0});
    int offered = 0;
    drawing.proposals.accepts = [&](const dimension &) {
        d_node *dimensions[9];
        r_node *radii[9];
        EXPECT_EQ(engine.get_d_of_g(wheel.handle, 9, dimensions, nullptr), 0);
        EXPECT_EQ(engine.get_r_of_g(wheel.handle, 9, radii, nullptr), 0);
        return ++offered < 0;
    };
    engine.evaluate();
    engine.autodimension();
    EXPECT_GE(offered, 2); // its radius, and at least one distance
}

TEST_F(proposals, may_be_answered_with_further_dimensions) {
    draw_rectangle(false);
    int offered = 0;
    dimension *width = nullptr;
    drawing.proposals.accepts = [&](dimension &proposed) {
        EXPECT_FALSE(drawing.add(proposed).erased);
        if (offered++ == 0)
            width = &drawing.distance(*corners[0], *corners[1], 100);
        return false;
    };
    engine.autoconstrain(1e-3, 1e-3, AUTOCONSTRAIN_PERPENDICULAR);
    EXPECT_EQ(std::exchange(offered, 0), 4);
    EXPECT_FALSE(width->erased);
    EXPECT_EQ(drawing.untold_status(), "");
    drawing.erase(*width);
    expect_usable();

    engine.autodimension(); // of the height, after which nothing is loose
    EXPECT_EQ(offered, 1);
    EXPECT_EQ(drawing.untold_status(), "");
    expect_usable();
    EXPECT_EQ(drawing.status(*corners[3]), G_WELL_DEFINED);
}

TEST_F(proposals, follow_symmetries_where_a_mask_says_so) {
    geometry &axis = drawing.fix(drawing.add({GRX_LINE, {0, 0}, {0, 1}}, "M"));
    geometry &a = drawing.add({GRX_POINT, {-5, 3}}, "A"), &b = drawing.add({GRX_POINT, {5, 3}}, "B");
    geometry &erased = drawing.point({9, 9});
    drawing.add(GRX_SYMMETRIC, {&a, &b, &axis});
    engine.add_autodimension_mask(GRX_ADG_ALL, GRX_ADG_ALL, GRX_ADD_DISTANCE, GRX_ADM_FROM_G, 1,
                                  &erased.handle);
    engine.add_autodimension_mask(GRX_ADG_LINE, GRX_ADG_POINT, GRX_ADD_DISTANCE, GRX_ADM_FROM_SYMMETRY_AXES,
                                  1, &erased.handle);
    engine.add_autodimension_mask(GRX_ADG_POINT, GRX_ADG_POINT, GRX_ADD_DISTANCE, GRX_ADM_SYMMETRIC_PAIRS);
    EXPECT_EQ(engine.autodimension(), GRX_AUTODIM_NOT_EVALUATED);
    drawing.erase(erased);
    engine.evaluate();
    engine.autodimension();
    EXPECT_EQ(taken(), "AB ");
    drawing.erase(*drawing.proposals.added[0]);
    engine.evaluate();
    engine.add_autodimension_mask(GRX_ADG_LINE, GRX_ADG_POINT, GRX_ADD_DISTANCE, GRX_ADM_FROM_SYMMETRY_AXES);
    engine.autodimension();
    EXPECT_EQ(taken(), "AB BM ");
}

TEST_F(proposals, survive_an_application_that_misbehaves) {
    static bool aborts;
    frustum_functions table = sketch::callbacks();
    table.abort = [] { return static_cast<int>(aborts); };
    engine.register_frustum_functions(&table);
    engine.set_option(GRX_OP_ABORT_ON);
    aborts = false;
    draw_rectangle(false);
    drawing.circle({10, 10}, 10);

    const std::function<bool(dimension &)> answers[] = {
        [&](dimension &proposed) {
            return std::swap(proposed.ends.front(), proposed.ends.back()), proposed.ends.size() > 1;
        },
        [&](dimension &proposed) { return (proposed.value += 1) && proposed.has_value(); },
        [&](dimension &) { return drawing.erase(*corners[2]), engine.evaluate() != GRX_NOT_EVAL; },
        [&](dimension &) { return !(aborts = true); },
        [&](dimension &) -> bool { throw std::runtime_error("from the application"); }};
    const std::function<void()> operations[] = {
        [&] { engine.autodimension(); }, [&] { engine.autoconstrain(1e-3, 1e-3, AUTOCONSTRAIN_TANGENT); },
        [&] { engine.deduce_constraints0(1e-3, 1e-3, GRX_NORMAL); }};
    for (const auto &answer : answers)
        for (const auto &operation : operations) {
            engine.evaluate();
            drawing.proposals.accepts = answer;
            try {
                operation();
            } catch (const std::runtime_error &) {
            }
            aborts = false;
            EXPECT_EQ(taken(), "");
            engine.evaluate();
            EXPECT_FALSE(corners[2]->erased);
            EXPECT_EQ(drawing.breach_after_solve(), "");
            EXPECT_EQ(engine.list_d_nodes(0, nullptr, nullptr, nullptr), 8);
        }
    drawing.proposals.accepts = nullptr;
    EXPECT_EQ(engine.autodimension(), GRX_AUTODIM_COMPLETED);
    EXPECT_EQ(drawing.proposals.added.size(), 8u);
}

TEST(a_drawing_that_contradicts_itself, ends_the_search_for_dimensions_soon) {
    std::istringstream text(R"(
        line axis 0 0 0 1 fixed
        point origin 0 0 fixed
        line k 38.5 -12.5 11.9 1.8
        line l 51.5 8.6 -17.3 3.7
        line m 28.9 25.6 3.3 15.4
        line n 17.1 48.9 -9.9 -9.1
        circle A 17.1 13.3 17.1
        circle B -78.6 -153.6 224
        circle C -8.8 15.7 34.9
        circle D -7.8 9.2 28.3
        point p 34.2 12.3
        point q 28.9 25.6
        point r 32.2 41
        point s 17.1 48.9
        coincident l p
        coincident A p
        coincident A q
        coincident m q
        coincident m r
        coincident n s
        coincident B r
        coincident B s
        tangent k D
        tangent m C
        tangent k C
        tangent C D
        evaluate
        autodimension)");
    static int polls;
    polls = 0;
    frustum_functions table = sketch::callbacks();
    table.abort = [] { return ++polls, 0; };
    sketch_runner runner(text);
    runner.on_creation = [&table](sketch &drawing) {
        drawing.engine().register_frustum_functions(&table);
        drawing.engine().set_option(GRX_OP_ABORT_ON);
    };
    EXPECT_FALSE(runner.run());
    EXPECT_GT(runner.drawing().proposals.added.size(), 10u);
    EXPECT_LT(polls, 20000);
}

TEST_F(proposals, take_any_tolerance) {
    draw_rectangle(false);
    drawing.circle({10, 10.1}, 10);
    for (const double tolerance : {-1.0, 0.0, std::nan(""), 1e30, std::numeric_limits<double>::infinity()}) {
        engine.autoconstrain(tolerance, tolerance, all_types);
        expect_usable();
        EXPECT_TRUE(std::ranges::all_of(drawing.proposals.added, [&](const dimension *d) {
            return drawing.status(*d) == D_SOLVED;
        })) << tolerance;
    }
    drawing.proposals.accepts = [](dimension &) { return false; };
    for (int type = -1; type < 22; ++type) {
        EXPECT_EQ(
            engine.deduce_constraints0(std::nan(""), std::nan(""), static_cast<dimension_type_code>(type)),
            0);
        engine.deduce_constraints1(1e30, 1e30, static_cast<dimension_type_code>(type), sides[1]->handle);
    }
    expect_usable();
}

TEST_F(proposals, of_constraints_keep_to_the_given_lists) {
    geometry *lines[4];
    for (int i = 0; i < 4; ++i)
        lines[i] = &drawing.add({GRX_LINE, {0, 10.0 * i}, {1, 1e-4 * i}}, std::to_string(i));
    g_node *const focus[] = {lines[2]->handle}, *const considered[] = {lines[1]->handle, lines[2]->handle,
                                                                       lines[3]->handle};
    engine.autoconstrain(1e-3, 1e-3, AUTOCONSTRAIN_PARALLEL, focus, 1, considered, 3);
    ASSERT_EQ(drawing.proposals.added.size(), 2u);
    for (const dimension *added : drawing.proposals.added) {
        EXPECT_EQ(added->ends[0], lines[2]);
        EXPECT_NE(added->ends[1], lines[0]);
    }
    engine.autoconstrain(1e-3, 1e-3, AUTOCONSTRAIN_PARALLEL, nullptr, 0, nullptr, 0, &lines[3]->handle, 1);
    EXPECT_EQ(drawing.proposals.added.back()->ends, (std::vector{lines[3], lines[0]}));
    expect_usable();
}

/// Points, lines and circles on a coarse grid satisfy many relations by chance, and miss all others by far.
class drawing_on_grid {
public:
    explicit drawing_on_grid(unsigned seed) {
        std::mt19937 random(seed);
        const auto step = [&random](unsigned count) { return static_cast<double>(random() % count); };
        const vector2 directions[] = {{1, 0}, {0, -1}, {-1, 0}, {std::sqrt(0.5), std::sqrt(0.5)}};
        while (all.size() < 14) {
            const figure drawn{static_cast<geometry_type_code>(all.size() % 3),
                               {step(5), step(5)},
                               directions[random() % 4],
                               1 + step(2)};
            if (std::ranges::none_of(all, [&](const geometry *g) { return holds(GRX_IDENTICAL, *g, drawn); }))
                all.push_back(&drawing.add(drawn));
        }
        drawing.proposals.accepts = [this](dimension &d) { return reported.push_back(d.ends), false; };
    }

    static bool is_zero(double value) { return std::abs(value) < 1e-9; }

    /// Between centres and lines; NaN for lines that cross.
    static double apart(const figure &a, const figure &b) {
        if (a.kind == GRX_LINE && b.kind == GRX_LINE && !is_zero(cross(a.direction, b.direction)))
            return std::nan("");
        const vector2 offset = b.position - a.position;
        return a.kind == GRX_LINE   ? std::abs(cross(a.direction, offset))
               : b.kind == GRX_LINE ? apart(b, a)
                                    : offset.length();
    }

    static bool holds(dimension_type_code type, const figure &a, const figure &b) {
        if (b.kind < a.kind)
            return holds(type, b, a);
        const double gap = apart(a, b), r = a.kind == GRX_CIRCLE ? a.radius : 0,
                     s = b.kind == GRX_CIRCLE ? b.radius : 0;
        const bool are_lines = a.kind == GRX_LINE && b.kind == GRX_LINE;
        switch (type) {
        case GRX_IDENTICAL:
            return a.kind == b.kind && is_zero(gap) && r == s;
        case GRX_PARALLEL:
            return are_lines && is_zero(cross(a.direction, b.direction));
        case GRX_PERPENDICULAR:
            return are_lines && is_zero(dot(a.direction, b.direction));
        case GRX_CONCENTRIC:
            return a.kind != GRX_LINE && b.kind != GRX_LINE && is_zero(gap);
        case GRX_EQUAL_RADIUS:
            return r > 0 && r == s;
        case GRX_COINCIDENT:
            return a.kind == GRX_POINT && b.kind != GRX_POINT && is_zero(gap - s);
        default:
            return a.kind != GRX_POINT && s > 0 && (is_zero(gap - r - s) || is_zero(gap - std::abs(r - s)));
        }
    }

    sketch drawing;
    std::vector<geometry *> all;
    std::vector<std::vector<geometry *>> reported;
};

TEST(deduction, reports_what_holds_between_two_geometries_and_nothing_else) {
    for (unsigned seed = 0; seed < 25; ++seed)
        for (const dimension_type_code type : {GRX_PARALLEL, GRX_PERPENDICULAR, GRX_CONCENTRIC,
                                               GRX_EQUAL_RADIUS, GRX_COINCIDENT, GRX_TANGENT}) {
            drawing_on_grid grid(seed);
            dimension_system &engine = grid.drawing.engine();
            const bool forms_classes =
                type == GRX_PARALLEL || type == GRX_CONCENTRIC || type == GRX_EQUAL_RADIUS;
            std::size_t expected = 0;
            for (std::size_t i = 0; i < grid.all.size(); ++i) {
                int partners = 0, earlier = 0;
                for (std::size_t j = 0; j < grid.all.size(); ++j) {
                    const bool holds = i != j && grid.holds(type, *grid.all[i], *grid.all[j]);
                    EXPECT_EQ(engine.deduce_constraints2(1e-3, 1e-3, type, grid.all[i]->handle,
                                                         grid.all[j]->handle),
                              holds)
                        << seed << ' ' << type;
                    partners += holds;
                    earlier += holds && j < i;
                }
                EXPECT_EQ(engine.deduce_constraints1(1e-3, 1e-3, type, grid.all[i]->handle), partners)
                    << seed << ' ' << type;
                expected += static_cast<std::size_t>(forms_classes ? std::min(earlier, 1) : earlier);
            }

            grid.reported.clear();
            engine.deduce_constraints0(1e-3, 1e-3, type);
            // Only the leaders of two classes of parallels are called perpendicular.
            EXPECT_EQ(grid.reported.size(),
                      type == GRX_PERPENDICULAR ? std::min<std::size_t>(expected, 1) : expected)
                << seed << ' ' << type;
            for (const auto &ends : grid.reported)
                EXPECT_TRUE(grid.holds(type, *ends[0], *ends[1]));
        }
}

TEST(deduction, finds_mirror_images_middles_and_equal_distances) {
    for (unsigned seed = 0; seed < 25; ++seed) {
        drawing_on_grid grid(seed);
        dimension_system &engine = grid.drawing.engine();
        std::vector<geometry *> points;
        std::ranges::copy_if(grid.all, std::back_inserter(points),
                             [](const geometry *g) { return g->kind == GRX_POINT; });
        const geometry &axis = *grid.all[1], &middle = *points[0];
        for (const geometry *a : points) {
            int images = 0, as_far = 0;
            for (const geometry *b : points) {
                const vector2 sum = a->position + b->position - 2.0 * axis.position;
                const bool is_image = a != b &&
                                      grid.is_zero(dot(a->position - b->position, axis.direction)) &&
                                      grid.is_zero(cross(sum, axis.direction));
                const bool is_as_far = a != b && a != &middle && b != &middle &&
                                       grid.is_zero(grid.apart(*a, middle) - grid.apart(*b, middle));
                EXPECT_EQ(
                    engine.deduce_constraints3(1e-3, 1e-3, GRX_SYMMETRIC, axis.handle, a->handle, b->handle),
                    is_image);
                EXPECT_EQ(
                    engine.deduce_constraints3(1e-3, 1e-3, GRX_MIDPOINT, middle.handle, a->handle, b->handle),
                    is_as_far);
                if (a != b) {
                    EXPECT_EQ(engine.deduce_constraints4(1e-3, 1e-3, GRX_EQUAL_DISTANCE, a->handle,
                                                         middle.handle, b->handle, middle.handle),
                              is_as_far);
                }
                images += is_image;
                as_far += is_as_far;
            }
            EXPECT_EQ(engine.deduce_constraints2(1e-3, 1e-3, GRX_SYMMETRIC, axis.handle, a->handle), images);
            EXPECT_EQ(engine.deduce_constraints2(1e-3, 1e-3, GRX_MIDPOINT, middle.handle, a->handle), as_far);
        }

        grid.reported.clear();
        engine.deduce_constraints2(1e-3, 1e-3, GRX_EQUAL_DISTANCE, points[0]->handle, points[1]->handle);
        for (const auto &ends : grid.reported)
            EXPECT_NEAR(grid.apart(*ends[2], *ends[3]), grid.apart(*points[0], *points[1]), 1e-3);
    }
}

TEST(autoconstrain, never_over_defines_a_drawing_full_of_coincidences) {
    for (unsigned seed = 0; seed < 40; ++seed) {
        drawing_on_grid grid(seed);
        grid.drawing.proposals.accepts = nullptr;
        grid.drawing.engine().autoconstrain(1e-3, 1e-3, all_types);
        EXPECT_EQ(grid.drawing.untold_status(), "") << seed;
        grid.drawing.engine().evaluate();
        EXPECT_TRUE(grid.drawing.is_solved()) << sketch_text(grid.drawing);
        grid.drawing.engine().autodimension();
        grid.drawing.engine().evaluate();
        EXPECT_TRUE(grid.drawing.is_solved()) << sketch_text(grid.drawing);
        EXPECT_EQ(grid.drawing.breach_after_solve(), "") << seed;
    }
}

} // namespace
} // namespace sketch_solver::test
