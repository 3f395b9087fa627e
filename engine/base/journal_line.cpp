/*
 * Spells arguments and answers as the text of one journal line. The operators lead to write_item,
 * which appends to text_ and puts a space between items, so a line is built by chaining them from
 * left to right. They differ in the brackets and marks they add and in what they put in place of
 * special values; a null pointer becomes NULL and is not followed. The finished text goes to the
 * writer through journal_call::write.
 */
#include "engine/base/journal_line.h"

#include "engine/base/callback_table.h"
#include "engine/base/journal_writer.h"

namespace sketch_solver {

namespace {

/// Enough to read back the very same double.
constexpr int journal_digits = 17;

// Holds the function as a bare address, so that table fields of different signatures fit one type;
// it is printed and not called.
struct table_entry {
    const char *name;
    const void *function;
};

// The name goes through the string operator and is therefore quoted: an entry without a function
// reads { "transform" NULL }.
journal_line &operator<<(journal_line &line, const table_entry &entry) {
    return (line.write_item("{") << entry.name << entry.function).write_item("}");
}

} // namespace

journal_line &journal_line::write_item(std::string_view item) {
    if (separator_pending_)
        text_ += ' ';
    text_ += item;
    separator_pending_ = true;
    return *this;
}

// Holds for the next item only, because write_item sets the flag again. That is how an output of 5
// comes out as &5, without a space after the ampersand.
journal_line &journal_line::no_separator() {
    separator_pending_ = false;
    return *this;
}

journal_line &operator<<(journal_line &line, int value) { return line.write_item(std::to_string(value)); }

journal_line &operator<<(journal_line &line, double value) {
    return line.write_item(number_text(value, journal_digits));
}

journal_line &operator<<(journal_line &line, bool value) { return line.write_item(value ? "TRUE" : "FALSE"); }

// Only 0 and 1 are written as FALSE and TRUE; any other answer, such as 2, keeps its number so
// that it is not mistaken for a plain yes.
journal_line &operator<<(journal_line &line, int_as_bool answer) {
    return answer.value == 0 || answer.value == 1 ? line << (answer.value == 1) : line << answer.value;
}

journal_line &operator<<(journal_line &line, const void *pointer) {
    return line.write_item(pointer ? pointer_text(pointer) : "NULL");
}

journal_line &operator<<(journal_line &line, const char *string) {
    if (!string)
        return line.write_item("NULL");
    // Letters stand for the control characters: a backslash before a real newline is the mark of a cut line.
    constexpr std::string_view special = "\a\b\t\n\v\f\r\"'?\\";
    // Matches special position by position, so an addition to one needs its partner at the same
    // index in the other. A tab is found at index 2 and becomes a backslash and the letter t.
    constexpr std::string_view escaped = "abtnvfr\"'?\\";
    std::string quoted = "\"";
    for (const char character : std::string_view(string)) {
        if (const std::size_t at = special.find(character); at != std::string_view::npos)
            quoted += {'\\', escaped[at]};
        else
            quoted += character;
    }
    return line.write_item(quoted + '"');
}

journal_line &operator<<(journal_line &line, const vector2 *vector) {
    return vector ? (line.write_item("&(") << vector->x << vector->y).write_item(")")
                  : line.write_item("NULL");
}

journal_line &operator<<(journal_line &line, vector_item vector) {
    if (!vector.coordinates)
        return line.write_item("NULL");
    // Copied into a vector2 so that a bare pair of coordinates reads the same as a vector given by
    // pointer.
    const vector2 value{vector.coordinates[0], vector.coordinates[1]};
    return line << &value;
}

journal_line &operator<<(journal_line &line, matrix_item matrix) {
    if (!matrix.entries)
        return line.write_item("NULL");
    line.write_item("[");
    // Needs nine entries, stored row after row: row 1 starts at entry 3 and row 2 at entry 6.
    for (int row = 0; row < 3; ++row)
        line << array_of(matrix.entries + 3 * row, 3);
    return line.write_item("]");
}

journal_line &operator<<(journal_line &line, spline_mask_item mask) {
    line.write_item("[");
    // Unsigned, so that subtracting 1 is defined even when only the top bit is set. Each round
    // clears the lowest bit; an empty mask skips the loop and leaves just the brackets.
    for (auto rest = static_cast<unsigned>(mask.bits); rest != 0; rest &= rest - 1) {
        // For a rest of 6 this gives 2, and a bar follows because 4 is still to come; in the next
        // round both are 4 and the list ends without a bar.
        const unsigned lowest = rest & ~(rest - 1);
        line.write_item(bs_mask_name(static_cast<bs_data_mask>(lowest)));
        if (rest != lowest)
            line.write_item("|");
    }
    return line.write_item("]");
}

// The number is written only when the name is null, since the shift binds more tightly than the
// conditional: code 42 without a name reads ERROR-> 42. A name is written bare, not quoted like a
// string argument.
journal_line &write_code(journal_line &line, const char *name, int code) {
    return name ? line.write_item(name) : line.write_item("ERROR->") << code;
}

journal_line &operator<<(journal_line &line, const frustum_functions *table) {
    if (!table)
        return line.write_item("NULL");

// The order is that of the file format, not of the fields.
#define ENTRY(name) table_entry{#name, reinterpret_cast<const void *>(table->name)}
    // ENTRY takes both the text and the address from the field's name, so renaming a field also
    // changes what the journal says. Fields that are null are written too, which keeps the number
    // and order of entries the same for every table.
    line.write_item("{") << ENTRY(g_identify) << ENTRY(point_point) << ENTRY(line_point)
                         << ENTRY(line_direction) << ENTRY(circle_center) << ENTRY(circle_radius)
                         << ENTRY(set_radius) << ENTRY(ellipse_center) << ENTRY(ellipse_direction)
                         << ENTRY(ellipse_major_radius) << ENTRY(ellipse_minor_radius)
                         << ENTRY(set_major_radius) << ENTRY(set_minor_radius) << ENTRY(transform)
                         << ENTRY(scale_transform) << ENTRY(dimension_type) << ENTRY(dimension_value)
                         << ENTRY(directed_distance) << ENTRY(dimension_point)
                         << ENTRY(dimension_point_update) << ENTRY(pattern_multiplier)
                         << ENTRY(parametric_limits) << ENTRY(parametric_period)
                         << ENTRY(parametric_evaluator) << ENTRY(parametric_direction)
                         << ENTRY(parametric_regenerate) << ENTRY(parametric_n_discons)
                         << ENTRY(parametric_discon_data) << ENTRY(dimension_parameter)
                         << ENTRY(dimension_parameter_update) << ENTRY(offset_orientation)
                         << ENTRY(offset_distance) << ENTRY(update_offset_data) << ENTRY(spline_update)
                         << ENTRY(spline_changed) << ENTRY(spline_status) << ENTRY(variable_start_value)
                         << ENTRY(variable_new_value) << ENTRY(variable_dist_start_sign)
                         << ENTRY(equation_type) << ENTRY(equation_constant_value)
                         << ENTRY(equation_coefficient_value) << ENTRY(equation_derivative_value)
                         << ENTRY(equation_p_node_derivative_value) << ENTRY(equation_residual)
                         << ENTRY(inequality_minimum) << ENTRY(inequality_maximum) << ENTRY(g_status)
                         << ENTRY(new_underdefined_status) << ENTRY(v_status) << ENTRY(d_status)
                         << ENTRY(e_status) << ENTRY(p_status) << ENTRY(abort) << ENTRY(resolve_zero_diamond)
                         << ENTRY(autodim_weight) << ENTRY(autodim_dir_weight) << ENTRY(automatic_dimension)
                         << ENTRY(automatic_dir_dimension) << ENTRY(automatic_class)
                         << ENTRY(automatic_constraint) << ENTRY(automatic_constraint3)
                         << ENTRY(deduced_class) << ENTRY(deduced_constraint) << ENTRY(deduced_constraint4)
                         << ENTRY(erased_node) << ENTRY(debug_message);
#undef ENTRY
    return line.write_item("}");
}

} // namespace sketch_solver
