#pragma once

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZGeometry.h"
#include "model/QEBQZLineBd.h"

/// A frame: an origin with a horizontal and a vertical infinite line through it.
///
/// The three parts are ordinary elements of the axis's work set, fixed, well defined and kept from erasure
/// through links; constraints refer to them. The axis itself has no data and no engine node.
class SKETCH_SOLVER_EXPORT QEBQZAxis : public QEBQZGeometry {
public:
    /// The frame of the sketch plane itself.
    explicit QEBQZAxis(const QEBQZObjectH &work_set);
    ~QEBQZAxis() override;
    const QEBQZType &Type() const override;

    /// The only way to move the frame. Does nothing once the axis is erased.
    void Create(const QEBQZMathPoint &origin, const QEBQZMathDirection &horizontal,
                const QEBQZMathDirection &vertical);

    /// Null once the axis is erased.
    const QEBQZCartesianPointH &GetOrigin() const;
    const QEBQZLineBdH &GetHorizontal() const;
    const QEBQZLineBdH &GetVertical() const;

    void ApplyTransfo(QEBQZMathTransformation &) override;
    int GetSizeOfData() const override;
    void GetData(double *) const override;
    void PutData(const double *) override;

protected:
    void Erase() override;

private:
    QEBQZCartesianPointH _origin;
    QEBQZLineBdH _horizontal;
    QEBQZLineBdH _vertical;
};
