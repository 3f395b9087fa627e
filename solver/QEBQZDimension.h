#pragma once

#include "solver/QEBQZConstraint2.h"

/// A value on one element. Measuring never changes the value that is stored.
class SKETCH_SOLVER_EXPORT QEBQZDimension : public QEBQZConstraint {
public:
    explicit QEBQZDimension(const QEBQZObjectH &work_set);
    ~QEBQZDimension() override;

    double GetValue() override;
    HRESULT SetValue(const double &value) override;

protected:
    void Create1(const QEBQZElementH &element, const double &value);

private:
    friend class QEBQZConstraintFactory;

    double _value = 0.0;
};

/// A value between two elements.
class SKETCH_SOLVER_EXPORT QEBQZDimension2 : public QEBQZConstraint2 {
public:
    explicit QEBQZDimension2(const QEBQZObjectH &work_set);
    ~QEBQZDimension2() override;

    /// Measuring moves the help values to the places between which it measured.
    double GetValue() override;
    HRESULT SetValue(const double &value) override;

protected:
    void Create2(const QEBQZElementH &first, const QEBQZElementH &second, const double &value);

private:
    friend class QEBQZConstraintFactory;

    double _value = 0.0;
};
