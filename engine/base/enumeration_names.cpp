/*
 * Turns the codes of the solver's enumerations into the text of their enumerators. The public
 * functions pass their code and a list built with NAMED to name_of, which returns a string
 * literal, so the pointer stays valid for the whole run and must not be freed. A code without an
 * entry gives null, except in bs_mask_name, which gives a placeholder text. Two functions take a
 * short_form flag that shortens a few names before the search. Nothing here keeps state, so the
 * order of calls does not matter.
 */
#include "engine/base/enumeration_names.h"

#include <initializer_list>

namespace sketch_solver {

namespace {

// The code is held as int so that one search serves all the enumerations. This relies on their
// implicit conversion to int, which a scoped enum would not offer.
struct named_code {
    int code;
    const char *name;
};

// The first match wins: should two enumerators share a value, the one listed earlier gives the
// name. The list itself lives only until the call ends, but the names in it are literals and
// outlive it. Unless otherwise is given, a code that matches nothing yields null, which must not
// reach a %s or a stream.
const char *name_of(int code, std::initializer_list<named_code> names, const char *otherwise = nullptr) {
    for (const named_code &entry : names)
        if (entry.code == code)
            return entry.name;
    return otherwise;
}

} // namespace

// Takes value and text from the same token, so that a name cannot drift from its code:
// NAMED(G_FIXED) pairs the value of G_FIXED with the text "G_FIXED". Pass the bare enumerator,
// because a qualifier would appear in the text.
#define NAMED(code)                                                                                          \
    named_code { code, #code }

// Also fits parameters and variables, since p_status and v_status report g_status_code too. The
// short form changes just two names, G_FIXED to G_FIXD and G_FROZEN to G_FRZN, six characters
// each; other codes give the same result in both forms.
const char *g_status_name(g_status_code code, bool short_form) {
    if (short_form && (code == G_FIXED || code == G_FROZEN))
        return code == G_FIXED ? "G_FIXD" : "G_FRZN";
    return name_of(code, {NAMED(G_UNKNOWN), NAMED(G_FIXED), NAMED(G_FROZEN), NAMED(G_OVER_DEFINED),
                          NAMED(G_NON_ALGEBRAIC), NAMED(G_NOT_CONSISTENT), NAMED(G_NOT_CONSISTENT_DIMENSIONS),
                          NAMED(G_NOT_CONSISTENT_OTHER), NAMED(G_NOT_CONSISTENT_UNKNOWN),
                          NAMED(G_NOT_CHANGED), NAMED(G_WELL_DEFINED), NAMED(G_UNDER_DEFINED)});
}

// Equations share these codes with dimensions, because e_status reports d_status_code as well.
const char *d_status_name(d_status_code code) {
    return name_of(code, {NAMED(D_UNKNOWN), NAMED(D_BETWEEN_FIXED), NAMED(D_BETWEEN_SET_MEMBERS),
                          NAMED(D_OVER_DEFINED), NAMED(D_NON_ALGEBRAIC), NAMED(D_NOT_CONSISTENT),
                          NAMED(D_NOT_CONSISTENT_DIMENSIONS), NAMED(D_NOT_CONSISTENT_OTHER),
                          NAMED(D_NOT_CONSISTENT_UNKNOWN), NAMED(D_NOT_SOLVED), NAMED(D_NOT_CHANGED),
                          NAMED(D_SOLVED)});
}

// The short form drops one letter, from thirteen characters to twelve, for BETWEEN_FIXED alone.
// Longer names such as BETWEEN_SET_MEMBERS stay whole, so it sets no limit on the length.
const char *node_status_name(node_status code, bool short_form) {
    if (short_form && code == BETWEEN_FIXED)
        return "BETWEEN_FIXD";
    return name_of(code, {NAMED(NON_ALGEBRAIC), NAMED(UNRESOLVED), NAMED(NOT_RESOLVABLE), NAMED(OVER_DEF),
                          NAMED(BETWEEN_FIXED), NAMED(BETWEEN_SET_MEMBERS), NAMED(NOT_CONSISTENT_DIMENSIONS),
                          NAMED(NOT_CONSISTENT_OTHER), NAMED(NOT_CONSISTENT_UNKNOWN), NAMED(NOT_CHANGED),
                          NAMED(RESOLVED), NAMED(WELL_DEF), NAMED(UNDER_DEF), NAMED(PRUNED), NAMED(REDUNDANT),
                          NAMED(UNKNOWN)});
}

// Names one bit at a time. The masks given to new_underdefined_status may have several bits set,
// and a combination such as radius with position equals no single entry and gives null. Split a
// mask before calling.
const char *underdefined_bit_name(underdefined_bits code) {
    return name_of(code, {NAMED(GRX_RADIUS_UNDERDEFINED), NAMED(GRX_MAJOR_RADIUS_UNDERDEFINED),
                          NAMED(GRX_MINOR_RADIUS_UNDERDEFINED), NAMED(GRX_ANGLE_UNDERDEFINED),
                          NAMED(GRX_POSITION_UNDERDEFINED)});
}

// GRX_OFFSET_OF_CURVE and GRX_OFFSET_OF_ELLIPSE, which the census counts, have no entry here. Nor
// has the -1 that stands in for a missing answer of g_identify, so be ready for null.
const char *geometry_type_name(geometry_type_code code) {
    return name_of(code, {NAMED(GRX_POINT), NAMED(GRX_LINE), NAMED(GRX_CIRCLE), NAMED(GRX_ELLIPSE),
                          NAMED(GRX_PARAMETRIC), NAMED(GRX_SPLINE), NAMED(GRX_SCALABLE_SET), NAMED(GRX_SET)});
}

const char *dimension_type_name(dimension_type_code code) {
    return name_of(code, {NAMED(GRX_DISTANCE), NAMED(GRX_ANGLE), NAMED(GRX_CONCENTRIC), NAMED(GRX_RADIUS),
                          NAMED(GRX_PARALLEL), NAMED(GRX_PERPENDICULAR), NAMED(GRX_COINCIDENT),
                          NAMED(GRX_TANGENT), NAMED(GRX_IDENTICAL), NAMED(GRX_SYMMETRIC),
                          NAMED(GRX_MAJOR_RADIUS), NAMED(GRX_MINOR_RADIUS), NAMED(GRX_EQUAL_RADIUS),
                          NAMED(GRX_EQUAL_DISTANCE), NAMED(GRX_MIDPOINT), NAMED(GRX_DEPENDENCE),
                          NAMED(GRX_PATTERNED), NAMED(GRX_EQUAL_PARAMETER), NAMED(GRX_NORMAL)});
}

const char *node_type_name(node_type code) {
    return name_of(code, {NAMED(GRX_G_NODE), NAMED(GRX_D_NODE), NAMED(GRX_R_NODE), NAMED(GRX_E_NODE),
                          NAMED(GRX_V_NODE), NAMED(GRX_P_NODE)});
}

// The settings of an option are separate codes, so one name tells both option and value, as
// GRX_OP_ABORT_ON does. If GRX_OP_STATUS_CURRENT has the value of a numbered status version, the
// numbered name is returned, because it is listed first.
const char *option_name(option_code code) {
    return name_of(code,
                   {NAMED(GRX_OP_CACHE_FRUSTUM_OFF), NAMED(GRX_OP_CACHE_FRUSTUM_ON),
                    NAMED(GRX_OP_ANALYSE_UNSOLVED_OFF), NAMED(GRX_OP_ANALYSE_UNSOLVED_ON),
                    NAMED(GRX_OP_ANALYSE_OVERDEFINED_OFF), NAMED(GRX_OP_ANALYSE_OVERDEFINED_ON),
                    NAMED(GRX_OP_SOLVE_NON_ALGEBRAIC_OFF), NAMED(GRX_OP_SOLVE_NON_ALGEBRAIC_ON),
                    NAMED(GRX_OP_ABORT_ON), NAMED(GRX_OP_ABORT_OFF), NAMED(GRX_OP_ALLOW_ZERO_RADIUS_OFF),
                    NAMED(GRX_OP_ALLOW_ZERO_RADIUS_ON), NAMED(GRX_OP_STATUS_400), NAMED(GRX_OP_STATUS_410),
                    NAMED(GRX_OP_STATUS_420), NAMED(GRX_OP_STATUS_CURRENT), NAMED(GRX_OP_SOLVE_LIKE_433C),
                    NAMED(GRX_OP_DO_NOT_SOLVE_LIKE_433C)});
}

const char *solve_mode_name(solve_mode code) {
    return name_of(code, {NAMED(GRX_MINIMUM_MOVE_SOLVE), NAMED(GRX_STANDARD_SOLVE),
                          NAMED(GRX_RELAXATION_SOLVE), NAMED(GRX_WEIGHTED_STANDARD_SOLVE)});
}

const char *evaluation_type_name(evaluation_type code) {
    return name_of(code, {NAMED(GRX_FULL_EVAL), NAMED(GRX_PARTIALLY_INCREMENTAL_EVAL),
                          NAMED(GRX_FULLY_INCREMENTAL_EVAL), NAMED(GRX_EVAL_ABORTED), NAMED(GRX_NOT_EVAL)});
}

const char *changed_mode_name(changed_mode code) {
    return name_of(code, {NAMED(CHANGED_UNTIL_RE_EVALUATE), NAMED(CHANGED_UNTIL_EVALUATE)});
}

const char *drag_name(drag_request code) {
    return name_of(code, {NAMED(GRX_DRAG_POSSIBLE), NAMED(GRX_DRAG_SPECIFIC)});
}

const char *drag_result_name(drag_result code) {
    return name_of(code, {NAMED(GRX_DRAG_SUCCEEDED), NAMED(GRX_DRAG_FAILED)});
}

const char *drag_type_name(drag_type code) {
    return name_of(code, {NAMED(GRX_DT_GENERAL), NAMED(GRX_DT_TRANSLATION), NAMED(GRX_DT_RADIUS),
                          NAMED(GRX_DT_MAJOR_RADIUS), NAMED(GRX_DT_MINOR_RADIUS)});
}

const char *m_and_e_result_name(m_and_e_result code) {
    return name_of(code, {NAMED(GRX_M_AND_E_SOLVED), NAMED(GRX_M_AND_E_SOLVED_EXACTLY),
                          NAMED(GRX_M_AND_E_FAILED), NAMED(GRX_M_AND_E_ABORTED)});
}

const char *undo_mode_name(undo_mode code) {
    return name_of(code, {NAMED(GRX_UNDO_TO_INITIAL), NAMED(GRX_UNDO_TO_PREVIOUS)});
}

const char *chirality_name(chirality_result code) {
    return name_of(
        code, {NAMED(GRX_CHIRALITY_UNKNOWN), NAMED(GRX_CHIRALITY_NO_CHANGE), NAMED(GRX_CHIRALITY_CHANGE)});
}

const char *check_result_name(check_result code) {
    return name_of(code, {NAMED(GRX_CHECK_POSSIBLE), NAMED(GRX_CHECK_UNKNOWN), NAMED(GRX_CHECK_NOT_POSSIBLE),
                          NAMED(GRX_CHECK_NOT_EVALUATED)});
}

// Like underdefined_bit_name, this matches a single bit; a combination of parts gives null.
const char *transform_check_bit_name(transform_part_bits code) {
    return name_of(code, {NAMED(GRX_NON_IDENTITY_TRANSFORM_MATRIX), NAMED(GRX_NON_ZERO_RADIUS_OFFSET1),
                          NAMED(GRX_NON_ZERO_RADIUS_OFFSET2)});
}

const char *autodim_result_name(autodim_result code) {
    return name_of(
        code, {NAMED(GRX_AUTODIM_NOT_EVALUATED), NAMED(GRX_AUTODIM_ABORTED), NAMED(GRX_AUTODIM_COMPLETED)});
}

// GRX_ADG_ALL is matched as one code. The search compares whole values and takes no bits apart, so
// a partial combination of kinds would give null.
const char *autodim_geometry_name(autodim_geometry code) {
    return name_of(code, {NAMED(GRX_ADG_POINT), NAMED(GRX_ADG_LINE), NAMED(GRX_ADG_CIRCLE),
                          NAMED(GRX_ADG_ELLIPSE), NAMED(GRX_ADG_PARAMETRIC), NAMED(GRX_ADG_ALL)});
}

const char *autodim_dimension_name(autodim_dimension code) {
    return name_of(code, {NAMED(GRX_ADD_DISTANCE), NAMED(GRX_ADD_ANGLE), NAMED(GRX_ADD_RADIUS),
                          NAMED(GRX_ADD_MAJOR_RADIUS), NAMED(GRX_ADD_MINOR_RADIUS), NAMED(GRX_ADD_RADII),
                          NAMED(GRX_ADD_DIRECTED_PARALLEL), NAMED(GRX_ADD_DIRECTED_PERPENDICULAR),
                          NAMED(GRX_ADD_ALL)});
}

const char *autodim_method_name(autodim_method code) {
    return name_of(code,
                   {NAMED(GRX_ADM_ALL), NAMED(GRX_ADM_SYMMETRIC_PAIRS), NAMED(GRX_ADM_FROM_G),
                    NAMED(GRX_ADM_INTER_G), NAMED(GRX_ADM_FROM_SYMMETRY_AXES), NAMED(GRX_ADM_BETWEEN_PAIRS)});
}

const char *offset_side_name(offset_side code) {
    return name_of(code, {NAMED(GRX_OFFSET_LEFT), NAMED(GRX_OFFSET_RIGHT), NAMED(GRX_OFFSET_INSIDE),
                          NAMED(GRX_OFFSET_OUTSIDE)});
}

// A raw answer of the callback may lie outside these four, such as the -1 of a missing answer, and
// then gives null. The wrapper directed_distance replaces it with GRX_NOT_DIRECTED only after the
// call.
const char *distance_direction_name(distance_direction code) {
    return name_of(code, {NAMED(GRX_NOT_DIRECTED), NAMED(GRX_FIXED_DIRECTION),
                          NAMED(GRX_PERPENDICULAR_TO_LINE), NAMED(GRX_PARALLEL_TO_LINE)});
}

const char *vdist_sign_name(vdist_sign code) {
    return name_of(code, {NAMED(GRX_VDIST_POSITIVE), NAMED(GRX_VDIST_NEGATIVE), NAMED(GRX_VDIST_KEEP)});
}

const char *zero_diamond_name(zero_diamond_choice code) {
    return name_of(code, {NAMED(GRX_ZD_DEFAULT), NAMED(GRX_ZD_LINES), NAMED(GRX_ZD_POINTS)});
}

const char *discontinuity_side_name(discontinuity_side code) {
    return name_of(code, {NAMED(GRX_DS_LOWER), NAMED(GRX_DS_UPPER)});
}

const char *equation_type_name(equation_type code) {
    return name_of(code, {NAMED(GRX_LINEAR_EQUATION), NAMED(GRX_NON_LINEAR_EQUATION), NAMED(GRX_INEQUALITY)});
}

// GRX_EQUATION_FAIL is also what the defaults of both derivative callbacks answer, so this name
// does not prove that a function of the application ran and failed.
const char *equation_result_name(equation_result code) {
    return name_of(code, {NAMED(GRX_EQUATION_OK), NAMED(GRX_EQUATION_FAIL)});
}

const char *debug_message_name(debug_message_code code) {
    return name_of(code, {NAMED(GRX_DEBUG_MESSAGE_UNREGISTERED_FRUSTUM_FUNCTION)});
}

const char *bs_rigidity_name(bs_rigidity code) {
    return name_of(code, {NAMED(GRX_BS_RIGIDITY_RIGID), NAMED(GRX_BS_RIGIDITY_SCALABLE),
                          NAMED(GRX_BS_RIGIDITY_FLEXIBLE)});
}

const char *bs_periodicity_name(bs_periodicity code) {
    return name_of(code, {NAMED(GRX_BS_PERIODICITY_NON_PER), NAMED(GRX_BS_PERIODICITY_PER)});
}

const char *bs_rationality_name(bs_rationality code) {
    return name_of(code, {NAMED(GRX_BS_RATIONALITY_NON_RAT), NAMED(GRX_BS_RATIONALITY_RAT)});
}

// GRX_STATUS_BS_BAD_DATA orders its prefix differently from its neighbours, and the text follows
// that spelling, so a search for GRX_BS_STATUS in printed names misses it.
const char *bs_status_name(bs_status code) {
    return name_of(code,
                   {NAMED(GRX_BS_STATUS_OK), NAMED(GRX_BS_STATUS_NOT_A_SPLINE), NAMED(GRX_STATUS_BS_BAD_DATA),
                    NAMED(GRX_BS_STATUS_OVER_DEFINED), NAMED(GRX_BS_STATUS_NOT_SOLVED)});
}

const char *bs_interp_type_name(bs_interp_type code) {
    return name_of(code, {NAMED(GRX_BS_ITYPE_COI), NAMED(GRX_BS_ITYPE_G_COI), NAMED(GRX_BS_ITYPE_DERIV1),
                          NAMED(GRX_BS_ITYPE_DERIV2), NAMED(GRX_BS_ITYPE_CURVATURE),
                          NAMED(GRX_BS_ITYPE_DERIV1_DIR), NAMED(GRX_BS_ITYPE_DERIV1_LEN)});
}

const char *bs_interp_status_name(bs_interp_status code) {
    return name_of(code, {NAMED(GRX_BS_ISTATUS_SOLVED), NAMED(GRX_BS_ISTATUS_REMOVED),
                          NAMED(GRX_BS_ISTATUS_OVER_DEFINED), NAMED(GRX_BS_ISTATUS_NOT_SOLVED)});
}

const char *bs_interp_duration_name(bs_interp_duration code) {
    return name_of(code, {NAMED(GRX_BS_IDURATION_REFRESH_ONLY), NAMED(GRX_BS_IDURATION_ALWAYS)});
}

const char *bs_cp_freedom_name(bs_cp_freedom code) {
    return name_of(code, {NAMED(GRX_BS_CP_FREEDOM_FREE), NAMED(GRX_BS_CP_FREEDOM_FIXED)});
}

// Gives a text even for an unlisted code, so the result can be printed without a null check. It
// still compares whole values: changed fields with both GRX_BS_DEGREE and GRX_BS_CP_N set match
// neither entry and give "(unknown)", so take a mask apart bit by bit first.
const char *bs_mask_name(bs_data_mask code) {
    return name_of(
        code, {NAMED(GRX_BS_RIGIDITY),       NAMED(GRX_BS_PERIODICITY),       NAMED(GRX_BS_RATIONALITY),
               NAMED(GRX_BS_DEGREE),         NAMED(GRX_BS_KNOT_VECTOR),       NAMED(GRX_BS_CP_N),
               NAMED(GRX_BS_CP_G_NODES),     NAMED(GRX_BS_CP_VECTORS),        NAMED(GRX_BS_CP_WEIGHTS),
               NAMED(GRX_BS_CP_FREEDOMS),    NAMED(GRX_BS_INTERP_N),          NAMED(GRX_BS_INTERP_G_NODES),
               NAMED(GRX_BS_INTERP_VECTORS), NAMED(GRX_BS_INTERP_PARAMETERS), NAMED(GRX_BS_INTERP_TYPES),
               NAMED(GRX_BS_INTERP_WEIGHTS), NAMED(GRX_BS_INTERP_DURATIONS),  NAMED(GRX_BS_INTERP_STATUSES),
               NAMED(GRX_BS_INTERP_CON_BAL), NAMED(GRX_BS_INTERP_D_STATUSES)},
        "(unknown)");
}

} // namespace sketch_solver
