// A host draws a rough quadrilateral, says that it is a rectangle of 100 by 50, and then widens it.

#include "model/QEBQZAxis.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZEditor.h"

#include <cmath>
#include <cstdio>

namespace {

// Ties four lines to four shared corner points, then solves twice: once from the rough drawing and
// once after the width changes. The points are made first because the limits of the sides refer to
// them. The exit code is 0 only when both solves return S_OK.
void print(const char *heading, const QEBQZCartesianPointH (&corners)[4]) {
    std::printf("%-8s", heading);
    bool well_defined = true;
    for (const QEBQZCartesianPointH &corner : corners) {
        std::printf(" (%ld, %ld)", std::lround(corner->GetPoint().GetX()),
                    std::lround(corner->GetPoint().GetY()));
        well_defined = well_defined && corner->GetDiagnostic() == QEB2DCstDiag::WellDefined;
    }
    std::printf(well_defined ? ", well defined\n" : "\n");
}

} // namespace

int main() {
    using enum QEB2DCstType;
    constexpr int version = 1500;
    QEBQZModelH model = QEBQZOpenModel(version, version, nullptr);
    const auto constrain = [&](QEB2DCstType type, const QEBQZElementH &first,
                               const QEBQZElementH &second = {}, double *value = nullptr) {
        return QEBQZConstraintFactory::Create(model, first, second, NULL_handler, type, value);
    };

    const QEBQZMathPoint drawn[4] = {{0, 0}, {90, 5}, {95, 60}, {4, 55}};
    QEBQZCartesianPointH corners[4];
    for (int i = 0; i < 4; ++i) {
        corners[i].Create(model);
        corners[i]->PutPoint(drawn[i]);
    }

    // Each side runs from one corner to the next, wherever those go.
    QEBQZLineBdH sides[4];
    for (int i = 0; i < 4; ++i) {
        sides[i].Create(model);
        sides[i]->SetEndPoints(drawn[i], drawn[(i + 1) % 4]);
        constrain(RelimitBegin, sides[i], corners[i]);
        // For side 3 the index wraps to corner 0, which closes the outline, so each corner limits
        // two sides.
        constrain(RelimitEnd, sides[i], corners[(i + 1) % 4]);
    }

    const auto &[bottom, right, top, left] = sides;
    double width = 100, height = 50;
    constrain(Reference, corners[0]); // It stays where it is.
    // Without this the rectangle could still turn about corner 0.
    constrain(Parallelism, bottom, QEBQZAxisH(model->GetAbsoluteAxis())->GetHorizontal());
    constrain(Perpendicularity, bottom, right);
    constrain(Parallelism, bottom, top);
    constrain(Parallelism, right, left);
    const QEBQZElementH width_dimension = constrain(Distance, corners[0], corners[1], &width);
    // This uses up the eight coordinates of the corners: two go to the reference, and one each to
    // the perpendicularity, the three parallelisms and the two distances.
    constrain(Distance, corners[1], corners[2], &height);
    print("drawn", corners);

    QEBQZEditor editor(model);
    const HRESULT solved = editor.Evaluate({}, /*again=*/0, QEB2DSolvingMode::MinimumMove);
    print("solved", corners);

    width = 120;
    // The handle kept at creation says which dimension changes. Corners 1 and 2 should move from x
    // = 100 to x = 120, with the height still 50.
    const HRESULT widened = editor.Modify(width_dimension, &width, /*again=*/1, QEB2DSolvingMode::Standard);
    print("widened", corners);

    QEBQZCloseModel(model);
    return solved == S_OK && widened == S_OK ? 0 : 1;
}
