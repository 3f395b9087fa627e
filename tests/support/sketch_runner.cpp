#include "tests/support/sketch_runner.h"

#include "engine/interface/enumeration_names.h"
#include "tests/support/measures.h"
#include "tests/support/sketch_words.h"

#include <cmath>
#include <cstdio>
#include <limits>
#include <sstream>
#include <utility>

namespace sketch_solver::test {

namespace {

constexpr double expectation_tolerance = 1e-6;
constexpr int printed_digits = 12;
constexpr int exact_digits = 17;

/// Each number with a space before it.
std::string text_of(const std::vector<double> &numbers, int digits = printed_digits) {
    std::string text;
    for (const double number : numbers) {
        char buffer[40];
        std::snprintf(buffer, sizeof buffer, " %.*g", digits, number + 0.0); // The sum has no negative zero.
        text += buffer;
    }
    return text;
}

double unit_of(const dimension &d) { return d.type == GRX_ANGLE ? degree : 1.0; }

vector2 take_vector(statement &next) {
    const double x = next.number();
    return {x, next.number()};
}

figure take_figure(statement &next, geometry_type_code kind) {
    figure read{kind, take_vector(next)};
    if (kind == GRX_LINE || kind == GRX_ELLIPSE)
        read.direction = take_vector(next);
    if (kind == GRX_CIRCLE || kind == GRX_ELLIPSE)
        read.radius = next.number();
    if (kind == GRX_ELLIPSE)
        read.minor_radius = next.number();
    return read;
}

solve_mode take_mode(statement &next) {
    const auto *mode = find_word(mode_words, next.peek());
    if (!mode)
        return GRX_STANDARD_SOLVE;
    next.word();
    return mode->code;
}

motion_matrix take_motion(statement &next, vector2 centre) {
    const vector2 shift = take_vector(next);
    return motion(shift, next.has_more() ? next.number() * degree : 0.0, centre);
}

bool expect_equal(const std::string &what, int found, int expected) {
    if (found != expected)
        throw sketch_error(what + " is " + std::to_string(found) + ", expected " + std::to_string(expected));
    return true;
}

void throw_if_any(const std::string &breach) {
    if (!breach.empty())
        throw sketch_error(breach);
}

/// What is frozen, has failed or hangs on a failure is left where it is drawn. But position, direction and
/// radius may be solved apart: an impossible radius, or an over-defined direction or radius, leaves the
/// others to be solved.
void expect_failures_unmoved(sketch &drawing, const std::vector<figure> &drawn) {
    const bool has_surplus = std::ranges::any_of(
        drawing.dimensions(), [&](const dimension &d) { return drawing.status(d) == D_OVER_DEFINED; });
    auto before = drawn.begin();
    for (const geometry &g : drawing.geometries()) {
        const g_status_code status = drawing.status(g);
        const bool has_failed = status >= G_NOT_CONSISTENT && status <= G_NOT_CONSISTENT_UNKNOWN;
        const bool must_stay = status == G_FROZEN || (status == G_NOT_CHANGED && !has_surplus) ||
                               (has_failed && (g.kind == GRX_POINT || g.kind == GRX_LINE));
        if (g != *before++ && g.is_finite() && must_stay)
            throw sketch_error(g.name + " has moved, with the status " + std::to_string(status));
    }
}

bool is_expectation(const statement &next) { return next.keyword.starts_with("expect"); }

bool describes_dimension(const statement &next) {
    return next.keyword == "help" || next.keyword == "along" || next.keyword == "across";
}

bool is_solve(const statement &next) {
    return next.keyword.ends_with("evaluate") || next.keyword.starts_with("drag") || next.keyword == "move";
}

} // namespace

sketch_runner::sketch_runner(std::istream &text, std::ostream *print)
    : statements_(read_statements(text)), print_(print) {}

sketch &sketch_runner::drawing() {
    if (!drawing_)
        drawing_ = std::make_unique<sketch>();
    return *drawing_;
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
        {"set", &sketch_runner::add_set},
        {"scalable_set", &sketch_runner::add_set},
        {"help", &sketch_runner::describe_dimension},
        {"along", &sketch_runner::describe_dimension},
        {"across", &sketch_runner::describe_dimension},
        {"value", &sketch_runner::set_value},
        {"redraw", &sketch_runner::redraw},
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
        {"expect", &sketch_runner::expect_figure},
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
    if (!next.label.empty() && act != &sketch_runner::add_dimension)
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
    if (drawing_) {
        throw_if_any(drawing_->breach());
        throw_if_any(drawing_->untold_status());
    }
}

// Building

bool sketch_runner::set_resolution(statement &next) {
    if (drawing_)
        throw sketch_error("resolution must be the first statement");
    const double linear_resolution = next.number();
    drawing_ = std::make_unique<sketch>(linear_resolution, next.has_more() ? next.number() : 1e4);
    return true;
}

bool sketch_runner::set_option(statement &next) {
    const std::string name = next.word();
    for (int code = 0; const char *known = option_name(static_cast<option_code>(code)); ++code) {
        if (name == known) {
            drawing().engine().set_option(static_cast<option_code>(code));
            return true;
        }
    }
    throw sketch_error("unknown option " + name);
}

bool sketch_runner::allow_refusals(statement &) { return refusals_allowed_ = true; }

bool sketch_runner::add_geometry(statement &next) {
    const std::string name = next.word();
    geometry &added = drawing().add(take_figure(next, find_word(geometry_words, next.keyword)->code), name);
    declare(name, &added);
    if (next.take("fixed"))
        drawing().fix(added);
    else if (next.take("frozen"))
        drawing().freeze(added);
    return !added.erased;
}

bool sketch_runner::add_set(statement &next) {
    next.word();
    take_handles(next);
    return false; // not handled yet: the engine has no sets
}

bool sketch_runner::add_dimension(statement &next) {
    const dimension_word &word = *find_word(dimension_words, next.keyword);
    dimension described;
    described.name = next.label.empty() ? "d" + std::to_string(++unnamed_dimensions_) : next.label;
    described.type = word.code;
    for (int i = 0; i < word.geometry_count; ++i)
        described.ends.push_back(&take_geometry(next));
    if (described.has_value())
        described.value = next.number() * unit_of(described);
    read_ahead_for(described);

    dimension &added = drawing().add(std::move(described));
    // A name of the file's own choosing goes before one that the runner has made up.
    if (next.label.empty() && names_.contains(added.name))
        in_file_order_.emplace_back(&added);
    else
        declare(added.name, &added);
    return !added.erased;
}

/// The engine asks for help points and directions while a dimension is added, and the file gives them later.
void sketch_runner::read_ahead_for(dimension &described) {
    for (std::size_t i = position_ + 1; i < statements_.size() && !is_solve(statements_[i]); ++i) {
        if (!describes_dimension(statements_[i]))
            continue;
        try {
            if (statement later = statements_[i]; later.take(described.name))
                describe(described, later);
        } catch (const sketch_error &) {
            // Reported with its own line when its turn comes.
        }
    }
}

void sketch_runner::describe(dimension &described, statement &next) {
    if (next.keyword == "help") {
        const geometry *on = &take_geometry(next);
        const vector2 point = take_vector(next);
        std::erase_if(described.help, [on](const help_point &help) { return help.on == on; });
        described.help.push_back({on, point});
    } else if (next.keyword == "across" || names_.contains(next.peek())) {
        described.direction_line = &take_geometry(next);
        described.direction_kind = next.keyword == "along" ? GRX_PARALLEL_TO_LINE : GRX_PERPENDICULAR_TO_LINE;
    } else {
        described.direction = take_vector(next);
        described.direction_kind = GRX_FIXED_DIRECTION;
    }
}

bool sketch_runner::describe_dimension(statement &next) {
    dimension &described = take_dimension(next);
    describe(described, next);
    return !described.erased;
}

// Editing

bool sketch_runner::set_value(statement &next) {
    dimension &changed = take_dimension(next);
    const double value = next.number() * unit_of(changed);
    drawing().set_value(changed, value,
                        next.take("lasting") ? CHANGED_UNTIL_EVALUATE : CHANGED_UNTIL_RE_EVALUATE);
    return !changed.erased;
}

bool sketch_runner::redraw(statement &next) {
    geometry &changed = take_geometry(next);
    drawing().redraw(changed, take_figure(next, changed.kind));
    return !changed.erased;
}

bool sketch_runner::erase(statement &next) {
    const auto erase_one = [this](auto *object) {
        const bool was_live = !object->erased;
        drawing().erase(*object);
        return was_live && object->erased;
    };
    return std::visit(erase_one, take_object(next));
}

bool sketch_runner::toggle(statement &next) {
    geometry &toggled = take_geometry(next);
    return !(next.keyword == "fix" ? drawing().fix(toggled) : drawing().freeze(toggled)).erased;
}

bool sketch_runner::change_chirality(statement &next) {
    dimension &changed = take_dimension(next);
    const std::vector<g_node *> sides = take_handles(next, 2);
    changed.may_be_mirrored = true;
    last_answer_ = drawing().engine().change_chirality(changed.handle, sides[0], sides[1]);
    return !changed.erased;
}

// Solving and asking

bool sketch_runner::evaluate(statement &next) {
    const bool classifies = next.keyword == "evaluate" || !next.take("unclassified");
    const solve_mode mode = take_mode(next);
    const std::vector<g_node *> listed = take_handles(next);
    const int count = static_cast<int>(listed.size());
    dimension_system &engine = drawing().engine();
    if (next.keyword != "evaluate")
        return solved(engine.re_evaluate(count, listed.data(), classifies, mode));

    const std::vector<figure> drawn(drawing().geometries().begin(), drawing().geometries().end());
    if (!solved(engine.evaluate(count, listed.data(), mode)))
        return false;
    expect_failures_unmoved(drawing(), drawn);
    return true;
}

bool sketch_runner::drag(statement &next) {
    const solve_mode mode = take_mode(next);
    geometry &dragged = take_geometry(next);
    if (std::exchange(dragged_, &dragged) != &dragged)
        drag_centre_ = dragged.position;
    const bool only_shifts = dragged.kind == GRX_POINT || next.keyword == "drag-shift";
    const drag_type type = only_shifts ? GRX_DT_TRANSLATION : GRX_DT_GENERAL;
    const motion_matrix whole_motion = take_motion(next, drag_centre_);
    return solved(drawing().drag(dragged, whole_motion, type, mode));
}

bool sketch_runner::drag_radius(statement &next) {
    const solve_mode mode = take_mode(next);
    geometry &dragged = take_geometry(next);
    const drag_type type = dragged.kind == GRX_ELLIPSE ? GRX_DT_MAJOR_RADIUS : GRX_DT_RADIUS;
    return solved(drawing().drag(dragged, motion({}), type, mode, next.number()));
}

bool sketch_runner::move(statement &next) {
    const solve_mode mode = take_mode(next);
    geometry &moved = take_geometry(next);
    const motion_matrix by = take_motion(next, moved.position);
    last_answer_ = drawing().move(moved, by, mode);
    const double largest_length = drawing().tolerance() / (1000.0 * std::numeric_limits<double>::epsilon());
    // The engine gives no sign that tells a refusal from a failure.
    if (moved.erased || !(std::abs(by[2]) + std::abs(by[5]) < largest_length))
        return false;
    after_solve();
    return true;
}

bool sketch_runner::undo(statement &next) {
    const bool to_initial = next.take("initial");
    if (!to_initial && !next.take("previous"))
        throw sketch_error("undo needs previous or initial");
    if (to_initial)
        dragged_ = nullptr;
    drawing().undo(to_initial ? GRX_UNDO_TO_INITIAL : GRX_UNDO_TO_PREVIOUS);
    print_all();
    return true;
}

bool sketch_runner::check(statement &next) {
    const std::string word = next.word();
    const dimension_word *type = find_word(dimension_words, word);
    if (!type)
        throw sketch_error("unknown dimension " + word);
    const std::vector<g_node *> ends = take_handles(next, 4);
    last_answer_ = drawing().engine().check_type(type->code, ends[0], ends[1], ends[2], ends[3]);
    return true;
}

bool sketch_runner::count_balance(statement &) {
    last_answer_ = drawing().engine().constraint_balance(nullptr, nullptr, nullptr);
    return true;
}

bool sketch_runner::solved(evaluation_type answer) {
    last_answer_ = answer;
    if (answer == GRX_NOT_EVAL)
        return false;
    after_solve();
    return true;
}

void sketch_runner::after_solve() {
    print_all();
    throw_if_any(drawing().breach_after_solve());
}

void sketch_runner::print_all() {
    if (!print_)
        return;
    for (const named_object &object : in_file_order_) {
        if (std::visit([](const sketch_object *any) { return any->erased; }, object))
            continue;
        if (std::holds_alternative<geometry *>(object)) {
            const geometry &g = *std::get<geometry *>(object);
            *print_ << g.name << ' ' << word_for(geometry_words, g.kind) << text_of(g.numbers()) << " status "
                    << drawing().status(g) << " free " << drawing().engine().underdefined_status(g.handle)
                    << '\n';
        } else {
            const dimension &d = *std::get<dimension *>(object);
            *print_ << d.name << ' ' << word_for(dimension_words, d.type)
                    << text_of({measure(d) / unit_of(d)}) << " status " << drawing().status(d) << '\n';
        }
    }
}

// Expectations

bool sketch_runner::expect_figure(statement &next) {
    const geometry &found = take_geometry(next);
    const figure expected = take_figure(next, found.kind);
    if (!(difference(found, expected) <= expectation_tolerance))
        throw sketch_error(found.name + " is" + text_of(found.numbers()) + ", expected" +
                           text_of(expected.numbers()));
    return true;
}

bool sketch_runner::expect_status(statement &next) {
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
    if (!last_answer_)
        throw sketch_error("no operation has answered yet");
    return expect_equal("the answer", *last_answer_, next.integer());
}

bool sketch_runner::expect_drag_result(statement &next) {
    return expect_equal("the drag result", drawing().last_drag_result(), next.integer());
}

bool sketch_runner::expect_solved(statement &) {
    for (const dimension &d : drawing().dimensions())
        if (!d.erased)
            expect_equal("the status of " + d.name, drawing().status(d), D_SOLVED);
    return true;
}

bool sketch_runner::expect_held(statement &) {
    throw_if_any(drawing().breach_after_solve());
    return true;
}

bool sketch_runner::expect_balance(statement &next) {
    int freedoms = 0, constrained = 0, rigid = 0;
    drawing().engine().constraint_balance(&freedoms, &constrained, &rigid);
    expect_equal("the number of freedoms", freedoms, next.integer());
    expect_equal("the number of constrained freedoms", constrained, next.integer());
    return expect_equal("the number of rigid freedoms", rigid, next.integer());
}

bool sketch_runner::expect_call(statement &next) {
    std::string expected = next.word();
    if (expected != "none")
        expected += ' ' + next.word();
    std::vector<double> numbers;
    while (next.has_more())
        numbers.push_back(next.number());

    std::string found = "none";
    std::vector<double> arguments;
    if (next_call_ < drawing().calls.size()) {
        const callback_record &call = drawing().calls[next_call_++];
        found = call.entry + ' ' + call.object->name;
        arguments = call.numbers;
    }
    const auto is_near = [](double a, double b) { return std::abs(a - b) <= expectation_tolerance; };
    if (found != expected || (!numbers.empty() && !std::ranges::equal(arguments, numbers, is_near)))
        throw sketch_error("the next callback is " + found + text_of(arguments) + ", expected " + expected +
                           text_of(numbers));
    return true;
}

bool sketch_runner::expect_call_count(statement &next) {
    const std::string entry = next.word();
    const auto count = std::ranges::count(drawing().calls, entry, &callback_record::entry);
    return expect_equal("the number of calls of " + entry, static_cast<int>(count), next.integer());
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
    const named_object object = take_object(next);
    if (!std::holds_alternative<geometry *>(object))
        throw sketch_error(std::get<dimension *>(object)->name + " is not a geometry");
    return *std::get<geometry *>(object);
}

dimension &sketch_runner::take_dimension(statement &next) const {
    const named_object object = take_object(next);
    if (!std::holds_alternative<dimension *>(object))
        throw sketch_error(std::get<geometry *>(object)->name + " is not a dimension");
    return *std::get<dimension *>(object);
}

std::vector<g_node *> sketch_runner::take_handles(statement &next, std::size_t at_least) const {
    std::vector<g_node *> handles;
    while (next.has_more())
        handles.push_back(take_geometry(next).handle);
    handles.resize(std::max(handles.size(), at_least));
    return handles;
}

std::string sketch_text(sketch &drawing) {
    std::ostringstream text;
    for (const geometry &g : drawing.geometries())
        if (!g.erased)
            text << word_for(geometry_words, g.kind) << ' ' << g.name << text_of(g.numbers(), exact_digits)
                 << (g.fixed_at                      ? " fixed"
                     : drawing.status(g) == G_FROZEN ? " frozen"
                                                     : "")
                 << '\n';

    for (const dimension &d : drawing.dimensions()) {
        if (d.erased)
            continue;
        text << d.name << ": " << word_for(dimension_words, d.type);
        for (const geometry *end : d.ends)
            text << ' ' << end->name;
        text << (d.has_value() ? text_of({d.value / unit_of(d)}, exact_digits) : "") << '\n';
        for (const help_point &help : d.help)
            text << "help " << d.name << ' ' << help.on->name
                 << text_of({help.point.x, help.point.y}, exact_digits) << '\n';
        if (d.direction_line)
            text << (d.direction_kind == GRX_PARALLEL_TO_LINE ? "along " : "across ") << d.name << ' '
                 << d.direction_line->name << '\n';
        else if (d.direction_kind == GRX_FIXED_DIRECTION)
            text << "along " << d.name << text_of({d.direction.x, d.direction.y}, exact_digits) << '\n';
    }
    return text.str();
}

} // namespace sketch_solver::test
