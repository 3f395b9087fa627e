#pragma once

// The text of every kind of value in the journal: `line << value` appends it.

#include "engine/base/enumeration_names.h"
#include "engine/base/vector2.h"

#include <string>
#include <string_view>

namespace sketch_solver {

struct frustum_functions;

/// One logical line of the journal: items with a blank between each two.
class journal_line {
public:
    journal_line &write_item(std::string_view item);
    /// Joins the next item to the last one.
    journal_line &no_separator();
    const std::string &text() const { return text_; }

private:
    std::string text_;
    bool separator_pending_ = false;
};

journal_line &operator<<(journal_line &line, int value);
journal_line &operator<<(journal_line &line, double value);
journal_line &operator<<(journal_line &line, bool value);
journal_line &operator<<(journal_line &line, const void *pointer);
/// Quoted and escaped as in C.
journal_line &operator<<(journal_line &line, const char *string);
journal_line &operator<<(journal_line &line, const vector2 *vector);
journal_line &operator<<(journal_line &line, const frustum_functions *table);

/// A yes or no that travels as an `int`, and so may be neither.
struct int_as_bool {
    int value;
};
journal_line &operator<<(journal_line &line, int_as_bool answer);

/// Points to x and y.
struct vector_item {
    const double *coordinates;
};
journal_line &operator<<(journal_line &line, vector_item vector);

/// Points to a 3 x 3 matrix, row by row.
struct matrix_item {
    const double *entries;
};
journal_line &operator<<(journal_line &line, matrix_item matrix);

/// A mask, by the names of its bits.
struct spline_mask_item {
    int bits;
};
journal_line &operator<<(journal_line &line, spline_mask_item mask);

/// `count` elements, each written as an `Item`.
template <class Element, class Item = Element>
struct array_item {
    const Element *elements;
    int count;
};

template <class Element>
array_item<Element> array_of(const Element *elements, int count) {
    return {elements, count};
}
template <class Item, class Element>
array_item<Element, Item> array_as(const Element *elements, int count) {
    return {elements, count};
}

template <class Element, class Item>
journal_line &operator<<(journal_line &line, array_item<Element, Item> array) {
    if (!array.elements)
        return (array.count == 0 ? line : line.write_item("ERROR->")).write_item("NULL");
    line.write_item("[");
    for (int i = 0; i < array.count; ++i)
        line << Item(array.elements[i]);
    return line.write_item("]");
}

/// An enumerator by its name, or for a null name an error mark and the number.
journal_line &write_code(journal_line &line, const char *name, int code);

#define SKETCH_SOLVER_JOURNAL_CODE(type, name)                                                               \
    inline journal_line &operator<<(journal_line &line, type code) {                                         \
        return write_code(line, name(code), code);                                                           \
    }

SKETCH_SOLVER_JOURNAL_CODE(g_status_code, g_status_name)
SKETCH_SOLVER_JOURNAL_CODE(d_status_code, d_status_name)
SKETCH_SOLVER_JOURNAL_CODE(geometry_type_code, geometry_type_name)
SKETCH_SOLVER_JOURNAL_CODE(dimension_type_code, dimension_type_name)
SKETCH_SOLVER_JOURNAL_CODE(node_type, node_type_name)
SKETCH_SOLVER_JOURNAL_CODE(option_code, option_name)
SKETCH_SOLVER_JOURNAL_CODE(solve_mode, solve_mode_name)
SKETCH_SOLVER_JOURNAL_CODE(evaluation_type, evaluation_type_name)
SKETCH_SOLVER_JOURNAL_CODE(changed_mode, changed_mode_name)
SKETCH_SOLVER_JOURNAL_CODE(drag_request, drag_name)
SKETCH_SOLVER_JOURNAL_CODE(drag_result, drag_result_name)
SKETCH_SOLVER_JOURNAL_CODE(drag_type, drag_type_name)
SKETCH_SOLVER_JOURNAL_CODE(m_and_e_result, m_and_e_result_name)
SKETCH_SOLVER_JOURNAL_CODE(undo_mode, undo_mode_name)
SKETCH_SOLVER_JOURNAL_CODE(chirality_result, chirality_name)
SKETCH_SOLVER_JOURNAL_CODE(check_result, check_result_name)
SKETCH_SOLVER_JOURNAL_CODE(autodim_result, autodim_result_name)
SKETCH_SOLVER_JOURNAL_CODE(autodim_geometry, autodim_geometry_name)
SKETCH_SOLVER_JOURNAL_CODE(autodim_dimension, autodim_dimension_name)
SKETCH_SOLVER_JOURNAL_CODE(autodim_method, autodim_method_name)
SKETCH_SOLVER_JOURNAL_CODE(offset_side, offset_side_name)
SKETCH_SOLVER_JOURNAL_CODE(distance_direction, distance_direction_name)
SKETCH_SOLVER_JOURNAL_CODE(vdist_sign, vdist_sign_name)
SKETCH_SOLVER_JOURNAL_CODE(zero_diamond_choice, zero_diamond_name)
SKETCH_SOLVER_JOURNAL_CODE(discontinuity_side, discontinuity_side_name)
SKETCH_SOLVER_JOURNAL_CODE(equation_type, equation_type_name)
SKETCH_SOLVER_JOURNAL_CODE(equation_result, equation_result_name)
SKETCH_SOLVER_JOURNAL_CODE(debug_message_code, debug_message_name)
SKETCH_SOLVER_JOURNAL_CODE(bs_rigidity, bs_rigidity_name)
SKETCH_SOLVER_JOURNAL_CODE(bs_periodicity, bs_periodicity_name)
SKETCH_SOLVER_JOURNAL_CODE(bs_rationality, bs_rationality_name)
SKETCH_SOLVER_JOURNAL_CODE(bs_status, bs_status_name)
SKETCH_SOLVER_JOURNAL_CODE(bs_interp_type, bs_interp_type_name)
SKETCH_SOLVER_JOURNAL_CODE(bs_interp_status, bs_interp_status_name)
SKETCH_SOLVER_JOURNAL_CODE(bs_interp_duration, bs_interp_duration_name)
SKETCH_SOLVER_JOURNAL_CODE(bs_cp_freedom, bs_cp_freedom_name)

#undef SKETCH_SOLVER_JOURNAL_CODE

} // namespace sketch_solver
