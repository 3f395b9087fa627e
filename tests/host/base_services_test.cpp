/*
 * Exercises the host's basic services: error reporting, the list that counts from one, the plane's
 * own coordinates and the sampling of vector functions. Input that must be refused is expected to
 * throw QEBError. For sampling, an adapter turns plain lambdas into functions that Sample accepts,
 * and the tests then measure the curve between neighbouring samples themselves.
 */
#include "host/collections.h"
#include "host/errors.h"
#include "host/math_values.h"
#include "host/vector_functions.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

namespace {

TEST(host_context, ends_at_a_host_error_and_lets_others_pass) {
    EXPECT_TRUE(in_host_context([] {}));
    EXPECT_FALSE(in_host_context([] { throw QEBError("refused"); }));
    EXPECT_THROW((void)in_host_context([] { throw std::runtime_error("not the host's"); }),
                 std::runtime_error);
}

TEST(fatal_error, reports_the_condition_and_carries_on) {
    // A plain function pointer serves as the handler, so the lambda can capture nothing and
    // reaches this text only because it is static.
    static std::string heard;
    const auto old =
        QEBSetFatalErrorHandler([](const char *message, const char *, int) { heard += message; });
    const int sides = 3;
    QEB_ASSERT(sides == 3);
    QEB_ASSERT(sides == 4);
    QEBSetFatalErrorHandler(old);
    EXPECT_EQ(heard, "AssertionFailed:sides == 4");
}

TEST(collection, counts_from_one_and_refuses_other_positions) {
    QEBRawCollint list(8);
    list.Append(20);
    list.InsertAt(1, 30);
    // Position 3 is one past the two elements, so this insertion appends: 20, then 30 20, then 30
    // 20 10. Insert positions run from 1 to the count plus one, which is why 5 is refused below
    // with three elements left.
    list.InsertAt(3, 10);
    list.Append(list[1]);
    EXPECT_EQ(std::vector(list.begin(), list.end()), (std::vector{30, 20, 10, 30}));
    EXPECT_EQ(list.Locate(30), 1);
    EXPECT_EQ(list.Locate(40), 0);

    list.RemovePosition(1);
    list.QuickSort([](int left, int right) { return left - right; });
    EXPECT_EQ(std::vector(list.begin(), list.end()), (std::vector{10, 20, 30}));

    EXPECT_THROW(list[0], QEBError);
    EXPECT_THROW(list[4], QEBError);
    EXPECT_THROW(list.InsertAt(5, 0), QEBError);
    EXPECT_THROW(list.RemovePosition(4), QEBError);
}

TEST(math_plane, keeps_lengths_and_projects_back) {
    // The second direction loses its part along the first, and both get unit length: (0, 5, 7)
    // becomes (0, 0, 1), so (4, 5) lands at (1, 2 + 4, 3 + 5).
    const QEBMathPlane plane({1, 2, 3}, {0, 2, 0}, {0, 5, 7});
    EXPECT_NEAR(plane.EvalPoint({4, 5}).SquareDistanceTo({1, 6, 8}), 0.0, 1e-24);
    EXPECT_NEAR((plane.Projection({100, 6, 8}) - QEBSurParam{4, 5}).Norm(), 0.0, 1e-12);

    EXPECT_THROW(QEBMathPlane({}, {}, {0, 1, 0}), QEBError);
    EXPECT_THROW(QEBMathPlane({}, {1, 1, 0}, {}), QEBError);
    EXPECT_THROW(QEBMathPlane({}, {1, 1, 0}, {-3, -3, 0}), QEBError);
    EXPECT_THROW(QEBMathPlane({std::nan(""), 0, 0}, {1, 0, 0}, {0, 1, 0}), QEBError);
}

using plane_function = std::function<QEBMathVector2D(double)>;

struct sampled_function : QEBMathVectorialFunctionX {
    explicit sampled_function(plane_function function)
        : QEBMathVectorialFunctionX(2), at(std::move(function)) {}

    void Eval(double t, double *value) const override { write(at(t), value); }
    void EvalFirstDeriv(double t, double *derivative) const override {
        // A central difference over 2e-6, hence the factor 5e5. It evaluates the function slightly
        // outside the sampled range.
        write((at(t + 1e-6) - at(t - 1e-6)) * 5e5, derivative);
    }
    static void write(QEBMathVector2D vector, double *output) {
        output[0] = vector.u;
        output[1] = vector.v;
    }

    plane_function at;
};

double distance_to_chord(QEBSurParam point, QEBSurParam start, QEBSurParam end) {
    const QEBMathVector2D chord = end - start;
    // Clamping to 0 and 1 measures to the chord itself, not to its endless line. Start and end
    // must differ, since the chord's squared length is the divisor.
    return (point - start - chord * std::clamp((point - start).Dot(chord) / chord.Dot(chord), 0.0, 1.0))
        .Norm();
}

TEST(sampling, keeps_every_chord_within_the_sag) {
    const struct {
        const char *name;
        plane_function function;
        int most_samples;
    } cases[] = {
        {"line",
         [](double t) {
             return QEBSurParam{t, 2 * t};
         },
         2},
        {"closed circle",
         [](double t) {
             // Start and end coincide, so the chord over the whole range tells nothing about the
             // shape. At radius 50 a sag of 0.03 allows about 0.069 radians per chord, or about 91
             // chords.
             return QEBSurParam{50 * std::cos(t), 50 * std::sin(t)};
         },
         200},
        {"thin ellipse",
         [](double t) {
             return QEBSurParam{90 * std::cos(t + 1), 0.01 * std::sin(t + 1)};
         },
         60},
        {"wave that is 0 at every eighth",
         [](double t) {
             // Zero at every multiple of pi / 4, so three halvings of the range meet only points
             // on one straight line.
             return QEBSurParam{t, std::sin(4 * t)};
         },
         130},
    };
    for (const auto &[name, function, most_samples] : cases) {
        SCOPED_TRACE(name);
        QEBMathSetOfPointsND parameters(1);
        QEBMathSetOfPointsND points(2);
        sampled_function(function).Sample(0, QEB2PI, {.sag = 0.03, .minimum_step = 1e-6}, parameters, points);

        const int count = parameters.GetNumberOfPoints();
        ASSERT_EQ(points.GetNumberOfPoints(), count);
        EXPECT_LE(count, most_samples);
        EXPECT_EQ(*parameters.GetPoint(0), 0.0);
        EXPECT_EQ(*parameters.GetPoint(count - 1), QEB2PI);
        for (int i = 1; i < count; ++i) {
            const double from = *parameters.GetPoint(i - 1);
            const double to = *parameters.GetPoint(i);
            EXPECT_EQ(points.GetPoint(i)[1], function(to).v);
            for (double fraction = 0; fraction < 1; fraction += 0.01)
                ASSERT_LE(
                    distance_to_chord(function(std::lerp(from, to, fraction)), function(from), function(to)),
                    0.03);
        }
    }
}

TEST(sampling, stops_at_the_minimum_step_and_refuses_what_has_no_samples) {
    const sampled_function parabola([](double t) { return QEBSurParam{t, t * t}; });
    QEBMathSetOfPointsND parameters(1);
    QEBMathSetOfPointsND points(2);
    parabola.Sample(0, 1, {.sag = 1e-12, .minimum_step = 0.1}, parameters, points);
    // Steps halve from 1 to 0.125, and another halving to 0.0625 would fall below the minimum of
    // 0.1: eight steps, nine points.
    EXPECT_EQ(parameters.GetNumberOfPoints(), 9);

    EXPECT_THROW(parabola.Sample(1, 1, {0.1, 0.1}, parameters, points), QEBError);
    const sampled_function root([](double t) { return QEBSurParam{t, std::sqrt(t)}; });
    EXPECT_THROW(root.Sample(-1, 1, {0.1, 0.1}, parameters, points), QEBError);
}

} // namespace
