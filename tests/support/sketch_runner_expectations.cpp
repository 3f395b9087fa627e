// The statements that expect.

#include "tests/support/sketch_runner.h"

#include "tests/support/measures.h"
#include "tests/support/sketch_arguments.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver::test {

namespace {

// These statements compare the present state of the sketch, or what the engine has answered or
// called, with what the file expects. A mismatch is thrown as an error with its own message, and
// the handlers return true otherwise, never false. Two pieces of state come from earlier
// statements: last_answer_, left by the latest operation that stored one, and next_call_, which
// steps through the recorded callbacks one expectation at a time.
constexpr double expectation_tolerance = 1e-6;

// It either returns true or throws, so a handler can return its result or call it just for the
// throw, as expect_solved does.
bool expect_equal(const std::string &what, int found, int expected) {
    if (found != expected)
        throw sketch_error(what + " is " + std::to_string(found) + ", expected " + std::to_string(expected));
    return true;
}

} // namespace

bool sketch_runner::expect_figure(statement &next) {
    // A variable has no figure, so it goes to expect_value with its name still unread.
    if (peek_as<sketch_variable>(next))
        return expect_value(next);
    const geometry &found = take_geometry(next);
    // The expected numbers are read as the kind of the geometry found, so both sides have the same
    // form.
    const figure expected = take_figure(next, found.kind);
    // The negation makes a difference that is not a number fail as well.
    if (!(difference(found, expected) <= expectation_tolerance))
        throw sketch_error(found.name + " is" + text_of(found.numbers()) + ", expected" +
                           text_of(expected.numbers()));
    return true;
}

bool sketch_runner::expect_near(statement &next) {
    const geometry &found = take_geometry(next);
    // A point is read whatever the geometry's kind, as only the positions are compared. The
    // distance allowed follows it and is itself still accepted.
    const vector2 place = take_figure(next, GRX_POINT).position;
    if (!((found.position - place).length() <= next.number()))
        throw sketch_error(found.name + " is" + text_of(found.numbers()) + ", far from" +
                           text_of({place.x, place.y}));
    return true;
}

bool sketch_runner::expect_status(statement &next) {
    // Kept for the message, because take_object uses up the word.
    const std::string name = next.peek();
    const int found =
        std::visit([this](auto *object) -> int { return drawing().status(*object); }, take_object(next));
    return expect_equal("the status of " + name, found, next.integer());
}

bool sketch_runner::expect_free(statement &next) {
    const geometry &g = take_geometry(next);
    return expect_equal("the under-defined mask of " + g.name,
                        drawing().engine().underdefined_status(g.handle), next.integer());
}

bool sketch_runner::expect_result(statement &next) {
    // This asks whether there is an answer, not whether it is nonzero, so an answer of 0 is
    // compared like any other.
    if (!last_answer_)
        throw sketch_error("no operation has answered yet");
    return expect_equal("the answer", *last_answer_, next.integer());
}

bool sketch_runner::expect_drag_result(statement &next) {
    return expect_equal("the drag result", drawing().last_drag_result(), next.integer());
}

bool sketch_runner::expect_solved(statement &) {
    // Erased dimensions and equations are passed over, and the first unsolved one throws. The
    // status of geometries is not looked at.
    for (const dimension &d : drawing().dimensions())
        if (!d.erased)
            expect_equal("the status of " + d.name, drawing().status(d), D_SOLVED);
    for (const sketch_equation &e : drawing().equations())
        if (!e.erased)
            expect_equal("the status of " + e.name, drawing().status(e), D_SOLVED);
    return true;
}

bool sketch_runner::expect_held(statement &) {
    // The same check that after_solve makes, here at the file's request.
    throw_if_any(drawing().breach_after_solve());
    return true;
}

bool sketch_runner::expect_balance(statement &next) {
    int freedoms = 0, constrained = 0, rigid = 0;
    drawing().engine().constraint_balance(&freedoms, &constrained, &rigid);
    // Separate statements keep the three numbers in their written order and stop at the first that
    // differs.
    expect_equal("the number of freedoms", freedoms, next.integer());
    expect_equal("the number of constrained freedoms", constrained, next.integer());
    return expect_equal("the number of rigid freedoms", rigid, next.integer());
}

bool sketch_runner::expect_call(statement &next) {
    // "none" stands alone and expects no further callback; otherwise an entry and an object's name
    // follow.
    std::string expected = next.word();
    if (expected != "none")
        expected += ' ' + next.word();
    std::vector<double> numbers;
    while (next.has_more())
        numbers.push_back(next.number());

    std::string found = "none";
    std::vector<double> arguments;
    // The cursor moves on before the comparison, and past the last record the callback found is
    // "none". After two recorded calls, a third expectation must therefore be "none".
    if (next_call_ < drawing().calls.size()) {
        const callback_record &call = drawing().calls[next_call_++];
        found = call.entry + ' ' + call.object->name;
        arguments = call.numbers;
    }
    const auto is_near = [](double a, double b) { return std::abs(a - b) <= expectation_tolerance; };
    // Without numbers in the file only the entry and the name count. With them, the lists must
    // also be of equal length.
    if (found != expected || (!numbers.empty() && !std::ranges::equal(arguments, numbers, is_near)))
        throw sketch_error("the next callback is " + found + text_of(arguments) + ", expected " + expected +
                           text_of(numbers));
    return true;
}

bool sketch_runner::expect_call_count(statement &next) {
    const std::string entry = next.word();
    // Counts all recorded calls, whether or not expect_call has stepped past them.
    const auto count = std::ranges::count(drawing().calls, entry, &callback_record::entry);
    return expect_equal("the number of calls of " + entry, static_cast<int>(count), next.integer());
}

} // namespace sketch_solver::test
