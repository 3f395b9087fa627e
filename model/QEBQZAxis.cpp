#include "model/QEBQZAxis.h"

namespace {

constexpr char part_protection = PROTECTION_FIXED | PROTECTION_KEPT;

/// Runs `change` on a part that is unprotected meanwhile: a fixed element would refuse a new diagnostic.
/// The handle is a copy, because the host may erase the axis when it is told of the change.
template <class Part, class Change>
void change_part(Part part, Change change) {
    if (part.IsNull())
        return;
    part->SetProtection(0);
    change();
    part->SetProtection(part_protection);
}

template <class Part, class Place>
void create_part(Part &part, const QEBQZObjectH &work_set, Place place) {
    part.Create(work_set);
    change_part(part, [&] {
        place();
        part->SetDiagnostic(QEB2DCstDiag::WellDefined);
    });
}

template <class Part>
void erase_part(Part &part) {
    if (part.IsNull())
        return;
    part->SetProtection(0);
    part.Erase();
    part = NULL_handler;
}

} // namespace

QEBQZAxis::QEBQZAxis(const QEBQZObjectH &work_set) : QEBQZGeometry(work_set) {
    create_part(_origin, work_set, [&] { _origin->PutPoint(QEBQZMathO); });
    create_part(_horizontal, work_set, [&] { _horizontal->SetInfinite(QEBQZMathO, QEBQZMathI); });
    create_part(_vertical, work_set, [&] { _vertical->SetInfinite(QEBQZMathO, QEBQZMathJ); });
}

QEBQZAxis::~QEBQZAxis() = default;

const QEBQZType &QEBQZAxis::Type() const { return QEBQZAxis_Type; }

void QEBQZAxis::Create(const QEBQZMathPoint &origin, const QEBQZMathDirection &horizontal,
                       const QEBQZMathDirection &vertical) {
    if (!IsAlive())
        return;
    // It may be the present direction of the horizontal line, which changes first.
    const QEBQZMathDirection new_vertical = vertical;
    change_part(_origin, [&] { _origin->PutPoint(origin); });
    change_part(_horizontal, [&] { _horizontal->SetInfinite(origin, horizontal); });
    change_part(_vertical, [&] { _vertical->SetInfinite(origin, new_vertical); });
    ModifyAfter();
}

const QEBQZCartesianPointH &QEBQZAxis::GetOrigin() const { return _origin; }

const QEBQZLineBdH &QEBQZAxis::GetHorizontal() const { return _horizontal; }

const QEBQZLineBdH &QEBQZAxis::GetVertical() const { return _vertical; }

void QEBQZAxis::ApplyTransfo(QEBQZMathTransformation &) {}

int QEBQZAxis::GetSizeOfData() const { return 0; }

void QEBQZAxis::GetData(double *) const {}

void QEBQZAxis::PutData(const double *) {}

void QEBQZAxis::Erase() {
    erase_part(_origin);
    erase_part(_horizontal);
    erase_part(_vertical);
    QEBQZGeometry::Erase();
}
