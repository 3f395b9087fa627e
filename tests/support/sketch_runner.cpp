#include "tests/support/sketch_runner.h"

#include "tests/support/sketch_arguments.h"
#include "tests/support/sketch_words.h"

#include <algorithm>

namespace sketch_solver::test {

namespace {

bool is_expectation(const statement &next) { return next.keyword.starts_with("expect"); }

bool only_builds(const statement &next) {
    return find_word(geometry_words, next.keyword) || find_word(dimension_words, next.keyword) ||
           describes_dimension(next) || next.keyword == "variable" || next.keyword == "equation" ||
           next.keyword == "inequality" || next.keyword.ends_with("set");
}

bool is_solve(const statement &next) {
    return next.keyword.ends_with("evaluate") || next.keyword.starts_with("drag") || next.keyword == "move";
}

} // namespace

sketch_runner::sketch_runner(std::istream &text, std::ostream *print)
    : statements_(read_statements(text)), print_(print) {
    for (std::size_t at = 0; at < statements_.size(); ++at) {
        if (is_solve(statements_[at]))
            solves_.push_back(at);
        else if (describes_dimension(statements_[at]))
            descriptions_[statements_[at].peek()].push_back(at);
    }
}

sketch &sketch_runner::drawing() {
    if (!drawing_)
        adopt(std::make_unique<sketch>());
    return *drawing_;
}

void sketch_runner::adopt(std::unique_ptr<sketch> made) {
    drawing_ = std::move(made);
    if (on_creation)
        on_creation(*drawing_);
}

std::optional<sketch_failure> sketch_runner::run() {
    for (; position_ < statements_.size(); ++position_) {
        try {
            execute(statements_[position_]);
        } catch (const sketch_error &error) {
            return sketch_failure{statements_[position_].line, error.what()};
        }
    }
    return std::nullopt;
}

std::optional<sketch_failure> sketch_runner::run_and_close() {
    if (auto failure = run())
        return failure;

    for (geometry &g : drawing().geometries())
        drawing().erase(g);
    drawing().engine().evaluate();
    drawing().close();
    if (const std::string breach = drawing().breach(); !breach.empty())
        return sketch_failure{statements_.back().line, "after erasing everything: " + breach};
    return std::nullopt;
}

sketch_runner::action sketch_runner::action_for(const std::string &keyword) {
    static const std::map<std::string, action> actions{
        {"resolution", &sketch_runner::set_resolution},
        {"option", &sketch_runner::set_option},
        {"allow-refusals", &sketch_runner::allow_refusals},
        {"pattern", &sketch_runner::add_pattern},
        {"set", &sketch_runner::add_set},
        {"scalable_set", &sketch_runner::add_set},
        {"equal_parameter", &sketch_runner::add_equal_parameter},
        {"variable", &sketch_runner::add_variable},
        {"equation", &sketch_runner::add_equation},
        {"inequality", &sketch_runner::add_equation},
        {"help", &sketch_runner::describe_dimension},
        {"along", &sketch_runner::describe_dimension},
        {"across", &sketch_runner::describe_dimension},
        {"value", &sketch_runner::set_value},
        {"redraw", &sketch_runner::redraw},
        {"join", &sketch_runner::move_to_set},
        {"leave", &sketch_runner::move_to_set},
        {"erase", &sketch_runner::erase},
        {"fix", &sketch_runner::toggle},
        {"freeze", &sketch_runner::toggle},
        {"chirality", &sketch_runner::change_chirality},
        {"evaluate", &sketch_runner::evaluate},
        {"re-evaluate", &sketch_runner::evaluate},
        {"drag", &sketch_runner::drag},
        {"drag-shift", &sketch_runner::drag},
        {"drag-radius", &sketch_runner::drag_radius},
        {"move", &sketch_runner::move},
        {"undo", &sketch_runner::undo},
        {"check", &sketch_runner::check},
        {"balance", &sketch_runner::count_balance},
        {"autodimension", &sketch_runner::autodimension},
        {"deduce", &sketch_runner::deduce},
        {"autoconstrain", &sketch_runner::autoconstrain},
        {"expect-proposal", &sketch_runner::expect_proposal},
        {"expect-proposals", &sketch_runner::expect_proposal_count},
        {"expect", &sketch_runner::expect_figure},
        {"expect-near", &sketch_runner::expect_near},
        {"expect-status", &sketch_runner::expect_status},
        {"expect-free", &sketch_runner::expect_free},
        {"expect-result", &sketch_runner::expect_result},
        {"expect-drag", &sketch_runner::expect_drag_result},
        {"expect-solved", &sketch_runner::expect_solved},
        {"expect-held", &sketch_runner::expect_held},
        {"expect-balance", &sketch_runner::expect_balance},
        {"expect-call", &sketch_runner::expect_call},
        {"expect-calls", &sketch_runner::expect_call_count},
    };
    if (keyword == "spline" || keyword == "spline_through")
        return &sketch_runner::add_spline;
    if (find_word(geometry_words, keyword))
        return &sketch_runner::add_geometry;
    if (find_word(dimension_words, keyword))
        return &sketch_runner::add_dimension;
    if (const auto found = actions.find(keyword); found != actions.end())
        return found->second;
    throw sketch_error("unknown statement " + keyword);
}

void sketch_runner::execute(statement &next) {
    const action act = action_for(next.keyword);
    if (!next.label.empty() && act != &sketch_runner::add_dimension && act != &sketch_runner::add_equation &&
        act != &sketch_runner::add_equal_parameter)
        throw sketch_error("only a dimension takes a name before a colon");
    if (!is_expectation(next) && act != &sketch_runner::set_resolution) {
        drawing().records_calls = true;
        drawing().calls.clear();
        next_call_ = 0;
    }
    // Going back one step, or asking a question, does not end a drag.
    if (!is_expectation(next) && act != &sketch_runner::drag && act != &sketch_runner::undo)
        dragged_ = nullptr;

    const bool accepted = (this->*act)(next);
    next.expect_end();
    if (accepted == next.expects_refusal && (accepted || !refusals_allowed_))
        throw sketch_error(next.keyword + (accepted ? " was not refused" : " was refused"));
    // These checks look at the whole sketch, so a run of statements that only build is checked at its end.
    const bool goes_on_building =
        only_builds(next) && position_ + 1 < statements_.size() && only_builds(statements_[position_ + 1]);
    if (drawing_ && !goes_on_building && !is_expectation(next)) {
        throw_if_any(drawing_->breach());
        throw_if_any(drawing_->untold_status());
    }
}

// Names

void sketch_runner::declare(const std::string &name, named_object object) {
    const auto is_erased = [](const sketch_object *any) { return any->erased; };
    if (const auto known = names_.find(name); known != names_.end() && !std::visit(is_erased, known->second))
        throw sketch_error("the name " + name + " is taken");
    names_[name] = object;
    in_file_order_.push_back(object);
}

sketch_runner::named_object sketch_runner::take_object(statement &next) const {
    const std::string name = next.word();
    const auto found = names_.find(name);
    if (found == names_.end())
        throw sketch_error("unknown name " + name);
    return found->second;
}

geometry &sketch_runner::take_geometry(statement &next) const {
    const std::string name = next.peek();
    const named_object object = take_object(next);
    if (!std::holds_alternative<geometry *>(object))
        throw sketch_error(name + " is not a geometry");
    return *std::get<geometry *>(object);
}

dimension &sketch_runner::take_dimension(statement &next) const {
    const std::string name = next.peek();
    const named_object object = take_object(next);
    if (!std::holds_alternative<dimension *>(object))
        throw sketch_error(name + " is not a dimension");
    return *std::get<dimension *>(object);
}

std::vector<g_node *> sketch_runner::take_handles(statement &next, std::size_t at_least) const {
    std::vector<g_node *> handles;
    while (next.has_more())
        handles.push_back(take_geometry(next).handle);
    handles.resize(std::max(handles.size(), at_least));
    return handles;
}

} // namespace sketch_solver::test
