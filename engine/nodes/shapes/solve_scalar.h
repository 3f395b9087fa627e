#pragma once

#include "engine/base/callback_codes.h"
#include "engine/base/status_codes.h"
#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

/// The shape of a node that is one unknown number. It takes part in the evaluation modes like the geometry
/// around it: its value is a base plus the deltas that the mode selects, one for each of the three
/// transforms. Use the operations below, not those of the transforms, in whose first radius offsets the
/// deltas are kept.
class solve_scalar final : public solve_geometry {
public:
    /// A variable of the application is not detached.
    solve_scalar(void *application_variable, bool detached);

    /// A free variable starts from the application's value; any other is tied to a dimension or radius.
    bool free = false;

    double value(bool current = true) const;
    /// Makes the current value `target`; does nothing in MODE_DRAWN.
    void set_value(double target);
    double current_delta() const;
    /// What its geometry measures where it is shown becomes the current value. A free variable ignores that
    /// and asks the application. What is not finite changes nothing.
    void set_base(double measured);
    /// The value that the application now knows is the one to start from.
    void take_told_value(double told) { base = told; }

    /// Asks the application on which side a tied distance starts.
    void read_start_sign();
    /// GRX_VDIST_POSITIVE or GRX_VDIST_NEGATIVE.
    vdist_sign start_sign() const { return sign; }
    void tell_application(double value) const;
    void report_status(g_status_code old_status, g_status_code new_status) const;

    // The counterparts of the stage operations of the transforms.
    void settle_delta(bool to_base);
    void store_inverse_delta();
    void invert_delta();
    void exchange_deltas();
    void commit_deltas(bool keep);

    bool is_within(double limit) const override;
    bool radii_unchanged() const override;
    rigid_frame frame_record(transform_slot slot) const override;

private:
    double &delta(transform_slot slot) { return transforms[slot].offset_1; }
    double delta(transform_slot slot) const { return transforms[slot].offset_1; }

    double base = 0.0;
    vdist_sign sign = GRX_VDIST_POSITIVE;
};

} // namespace sketch_solver
