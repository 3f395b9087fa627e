#pragma once

#include "engine/curves/curve_handle.h"
#include "engine/curves/parameter_bound.h"

#include <optional>

namespace sketch_solver {

class dense_vector;
class g_node;

/// A point that slides along an ellipse or a curve during an iteration, as an unknown of the cluster. The
/// unknown is the parameter times the `parameter_scale` of the curve's record. A plain value.
///
/// The point stays within the range of an open curve and goes round a closed one. If it may rest in corners,
/// a step ends at the next; from there the point goes on, or rests for as long as the corner is the foot.
struct curve_parameter {
    /// The curve needs a record.
    explicit curve_parameter(const g_node &on_curve) : curve(&on_curve) {}

    const g_node *curve;
    double value = 0.0;
    int column = -1;
    /// Steps leave it alone. It gets no column when it is so from the start.
    bool fixed = false;
    /// Another row keeps it at one value, so it minds neither corners nor the ends of the range.
    bool pinned = false;
    /// An end of the range that stops it makes it `fixed` and `held`.
    bool may_hold = true;
    bool held = false;
    /// The end of the range at which a point carries it. There it stays, however the curve is laid out anew.
    curve_end_tag carried_end = END_NONE;
    /// Whether a corner is the foot of more than a single place.
    bool may_rest_in_corner = false;
    /// Where it rests.
    std::optional<parameter_bound> corner;
    /// It has entered or left a corner since the driver last asked.
    bool changed = false;

    bool at_corner() const { return corner.has_value(); }
    bool is_free() const { return column >= 0 && !fixed && !at_corner(); }
    const solve_geometry &geometry() const;
    /// `value`, or the present end of the range.
    double present() const;
    double scale() const;
    /// The longest step of the unknown within which the tangent turns only a little.
    double step_bound() const;

    // The operations of `equation` of the same names, for this one unknown

    double step_limit(const dense_vector &step);
    void apply_step(const dense_vector &step);
    bool wrap(bool step_taken);
    void perturb(dense_vector &offsets) const;
    bool release_held();

    /// Comes to rest in the corner that it stands at, if any.
    void snap_to_corner();
    /// Notes that the corner is not the foot. Just after arriving that says little, since the geometry has
    /// come only part of its way; after that the point leaves to `side`.
    void doubt_corner(discontinuity_side side);
    void leave_corner(discontinuity_side side);

private:
    struct corner_ahead {
        parameter_bound bound;
        double distance;
    };

    std::optional<corner_ahead> next_corner() const;
    /// Parameters nearer than this to a corner stand at it.
    double corner_reach() const;
    bool stop_at_range_end(bool step_taken);
    bool enter_corner();

    /// The sign of the last step that was offered; 0 when it was negligible.
    double heading = 0.0;
    int failure_count = 0;
};

} // namespace sketch_solver
