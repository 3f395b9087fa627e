// A host draws a slot of two arcs and two tangent sides, drags it about its pivot, and reads the diagnostics
// as dimensions are added, one too many at last.

#include "model/QEBQZAxis.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZEditor.h"

#include <cmath>
#include <cstdio>

namespace {

const char *in_words(QEB2DCstDiag diagnostic) {
    switch (diagnostic) {
    case QEB2DCstDiag::WellDefined:
        return "well defined";
    case QEB2DCstDiag::UnderDefined:
        return "free to move";
    case QEB2DCstDiag::OverDefined:
        return "over-defined";
    case QEB2DCstDiag::NotConsistent:
        return "not consistent";
    default:
        return "not solved";
    }
}

void print(const char *heading, const QEBQZCartesianPointH &tip) {
    std::printf("%-8s (%ld, %ld), %s\n", heading, std::lround(tip->GetPoint().GetX()),
                std::lround(tip->GetPoint().GetY()), in_words(tip->GetDiagnostic()));
}

} // namespace

int main() {
    using enum QEB2DCstType;
    constexpr int version = 1500;
    constexpr QEB2DSolvingMode mode = QEB2DSolvingMode::Standard;
    QEBQZModelH model = QEBQZOpenModel(version, version, nullptr);
    const auto constrain = [&](QEB2DCstType type, const QEBQZElementH &first,
                               const QEBQZElementH &second = {}, double *value = nullptr) {
        return QEBQZConstraintFactory::Create(model, first, second, NULL_handler, type, value);
    };
    const auto point = [&](const QEBQZMathPoint &place) {
        QEBQZCartesianPointH made;
        made.Create(model);
        made->PutPoint(place);
        return made;
    };

    const QEBQZMathPoint drawn[4] = {{0, -9}, {45, -11}, {45, 11}, {0, 9}};
    QEBQZLineBdH lower, upper;
    QEBQZCircleBdH far_end, near_end;
    lower.Create(model);
    lower->SetEndPoints(drawn[0], drawn[1]);
    far_end.Create(model);
    far_end->Set3PointsArc(drawn[1], {56, 0}, drawn[2], /*arc=*/1);
    upper.Create(model);
    upper->SetEndPoints(drawn[2], drawn[3]);
    near_end.Create(model);
    near_end->Set3PointsArc(drawn[3], {-9, 0}, drawn[0], /*arc=*/1);

    // Each curve begins where the one before it ends, and is tangent to it there.
    const QEBQZCurveBdH outline[4] = {lower, far_end, upper, near_end};
    for (int i = 0; i < 4; ++i) {
        const QEBQZCartesianPointH joint = point(drawn[i]);
        const QEBQZCurveBdH &before = outline[(i + 3) % 4];
        constrain(RelimitBegin, outline[i], joint);
        constrain(RelimitEnd, before, joint);
        constrain(Tangency, before, outline[i]);
    }

    const QEBQZCartesianPointH pivot = point({0, 0}), tip = point({45, 0});
    double radius = 10, length = 50;
    constrain(Reference, pivot);
    constrain(Concentricity, pivot, near_end);
    constrain(Concentricity, tip, far_end);
    constrain(Radius, near_end, {}, &radius);
    constrain(Radius, far_end, {}, &radius);
    constrain(Distance, pivot, tip, &length);

    QEBQZEditor editor(model);
    editor.Evaluate({}, /*again=*/0, mode);
    print("solved", tip);

    // Each step gives the whole way of the mouse since the drag began. The tip follows on its circle.
    QEBListValQEBQZGeometryH dragged;
    dragged.Append(tip);
    editor.SetGroup(dragged, /*with_ends=*/0);
    for (int step = 1; step <= 10; ++step) {
        QEBQZMathTransformation mouse(QEBQZMathVector(-1.0 * step, 3.0 * step));
        editor.Transform(mouse, mode, nullptr);
    }
    editor.ResetGroup();
    print("dragged", tip);

    const QEBQZAxisH axis = model->GetAbsoluteAxis();
    double height = 40, reach = 20;
    constrain(Distance, tip, axis->GetHorizontal(), &height);
    editor.Evaluate({}, /*again=*/0, mode);
    print("held", tip);

    // What cannot be solved stays where it is.
    constrain(Distance, tip, axis->GetVertical(), &reach);
    editor.Evaluate({}, /*again=*/0, mode);
    print("too much", tip);

    QEBQZCloseModel(model);
}
