// What a sketch file cannot say of splines: their records, conditions and enquiries.

#include "tests/support/sketch.h"
#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_splines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <random>

namespace sketch_solver::test {
namespace {

// Checks the spline records that pass between application and engine: how curves are fitted, kept
// by solves, moved, enquired, updated and refused. A spline_record gathers the arrays that a
// record points to, and a list of asked conditions serves both to fill it and to measure the
// result with miss_of. The fixture's helpers ask the engine for statuses and control points, so
// the checks rest on its answers as well as on the drawn geometry. Tests that change conditions
// during a solve register a callback table, whose plain functions reach their data through static
// variables.
const std::vector<vector2> wave{{0, 0}, {2, 3}, {4, 3}, {6, 0}, {8, -1}, {10, 1}};

// The meaning of target depends on the type: a place, a derivative or a direction, or in x alone a
// length or a curvature. Conditions of type G_COI follow point instead.
struct asked {
    bs_interp_type type;
    double t;
    vector2 target{};
    const geometry *point = nullptr;
    double weight = 1.0;
};

/// A record with its arrays.
struct spline_record : spline_data {
    spline_record() {
        data_mask = GRX_BS_RIGIDITY | GRX_BS_PERIODICITY | GRX_BS_DEGREE;
        degree = 3;
    }
    // The record holds pointers into its own vectors; a copy would point into those of the other.
    spline_record(const spline_record &) = delete;

    // Makes a cubic on the interval from 0 to 3: six control points and degree 3 need 6 + 3 + 1 =
    // 10 knots. Weights and freedoms are attached, but count only once a caller sets their bits in
    // data_mask. Meant to be called once, as the places are appended.
    spline_record &with_wave() {
        data_mask |= GRX_BS_RATIONALITY | GRX_BS_KNOT_VECTOR | GRX_BS_CP_N | GRX_BS_CP_VECTORS;
        for (const vector2 place : wave)
            places.insert(places.end(), {place.x, place.y});
        // The pointers are taken after the vector has grown, since growing can move its elements.
        // Callers may then change single elements, but must set the pointer again after assigning
        // a whole array.
        cp_n = 6;
        cp_vectors = places.data();
        knot_vector = knots.data();
        cp_weights = weights.data();
        cp_freedoms = freedoms.data();
        return *this;
    }

    // Spreads the conditions over parallel arrays, one entry each and two numbers for a target. It
    // can follow with_wave, to bend a given curve, or stand alone, to have a curve made from the
    // conditions.
    spline_record &with(const std::vector<asked> &conditions, double period_end = 0.0) {
        data_mask |= GRX_BS_INTERP_N | GRX_BS_INTERP_G_NODES | GRX_BS_INTERP_VECTORS |
                     GRX_BS_INTERP_PARAMETERS | GRX_BS_INTERP_TYPES | GRX_BS_INTERP_WEIGHTS;
        for (const asked &condition : conditions) {
            types.push_back(condition.type);
            parameters.push_back(condition.t);
            targets.insert(targets.end(), {condition.target.x, condition.target.y});
            nodes.push_back(condition.point ? condition.point->handle : nullptr);
            importances.push_back(condition.weight);
        }
        // One parameter more than there are conditions, for the end of the period. It is appended
        // also for an open spline, while interp_n below counts the conditions alone.
        parameters.push_back(period_end);
        periodicity = period_end > 0.0;
        interp_n = static_cast<int>(conditions.size());
        interp_types = types.data();
        interp_parameters = parameters.data();
        interp_vectors = targets.data();
        interp_g_nodes = nodes.data();
        interp_weights = importances.data();
        return *this;
    }

    std::vector<double> knots{0, 0, 0, 0, 1, 2, 3, 3, 3, 3}, weights{1, 2, 1, 0.5, 1, 1};
    std::vector<double> places, parameters, targets, importances;
    std::vector<int> types, freedoms = std::vector<int>(6, GRX_BS_CP_FREEDOM_FIXED);
    std::vector<g_node *> nodes;
};

// Measures the curve itself and not what the engine says of it. The unit differs by type: a
// distance, a difference of vectors, or a difference of lengths or curvatures.
double miss_of(const asked &condition, const figure &spline) {
    const track_point at = spline_track(spline).at(condition.t);
    switch (condition.type) {
    case GRX_BS_ITYPE_COI:
        return (at.point - condition.target).length();
    case GRX_BS_ITYPE_G_COI:
        return (at.point - condition.point->position).length();
    case GRX_BS_ITYPE_DERIV1:
        return (at.first - condition.target).length();
    case GRX_BS_ITYPE_DERIV2:
        return (at.second - condition.target).length();
    case GRX_BS_ITYPE_DERIV1_DIR:
        // Unit vectors are compared, so the length of the target does not matter, but its sense
        // does: the opposite direction misses by 2.
        return (at.tangent() - unit_vector(condition.target)).length();
    case GRX_BS_ITYPE_DERIV1_LEN:
        return std::abs(at.first.length() - condition.target.x);
    default:
        // The signed curvature, so a bend to the wrong side is a miss as well.
        return std::abs(cross(at.first, at.second) / std::pow(at.first.length(), 3) - condition.target.x);
    }
}

class splines : public testing::Test {
protected:
    // Asks twice: first for the number of conditions, then for the statuses, once there is room
    // for them. Both pointers lead to the same array, and field decides which kind of status is
    // written there.
    std::vector<int> statuses_of(const geometry &spline, int field) {
        spline_data record{.data_mask = GRX_BS_INTERP_N};
        engine.enquire_spline(spline.handle, &record);
        std::vector<int> statuses(record.interp_n);
        record = {
            .data_mask = field, .interp_statuses = statuses.data(), .interp_d_statuses = statuses.data()};
        EXPECT_EQ(engine.enquire_spline(spline.handle, &record), GRX_BS_STATUS_OK);
        return statuses;
    }

    void expect_control_points(geometry &spline, const std::vector<vector2> &expected) {
        // The drawn copy is refreshed first, since an update may change the engine's curve without
        // a callback. A wrong size ends this helper, but not the test that called it.
        read_spline(spline, engine);
        ASSERT_EQ(spline.control_points.size(), expected.size());
        for (std::size_t i = 0; i < expected.size(); ++i)
            EXPECT_LT((spline.control_points[i] - expected[i]).length(), 2e-6) << "control point " << i;
    }

    // Asks for more than statuses: the curve must meet its conditions, and the sketch as a whole
    // must be solved and without a breach.
    void expect_held(const geometry &spline, const std::vector<asked> &conditions) {
        EXPECT_EQ(statuses_of(spline, GRX_BS_INTERP_D_STATUSES),
                  std::vector<int>(conditions.size(), D_SOLVED));
        for (const asked &condition : conditions)
            EXPECT_LT(miss_of(condition, spline), 1e-5) << "type " << condition.type << " at " << condition.t;
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }

    // Declared before engine, which refers into it.
    sketch drawing;
    dimension_system &engine = drawing.engine();
    int status = -1;
};

TEST_F(splines, evaluation_agrees_with_the_defining_recursion) {
    std::mt19937 random(5);
    // Made from the plain output of the generator, whose sequence the C++ standard lays down, so
    // the same cases arise with any library.
    const auto any = [&](double low, double high) { return low + (high - low) * (random() % 1000) / 1000.0; };
    for (int variant = 0; variant < 20; ++variant) {
        // Five degrees, each open or closed and with or without weights, make the twenty variants.
        // Variant 17, for instance, is closed, has weights and is of degree 3 with twelve control
        // points.
        const int degree = 1 + variant % 5, count = 3 * degree + 3;
        std::vector<vector2> places(count);
        std::ranges::generate(places, [&] { return vector2{any(-5, 5), any(-5, 5)}; });
        figure drawn = uniform_spline(degree, places);
        drawn.closed = variant >= 10;
        drawn.weights.resize(variant % 10 >= 5 ? count : 0);
        std::ranges::generate(drawn.weights, [&] { return any(0.3, 3.0); });
        // A closed spline has evenly spaced knots, and its last control points and weights repeat
        // the first ones, as many as the degree, so that the curve runs on smoothly over the seam.
        if (drawn.closed) {
            std::iota(drawn.knots.begin(), drawn.knots.end(), 0.0);
            std::copy_n(drawn.control_points.begin(), degree, drawn.control_points.end() - degree);
            if (!drawn.weights.empty())
                std::copy_n(drawn.weights.begin(), degree, drawn.weights.end() - degree);
        } else {
            // As many equal knots as the degree leave the curve continuous but allow its
            // derivatives to jump, which gives the two sides of a knot something to differ in.
            std::fill_n(drawn.knots.begin() + degree + 2, degree, 2.0);
        }
        const geometry &spline = drawing.add_spline(drawn, {});
        ASSERT_FALSE(spline.erased) << variant;

        const track path = spline_track(drawn);
        // A closed spline is asked beyond both ends too, where it has to repeat itself. Steps of
        // 0.25 are exact in binary, so t meets the whole-numbered knots precisely.
        const double beyond = drawn.closed ? 2.25 : 0.0;
        for (double t = path.lower - beyond; t <= path.upper + beyond; t += 0.25) {
            if (drawn.closed && t == path.upper)
                continue;
            // The recursion is taken at t for the lower side, and a little past it for the upper
            // one. The tolerance grows with that step, from 1e-10 to about 1e-5.
            for (const auto &[side, step] : {std::pair(GRX_DS_LOWER, 0.0), std::pair(GRX_DS_UPPER, 1e-9)}) {
                double found[6] = {};
                ASSERT_EQ(engine.spline_evaluator(spline.handle, t, std::min(degree, 2), side, found), 0);
                const track_point at = path.at(t + step);
                const double error = 1e-10 + 1e4 * step;
                EXPECT_LT((vector2{found[0], found[1]} - at.point).length(), error) << variant << " at " << t;
                EXPECT_LT((vector2{found[2], found[3]} - at.first).length(), error) << variant << " at " << t;
                // A curve of degree 1 was not asked for a second derivative, so the last two
                // numbers mean nothing there.
                EXPECT_TRUE(degree < 2 || (vector2{found[4], found[5]} - at.second).length() < 10.0 * error)
                    << variant << " at " << t;
            }
        }
    }
}

TEST_F(splines, enquiries_tell_the_sides_of_a_knot_apart_and_refuse_what_there_is_not) {
    g_node *spline = drawing.add_spline(spline_record().with_wave()).handle;
    double values[10], start = -1.0, end = -1.0;
    // The third derivative of a cubic is constant between knots and jumps at them. For this curve
    // it is (5, 15) from 0 to 1 and (2, 4.5) from 1 to 2, so at 1 the side decides. It stands in
    // the last two of the eight numbers written.
    ASSERT_EQ(engine.spline_evaluator(spline, 1.0, 3, GRX_DS_LOWER, values), GRX_BS_STATUS_OK);
    EXPECT_LT((vector2{values[6], values[7]} - vector2{5.0, 15.0}).length(), 1e-9);
    engine.spline_evaluator(spline, 1.0, 3, GRX_DS_UPPER, values);
    EXPECT_LT((vector2{values[6], values[7]} - vector2{2.0, 4.5}).length(), 1e-9);
    // Beyond the end of an open spline the answer is its end point, which is the last control
    // point.
    engine.spline_evaluator(spline, 5.0, 0, GRX_DS_UPPER, values);
    EXPECT_EQ((vector2{values[0], values[1]}), wave.back());
    EXPECT_EQ(engine.spline_evaluator(spline, 1.0, 4, GRX_DS_UPPER, values), GRX_STATUS_BS_BAD_DATA);
    engine.spline_parameter_limits(spline, &start, &end);
    EXPECT_EQ(std::pair(start, end), std::pair(0.0, 3.0));

    spline_record doubled;
    // Two equal knots at 1 in a cubic leave the first derivative continuous and let the second
    // jump. Hence no discontinuity of order 1 and a single one of order 2.
    doubled.with_wave().knots[5] = 1.0;
    spline = drawing.add_spline(doubled).handle;
    int count = -1;
    engine.spline_discontinuities(spline, 1, &count, nullptr);
    EXPECT_EQ(count, 0);
    engine.spline_discontinuities(spline, 2, &count, values);
    EXPECT_EQ(std::pair(count, values[0]), std::pair(1, 1.0));
    EXPECT_EQ(engine.spline_discontinuities(spline, 3, &count, values), GRX_STATUS_BS_BAD_DATA);

    g_node *nodes[6];
    // This spline has no points as nodes, so the request is refused. The mask names that field
    // alone, and degree stays 0: a refused enquiry fills in nothing, not even what it could.
    spline_data record{.data_mask = GRX_BS_DEGREE | GRX_BS_CP_G_NODES, .cp_g_nodes = nodes};
    EXPECT_EQ(engine.enquire_spline(spline, &record), GRX_STATUS_BS_BAD_DATA);
    EXPECT_EQ(std::pair(record.error_mask, record.degree), std::pair(int{GRX_BS_CP_G_NODES}, 0));
    EXPECT_EQ(engine.enquire_spline(drawing.point({}).handle, &record), GRX_BS_STATUS_NOT_A_SPLINE);
}

TEST_F(splines, a_fit_moves_the_curve_and_a_solve_the_free_points) {
    geometry &a = drawing.point({0, 0}), &b = drawing.point({4, 3}), &c = drawing.point({8, 0});
    // On a single cubic span from 0 to 2, the parameter 1 is the middle, where the curve is (P0 +
    // 3 P1 + 3 P2 + P3) / 8. With the expected control points that gives x = (24 + 8) / 8 = 4 and
    // y = 24 / 8 = 3, which is the point b.
    std::vector<asked> conditions{{GRX_BS_ITYPE_G_COI, 0, {}, &a},
                                  {GRX_BS_ITYPE_DERIV1_DIR, 0, {1, 1}},
                                  {GRX_BS_ITYPE_G_COI, 1, {}, &b},
                                  {GRX_BS_ITYPE_G_COI, 2, {}, &c}};
    geometry &spline = drawing.add_spline(spline_record().with(conditions));
    expect_control_points(spline, {{0, 0}, {3.2252698, 3.2252698}, {4.7747302, 4.7747302}, {8, 0}});
    spline_data balance{.data_mask = GRX_BS_INTERP_CON_BAL};
    engine.enquire_spline(spline.handle, &balance);
    // Four control points have eight coordinates. Three points take two each and the direction
    // takes one, so one is left.
    EXPECT_EQ(balance.interp_con_bal, 1);
    engine.evaluate();
    expect_held(spline, conditions);
    // The fit has already met the conditions, so the solve has no reason to move the points.
    EXPECT_LT((b.position - vector2{4, 3}).length(), 1e-6);
    for (const geometry *g : {&a, &b, &c, &spline})
        EXPECT_EQ(drawing.status(*g), G_UNDER_DEFINED);

    // Static, because the callback below is a plain function pointer and its lambda can capture
    // nothing. Two numbers belong to each condition, so indices 2 and 3 are the direction.
    static double targets[8];
    targets[2] = 0.0, targets[3] = 1.0;
    static spline_data update;
    update = {.data_mask = GRX_BS_INTERP_VECTORS, .interp_vectors = targets};
    ASSERT_EQ(engine.update_spline(spline.handle, &update), GRX_BS_STATUS_OK);
    // The direction now points straight up, so the second control point lies above the first. The
    // curve still passes through b: 3 * (5.8411905 + 2.1588095) / 8 = 3.
    expect_control_points(spline, {{0, 0}, {0, 5.8411905}, {8, 2.1588095}, {8, 0}});

    frustum_functions table = sketch::callbacks();
    // The engine calls this during a solve, to let the application bring its conditions up to
    // date. The update is made from within that call.
    table.spline_update = [](void *g, int fields) {
        EXPECT_EQ(fields, GRX_BS_INTERP_VECTORS);
        dimension_system &caller = static_cast<sketch *>(current_application_pointer())->engine();
        EXPECT_EQ(caller.update_spline(static_cast<geometry *>(g)->handle, &update), GRX_BS_STATUS_OK);
    };
    engine.register_frustum_functions(&table);
    for (const double x : {0.5, 0.8}) {
        // The inner assignment sets the number that the callback will hand over, and the same
        // value goes into the expectation.
        conditions[1].target = {targets[2] = x, 1.0};
        engine.re_evaluate();
        expect_held(spline, conditions);
    }
}

TEST_F(splines, every_kind_of_condition_is_fitted_and_then_kept_by_a_solve) {
    // Zero makes the spline open, 5.0 closes it with a period of five. Both stay in the same
    // sketch, so the second solve has the first spline in it as well.
    for (const double period_end : {0.0, 5.0}) {
        geometry &pulled = drawing.point({4, 4});
        const std::vector<asked> conditions{
            {GRX_BS_ITYPE_COI, 0, {0, 0}},        {GRX_BS_ITYPE_DERIV1, 0, {3, -1}},
            {GRX_BS_ITYPE_COI, 1, {4, 0}},        {GRX_BS_ITYPE_DERIV1_DIR, 1, {1, 1}},
            {GRX_BS_ITYPE_G_COI, 2, {}, &pulled}, {GRX_BS_ITYPE_CURVATURE, 2, {0.4, 0}},
            {GRX_BS_ITYPE_COI, 3, {0, 5}},        {GRX_BS_ITYPE_DERIV1_LEN, 3, {4, 0}},
            {GRX_BS_ITYPE_COI, 4, {-2, 2}},       {GRX_BS_ITYPE_DERIV2, 4, {1, -1}}};
        geometry &spline = drawing.add_spline(spline_record().with(conditions, period_end), {}, &status);
        ASSERT_EQ(status, GRX_BS_STATUS_OK);
        for (const asked &condition : conditions)
            EXPECT_LT(miss_of(condition, spline), 1e-5) << "type " << condition.type;

        // The point is drawn about 8.49 away from (10, 10), so a distance of 8 forces it to move,
        // and the spline has to follow without giving up its other conditions.
        drawing.distance(pulled, drawing.fix(drawing.point({10, 10})), 8.0);
        engine.evaluate();
        expect_held(spline, conditions);
        // The first three control points of a closed cubic are repeated at the end, and a solve
        // must keep them exactly equal.
        for (int i = 0; spline.closed && i < 3; ++i)
            EXPECT_EQ(spline.control_points[i], spline.control_points.end()[i - 3]);
    }
}

TEST_F(splines, each_kind_of_condition_bends_splines_of_every_degree_with_and_without_weights) {
    // Turns a vector and lengthens it slightly, by the factor sqrt(1 + by * by). A direction
    // condition ignores the lengthening.
    const auto turned = [](vector2 v, double by) { return v + by * v.perpendicular(); };
    for (const int degree : {2, 3, 4, 5}) {
        for (const bool rational : {false, true}) {
            figure drawn = uniform_spline(degree, wave);
            drawn.weights = rational ? std::vector<double>{1, 2, 1, 0.5, 1, 1} : std::vector<double>{};
            const track path = spline_track(drawn);
            for (const double t : {path.lower, 0.6, path.upper}) {
                const track_point at = path.at(t);
                const double bend = cross(at.first, at.second) / std::pow(at.first.length(), 3);
                // The targets are set a little off what the curve has at t, so each condition has
                // to bend it and yet has a solution nearby.
                for (const asked &condition : {asked{GRX_BS_ITYPE_COI, t, at.point + vector2{0.3, -0.2}},
                                               {GRX_BS_ITYPE_DERIV1, t, turned(1.2 * at.first, 0.3)},
                                               {GRX_BS_ITYPE_DERIV2, t, turned(at.second, 0.2)},
                                               {GRX_BS_ITYPE_CURVATURE, t, {bend + 0.1, 0}},
                                               {GRX_BS_ITYPE_DERIV1_DIR, t, turned(at.first, -0.4)},
                                               {GRX_BS_ITYPE_DERIV1_LEN, t, {0.8 * at.first.length(), 0}}}) {
                    spline_record record;
                    record.with_wave().with({condition}).degree = degree;
                    // The degree decides the number of knots, so those of the wave are replaced.
                    // The assignment may move the array, hence the pointer is set again.
                    record.knots = drawn.knots;
                    record.knot_vector = record.knots.data();
                    record.rationality = rational;
                    record.data_mask |= rational ? GRX_BS_CP_WEIGHTS : 0;
                    const geometry &spline = drawing.add_spline(record, {}, &status);
                    const std::string which = "type " + std::to_string(condition.type) + " at " +
                                              std::to_string(t) + ", degree " + std::to_string(degree) +
                                              (rational ? ", rational" : "");
                    EXPECT_EQ(status, GRX_BS_STATUS_OK) << which;
                    EXPECT_LT(miss_of(condition, spline), 1e-5) << which;
                }
            }
        }
    }
    // One solve for the whole collection of 144 splines. Each has a single condition, so a single
    // status is expected of it.
    engine.evaluate();
    for (const geometry &spline : drawing.geometries())
        EXPECT_EQ(statuses_of(spline, GRX_BS_INTERP_D_STATUSES), std::vector<int>{D_SOLVED});
    EXPECT_EQ(drawing.breach_after_solve(), "");
}

TEST_F(splines, a_rigid_spline_keeps_its_conditions_while_it_is_moved) {
    geometry &held = drawing.point({0, 0}), &aimed = drawing.point({0, 20});
    const std::vector<asked> conditions{{GRX_BS_ITYPE_G_COI, 0, {}, &held},
                                        {GRX_BS_ITYPE_CURVATURE, 1.5, {-0.4, 0}},
                                        {GRX_BS_ITYPE_DERIV1_LEN, 2, {4, 0}}};
    // A derivative given as a vector fixes the direction, so this spline can be shifted but not
    // turned. Curvature and length, as above, are indifferent to both motions.
    const std::vector<asked> directed{{GRX_BS_ITYPE_G_COI, 0, {}, &aimed}, {GRX_BS_ITYPE_DERIV1, 2, {3, -2}}};
    spline_record turning, sliding;
    turning.with_wave().with(conditions).rigidity = GRX_BS_RIGIDITY_RIGID;
    sliding.with_wave().with(directed).rigidity = GRX_BS_RIGIDITY_RIGID;
    geometry &free_to_turn = drawing.add_spline(turning, {}, &status);
    ASSERT_EQ(status, GRX_BS_STATUS_OK);
    geometry &not_to_turn = drawing.add_spline(sliding, {}, &status);
    ASSERT_EQ(status, GRX_BS_STATUS_OK);

    // Both points are drawn farther than 8 from (10, 10), so both splines have to move.
    for (geometry *point : {&held, &aimed})
        drawing.distance(*point, drawing.fix(drawing.point({10, 10})), 8.0);
    drawing.add(GRX_COINCIDENT, {&drawing.fix(drawing.point({5, 2.5})), &free_to_turn});
    engine.evaluate();
    expect_held(free_to_turn, conditions);
    expect_held(not_to_turn, directed);

    // No motion meets another length.
    static double targets[6];
    static const geometry *refreshed;
    frustum_functions table = sketch::callbacks();
    // Called for either spline, but answers for the one under test, as the targets are laid out
    // for its conditions.
    table.spline_update = [](void *g, int) {
        spline_data update{.data_mask = GRX_BS_INTERP_VECTORS, .interp_vectors = targets};
        if (g == refreshed)
            static_cast<sketch *>(current_application_pointer())
                ->engine()
                .update_spline(refreshed->handle, &update);
    };
    engine.register_frustum_functions(&table);
    // A rigid spline cannot stretch. The new targets ask for derivatives of twice the length in
    // the first case and of 5 in place of 4 in the second.
    for (const auto &[spline, condition, target] :
         {std::tuple(&not_to_turn, 1, vector2{6, -4}), {&free_to_turn, 2, {5, 0}}}) {
        refreshed = spline;
        // Keeps the curvature of free_to_turn as it was. For not_to_turn the next line overwrites
        // it, so the order of these lines matters.
        targets[2] = -0.4;
        targets[2 * condition] = target.x;
        targets[2 * condition + 1] = target.y;
        // First with the plan that is kept, then with a new one; neither may claim success.
        for (const bool plans_anew : {false, true}) {
            plans_anew ? engine.evaluate() : engine.re_evaluate();
            EXPECT_NE(statuses_of(*spline, GRX_BS_INTERP_D_STATUSES).at(condition), D_SOLVED);
        }
    }
}

TEST_F(splines, a_free_spline_is_dragged_as_one_with_whatever_holds_at_its_end) {
    const std::vector<vector2> drawn{{0, 0}, {3, 2}, {6, 0}, {9, -1}};
    const std::vector<asked> ends{{GRX_BS_ITYPE_DERIV1_DIR, 0, {1, 1}},
                                  {GRX_BS_ITYPE_DERIV1, 0, {2, 3}},
                                  {GRX_BS_ITYPE_DERIV2, 0},
                                  {GRX_BS_ITYPE_DERIV1_LEN, 0, {4, 0}},
                                  {GRX_BS_ITYPE_CURVATURE, 0}};
    // Two rounds for each kind of end, flexible in even rounds and rigid in odd ones. Round 5 is
    // the second derivative on a rigid spline.
    for (std::size_t round = 0; round < 2 * ends.size(); ++round) {
        const asked &end = ends[round / 2];
        sketch apart;
        std::vector<geometry *> points;
        std::vector<asked> conditions{end};
        for (const vector2 place : drawn) {
            points.push_back(&apart.point(place));
            // The point has just been pushed, so the parameters run 0, 1, 2, 3.
            conditions.push_back(
                {GRX_BS_ITYPE_G_COI, static_cast<double>(points.size() - 1), {}, points.back()});
        }
        spline_record record;
        record.with(conditions).rigidity = round % 2 ? GRX_BS_RIGIDITY_RIGID : GRX_BS_RIGIDITY_FLEXIBLE;
        const geometry &spline = apart.add_spline(record);
        apart.engine().evaluate();
        // The second way counts from where the points were drawn, not from where the first one
        // led. Since the end conditions do not change under a shift, the whole spline can follow
        // as it is.
        for (const vector2 way : {vector2{2, 1}, vector2{-5, 4}}) {
            apart.drag(*points[1], {1, 0, way.x, 0, 1, way.y, 0, 0, 1});
            for (std::size_t i = 0; i < drawn.size(); ++i)
                EXPECT_LT((points[i]->position - drawn[i] - way).length(), 1e-5)
                    << end.type << ", point " << i;
            for (const asked &condition : conditions)
                EXPECT_LT(miss_of(condition, spline), 1e-5) << end.type << " at " << condition.t;
        }
    }
}

TEST_F(splines, a_rigid_spline_turns_with_its_control_points_to_a_new_direction) {
    const std::vector<vector2> drawn{{0, 0}, {2, 2}, {5, 2}, {7, 0}};
    std::vector<geometry *> points;
    std::vector<g_node *> nodes;
    for (const vector2 place : drawn)
        nodes.push_back(points.emplace_back(&drawing.point(place))->handle);
    asked start{GRX_BS_ITYPE_DERIV1_DIR, 0, {1, 1}};
    spline_record record;
    record.with({start}).rigidity = GRX_BS_RIGIDITY_RIGID;
    // The control points are given as nodes and not as vectors, so the spline takes its places
    // from the points, and they have to move along with it.
    record.data_mask |= GRX_BS_RATIONALITY | GRX_BS_CP_N | GRX_BS_CP_G_NODES | GRX_BS_KNOT_VECTOR;
    record.cp_n = 4;
    record.cp_g_nodes = nodes.data();
    record.knots = {0, 0, 0, 0, 1, 1, 1, 1};
    record.knot_vector = record.knots.data();
    geometry &spline = drawing.add_spline(record, {}, &status);
    ASSERT_EQ(status, GRX_BS_STATUS_OK);
    // With one point fixed a rigid spline can do nothing but turn about it, so the result is
    // unique.
    drawing.fix(*points[0]);
    engine.evaluate();

    static const geometry *refreshed;
    refreshed = &spline;
    // From (1, 1) to (1, -1) is a quarter turn clockwise. The second point, for example, goes from
    // (2, 2) to (2, -2).
    start.target = {1, -1};
    frustum_functions table = sketch::callbacks();
    table.spline_update = [](void *, int) {
        double target[] = {1, -1};
        spline_data update{.data_mask = GRX_BS_INTERP_VECTORS, .interp_vectors = target};
        static_cast<sketch *>(current_application_pointer())
            ->engine()
            .update_spline(refreshed->handle, &update);
    };
    engine.register_frustum_functions(&table);
    engine.evaluate();
    expect_held(spline, {start});
    for (std::size_t i = 0; i < drawn.size(); ++i)
        EXPECT_LT((points[i]->position - drawn[i].perpendicular()).length(), 1e-5) << i;
}

TEST_F(splines, a_scalable_set_moves_its_spline_as_far_as_the_conditions_allow) {
    // The start is fixed, so the set can turn about it and scale. A direction at the start forbids
    // turning: the pull to (12, 4) ends at (12, 0), twice the size, with the middle at (6, 4). A
    // length or a curvature forbids scaling: the pull to (0, 9) stops at (0, 6), a quarter turn,
    // with the middle at (-2, 3).
    struct {
        asked at_start;
        vector2 pull;
        vector2 end;
        vector2 middle;
    } cases[] = {{{GRX_BS_ITYPE_DERIV1_DIR, 0, {1, 1}}, {12, 4}, {12, 0}, {6, 4}},
                 {{GRX_BS_ITYPE_DERIV1_LEN, 0, {3, 0}}, {0, 9}, {0, 6}, {-2, 3}},
                 {{GRX_BS_ITYPE_CURVATURE, 0, {0.3, 0}}, {0, 9}, {0, 6}, {-2, 3}}};
    for (const auto &[at_start, pull, end, middle] : cases) {
        sketch apart;
        geometry &start = apart.fix(apart.point({0, 0})), &inner = apart.point({3, 2}),
                 &pulled = apart.point({6, 0});
        const std::vector<asked> conditions{{GRX_BS_ITYPE_G_COI, 0, {}, &start},
                                            at_start,
                                            {GRX_BS_ITYPE_G_COI, 1, {}, &inner},
                                            {GRX_BS_ITYPE_G_COI, 2, {}, &pulled}};
        geometry &spline = apart.add_spline(spline_record().with(conditions));
        apart.add_set(GRX_SCALABLE_SET, {&spline});
        apart.engine().evaluate();
        // The matrix holds a shift, so the place of the pulled point at (6, 0) is taken off the
        // goal.
        apart.drag(pulled, {1, 0, pull.x - 6, 0, 1, pull.y, 0, 0, 1});
        EXPECT_LT((pulled.position - end).length(), 1e-4) << at_start.type;
        EXPECT_LT((inner.position - middle).length(), 1e-4) << at_start.type;
        for (const asked &condition : conditions)
            EXPECT_LT(miss_of(condition, spline), 1e-5) << at_start.type << " at " << condition.t;
    }
}

TEST_F(splines, an_end_without_curvature_lets_a_spline_grow_and_turn) {
    // A second derivative or curvature of zero remains zero under turning and scaling, unlike the
    // values above. The freedom to scale comes once from a set and once from the spline itself.
    for (const bool is_in_set : {false, true})
        for (const bs_interp_type type : {GRX_BS_ITYPE_DERIV2, GRX_BS_ITYPE_CURVATURE}) {
            sketch apart;
            geometry &start = apart.point({0, 0}), &second = apart.point({3, 2}),
                     &third = apart.point({6, 0}), &end = apart.point({9, 1});
            spline_record record;
            record.with({{GRX_BS_ITYPE_G_COI, 0, {}, &start},
                         {type, 0},
                         {GRX_BS_ITYPE_G_COI, 1, {}, &second},
                         {GRX_BS_ITYPE_G_COI, 2, {}, &third},
                         {GRX_BS_ITYPE_G_COI, 3, {}, &end},
                         {type, 3}});
            record.rigidity = is_in_set ? GRX_BS_RIGIDITY_FLEXIBLE : GRX_BS_RIGIDITY_SCALABLE;
            geometry &spline = apart.add_spline(record);
            if (is_in_set)
                apart.add_set(GRX_SCALABLE_SET, {&spline});
            apart.engine().evaluate();
            EXPECT_EQ(apart.status(spline), G_UNDER_DEFINED);
            EXPECT_LT((end.position - vector2{9, 1}).length(), 1e-6) << "it was drawn as it should be";
            // Fixing the start settles where the turn takes place; the new evaluation brings it
            // into the plan before the drag.
            apart.fix(start);
            apart.engine().evaluate();
            apart.drag(end, motion({-10, 8})); // a quarter turn
            EXPECT_LT((end.position - vector2{-1, 9}).length(), 1e-5);
            EXPECT_LT((third.position - vector2{0, 6}).length(), 1e-5);
        }
}

TEST_F(splines, a_closed_spline_has_a_corner_at_its_seam) {
    const std::vector<vector2> square{{0, 0}, {4, 0}, {4, 4}, {0, 4}};
    // The same square is begun at each of its corners, so the corner that the point is near comes
    // to lie on the seam once and elsewhere three times.
    for (const std::size_t seam : {0, 1, 2, 3}) {
        sketch apart;
        figure drawn = uniform_spline(1, {});
        for (std::size_t i = 0; i <= square.size(); ++i)
            drawn.control_points.push_back(square[(seam + i) % square.size()]);
        // Five control points of degree 1 need seven knots, and the curve runs from 1 to 5. The
        // control point with index i lies at parameter i + 1.
        drawn.knots = {0, 1, 2, 3, 4, 5, 6};
        drawn.closed = true;
        geometry &outline = apart.fix(apart.add_spline(drawn, {.rigidity = GRX_BS_RIGIDITY_RIGID}));
        geometry &near = apart.point({-1.2, -1.3});
        dimension gap;
        gap.ends = {&near, &outline};
        gap.value = 1.5;
        // The parameter of the corner (0, 0). With seam 1 it is the control point with index 3, so
        // the parameter is 4.
        gap.help = {{&outline, {}, 1.0 + static_cast<double>((4 - seam) % 4)}};
        apart.add(gap);
        apart.distance(near, apart.fix(apart.line({0, -4}, {1, 0})), 3.0);
        apart.engine().evaluate();
        EXPECT_TRUE(apart.is_solved()) << seam;
        // The point stands 3 above the line at -4, so y is -1. Its distance of 1.5 is measured to
        // the corner, which gives x = -sqrt(2.25 - 1).
        EXPECT_LT((near.position - vector2{-std::sqrt(1.25), -1.0}).length(), 1e-6) << seam;
    }
}

TEST_F(splines, a_rational_spline_is_bent_by_what_touches_it) {
    figure drawn = uniform_spline(3, wave);
    drawn.weights = {1, 2, 1, 0.5, 1, 1};
    geometry &spline = drawing.add_spline(drawn, {});
    drawing.add(GRX_COINCIDENT, {&drawing.fix(drawing.point({5, 2.5})), &spline});
    engine.evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_EQ(drawing.breach_after_solve(), "");
    // The touching point bends the curve through its control points; weights are not unknowns of
    // the solve.
    EXPECT_EQ(spline.weights, drawn.weights);
    EXPECT_LT((spline.control_points.front() - wave.front()).length(), 1e-9);
}

TEST_F(splines, conditions_that_cannot_be_met_still_make_the_spline) {
    const asked through{GRX_BS_ITYPE_COI, 1.5, {5, 2}};
    // At 1.5 the wave passes through (5, 1.46875), which is 0.53125 too low. The inner four
    // control points have the influences 1/32, 15/32, 15/32 and 1/32 there, and the smallest
    // change shifts them in that proportion: by 0.0376 and 0.5642.
    expect_control_points(drawing.add_spline(spline_record().with_wave().with({through})),
                          {{0, 0}, {2, 3.0376106}, {4, 3.5641593}, {6, 0.5641593}, {8, -0.9623894}, {10, 1}});

    // One parameter cannot be in two places. The spline is made all the same, with the control
    // points it was given, and a later solve reports the conditions as unsolved.
    geometry &torn = drawing.add_spline(
        spline_record().with_wave().with({through, {GRX_BS_ITYPE_COI, 1.5, {6, 2}}}), {}, &status);
    EXPECT_EQ(status, GRX_BS_STATUS_NOT_SOLVED);
    EXPECT_EQ(statuses_of(torn, GRX_BS_INTERP_STATUSES), std::vector<int>(2, GRX_BS_ISTATUS_NOT_SOLVED));
    expect_control_points(torn, wave);
    engine.evaluate();
    EXPECT_NE(statuses_of(torn, GRX_BS_INTERP_D_STATUSES), std::vector<int>(2, D_SOLVED));

    // The freedoms hold every control point fixed, so the condition cannot move anything. With
    // full weight that is over-defined; with less, the condition is dropped and the fit counts as
    // good.
    for (const double weight : {1.0, 0.5}) {
        spline_record stiff;
        stiff.with_wave().with({{GRX_BS_ITYPE_COI, 1.5, {5, 2}, nullptr, weight}}).data_mask |=
            GRX_BS_CP_FREEDOMS;
        const geometry &spline = drawing.add_spline(stiff, {}, &status);
        EXPECT_EQ(status, weight < 1.0 ? GRX_BS_STATUS_OK : GRX_BS_STATUS_OVER_DEFINED);
        EXPECT_EQ(statuses_of(spline, GRX_BS_INTERP_STATUSES).at(0),
                  weight < 1.0 ? GRX_BS_ISTATUS_REMOVED : GRX_BS_ISTATUS_OVER_DEFINED);
    }
}

TEST_F(splines, a_bad_record_names_its_fields_and_makes_nothing) {
    g_node *not_points[6];
    std::ranges::fill(not_points, drawing.line({}, {1, 0}).handle);
    const std::vector<asked> three{
        {GRX_BS_ITYPE_COI, 0}, {GRX_BS_ITYPE_COI, 1, {1, 1}}, {GRX_BS_ITYPE_COI, 2, {2, 0}}};
    using spoil = std::function<void(spline_record &)>;
    const auto rational = [](spline_record &r) -> spline_record & {
        r.with_wave().rationality = GRX_BS_RATIONALITY_RAT;
        r.data_mask |= GRX_BS_CP_WEIGHTS;
        return r;
    };
    // Each case spoils one record and gives the error_mask that must come back. The record is
    // otherwise filled by with_wave or with, and a bit that these have set is taken out again by
    // the exclusive or.
    const std::vector<std::pair<int, spoil>> cases{
        {0x420, [](auto &) {}},
        {0x4, [](auto &r) { r.with_wave().data_mask ^= GRX_BS_RATIONALITY; }},
        {0x10, [](auto &r) { r.with_wave().data_mask ^= GRX_BS_KNOT_VECTOR; }},
        {0x80, [](auto &r) { r.with_wave().cp_vectors = nullptr; }},
        {0x80, [](auto &r) { r.with_wave().places[3] = NAN; }},
        {0x100, [](auto &r) { r.with_wave().rationality = GRX_BS_RATIONALITY_RAT; }},
        {0x100, [&](auto &r) { rational(r).weights[2] = 0.0; }},
        {0x8, [](auto &r) { r.with_wave().degree = 0; }},
        {0x1, [](auto &r) { r.with_wave().rigidity = 7; }},
        {0x20, [](auto &r) { r.with_wave().cp_n = 3; }},
        {0x20, [](auto &r) { r.with_wave().cp_n = -1; }},
        {0x20, [](auto &r) { r.with_wave().periodicity = GRX_BS_PERIODICITY_PER; }},
        {0x10, [](auto &r) { r.with_wave().knots[4] = 2.5; }},
        {0x10, [](auto &r) { r.with_wave().knots[4] = NAN; }},
        {0x40, [&](auto &r) { r.with_wave().data_mask |= GRX_BS_CP_G_NODES, r.cp_g_nodes = not_points; }},
        {0x400, [&](auto &r) { r.with(three); }},
        {0x2400, [&](auto &r) { r.with(three).data_mask ^= GRX_BS_INTERP_PARAMETERS; }},
        {0x2000, [&](auto &r) { r.with(three).parameters[2] = 0.5; }},
        {0x2000, [&](auto &r) { r.with_wave().with(three).parameters[2] = 3.5; }},
        {0x1000, [&](auto &r) { r.with(three).data_mask ^= GRX_BS_INTERP_VECTORS; }},
        {0x1000, [&](auto &r) { r.with(three).types[0] = GRX_BS_ITYPE_DERIV1_DIR; }},
        {0x800, [&](auto &r) { r.with(three).types[0] = GRX_BS_ITYPE_G_COI; }},
        {0x4000, [&](auto &r) { r.with(three).types[0] = 9; }},
    };
    for (std::size_t i = 0; i < cases.size(); ++i) {
        // A fresh record for each case, so that no fault carries over to the next.
        spline_record record;
        cases[i].second(record);
        EXPECT_TRUE(drawing.add_spline(record, {}, &status).erased) << "case " << i;
        EXPECT_EQ(std::pair(status, record.error_mask),
                  std::pair(int{GRX_STATUS_BS_BAD_DATA}, cases[i].first))
            << "case " << i;
    }
    EXPECT_EQ(engine.add_spline_g(&drawing, nullptr, &status), nullptr);
    // The line made at the start is all that the engine holds, so none of the refused records has
    // left a node behind.
    EXPECT_EQ(engine.list_g_nodes(0, nullptr, nullptr), 1);
}

TEST_F(splines, an_update_is_taken_whole_or_not_at_all) {
    geometry &spline = drawing.add_spline(spline_record().with_wave());
    engine.evaluate();
    spline_record update;
    update.with_wave().places[0] = 1.0;
    // The changed control point would be acceptable, but 0.5 after 1 makes the knots decrease. The
    // refusal has to keep both out.
    update.knots[5] = 0.5;
    EXPECT_EQ(engine.update_spline(spline.handle, &update), GRX_STATUS_BS_BAD_DATA);
    update.data_mask = GRX_BS_DEGREE;
    // Six control points of degree 2 would need nine knots, and the spline has ten, so the mask
    // names the knots along with the degree.
    update.degree = 2;
    EXPECT_EQ(engine.update_spline(spline.handle, &update), GRX_STATUS_BS_BAD_DATA);
    EXPECT_EQ(update.error_mask, GRX_BS_DEGREE | GRX_BS_KNOT_VECTOR);
    expect_control_points(spline, wave);

    const figure longer = uniform_spline(2, {{0, 0}, {1, 1}, {2, 0}, {3, 1}, {4, 0}, {5, 1}, {6, 0}, {7, 1}});
    // The new curve has another degree and other numbers of points and knots, so it tests that all
    // of them are exchanged together.
    drawing.redraw(spline, longer);
    engine.evaluate();
    expect_control_points(spline, longer.control_points);
    EXPECT_EQ(spline.knots, longer.knots);
}

TEST_F(splines, a_refused_update_leaves_the_curve_the_statuses_and_the_plan_alone) {
    geometry &near = drawing.point({5, 4});
    figure drawn = uniform_spline(3, wave);
    drawn.weights = {1, 2, 1, 0.5, 1, 1};
    geometry &spline = drawing.add_spline(drawn, {});
    // The point is drawn about 6.4 from (9, 9), so the solve has work to do and leaves a plan
    // behind.
    drawing.distance(near, drawing.fix(drawing.point({9, 9})), 5.0);
    drawing.add(GRX_COINCIDENT, {&near, &spline});
    engine.evaluate();
    // Taken from the engine after the solve. The refused updates offer the unsolved wave, so any
    // part that slipped through would show as a difference.
    const std::vector<vector2> solved = enquired_spline(spline, engine).control_points;

    using spoil = std::function<void(spline_record &)>;
    const std::vector<std::pair<int, spoil>> cases{
        {0x80, [](auto &r) { r.cp_vectors = nullptr; }},
        {0x80, [](auto &r) { r.places[11] = INFINITY; }},
        {0x10, [](auto &r) { r.knot_vector = nullptr; }},
        {0x10, [](auto &r) { r.knots[4] = 2.5; }},
        {0x30, [](auto &r) { r.data_mask ^= GRX_BS_KNOT_VECTOR, r.cp_n = 5; }},
        {0x20, [](auto &r) { r.cp_n = 3; }},
        {0x104, [](auto &r) { r.data_mask ^= GRX_BS_CP_WEIGHTS; }},
        {0x100, [](auto &r) { r.weights[5] = -1.0; }},
        {0x40, [](auto &r) { r.data_mask |= GRX_BS_CP_G_NODES; }},
        {0x200, [](auto &r) { r.data_mask |= GRX_BS_CP_FREEDOMS, r.freedoms[0] = 2; }},
        {0xa0 | 0x40, [](auto &r) { r.data_mask ^= GRX_BS_CP_VECTORS; }},
        {0x1c00, [](auto &r) { r.data_mask |= GRX_BS_INTERP_N, r.interp_n = 1; }},
        {0x1, [](auto &r) { r.rigidity = -1; }},
    };
    for (std::size_t i = 0; i < cases.size(); ++i) {
        // Valid until the case spoils it, so the mask can name nothing but what the case has
        // touched or made inconsistent.
        spline_record update;
        update.with_wave().rationality = GRX_BS_RATIONALITY_RAT;
        update.data_mask |= GRX_BS_CP_WEIGHTS;
        cases[i].second(update);
        EXPECT_EQ(engine.update_spline(spline.handle, &update), GRX_STATUS_BS_BAD_DATA) << "case " << i;
        EXPECT_EQ(update.error_mask, cases[i].first) << "case " << i;
        EXPECT_EQ(enquired_spline(spline, engine).control_points, solved) << "case " << i;
        EXPECT_EQ(drawing.status(spline), G_UNDER_DEFINED) << "case " << i;
    }
    // Had a refused update left a trace, this re-evaluation would move something and tell the
    // application so.
    drawing.records_calls = true;
    engine.re_evaluate();
    EXPECT_TRUE(std::ranges::none_of(drawing.calls, [](const callback_record &call) {
        // Wrapped in string_view to compare the text and not the addresses.
        return std::string_view(call.entry) == "transform" ||
               std::string_view(call.entry) == "spline_changed";
    }));
    EXPECT_TRUE(drawing.is_solved());
}

TEST_F(splines, defining_points_curves_and_offsets_are_erased_in_any_order) {
    std::mt19937 random(3);
    for (int round = 0; round < 60; ++round) {
        sketch apart;
        std::vector<geometry *> points, all;
        for (const vector2 place : wave)
            points.push_back(&apart.point(place));
        const spline_recipe of_points{.points = {points.begin(), points.end()}};
        const spline_recipe through{.points = {points.begin(), points.end()}, .passes_through = true};
        geometry &line = apart.line({0, 6}, {1, 0});
        // Three splines for each sketch: one with the points as control points, one passing
        // through them, and one that stands alone. Each carries an offset and an offset of that
        // offset, so erasing meets chains of dependence in various orders.
        for (const spline_recipe &recipe : {of_points, through, {}}) {
            geometry &spline = apart.add_spline(uniform_spline(3, wave), recipe);
            geometry &inner = apart.add(offset_of(spline, 0.5));
            geometry &outer = apart.add(offset_of(inner, 0.5));
            apart.distance(spline, outer, 1.5);
            apart.add(GRX_TANGENT, {&line, &outer});
            apart.add(GRX_COINCIDENT, {points[2], &inner});
        }
        // Collected once everything is drawn, so the offsets and splines are shuffled along with
        // the points and the line.
        for (geometry &added : apart.geometries())
            all.push_back(&added);
        std::ranges::shuffle(all, random);
        for (geometry *next : all) {
            // Erasing one figure may take others with it that are built on it, so a later entry
            // can be gone already.
            if (!next->erased)
                apart.erase(*next);
            // A solve now and then between erasures lets the engine make plans that the next
            // erasure has to undo.
            if (random() % 3 == 0)
                apart.engine().evaluate();
            ASSERT_EQ(apart.breach(), "") << round;
        }
        EXPECT_EQ(apart.engine().list_g_nodes(0, nullptr, nullptr), 0) << round;
    }
}

TEST_F(splines, a_matrix_moves_the_control_points_also_under_a_standing_plan) {
    geometry &spline = drawing.add_spline(spline_record().with_wave());
    engine.evaluate();
    // Row by row, a quarter turn and a shift: (x, y) goes to (1 - y, x + 2), so (2, 3) becomes
    // (-2, 4).
    double matrix[9] = {0, -1, 1, 1, 0, 2, 0, 0, 1};
    ASSERT_EQ(engine.transform_spline(spline.handle, matrix), GRX_BS_STATUS_OK);
    // No new evaluation: the plan made before the motion must accept the new places and not pull
    // the curve back.
    engine.re_evaluate();
    EXPECT_EQ(engine.transform_spline(drawing.point({}).handle, matrix), GRX_BS_STATUS_NOT_A_SPLINE);
    EXPECT_EQ(engine.transform_spline(spline.handle, nullptr), GRX_STATUS_BS_BAD_DATA);
    matrix[2] = NAN;
    EXPECT_EQ(engine.transform_spline(spline.handle, matrix), GRX_STATUS_BS_BAD_DATA);
    // Checked last, so it also shows that the refused matrices have moved nothing.
    expect_control_points(spline, {{1, 2}, {-2, 4}, {-2, 6}, {1, 8}, {2, 10}, {0, 12}});
}

} // namespace
} // namespace sketch_solver::test
