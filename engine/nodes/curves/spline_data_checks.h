#pragma once

// Whether a spline record has the fields that go together. Each check answers the `bs_data_mask` bits of the
// first that are missing or out of place, or 0. What the arrays hold is judged as they are read.

namespace sketch_solver {

struct spline_data;
struct spline_definition;

/// The arrays that the mask names and that are null.
int missing_arrays(const spline_data &record);
int check_new(const spline_data &record);
int check_update(const spline_definition &present, const spline_data &record);

} // namespace sketch_solver
