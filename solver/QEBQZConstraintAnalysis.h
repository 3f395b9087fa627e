#pragma once

#include "model/QEBQZElement.h"

/// What a host asks before it makes a constraint, and about those that exist.
class SKETCH_SOLVER_EXPORT QEBQZConstraintAnalysis {
public:
    /// Whether a constraint of `type` can stand on these elements: they are alive, different, of one model
    /// and of fitting kinds, and not all of them are fixed.
    static int CheckDefinition(const QEBQZElementH &element, QEB2DCstType type);
    static int CheckDefinition(const QEBQZElementH &first, const QEBQZElementH &second, QEB2DCstType type);
    static int CheckDefinition(const QEBQZElementH &first, const QEBQZElementH &second,
                               const QEBQZElementH &third, QEB2DCstType type);

    /// Replaces `codes` by the `QEB2DCstType` codes that could still be added to these elements, in the order
    /// in which to offer them. E_INVALIDARG for a null element and for elements of different models.
    static HRESULT Analyse(const QEBQZElementH &element, QEBRawCollint &codes);
    static HRESULT Analyse(const QEBQZElementH &first, const QEBQZElementH &second, QEBRawCollint &codes);
    static HRESULT Analyse(const QEBQZElementH &first, const QEBQZElementH &second,
                           const QEBQZElementH &third, QEBRawCollint &codes);

    /// The value that a dimension of `type` would have now; 0 when these elements have no such measure.
    /// Distances and lengths are taken along `direction` (x, y) if it is given. The help parameters of a
    /// distance, where given, are replaced by the parameters of the two measured points.
    static double Measure(QEB2DCstType type, const QEBQZElementH &first, const QEBQZElementH &second,
                          const double *direction = nullptr, double *param1 = nullptr,
                          double *param2 = nullptr);

    /// The first point that is concentric with `ellipse`, or null.
    static QEBQZElementH GetCenter(const QEBQZEllipseBdH &ellipse);
    /// The points to which the limits of `curve` are tied. A limit without one gets a new point, or with
    /// `no_create` is answered null. E_FAIL, and both null, for a fixed curve.
    static HRESULT GetLimits(const QEBQZCurveBdH &curve, QEBQZCartesianPointH &start,
                             QEBQZCartesianPointH &end, int no_create = 0);

    /// Replaces `constraints` by those on all the given elements, but for relimitations and dependences.
    /// E_INVALIDARG for a null element and for elements of different models.
    static HRESULT Find(const QEBQZElementH &element, QEBListValQEBQZElementH &constraints);
    static HRESULT Find(const QEBQZElementH &first, const QEBQZElementH &second,
                        QEBListValQEBQZElementH &constraints);
    static HRESULT Find(const QEBQZElementH &first, const QEBQZElementH &second, const QEBQZElementH &third,
                        QEBListValQEBQZElementH &constraints);
};
