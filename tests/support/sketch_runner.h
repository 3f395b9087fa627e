#pragma once

#include "tests/support/sketch.h"
#include "tests/support/sketch_statement.h"

#include <functional>
#include <map>
#include <variant>

namespace sketch_solver::test {

struct sketch_failure {
    int line;
    std::string reason;
};

/// Carries out the statements of one sketch file (tests/sketches/README.md has the format).
class sketch_runner {
public:
    /// With `print`, all geometries and dimensions are written there after every solve.
    explicit sketch_runner(std::istream &text, std::ostream *print = nullptr);

    /// Runs the statements up to the first that fails.
    std::optional<sketch_failure> run();
    /// The same, and then erases everything and checks that the engine lets go of it.
    std::optional<sketch_failure> run_and_close();
    /// As the statements have left it.
    sketch &drawing();

    /// Called, if it is set, when the sketch has been made and is still empty.
    std::function<void(sketch &)> on_creation;

private:
    /// An action answers false when the engine refuses it.
    using action = bool (sketch_runner::*)(statement &);
    using named_object = std::variant<geometry *, dimension *, sketch_variable *, sketch_equation *>;

    void adopt(std::unique_ptr<sketch> made);
    void execute(statement &next);
    static action action_for(const std::string &keyword);

    // Building
    bool set_resolution(statement &next);
    bool set_option(statement &next);
    bool allow_refusals(statement &next);
    bool add_geometry(statement &next);
    bool add_spline(statement &next);
    /// Also takes a final `fixed` or `frozen`.
    bool declare_geometry(geometry &added, statement &next);
    bool add_set(statement &next);
    bool add_pattern(statement &next);
    bool add_dimension(statement &next);
    void read_ahead_for(dimension &described);
    void describe(dimension &described, statement &next);
    bool describe_dimension(statement &next);

    // Editing
    bool set_value(statement &next);
    bool redraw(statement &next);
    bool move_to_set(statement &next);
    bool erase(statement &next);
    bool toggle(statement &next);
    bool change_chirality(statement &next);

    // Variables and equations
    bool add_variable(statement &next);
    bool add_equal_parameter(statement &next);
    bool add_equation(statement &next);
    bool change_equation(sketch_equation &changed, statement &next);
    bool expect_value(statement &next);
    void print_one(const sketch_variable &variable);
    void print_one(const sketch_equation &stated);
    sketch_variable &take_variable(statement &next) const;
    bool names_a_variable(const statement &next) const;

    // Solving and asking
    bool evaluate(statement &next);
    bool drag(statement &next);
    bool drag_radius(statement &next);
    bool move(statement &next);
    bool undo(statement &next);
    bool check(statement &next);
    bool count_balance(statement &next);
    bool solved(evaluation_type answer);
    /// The same after a step of a drag. Prints the plans that it went through.
    bool has_dragged(const geometry &dragged, evaluation_type answer);
    void after_solve();
    void print_all();
    /// In lines that start like a comment, for who reads the others.
    void print_placers();

    // Proposals
    bool autodimension(statement &next);
    bool deduce(statement &next);
    bool autoconstrain(statement &next);
    bool declare_proposals();
    bool expect_proposal(statement &next);
    bool expect_proposal_count(statement &next);

    // Expectations
    bool expect_figure(statement &next);
    bool expect_near(statement &next);
    bool expect_status(statement &next);
    bool expect_free(statement &next);
    bool expect_result(statement &next);
    bool expect_drag_result(statement &next);
    bool expect_solved(statement &next);
    bool expect_held(statement &next);
    bool expect_balance(statement &next);
    bool expect_call(statement &next);
    bool expect_call_count(statement &next);

    // Names
    void declare(const std::string &name, named_object object);
    named_object take_object(statement &next) const;
    /// What the next argument names, if that is an `Object`; else null.
    template <class Object>
    Object *peek_as(const statement &next) const {
        const auto found = names_.find(next.peek());
        Object *const *object = found == names_.end() ? nullptr : std::get_if<Object *>(&found->second);
        return object ? *object : nullptr;
    }
    geometry &take_geometry(statement &next) const;
    dimension &take_dimension(statement &next) const;
    /// The handles of all remaining arguments, filled up with nulls to `at_least`.
    std::vector<g_node *> take_handles(statement &next, std::size_t at_least = 0) const;

    std::vector<statement> statements_;
    std::size_t position_ = 0;
    /// Where the statements that solve stand, and those that describe a dimension of some name.
    std::vector<std::size_t> solves_;
    std::map<std::string, std::vector<std::size_t>> descriptions_;
    std::ostream *print_;
    bool refusals_allowed_ = false;

    std::unique_ptr<sketch> drawing_;
    std::map<std::string, named_object> names_;
    std::vector<named_object> in_file_order_;
    int unnamed_dimensions_ = 0;
    std::size_t declared_proposals_ = 0;

    std::optional<int> last_answer_;
    /// The first recorded callback that no `expect-call` has matched yet.
    std::size_t next_call_ = 0;
    /// The geometry of the drag that is under way, and the point about which it is turned.
    const geometry *dragged_ = nullptr;
    vector2 drag_centre_;
};

/// The statements that would make the dimension.
std::string dimension_text(const dimension &d, int digits);
/// A sketch file that draws `drawing` as it stands and does nothing else.
std::string sketch_text(sketch &drawing);

} // namespace sketch_solver::test
