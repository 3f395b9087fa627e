#pragma once

// The name of every code that an application sees, spelled like its enumerator; null for a value without one.
// Masks are named one bit at a time.

#include "engine/base/callback_codes.h"
#include "engine/base/operation_codes.h"
#include "engine/base/spline_codes.h"
#include "engine/base/status_codes.h"
#include "engine/base/type_codes.h"
#include "host/export.h"

namespace sketch_solver {

// Puts words to the codes of the engine, with one function for each enumeration. The parameter has
// the type of its enumeration, so a code kept as an int is cast before the call, as the journal
// does with the bits of a spline mask. Where the answer is null, the caller has to test for it
// before making a std::string_view or std::string of it, since neither may be built from a null
// pointer. The journal's write_code accepts such a null and writes the number of the code instead.
SKETCH_SOLVER_EXPORT const char *g_status_name(g_status_code code, bool short_form = false);
SKETCH_SOLVER_EXPORT const char *d_status_name(d_status_code code);
// Without the second argument the long form is asked for, as with g_status_name; the other
// functions here offer no such choice.
SKETCH_SOLVER_EXPORT const char *node_status_name(node_status code, bool short_form = false);
// The caller takes a mask apart and asks once for each bit that is set: for a mask of 5 it asks
// for 1 and then for 4.
SKETCH_SOLVER_EXPORT const char *underdefined_bit_name(underdefined_bits code);
SKETCH_SOLVER_EXPORT const char *geometry_type_name(geometry_type_code code);
SKETCH_SOLVER_EXPORT const char *dimension_type_name(dimension_type_code code);
SKETCH_SOLVER_EXPORT const char *node_type_name(node_type code);
SKETCH_SOLVER_EXPORT const char *option_name(option_code code);
SKETCH_SOLVER_EXPORT const char *solve_mode_name(solve_mode code);
SKETCH_SOLVER_EXPORT const char *evaluation_type_name(evaluation_type code);
SKETCH_SOLVER_EXPORT const char *changed_mode_name(changed_mode code);
SKETCH_SOLVER_EXPORT const char *drag_name(drag_request code);
SKETCH_SOLVER_EXPORT const char *drag_result_name(drag_result code);
SKETCH_SOLVER_EXPORT const char *drag_type_name(drag_type code);
SKETCH_SOLVER_EXPORT const char *m_and_e_result_name(m_and_e_result code);
SKETCH_SOLVER_EXPORT const char *undo_mode_name(undo_mode code);
SKETCH_SOLVER_EXPORT const char *chirality_name(chirality_result code);
SKETCH_SOLVER_EXPORT const char *check_result_name(check_result code);
// A combination of parts is split by the caller here too, as for underdefined_bit_name.
SKETCH_SOLVER_EXPORT const char *transform_check_bit_name(transform_part_bits code);
SKETCH_SOLVER_EXPORT const char *autodim_result_name(autodim_result code);
SKETCH_SOLVER_EXPORT const char *autodim_geometry_name(autodim_geometry code);
SKETCH_SOLVER_EXPORT const char *autodim_dimension_name(autodim_dimension code);
SKETCH_SOLVER_EXPORT const char *autodim_method_name(autodim_method code);
SKETCH_SOLVER_EXPORT const char *offset_side_name(offset_side code);
SKETCH_SOLVER_EXPORT const char *distance_direction_name(distance_direction code);
SKETCH_SOLVER_EXPORT const char *vdist_sign_name(vdist_sign code);
SKETCH_SOLVER_EXPORT const char *zero_diamond_name(zero_diamond_choice code);
SKETCH_SOLVER_EXPORT const char *discontinuity_side_name(discontinuity_side code);
SKETCH_SOLVER_EXPORT const char *equation_type_name(equation_type code);
SKETCH_SOLVER_EXPORT const char *equation_result_name(equation_result code);
SKETCH_SOLVER_EXPORT const char *debug_message_name(debug_message_code code);
SKETCH_SOLVER_EXPORT const char *bs_rigidity_name(bs_rigidity code);
SKETCH_SOLVER_EXPORT const char *bs_periodicity_name(bs_periodicity code);
SKETCH_SOLVER_EXPORT const char *bs_rationality_name(bs_rationality code);
SKETCH_SOLVER_EXPORT const char *bs_status_name(bs_status code);
SKETCH_SOLVER_EXPORT const char *bs_interp_type_name(bs_interp_type code);
SKETCH_SOLVER_EXPORT const char *bs_interp_status_name(bs_interp_status code);
SKETCH_SOLVER_EXPORT const char *bs_interp_duration_name(bs_interp_duration code);
SKETCH_SOLVER_EXPORT const char *bs_cp_freedom_name(bs_cp_freedom code);
/// "(unknown)" in place of null.
SKETCH_SOLVER_EXPORT const char *bs_mask_name(bs_data_mask code);

} // namespace sketch_solver
