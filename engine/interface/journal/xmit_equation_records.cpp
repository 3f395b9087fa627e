// The records of variables, equations and inequalities.

#include "engine/interface/journal/xmit_writer.h"

#include "engine/base/callback_dispatch.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace sketch_solver {

namespace {

constexpr double degrees_per_radian = 180.0 / std::numbers::pi;

/// The letter that names a kind of geometry in a formula, and one for each of its freedoms.
struct formula_letters {
    // The letter opens the name of each geometry of the kind, and each character of `freedoms`
    // becomes a suffix after a dot: a circle named c4 has the freedoms c4.x, c4.y and c4.r.
    char kind;
    std::string_view freedoms;
};

// The kinds are tested in turn, and whatever is no point, line, circle or ellipse falls through to
// the letter f. `name_unknowns` filters by `is_simple_kind` before it asks.
formula_letters letters_of(const g_node &geometry) {
    if (geometry.is_point())
        return {'p', "xy"};
    if (geometry.is_line())
        return {'l', "pa"};
    if (geometry.is_circle_kind())
        return {'c', "xyr"};
    return geometry.kind() == GRX_ELLIPSE ? formula_letters{'e', "xyamn"} : formula_letters{'f', "xya"};
}

/// A formula is in degrees.
double unit_of(const e_node &equation) { return equation.has_angular_term() ? degrees_per_radian : 1.0; }

} // namespace

// Fills `names_`, from which labels, expressions and formulas read with `at`, so it has to run
// before any of them is written. Variables become v1, v2 and so on in census order.
void xmit_writer::name_unknowns() {
    int variables = 0;
    for (const v_node *variable : census_.variables)
        names_[variable] = 'v' + std::to_string(++variables);
    // Geometries and parameters are named in this file only for the sake of equations, so without
    // equations the variable names are enough.
    if (census_.equations.empty())
        return;
    std::map<char, int> ranks;
    for (const g_node *geometry : census_.geometries) {
        if (!geometry->is_simple_kind())
            continue;
        const char kind = letters_of(*geometry).kind;
        // Each letter has a rank of its own, and ranks start after the number of variables. With
        // three variables the first point is p4, the second p5 and the first line l4.
        const std::string name = names_[geometry] = kind + std::to_string(variables + ++ranks[kind]);
        int parameters = 0;
        for (const p_node *parameter : geometry->p_nodes)
            names_[parameter] = name + ".t" + std::to_string(++parameters);
    }
}

/// Variables and equations have no place of their own, so a viewer lists them in a column.
vector2 xmit_writer::next_line_of_text() { return {100.0, 128.0 - 6.0 * lines_of_text_++}; }

// The point is written as a record of its own before VARIABLE is begun, because the variable
// refers to it by tag.
void xmit_writer::write_variable_group(v_node &variable) {
    const int point_tag = write_point(next_line_of_text());
    begin_record("VARIABLE", &variable);
    write_display_fields();
    write_labels(variable.application_geometry(), &variable);
    write_status(variable);
    out_.text_field("FNAME", names_.at(&variable));
    out_.field("FPOINT TAG", point_tag);
    // The value follows the source of the transmit file: the engine's own scalar, or the start
    // value asked for through the frustum.
    out_.field("FVALUE", source_ == xmit_source::engine
                             ? variable.scalar().value(false)
                             : frustum::variable_start_value(variable.application_geometry()));
    out_.field("FDEBUG_INT", census_.number_of(&variable));
    out_.separator();
}

// Returns the tag of the new record for the caller to refer to, or 0 when the dimension has no
// value end and nothing was written.
int xmit_writer::write_expression(const connector &dimension) {
    if (!dimension.value_end)
        return 0;
    const int tag = begin_record("EXPRESSION");
    out_.text_field("EXPRESSION", names_.at(dimension.value_node_object()));
    out_.separator();
    return tag;
}

void xmit_writer::write_variable_number(const connector &dimension) {
    if (dimension.value_end)
        out_.field("FVAR_DEBUG_INT", census_.number_of(dimension.value_node_object()));
}

// Labels come first, as complete TEXT records, since the equation's own record stays open from
// `begin_record` to the last separator. A term with neither a variable nor the carrier mark gets a
// label for its owner; an owner that stands in two terms gets two.
void xmit_writer::write_equation_group(const e_node &equation) {
    for (const term_link *term : equation.terms())
        if (!term->variable() && !term->is_carrier)
            write_name_label(term->owner_node(), "FMY_BGEOMETRY TAG");
    // Of the three kinds of text, only the one from `function_text` names parameters, so the other
    // kinds need no labels for them.
    if (!equation.is_linear() && !equation.is_inequality())
        for (const parameter_term &term : equation.parameter_terms())
            write_name_label(term.parameter, "FMY_PRIMITIVE TAG");

    // Linearity is asked first here and again where the fields are chosen. The two places must
    // keep the same order, or the class name would not match the fields below it.
    begin_record(equation.is_linear() ? "EQUATION" : equation.is_inequality() ? "INEQUALITY" : "NL_EQUATION");
    write_display_fields();
    write_status(equation);
    // Variables and equations draw on one line counter, so each call uses up a line: the first
    // gives (100, 128), the second (100, 122).
    out_.field("FPOSITION", next_line_of_text());
    write_labels(equation.handle.application, &equation);
    if (equation.is_linear())
        write_linear_fields(equation);
    else
        out_.text_field("FSTRING",
                        equation.is_inequality() ? inequality_text(equation) : function_text(equation));
    out_.field("FDEBUG_INT", census_.number_of(&equation));
    write_partition_of(equation);
    out_.separator();
}

// Names and tags are looked up by address alone, so `subject` must be the same pointer that was
// named in `name_unknowns`.
void xmit_writer::write_name_label(const void *subject, std::string_view tag_field) {
    begin_record("TEXT");
    write_display_fields();
    out_.text_field("VALUE", names_.at(subject));
    out_.field(tag_field, tag_of(subject));
    out_.separator();
}

// One pass over the terms fills the TERMS list and builds the readable text beside it.
// Coefficients 1, -1 and 1 on v1, v2 and v3 make v1-v2+v3, to which the constant and "=0" are
// added.
void xmit_writer::write_linear_fields(const e_node &equation) {
    // The tolerance only shapes the text; TERMS and FCONST receive the numbers unrounded by it.
    const auto is_near = [](double value, double goal) {
        return std::abs(value - goal) < angular_resolution();
    };
    std::string text;
    // A negative summand brings its own sign, so a plus is put only before the others, and never
    // before the first.
    const auto append = [&text](const std::string &summand) {
        text += text.empty() || summand.starts_with('-') ? summand : '+' + summand;
    };

    out_.begin_list("TERMS");
    for (const term_link *term : equation.terms()) {
        if (term->is_carrier)
            continue;
        // Every term of a linear equation that is not a carrier must have a variable, as the
        // pointer is followed unchecked.
        const v_node &variable = *term->variable();
        const double factor = term->coefficient();
        out_.item(factor);
        // A variable that belongs to a dimension is referred to by the dimension's tag, any other
        // by its own.
        out_.item(variable.dimension() ? tag_of(variable.dimension()) : tag_of(&variable));
        append((is_near(factor, 1.0)    ? std::string()
                : is_near(factor, -1.0) ? std::string("-")
                                        : out_.text_of(factor) + '*') +
               names_.at(&variable));
    }
    out_.end_list();

    const equation_handle &handle = equation.handle;
    const double constant = unit_of(equation) * handle.constant_value(source_ == xmit_source::application);
    if (!handle.has_constant() || !is_near(constant, 0.0))
        append(out_.text_of(constant));
    out_.field("FCONST", constant);
    out_.text_field("FSTRING", text + "=0");
    // A sum of two flags: 1 for a constant and 2 for an application handle, so 3 means both and 0
    // neither.
    out_.field("FGIVEN", (handle.has_constant() ? 1 : 0) + (handle.has_application() ? 2 : 0));
}

// Builds the text outwards from the variable. For v2 with minimum 1 and maximum 10 it grows from
// v2 to 1<=v2 and then to 1<=v2<=10; a bound that is absent adds nothing.
std::string xmit_writer::inequality_text(const e_node &inequality) const {
    const bool bounds_a_variable = !inequality.terms().empty() && !inequality.terms()[0]->is_carrier;
    std::string text = bounds_a_variable ? names_.at(inequality.terms()[0]->variable()) : std::string();
    if (const std::optional<double> minimum = inequality.handle.minimum())
        text = out_.text_of(unit_of(inequality) * *minimum) + "<=" + text;
    if (const std::optional<double> maximum = inequality.handle.maximum())
        text += "<=" + out_.text_of(unit_of(inequality) * *maximum);
    return text;
}

// Lists what the equation depends on, not its formula. A term in v1, one in the circle c4 and a
// parameter c4.t1 give f(v1,c4.x,c4.y,c4.r,c4.t1)=0.
std::string xmit_writer::function_text(const e_node &equation) const {
    std::string arguments;
    const auto append = [&arguments](const std::string &name) {
        arguments += arguments.empty() ? name : ',' + name;
    };
    for (const term_link *term : equation.terms()) {
        if (term->variable())
            append(names_.at(term->variable()));
        else if (!term->is_carrier)
            for (const char freedom : letters_of(*term->owner_node()).freedoms)
                append(names_.at(term->owner_node()) + '.' + freedom);
    }
    for (const parameter_term &term : equation.parameter_terms())
        append(names_.at(term.parameter));
    return "f(" + arguments + ")=0";
}

} // namespace sketch_solver
