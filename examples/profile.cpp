// A host rounds one corner of a plate and chamfers another, dimensions both, and then changes the fillet.

#include "curveops/chamfer.h"
#include "curveops/corner.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZEditor.h"

#include <cmath>
#include <cstdio>

namespace {

// Ties six curves into a closed outline at six shared points, then lets an editor move them to fit
// the dimensions. The fillet and bevel must exist before their ends can place the points, and the
// constraints are created before the first evaluation. The printed line rounds coordinates to
// whole units and says well defined only when every point is.
void print(const char *heading, const QEBQZCartesianPointH (&joints)[6]) {
    std::printf("%-8s", heading);
    bool well_defined = true;
    for (const QEBQZCartesianPointH &joint : joints) {
        std::printf(" (%ld, %ld)", std::lround(joint->GetPoint().GetX()),
                    std::lround(joint->GetPoint().GetY()));
        well_defined = well_defined && joint->GetDiagnostic() == QEB2DCstDiag::WellDefined;
    }
    std::printf(well_defined ? ", well defined\n" : "\n");
}

} // namespace

int main() {
    using enum QEB2DCstType;
    constexpr int version = 1500;
    QEBQZModelH model = QEBQZOpenModel(version, version, nullptr);
    // A missing second element becomes an empty handle, and a constraint without a dimension
    // passes a null value.
    const auto constrain = [&](QEB2DCstType type, const QEBQZElementH &first,
                               const QEBQZElementH &second = {}, double *value = nullptr) {
        return QEBQZConstraintFactory::Create(model, first, second, NULL_handler, type, value);
    };

    const QEBQZMathPoint corners[4] = {{0, 0}, {90, 0}, {90, 60}, {0, 60}};
    QEBQZLineBdH sides[4];
    for (int i = 0; i < 4; ++i) {
        sides[i].Create(model);
        sides[i]->SetEndPoints(corners[i], corners[(i + 1) % 4]);
    }
    const auto &[bottom, right, top, left] = sides;

    // A point inside each corner says which of the four quadrants is meant.
    double radius = 10, setback = 15;
    QEBQZCircleBdH fillet;
    fillet.Create(model);
    QEBQZLineBdH bevel;
    bevel.Create(model);
    if (Corner(bottom, right, {85, 5}, &radius, fillet) != S_OK ||
        Chamfer(right, top, {85, 55}, &setback, &setback, TWO_DISTANCES, bevel) != S_OK) {
        QEBQZCloseModel(model);
        return 1;
    }

    // Both leave the sides as they are. Tying all ends to points trims them.
    const QEBQZCurveBdH profile[6] = {bottom, fillet, right, bevel, top, left};
    // Entry i is where profile[i] begins, so both arrays must keep the same order. The bevel takes
    // 15 off each side of (90, 60), so it runs from (90, 45) to (75, 60).
    const QEBQZMathPoint places[6] = {corners[0],        fillet->GetBegin(), fillet->GetEnd(),
                                      bevel->GetBegin(), bevel->GetEnd(),    corners[3]};
    QEBQZCartesianPointH joints[6];
    for (int i = 0; i < 6; ++i) {
        joints[i].Create(model);
        joints[i]->PutPoint(places[i]);
        constrain(RelimitBegin, profile[i], joints[i]);
        // Adding 5 steps back one curve without a negative index: for i = 0 it gives 5, the left
        // side, which ends at joint 0.
        constrain(RelimitEnd, profile[(i + 5) % 6], joints[i]);
    }
    print("cut", joints);

    double width = 100, height = 50;
    constrain(Reference, joints[0]);
    constrain(Parallelism, bottom, QEBQZAxisH(model->GetAbsoluteAxis())->GetHorizontal());
    constrain(Perpendicularity, bottom, right);
    constrain(Distance, left, right, &width);
    constrain(Distance, bottom, top, &height);
    constrain(Tangency, bottom, fillet);
    constrain(Tangency, fillet, right);
    const QEBQZElementH radius_dimension = constrain(Radius, fillet, {}, &radius);
    // Joint 3 is the bevel's end on the right side, so its setback is measured to the top, and
    // joint 4 the other way round.
    constrain(Distance, joints[3], top, &setback);
    constrain(Distance, joints[4], right, &setback);

    QEBQZEditor editor(model);
    const HRESULT solved = editor.Evaluate({}, /*again=*/0, QEB2DSolvingMode::Standard);
    print("solved", joints);

    radius = 25;
    // Joint 1 should go from (90, 0) to (75, 0) and joint 2 from (100, 10) to (100, 25), still
    // below joint 3 at (100, 35).
    const HRESULT rounder = editor.Modify(radius_dimension, &radius, /*again=*/1, QEB2DSolvingMode::Standard);
    print("rounder", joints);

    QEBQZCloseModel(model);
    return solved == S_OK && rounder == S_OK ? 0 : 1;
}
