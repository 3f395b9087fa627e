#pragma once

#include "host/export.h"

class QEBGeoFactory;

/// The tolerances of the model layer, which all derive from one model size; and, as an object, the resolution
/// of one model's host. The engine has resolutions of its own.
class SKETCH_SOLVER_EXPORT QEBQZTolerance {
public:
    /// No value of the object depends on the versions so far.
    QEBQZTolerance(int sketch_version = 0, int engine_version = 0, QEBGeoFactory *factory = nullptr);
    QEBQZTolerance(const QEBQZTolerance &other);
    QEBQZTolerance &operator=(const QEBQZTolerance &other);
    virtual ~QEBQZTolerance();

    /// The resolution of the factory; 0.001 without one.
    double GetResolutionGen2() const;

    static double GetModelSize();
    /// Two places nearer than this are one.
    static double GetResolution();
    /// Its square.
    static double GetResolution2();
    /// A move shorter than this is none.
    static double GetSolverResolution();
    /// Its square.
    static double GetSolverResolution2();
    static double GetResolutionGen1();
    /// Where an unbounded line ends.
    static double GetInfinite();
    /// The sag of discretisations.
    static double GetArrow();
    static double GetMinRadius();
    static double GetMaxRadius();
    /// Two directions nearer than this are one. Version 0 stands for the newest.
    static double GetAngle(int sketch_version);

protected:
    static const double _ModelSize;
    static const double _Arrow;
    static const double _ResolutionGen1;
    static const double _Resolution;
    static const double _Resolution2;
    static const double _Infinite;
    static const double _Angle_1300;
    static const double _Angle_1;
    static const double _MaxRadius;
    static const double _SolverResolution;
    static const double _SolverResolution2;
    static const double _MinRadius;

private:
    double _host_resolution;
};
