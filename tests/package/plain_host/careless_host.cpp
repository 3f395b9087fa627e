// A host that errs, and that is started with different environments. It prints what the library makes of it.

#include "host/errors.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZEditor.h"

#include <cstdio>

/// An error that is raised inside the library must reach the host as what it is.
static void use_null_handle() {
    try {
        QEBQZCartesianPointH()->GetPoint();
    } catch (const QEBError &) {
        std::printf("caught\n");
    }
}

/// Two circles of radius 5 whose centres lie 10.01 apart meet only under a coarse resolution.
static void close_flat_triangle() {
    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
    QEBQZCartesianPointH left, right, apex;
    for (QEBQZCartesianPointH *point : {&left, &right, &apex})
        point->Create(model);
    left->PutPoint({0, 0});
    right->PutPoint({10.01, 0});
    apex->PutPoint({5, 1});

    double side = 5;
    for (const QEBQZCartesianPointH &end : {left, right}) {
        QEBQZConstraintFactory::Create(model, end, NULL_handler, NULL_handler, QEB2DCstType::Reference);
        QEBQZConstraintFactory::Create(model, end, apex, NULL_handler, QEB2DCstType::Distance, &side);
    }
    std::printf(QEBQZEditor(model).Evaluate({}, 0, QEB2DSolvingMode::Standard) == S_OK ? "closed\n"
                                                                                       : "open\n");
    QEBQZCloseModel(model);
}

int main() {
    use_null_handle();
    close_flat_triangle();
}
