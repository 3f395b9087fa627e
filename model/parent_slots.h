#pragma once

#include "model/QEBQZGeometry.h"

#include <initializer_list>
#include <vector>

namespace sketch_solver {

/// The parents of a procedural curve that has a fixed place for each. A dependence ties each parent to the
/// curve, one however many places it fills. The curve owns none of them.
class parent_slots {
public:
    enum slot_kind { point_slot, curve_slot };

    /// `class_name` stands in the report of a replacing dependence of the wrong kind. `report_lines`, if any,
    /// are the line numbers by which hosts tell the places of a curve apart there.
    parent_slots(QEBQZGeometry &curve, std::initializer_list<slot_kind> kinds, const char *class_name,
                 std::vector<int> report_lines = {});

    /// Null for a place that is empty, or whose parent is erased.
    QEBQZGeometryH operator[](std::size_t index) const;
    bool is_empty() const;

    /// Puts `parent`, or nothing, into a place; the former parent stays in the sketch. S_FALSE when it is
    /// there already. E_INVALIDARG, and no change, when the curve is not in an open model, and for a parent
    /// of the wrong kind, of another model, or that itself depends on the curve.
    HRESULT replace(std::size_t index, const QEBQZGeometryH &parent);
    /// The same, and erases a former point that nothing needs any longer.
    HRESULT replace_point(std::size_t index, const QEBQZGeometryH &point);
    /// For `RemoveDependence`. Where the host has made a dependence that fills no place, its parent steps in.
    void lose(const QEBQZElementH &parent);

    /// All places, for `kept_parents`.
    const std::vector<QEBQZGeometryH> &all() const { return parents_; }

private:
    bool holds(const QEBQZObjectH &parent) const;
    QEBQZGeometryH unplaced_parent() const;

    QEBQZGeometry &curve_;
    std::vector<slot_kind> kinds_;
    std::vector<QEBQZGeometryH> parents_;
    const char *class_name_;
    std::vector<int> report_lines_;
};

} // namespace sketch_solver
