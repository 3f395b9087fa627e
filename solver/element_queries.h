#pragma once

// Questions about elements that may be null, erased or of any kind.

#include "model/QEBQZTolerance.h"
#include "model/QEBQZWorkSet.h"

#include <array>
#include <optional>

class QEBQZMathTransformation;

namespace sketch_solver {

/// The object behind a handle, whose kind the caller knows. No reference is taken.
template <class Object>
Object &as(const QEBQZObjectH &handle) {
    return static_cast<Object &>(*handle.operator->());
}

inline bool is_live(const QEBQZObjectH &object) { return !object.IsNull() && object->IsAlive(); }
/// Alive and not protected against the solver.
inline bool is_free(const QEBQZObjectH &element) {
    return is_live(element) && as<QEBQZElement>(element).Autorization(PROTECTION_FIXED);
}
inline bool is_a(const QEBQZObjectH &object, const QEBQZType &type) {
    return !object.IsNull() && object->IsA(type);
}
inline bool is_kind_of(const QEBQZObjectH &object, const QEBQZType &type) {
    return !object.IsNull() && object->IsKindOf(type);
}

inline bool is_point(const QEBQZObjectH &element) { return is_a(element, QEBQZCartesianPoint_Type); }
inline bool is_bounded_line(const QEBQZObjectH &element) { return is_a(element, QEBQZLineBd_Type); }
inline bool is_bounded_curve(const QEBQZObjectH &element) { return is_kind_of(element, QEBQZCurveBd_Type); }
inline bool is_point_or_curve(const QEBQZObjectH &element) {
    return is_point(element) || is_bounded_curve(element);
}
/// Circles included.
inline bool is_bounded_ellipse(const QEBQZObjectH &element) {
    return is_kind_of(element, QEBQZEllipseBd_Type);
}
inline bool is_constraint(const QEBQZObjectH &element) { return is_kind_of(element, QEBQZConstraint_Type); }
/// Of a kind that the engine places.
inline bool is_solved_geometry(const QEBQZObjectH &element) {
    return is_point_or_curve(element) || is_kind_of(element, QEBQZSet_Type);
}

/// A limit that is not given lies farther out than this.
inline double beyond_drawings() { return QEBQZTolerance::GetInfinite() / 2; }

inline bool is_relimitation(QEB2DCstType type) {
    return type == QEB2DCstType::RelimitBegin || type == QEB2DCstType::RelimitEnd;
}

/// Whether a motion reaches a live geometry: neither it nor its support is protected. The engine knows
/// neither of a protection that was set after the node was made, nor of that of a support.
bool takes_motion(const QEBQZGeometry &geometry);

/// Moves the geometry by itself. The curve that an arc lies on is not its own, and gets its own motion.
void apply_own_motion(QEBQZGeometry &geometry, QEBQZMathTransformation &motion);

/// Visits what lies in a work set and in the work sets within it. One that is created meanwhile is visited
/// too; erasing the one that is being visited skips the rest of its work set.
template <class Visitor>
void for_each_member(const QEBQZWorkSetH &work_set, const Visitor &visit) {
    for (QEBQZWorkSetIterator member(work_set); member();) {
        const QEBQZElementH element = member.key();
        visit(element);
        // Most members have a node, which a work set never has.
        if (!element->HasNode() && element->IsKindOf(QEBQZWorkSet_Type))
            for_each_member(element, visit);
    }
}

/// False when either is null.
bool in_same_model(const QEBQZObjectH &first, const QEBQZObjectH &second);

/// Free, and without a reference constraint in whatever mode.
bool is_loose(const QEBQZElementH &element);

/// The set with which the geometry moves as one body, or null.
QEBQZElementH active_set_of(const QEBQZElementH &geometry);

/// The curve that an offset comes from, also through other offsets; any other element itself.
QEBQZElementH source_of(QEBQZElementH curve);

/// Whether relations of direction, also through its set, tie the geometry to something that stays.
bool has_given_direction(const QEBQZElementH &geometry);

/// The line of the model's own axis to which a constraint makes a live `line` parallel, or null.
QEBQZElementH parallel_axis_line(const QEBQZElementH &line);

/// The direction of a bounded line or conic, in the form in which measures take one.
class optional_direction {
public:
    /// None for an element that is null, erased or of another kind.
    explicit optional_direction(const QEBQZElementH &element);

    explicit operator bool() const { return _coordinates.has_value(); }
    /// Bit for bit, so that even a direction that is not a number equals itself.
    bool operator==(const optional_direction &other) const;
    /// x and y, or null.
    const double *get() const { return _coordinates ? _coordinates->data() : nullptr; }

private:
    std::optional<std::array<double, 2>> _coordinates;
};

} // namespace sketch_solver
