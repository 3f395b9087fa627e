/*
 * Builds the records that stand for the classes of the model and answers whether one class
 * descends from another. Each record points to its parent, so the records form trees that
 * `SubtypeOf` climbs by address, without looking at names. Records made at run time copy their
 * name, while the library's own table below points to string literals and is initialised at
 * compile time. The parent links in that table decide what every subtype test answers, so moving a
 * record under another parent changes the outcome of those tests.
 */
#include "model/QEBQZType.h"

#include <cstring>

QEBQZType::QEBQZType(const char *name) {
    // Without a name the record is still usable: identity and parent work as usual, and the
    // conversion to `char *` gives null.
    if (!name)
        return;
    // One more than the length, so that the copy takes the terminating zero along.
    const std::size_t size = std::strlen(name) + 1;
    _name_copy = std::make_unique<char[]>(size);
    std::memcpy(_name_copy.get(), name, size);
    _name = _name_copy.get();
}

// Keeps the address of `parent` and no copy, so the parent must outlive this record. The name is
// handled by the constructor above.
QEBQZType::QEBQZType(const char *name, const QEBQZType &parent) : QEBQZType(name) { _parent = &parent; }

QEBQZType::~QEBQZType() = default;

// Two records with equal names are still different types.
bool QEBQZType::operator==(const QEBQZType &other) const { return this == &other; }

bool QEBQZType::operator!=(const QEBQZType &other) const { return this != &other; }

// The cast only serves the signature. A built-in record points to a string literal, and writing
// through the result would be undefined behaviour.
QEBQZType::operator char *() const { return const_cast<char *>(_name); }

// Starts with the record itself, so a type counts as its own subtype. `QEBQZCircle_Type` asked for
// `QEBQZConic_Type` goes from Circle to Ellipse to CONIC and gives 1. Asked for `QEBQZLine_Type`
// it climbs on through CURVE and GEOMETRY to ELEMENT, runs out of parents and gives 0.
int QEBQZType::SubtypeOf(const QEBQZType &other) const {
    for (const QEBQZType *record = this; record; record = record->_parent) {
        if (record == &other)
            return 1;
    }
    return 0;
}

using BuiltIn = QEBQZType::BuiltIn;

// Elements and work sets
constinit const QEBQZType QEBQZElement_Type{BuiltIn{"ELEMENT"}};
// A parent is named by its address, which is a constant even before the parent's own definition,
// so the order of these lines does not matter for initialisation. `constinit` makes the build fail
// if a record ever needed code at start-up.
constinit const QEBQZType QEBQZWorkSet_Type{BuiltIn{"WorkSet", &QEBQZElement_Type}};
constinit const QEBQZType QEBQZModel_Type{BuiltIn{"Model", &QEBQZWorkSet_Type}};
constinit const QEBQZType QEBQZSection_Type{BuiltIn{"Section", &QEBQZWorkSet_Type}};

// Geometry
constinit const QEBQZType QEBQZGeometry_Type{BuiltIn{"GEOMETRY", &QEBQZElement_Type}};
constinit const QEBQZType QEBQZCartesianPoint_Type{BuiltIn{"CartesianPoint", &QEBQZGeometry_Type}};
constinit const QEBQZType QEBQZAxis_Type{BuiltIn{"Axis", &QEBQZGeometry_Type}};
constinit const QEBQZType QEBQZSet_Type{BuiltIn{"Set", &QEBQZGeometry_Type}};

// Unbounded curves
constinit const QEBQZType QEBQZCurve_Type{BuiltIn{"CURVE", &QEBQZGeometry_Type}};
constinit const QEBQZType QEBQZExternalCurve_Type{BuiltIn{"ExternalCurve", &QEBQZCurve_Type}};
constinit const QEBQZType QEBQZLine_Type{BuiltIn{"Line", &QEBQZCurve_Type}};
// A subtype of Line, so whatever a test for Line admits includes external lines.
constinit const QEBQZType QEBQZExternalLine_Type{BuiltIn{"ExternalLine", &QEBQZLine_Type}};
constinit const QEBQZType QEBQZPCurve_Type{BuiltIn{"PCURVE", &QEBQZCurve_Type}};
constinit const QEBQZType QEBQZSpline_Type{BuiltIn{"Spline", &QEBQZPCurve_Type}};
constinit const QEBQZType QEBQZConnect_Type{BuiltIn{"Connect", &QEBQZPCurve_Type}};
constinit const QEBQZType QEBQZConicCurve_Type{BuiltIn{"ConicCurve", &QEBQZPCurve_Type}};
constinit const QEBQZType QEBQZSpline2_Type{BuiltIn{"Spline2", &QEBQZPCurve_Type}};
constinit const QEBQZType QEBQZPolyline_Type{BuiltIn{"Polyline", &QEBQZCurve_Type}};
constinit const QEBQZType QEBQZCCV_Type{BuiltIn{"CCV", &QEBQZCurve_Type}};
constinit const QEBQZType QEBQZConic_Type{BuiltIn{"CONIC", &QEBQZCurve_Type}};
constinit const QEBQZType QEBQZHyperbola_Type{BuiltIn{"Hyperbola", &QEBQZConic_Type}};
constinit const QEBQZType QEBQZParabola_Type{BuiltIn{"Parabola", &QEBQZConic_Type}};
constinit const QEBQZType QEBQZEllipse_Type{BuiltIn{"Ellipse", &QEBQZConic_Type}};
// A circle is filed as a special ellipse, so code that tells the two apart has to test for the
// circle first.
constinit const QEBQZType QEBQZCircle_Type{BuiltIn{"Circle", &QEBQZEllipse_Type}};
constinit const QEBQZType QEBQZExternalCircle_Type{BuiltIn{"ExternalCircle", &QEBQZCircle_Type}};

// Bounded curves
constinit const QEBQZType QEBQZCurveBd_Type{BuiltIn{"BOUNDED_CURVE", &QEBQZCurve_Type}};
// Bounded types descend from CURVE through BOUNDED_CURVE and not from their unbounded
// counterparts: a bounded line is a CURVE, but no Line.
constinit const QEBQZType QEBQZLineBd_Type{BuiltIn{"Bounded_Line", &QEBQZCurveBd_Type}};
constinit const QEBQZType QEBQZConicBd_Type{BuiltIn{"BOUNDED_CONIC", &QEBQZCurveBd_Type}};
constinit const QEBQZType QEBQZParabolaBd_Type{BuiltIn{"Bounded_Parabola", &QEBQZConicBd_Type}};
constinit const QEBQZType QEBQZHyperbolaBd_Type{BuiltIn{"Bounded_Hyperbola", &QEBQZConicBd_Type}};
constinit const QEBQZType QEBQZEllipseBd_Type{BuiltIn{"Bounded_Ellipse", &QEBQZConicBd_Type}};
constinit const QEBQZType QEBQZCircleBd_Type{BuiltIn{"Bounded_Circle", &QEBQZEllipseBd_Type}};
constinit const QEBQZType QEBQZPolylineBd_Type{BuiltIn{"Bounded_Polyline", &QEBQZCurveBd_Type}};
constinit const QEBQZType QEBQZCCVBd_Type{BuiltIn{"Bounded_CCV", &QEBQZCurveBd_Type}};
constinit const QEBQZType QEBQZOffsetCurveBd_Type{BuiltIn{"Bounded_Offset", &QEBQZCCVBd_Type}};
constinit const QEBQZType QEBQZPCurveBd_Type{BuiltIn{"Bounded_PCurve", &QEBQZCurveBd_Type}};
constinit const QEBQZType QEBQZDatumCurveBd_Type{BuiltIn{"Bounded_DatumCurve", &QEBQZPCurveBd_Type}};
constinit const QEBQZType QEBQZProceduralCurveBd_Type{
    BuiltIn{"Bounded_ProceduralCurve", &QEBQZPCurveBd_Type}};
constinit const QEBQZType QEBQZSplineBd_Type{BuiltIn{"Bounded_Spline", &QEBQZProceduralCurveBd_Type}};
constinit const QEBQZType QEBQZConnectBd_Type{BuiltIn{"Bounded_Connect", &QEBQZProceduralCurveBd_Type}};
constinit const QEBQZType QEBQZConicCurveBd_Type{BuiltIn{"Bounded_ConicCurve", &QEBQZProceduralCurveBd_Type}};
constinit const QEBQZType QEBQZSpline2Bd_Type{BuiltIn{"Bounded_Spline2", &QEBQZProceduralCurveBd_Type}};
// Directly under BOUNDED_CURVE, so a test for a bounded circle or conic does not find it.
constinit const QEBQZType QEBQZArcBd_Type{BuiltIn{"Bounded_Arc", &QEBQZCurveBd_Type}};

// Constraints
constinit const QEBQZType QEBQZConstraint_Type{BuiltIn{"CST", &QEBQZElement_Type}};
constinit const QEBQZType QEBQZReference_Type{BuiltIn{"Reference", &QEBQZConstraint_Type}};
constinit const QEBQZType QEBQZDimension_Type{BuiltIn{"DIM_CST", &QEBQZConstraint_Type}};
constinit const QEBQZType QEBQZRadius_Type{BuiltIn{"Radius", &QEBQZDimension_Type}};
constinit const QEBQZType QEBQZMinorRadius_Type{BuiltIn{"MinorRadius", &QEBQZRadius_Type}};
constinit const QEBQZType QEBQZMajorRadius_Type{BuiltIn{"MajorRadius", &QEBQZRadius_Type}};
constinit const QEBQZType QEBQZLength_Type{BuiltIn{"Length", &QEBQZDimension_Type}};
constinit const QEBQZType QEBQZConstraint2_Type{BuiltIn{"CST2", &QEBQZConstraint_Type}};
// Descends from CST2 and not from DIM_CST. A test for `QEBQZDimension_Type` finds Radius and
// Length, but misses Angle and Distance, which need a test for this type.
constinit const QEBQZType QEBQZDimension2_Type{BuiltIn{"DIM_CST2", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZAngle_Type{BuiltIn{"Angle", &QEBQZDimension2_Type}};
constinit const QEBQZType QEBQZDistance_Type{BuiltIn{"Distance", &QEBQZDimension2_Type}};
constinit const QEBQZType QEBQZCoincident_Type{BuiltIn{"Coincident", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZConcentric_Type{BuiltIn{"Concentric", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZTangent_Type{BuiltIn{"Tangent", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZPerpendicular_Type{BuiltIn{"Perpendicular", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZParallel_Type{BuiltIn{"Parallel", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZDependence_Type{BuiltIn{"Dependence", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZMidPoint_Type{BuiltIn{"MidPoint", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZSetDependence_Type{BuiltIn{"SetDependence", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZRelimit_Type{BuiltIn{"RELIMIT", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZRelimitBegin_Type{BuiltIn{"Relimit_Begin", &QEBQZRelimit_Type}};
constinit const QEBQZType QEBQZRelimitEnd_Type{BuiltIn{"Relimit_End", &QEBQZRelimit_Type}};
// Lies below CST2, so a test for CST2 accepts Symmetry and EquidistantPoint too.
constinit const QEBQZType QEBQZConstraint3_Type{BuiltIn{"CST3", &QEBQZConstraint2_Type}};
constinit const QEBQZType QEBQZSymmetry_Type{BuiltIn{"Symmetry", &QEBQZConstraint3_Type}};
constinit const QEBQZType QEBQZEquidistantPoint_Type{BuiltIn{"EquidistantPoint", &QEBQZConstraint3_Type}};

// A link is an object, but no element
constinit const QEBQZType QEBQZLink_Type{BuiltIn{"Link"}};
