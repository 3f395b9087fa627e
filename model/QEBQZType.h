/*
 * Declares the run-time type records of the model: a name, a link to the parent record, and one
 * global record for each library class. A type is recognised by the address of its record, which
 * is why records cannot be copied and are passed by reference. There are two ways to make one:
 * from a name that is copied to the heap, or from a `BuiltIn`, which allocates nothing and can be
 * evaluated at compile time. Subtype tests follow the parent links, so a parent has to live as
 * long as its descendants are in use.
 */
#pragma once

#include "host/export.h"

#include <memory>

/// Names a class and its parent class. There is one record for each class, and records compare by identity.
class SKETCH_SOLVER_EXPORT QEBQZType {
public:
    /// Both keep a copy of `name`, which may be null.
    explicit QEBQZType(const char *name);
    // Only the address of `parent` is kept. A temporary would leave the record with a dangling
    // link.
    QEBQZType(const char *name, const QEBQZType &parent);
    // A copy would have another address, and so would compare unequal to the type it was copied
    // from.
    QEBQZType(const QEBQZType &) = delete;
    QEBQZType &operator=(const QEBQZType &) = delete;
    // Frees the copied name, if there is one. The parent is not owned.
    ~QEBQZType();

    // Compares addresses; the names play no part.
    bool operator==(const QEBQZType &other) const;
    bool operator!=(const QEBQZType &other) const;
    /// The name, for reading only.
    operator char *() const;
    /// 1 when `other` is this record or one of its ancestors.
    int SubtypeOf(const QEBQZType &other) const;

    /// Describes one of the library's own records, which stand ready before any static initialiser runs.
    struct BuiltIn {
        // Not copied: it must outlive the record, as a string literal does.
        const char *name;
        // Null makes the record the root of its own tree.
        const QEBQZType *parent = nullptr;
    };
    // Being `constexpr`, it lets the global records be `constinit`. It must stay free of
    // allocation, so it takes over both pointers as they are and leaves `_name_copy` empty.
    constexpr explicit QEBQZType(BuiltIn record) : _name(record.name), _parent(record.parent) {}

private:
    // Empty for built-in records and for a null name.
    std::unique_ptr<char[]> _name_copy;
    // Points into `_name_copy` or to the text given in a `BuiltIn`; null for a record without a
    // name.
    const char *_name = nullptr;
    // Null at the root, where `SubtypeOf` stops. The links must not form a ring, or that walk
    // would not end.
    const QEBQZType *_parent = nullptr;
};

// Elements and work sets
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZElement_Type;
// A `const` object at namespace scope is local to its source file by default. These `extern`
// declarations give the records external linkage, so the file that defines them has to include
// this header. They also let a definition take the address of a record that is defined further
// down.
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZWorkSet_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZModel_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZSection_Type;

// Geometry
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZGeometry_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZCartesianPoint_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZAxis_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZSet_Type;

// Unbounded curves
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZCurve_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZExternalCurve_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZLine_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZExternalLine_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZPCurve_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZSpline_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConnect_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConicCurve_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZSpline2_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZPolyline_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZCCV_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConic_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZHyperbola_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZParabola_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZEllipse_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZCircle_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZExternalCircle_Type;

// Bounded curves
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZCurveBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZLineBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConicBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZParabolaBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZHyperbolaBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZEllipseBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZCircleBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZPolylineBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZCCVBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZOffsetCurveBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZPCurveBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZDatumCurveBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZProceduralCurveBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZSplineBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConnectBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConicCurveBd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZSpline2Bd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZArcBd_Type;

// Constraints
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConstraint_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZReference_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZDimension_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZRadius_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZMinorRadius_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZMajorRadius_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZLength_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConstraint2_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZDimension2_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZAngle_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZDistance_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZCoincident_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConcentric_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZTangent_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZPerpendicular_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZParallel_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZDependence_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZMidPoint_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZSetDependence_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZRelimit_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZRelimitBegin_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZRelimitEnd_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZConstraint3_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZSymmetry_Type;
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZEquidistantPoint_Type;

// A link is an object, but no element
extern SKETCH_SOLVER_EXPORT const QEBQZType QEBQZLink_Type;
