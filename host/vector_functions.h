#pragma once

// Sampling a function of one parameter. Only the library itself uses this.

#include <vector>

/// A growing list of points that all have `dimension` coordinates; the first has the index 0.
class QEBMathSetOfPointsND {
public:
    explicit QEBMathSetOfPointsND(int dimension, int capacity = 0);

    int GetDimension() const { return _dimension; }
    int GetNumberOfPoints() const { return static_cast<int>(_coordinates.size()) / _dimension; }
    /// Good until the set changes.
    const double *GetPoint(int index) const;

    /// `point` must not lie in this set.
    void AddPoint(const double *point);
    void ReplacePoint(int index, const double *point);
    /// Appends the points of another set of the same dimension, from the index `first` on.
    void AddSet(const QEBMathSetOfPointsND &other, int first = 0);
    void Reset() { _coordinates.clear(); }

private:
    int _dimension;
    std::vector<double> _coordinates;
};

/// How densely to sample.
struct QEBMathAttrRepartition {
    /// How far the function may stray from a chord.
    double sag = 0.0;
    /// No step of the parameter is made shorter than this, whatever the sag.
    double minimum_step = 0.0;
};

/// A smooth function of one parameter with `dimension` components.
class QEBMathVectorialFunctionX {
public:
    explicit QEBMathVectorialFunctionX(int dimension) : _dimension(dimension) {}
    virtual ~QEBMathVectorialFunctionX() = default;

    virtual void Eval(double t, double *value) const = 0;
    virtual void EvalFirstDeriv(double t, double *derivative) const = 0;

    /// Replaces the contents of `parameters` (of dimension 1) and `points` by samples from `low` to `high`,
    /// both included. Raises a `QEBError` for an empty range, for a value that is not finite, and when it
    /// would take more than a million samples.
    void Sample(double low, double high, const QEBMathAttrRepartition &repartition,
                QEBMathSetOfPointsND &parameters, QEBMathSetOfPointsND &points) const;

private:
    int _dimension;
};
