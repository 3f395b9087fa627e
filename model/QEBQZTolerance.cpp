/*
 * Fixes the tolerances of the model layer as constants, many of them scaled from `MODEL_SIZE`, and
 * hands them out through static getters that need no object. An object adds one value of its own,
 * the resolution it reads from a factory when it is built. The constants are `constinit`, so
 * static initialisers elsewhere can already read them.
 */
#include "model/QEBQZTolerance.h"

#include "host/geometry_factory.h"

#include <numbers>

namespace {

constexpr double MODEL_SIZE = 10000.0;
// 1e-4 for a model size of 10000.
constexpr double RESOLUTION = MODEL_SIZE * 1e-8;
constexpr double SOLVER_RESOLUTION = RESOLUTION * 0.01;
constexpr int FIRST_VERSION_WITH_FINE_ANGLES = 1300;

} // namespace

constinit const double QEBQZTolerance::_ModelSize = MODEL_SIZE;
constinit const double QEBQZTolerance::_Arrow = 0.03;
constinit const double QEBQZTolerance::_ResolutionGen1 = 0.1;
constinit const double QEBQZTolerance::_Resolution = RESOLUTION;
// 1e-8, to be compared with a squared distance, which saves the square root.
constinit const double QEBQZTolerance::_Resolution2 = RESOLUTION * RESOLUTION;
constinit const double QEBQZTolerance::_Infinite = MODEL_SIZE * 100;
// 1e-8 radians: over the whole model size, two directions this far apart diverge by one
// resolution.
constinit const double QEBQZTolerance::_Angle_1300 = RESOLUTION / MODEL_SIZE;
constinit const double QEBQZTolerance::_Angle_1 = MODEL_SIZE * 1e-10;
constinit const double QEBQZTolerance::_MaxRadius = std::numbers::sqrt3 * 2e7;
constinit const double QEBQZTolerance::_SolverResolution = SOLVER_RESOLUTION;
constinit const double QEBQZTolerance::_SolverResolution2 = SOLVER_RESOLUTION * SOLVER_RESOLUTION;
constinit const double QEBQZTolerance::_MinRadius = 0.0;

// Reads the factory once and does not keep it, so a later change of its resolution does not show
// here.
QEBQZTolerance::QEBQZTolerance(int, int, QEBGeoFactory *factory)
    : _host_resolution(factory ? factory->GetResolution() : QEBGeoFactory::DEFAULT_RESOLUTION) {}

QEBQZTolerance::QEBQZTolerance(const QEBQZTolerance &other) = default;

QEBQZTolerance &QEBQZTolerance::operator=(const QEBQZTolerance &other) = default;

QEBQZTolerance::~QEBQZTolerance() = default;

double QEBQZTolerance::GetResolutionGen2() const { return _host_resolution; }

double QEBQZTolerance::GetModelSize() { return _ModelSize; }

double QEBQZTolerance::GetResolution() { return _Resolution; }

double QEBQZTolerance::GetResolution2() { return _Resolution2; }

double QEBQZTolerance::GetSolverResolution() { return _SolverResolution; }

double QEBQZTolerance::GetSolverResolution2() { return _SolverResolution2; }

double QEBQZTolerance::GetResolutionGen1() { return _ResolutionGen1; }

double QEBQZTolerance::GetInfinite() { return _Infinite; }

double QEBQZTolerance::GetArrow() { return _Arrow; }

double QEBQZTolerance::GetMinRadius() { return _MinRadius; }

double QEBQZTolerance::GetMaxRadius() { return _MaxRadius; }

// Version 0 and 1300 give 1e-8, version 1299 the coarser 1e-6.
double QEBQZTolerance::GetAngle(int sketch_version) {
    return sketch_version != 0 && sketch_version < FIRST_VERSION_WITH_FINE_ANGLES ? _Angle_1 : _Angle_1300;
}
