// The statements about variables and equations.

#include "tests/support/sketch_arguments.h"
#include "tests/support/sketch_runner.h"

#include <cmath>
#include <ostream>

namespace sketch_solver::test {

// Variables and equations are read, added, changed, checked and printed here. An addition builds a
// plain description first, hands it to the sketch, and then declares the object that the sketch
// gives back. Since a statement is consumed from left to right, the code peeks at the next word to
// tell a name from a number before it takes either. Equations and equal-parameter dimensions
// without a label share the counter for made-up names with ordinary dimensions.
sketch_variable &sketch_runner::take_variable(statement &next) const {
    const std::string name = next.peek();
    const named_object object = take_object(next);
    if (!std::holds_alternative<sketch_variable *>(object))
        throw sketch_error(name + " is not a variable");
    return *std::get<sketch_variable *>(object);
}

// Leaves the word unread and gives false for an unknown name, so a caller can choose between a
// variable and another kind of argument.
bool sketch_runner::names_a_variable(const statement &next) const {
    const auto found = names_.find(next.peek());
    return found != names_.end() && std::holds_alternative<sketch_variable *>(found->second);
}

bool sketch_runner::add_variable(statement &next) {
    sketch_variable described;
    described.name = next.word();
    // A known name here must be a dimension, to which the variable is tied; anything else is read
    // as its starting value.
    if (names_.contains(next.peek()))
        described.tied = &take_dimension(next);
    else
        described.value = next.number();
    if (next.take("negative"))
        described.start_sign = GRX_VDIST_NEGATIVE;

    sketch_variable &added = drawing().add(std::move(described));
    declare(added.name, &added);
    return !added.erased;
}

bool sketch_runner::add_equation(statement &next) {
    sketch_equation described;
    described.name = next.label.empty() ? "d" + std::to_string(++unnamed_dimensions_) : next.label;
    described.is_inequality = next.keyword == "inequality";
    if (described.is_inequality) {
        // An inequality is held as a single term with the factor 1 and one variable. print_one
        // relies on that when it takes the first variable of the first term.
        described.terms.push_back({1.0, {&take_variable(next)}});
        described.minimum = next.number();
        described.maximum = next.number();
    } else {
        described.constant = next.number();
        // The condition also records whether derivatives are given: "no-derivatives" sets the flag
        // to false and ends the loop. The numbers and names 5 2 x y -1 z give the constant 5, a
        // term of 2 with x and y, and a term of -1 with z.
        while (next.has_more() && (described.gives_derivatives = !next.take("no-derivatives"))) {
            summand &term = described.terms.emplace_back(summand{next.number(), {}});
            // A term has at least one variable and goes on until a word that is not a known name,
            // normally the next term's number.
            do
                term.variables.push_back(&take_variable(next));
            while (names_.contains(next.peek()));
        }
    }

    sketch_equation &added = drawing().add(std::move(described));
    // If the file already uses the made-up name, the equation is still listed for printing but
    // cannot be referred to by name.
    if (next.label.empty() && names_.contains(added.name))
        in_file_order_.emplace_back(&added);
    else
        declare(added.name, &added);
    return !added.erased;
}

bool sketch_runner::add_equal_parameter(statement &next) {
    dimension described;
    described.name = next.label.empty() ? "d" + std::to_string(++unnamed_dimensions_) : next.label;
    described.type = GRX_EQUAL_PARAMETER;
    // A braced list is evaluated from left to right, so the two dimensions keep their written
    // order.
    described.meeting = {&take_dimension(next), &take_dimension(next)};
    described.ends = {&take_geometry(next)};
    // The shared geometry comes first, followed by the other end of each dimension. With C shared
    // by dimensions on C, A and on B, C, the ends become C, A, B.
    for (const dimension *meeting : described.meeting)
        described.ends.push_back(
            meeting->ends[meeting->ends.front() == described.ends[0] ? meeting->ends.size() - 1 : 0]);

    dimension &added = drawing().add(std::move(described));
    if (next.label.empty() && names_.contains(added.name))
        in_file_order_.emplace_back(&added);
    else
        declare(added.name, &added);
    return !added.erased;
}

// The terms stay as they are; only the bounds or the constant change. They are stored in the
// equation before the engine is told of the change.
bool sketch_runner::change_equation(sketch_equation &changed, statement &next) {
    if (changed.is_inequality) {
        changed.minimum = next.number();
        changed.maximum = next.number();
    } else {
        changed.constant = next.number();
    }
    drawing().engine().changed_e(changed.handle,
                                 next.take("lasting") ? CHANGED_UNTIL_EVALUATE : CHANGED_UNTIL_RE_EVALUATE);
    return !changed.erased;
}

bool sketch_runner::expect_value(statement &next) {
    const sketch_variable &variable = take_variable(next);
    const double found = drawing().value(variable), expected = next.number();
    // Written as a negation so that a value that is not a number fails too, since every ordered
    // comparison with one is false.
    if (!(std::abs(found - expected) <= 1e-6))
        throw sketch_error(variable.name + " is" + text_of({found}) + ", expected" + text_of({expected}));
    return true;
}

// Both print_one functions here use print_ unchecked; print_all returns early when it is null.
void sketch_runner::print_one(const sketch_variable &variable) {
    *print_ << variable.name << " variable" << text_of({drawing().value(variable)}) << " status "
            << drawing().status(variable) << '\n';
}

void sketch_runner::print_one(const sketch_equation &stated) {
    // An inequality shows the present value of its variable, an equation its residual.
    const double shown = stated.is_inequality ? drawing().value(*stated.terms.front().variables.front())
                                              : stated.residual(drawing().engine());
    *print_ << stated.name << (stated.is_inequality ? " inequality" : " equation") << text_of({shown})
            << " status " << drawing().status(stated) << '\n';
}

} // namespace sketch_solver::test
