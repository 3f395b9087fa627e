// A host that spells everything out: numbers for codes, every argument given, handles converted as they come.
// Such code must go on compiling against the installed headers.

#include "model/QEBQZAxis.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZEditor.h"

#include <cmath>
#include <cstdio>

/// The status, then for each side its ends in thousandths and its diagnostic.
static void print(HRESULT status, const QEBQZLineBdH (&sides)[4]) {
    std::printf("%d:", static_cast<int>(status));
    for (const QEBQZLineBdH &side : sides) {
        double ends[4];
        side->GetEndPoints(ends, ends + 2);
        for (const double coordinate : ends)
            std::printf(" %ld", std::lround(1000 * coordinate));
        std::printf(" is %d,", static_cast<int>(side->GetDiagnostic()));
    }
    std::printf("\n");
}

int main() {
    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);

    const double corner[4][2] = {{0, 0}, {90, 5}, {95, 60}, {4, 55}};
    QEBQZCartesianPointH p[4];
    for (int i = 0; i < 4; ++i) {
        p[i].Create(model);
        p[i]->SetPointData(corner[i]);
    }

    QEBQZLineBdH side[4]; // bottom, right, top, left
    for (int i = 0; i < 4; ++i) {
        side[i].Create(model);
        side[i]->SetEndPoints(p[i]->GetPoint(), p[(i + 1) % 4]->GetPoint());
    }

    auto constrain = [&](const QEBQZElementH &a, const QEBQZElementH &b, int type, double *value = nullptr) {
        return QEBQZConstraintFactory::Create(model, a, b, NULL_handler, QEB2DCstType(type), value, nullptr,
                                              nullptr);
    };
    for (int i = 0; i < 4; ++i) {
        constrain(side[i], p[i], 104);           // the side starts at this corner
        constrain(side[i], p[(i + 1) % 4], 105); // and ends at the next one
    }

    QEBQZAxisH axis(model->GetAbsoluteAxis());
    double width = 100, height = 50;
    constrain(p[0], NULL_handler, 11); // reference: corner 0 stays where it is
    constrain(side[0], axis->GetHorizontal(), 5);
    constrain(side[0], side[1], 6);
    constrain(side[0], side[2], 5);
    constrain(side[1], side[3], 5);
    QEBQZConstraintH w = constrain(p[0], p[1], 1, &width);
    QEBQZConstraintH h = constrain(p[1], p[2], 1, &height);

    {
        QEBQZEditor editor(model);
        QEBListValQEBQZGeometryH none;
        HRESULT solved = editor.Evaluate(none, 0, QEB2DSolvingMode(0));
        print(solved, side);
        width = 120;
        HRESULT changed = editor.Modify(w, &width, 0, QEB2DSolvingMode(0));
        print(changed, side);
    }
    QEBQZCloseModel(model);
    return model.IsNull() && p[0].Erased() && w.Erased() && h.Erased() ? 0 : 1;
}
