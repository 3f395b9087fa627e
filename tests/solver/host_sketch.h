/*
 * Gives solver tests a fixture that owns one open model and one editor, with short calls to draw,
 * constrain, solve and check. The drawing helpers create elements in the model and tie them
 * together through relate() and dimension(), which both go to the constraint factory. Solving,
 * editing and dragging share an editor that is opened on first use. Notices from the model arrive
 * through static callbacks, which the destructor clears before it closes the model.
 */
#pragma once

#include "host/math_values.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZSet.h"
#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZEditor.h"
#include "tests/support/model_equations.h"

#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <vector>

namespace sketch_solver::testing_host {

using enum QEB2DCstType;
using enum QEB2DCstDiag;
using enum QEB2DCstMode;
using enum QEB2DSolvingMode;

inline ::testing::AssertionResult is_near(const QEBQZMathPoint &found, const QEBQZMathPoint &expected,
                                          double tolerance = 1e-6) {
    // The test is written so that a distance that is not a number fails too. The failure text
    // shows both points.
    if (found.DistanceTo(expected) <= tolerance)
        return ::testing::AssertionSuccess();
    return ::testing::AssertionFailure() << "(" << found.GetX() << ", " << found.GetY() << ") instead of ("
                                         << expected.GetX() << ", " << expected.GetY() << ")";
}

inline ::testing::AssertionResult is_at(const QEBQZCartesianPointH &point, double x, double y) {
    return is_near(point->GetPoint(), {x, y});
}

/// An open model, and the short forms in which a host would draw in it.
class host_sketch : public ::testing::Test {
protected:
    ~host_sketch() override {
        // These hooks are static and would outlive the fixture, so a later test could be called
        // through them. Clearing them before the close also keeps the close from reaching a test's
        // on_notice.
        QEBQZModel::InterfaceCallback = nullptr;
        QEBQZModel::DeduceConstraintCallback = nullptr;
        on_notice = nullptr;
        QEBQZCloseModel(model);
    }

    QEBQZCartesianPointH point(double x, double y) {
        QEBQZCartesianPointH made;
        made.Create(model);
        made->PutPoint({x, y});
        return made;
    }
    QEBQZLineBdH line(const QEBQZMathPoint &begin, const QEBQZMathPoint &end) {
        QEBQZLineBdH made;
        made.Create(model);
        made->SetEndPoints(begin, end);
        return made;
    }
    QEBQZCircleBdH circle(double x, double y, double radius) {
        QEBQZCircleBdH made;
        made.Create(model);
        made->Create({x, y}, radius);
        return made;
    }
    /// A line that is tied to both points.
    QEBQZLineBdH side(const QEBQZCartesianPointH &begin, const QEBQZCartesianPointH &end) {
        // The line starts exactly on the current points, so both limits already hold before the
        // first solve.
        return limited(line(begin->GetPoint(), end->GetPoint()), begin, end);
    }
    /// A counter-clockwise arc near `centre` that is tied to both points.
    QEBQZCircleBdH arc(const QEBQZMathPoint &centre, const QEBQZCartesianPointH &begin,
                       const QEBQZCartesianPointH &end) {
        // The radius comes from the begin point alone. The end may lie a little off the circle
        // until the solver closes the gap.
        return limited(circle(centre.GetX(), centre.GetY(), centre.DistanceTo(begin->GetPoint())), begin,
                       end);
    }
    // The curve is always the first element and the limit the second;
    // expect_limits_on_their_points() reads them back in that order. Callers turn the returned
    // curve handle back into their own type.
    QEBQZCurveBdH limited(const QEBQZCurveBdH &curve, const QEBQZElementH &begin, const QEBQZElementH &end) {
        relate(RelimitBegin, curve, begin);
        relate(RelimitEnd, curve, end);
        return curve;
    }
    struct plate {
        std::vector<QEBQZCartesianPointH> corners;
        std::vector<QEBQZLineBdH> sides;
    };
    /// Four edges at right angles, counter-clockwise from this lower left corner. Nothing gives its size.
    plate plate_at(double x, double y, double width, double height) {
        plate made{{point(x, y), point(x + width, y), point(x + width, y + height), point(x, y + height)},
                   {}};
        // The remainder closes the loop: the last side runs from corner 3 back to corner 0.
        // Neighbouring sides share one point, so no constraint is needed to join them.
        for (int i = 0; i < 4; ++i)
            made.sides.push_back(side(made.corners[i], made.corners[(i + 1) % 4]));
        // Three right angles are enough, as the fourth follows from them; a further constraint
        // would be redundant.
        for (int i = 0; i < 3; ++i)
            relate(Perpendicularity, made.sides[i], made.sides[i + 1]);
        return made;
    }
    struct slot {
        QEBQZLineBdH bottom, top;
        QEBQZCircleBdH right, left;
    };
    /// Two edges that run smoothly into round ends. The corners are those of the bottom, then of the top.
    slot slot_between(const QEBQZCartesianPointH &a, const QEBQZCartesianPointH &b,
                      const QEBQZCartesianPointH &c, const QEBQZCartesianPointH &d) {
        const auto end = [this](const QEBQZCartesianPointH &from, const QEBQZCartesianPointH &to) {
            const QEBQZMathPoint begin = from->GetPoint();
            // The centre is halfway between the two points, which makes the end a half circle:
            // from (10, 0) to (10, 4) it has centre (10, 2) and radius 2.
            return arc(begin + 0.5 * (to->GetPoint() - begin), from, to);
        };
        // The points must go round counter-clockwise. The ends then run from b to c and from d to
        // a and bulge outwards; in the opposite order they would curve into the slot.
        const slot made{side(a, b), side(c, d), end(b, c), end(d, a)};
        for (const auto &round : {made.right, made.left})
            for (const auto &straight : {made.bottom, made.top})
                relate(Tangency, straight, round);
        return made;
    }
    QEBQZSetH rigid_set(const QEBListValQEBQZGeometryH &members) {
        QEBQZSetH made;
        made.Create(model);
        for (const QEBQZGeometryH &member : members)
            made->AddGeometry(member);
        return made;
    }

    QEBQZLineBdH horizontal() const { return QEBQZAxisH(model->GetAbsoluteAxis())->GetHorizontal(); }
    QEBQZLineBdH vertical() const { return QEBQZAxisH(model->GetAbsoluteAxis())->GetVertical(); }

    // Operands left out are passed as null handles, so one call serves constraints on one, two or
    // three elements.
    QEBQZConstraintH relate(QEB2DCstType type, const QEBQZElementH &first, const QEBQZElementH &second = {},
                            const QEBQZElementH &third = {}) {
        return QEBQZConstraintFactory::Create(model, first, second, third, type);
    }
    QEBQZConstraintH dimension(QEB2DCstType type, double value, const QEBQZElementH &first,
                               const QEBQZElementH &second = {}, const QEBQZElementH &third = {}) {
        return QEBQZConstraintFactory::Create(model, first, second, third, type, &value);
    }

    // One editor serves the whole test, so a group set on it is still there for the drag_by()
    // calls that follow. If a test resets it, the next call opens a new one.
    QEBQZEditor &editor() { return open_editor ? *open_editor : open_editor.emplace(model); }
    HRESULT solve() { return editor().Evaluate({}, 0, Standard); }
    HRESULT change(const QEBQZConstraintH &constraint, double value, int again = 0) {
        return editor().Modify(constraint, &value, again, Standard);
    }
    /// One step of a drag, to this distance from where it began.
    HRESULT drag_by(double x, double y, const double *radius = nullptr) {
        // What moves is the group given to the editor beforehand with SetGroup().
        QEBQZMathTransformation motion(QEBQZMathVector(x, y));
        return editor().Transform(motion, Standard, radius);
    }

    /// From now on `on_notice` hears of this element.
    void watch(const QEBQZElementH &element) {
        // All watched elements share this one host object, so a listener tells them apart by the
        // handle it receives.
        element->PutInterface(&host_object);
        QEBQZModel::InterfaceCallback = [](const QEBQZElementH &changed) {
            // An empty function would throw when called, so notices are dropped while no listener
            // is set. The listener may therefore be assigned before or after watch().
            if (on_notice)
                on_notice(changed);
        };
    }

    void expect_all_well_defined() {
        // Elements without a node are passed over. The others are all checked even after a
        // failure, and the message gives the type of each one that fails.
        for (const QEBQZElementH &element : members_of(model))
            if (element->GetNode()) {
                EXPECT_EQ(element->GetDiagnostic(), WellDefined) << static_cast<char *>(element->Type());
            }
    }
    void expect_limits_on_their_points() {
        // Covers every limit in the model, those of straight sides as well as arcs. The tolerance
        // is ten times wider than the default of is_near().
        for (const QEBQZConstraintH tie : members_of(model, QEBQZRelimit_Type)) {
            const QEBQZCurveBdH curve = tie->GetElem1();
            EXPECT_TRUE(is_near(tie->GetCstType() == RelimitBegin ? curve->GetBegin() : curve->GetEnd(),
                                QEBQZCartesianPointH(tie->GetElem2())->GetPoint(), 1e-5));
        }
    }

    // Static because the callback in watch() captures nothing and so has no fixture to reach it
    // through.
    static inline std::function<void(const QEBQZElementH &)> on_notice;
    // Outlives the close of the model, since members are destroyed only after the destructor body
    // has run.
    QEBBaseUnknown host_object;
    // Opened before the members of a derived fixture are initialised, so their initialisers can
    // already call point().
    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
    /// Unless a test resets it, it is still open when the model is closed.
    std::optional<QEBQZEditor> open_editor;
};

} // namespace sketch_solver::testing_host
