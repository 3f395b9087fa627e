// Every session has an intended layout in mind, mostly on a small grid, where much is parallel, tangent,
// symmetric or equal by chance. Dimensions that hold there make consistent and redundant sketches, others
// contradictions. What is drawn is the layout itself, something near it, or something degenerate. Every other
// session is drawn, dimensioned and dragged in half steps of the grid.

#include "tests/sketch_fuzz/random_session.h"

#include "tests/support/measures.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_splines.h"
#include "tests/support/sketch_words.h"
#include "tests/support/track.h"

#include <charconv>
#include <cmath>

namespace sketch_solver::test {

namespace {

// How far the drawing that the engine gets is from the intended layout. One kind is picked for a
// session, and drawn_for applies it to each figure that is not held.
enum class start_kind { intended, near, far, collinear, coincident };

// Repeated entries are weights, here and in the tables below: near has three chances in nine,
// collinear one.
constexpr std::array start_kinds{start_kind::intended, start_kind::intended,  start_kind::near,
                                 start_kind::near,     start_kind::near,      start_kind::far,
                                 start_kind::far,      start_kind::collinear, start_kind::coincident};
constexpr std::array scales{1.0, 1.0, 1.0, 1.0, 10.0, 10.0, 1e-2, 1e3, 1e-5, 1e6};
// Zero stands three times among twelve, so a quarter of the picks are zero. These values are
// written only where is_mischief says so.
constexpr std::array odd_values{0.0, 0.0, 0.0, 1e-12, 5e-7, 2e-6, 1e-4, -1.0, 1e5, 1e9, 1e13, 1e300};
constexpr std::array resolutions{"1e-4 1e5", "1e-8 1e3", "1e-3 1e2"};
// The diagonals are not unit vectors, so the engine is also given directions of another length
// than 1.
constexpr std::array<vector2, 6> grid_directions{{{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {1, 1}, {1, -1}}};

/// Options that matter to solving, each off and on.
constexpr std::array options{"CACHE_FRUSTUM_OFF",       "CACHE_FRUSTUM_ON",        "ANALYSE_UNSOLVED_OFF",
                             "ANALYSE_UNSOLVED_ON",     "ANALYSE_OVERDEFINED_OFF", "ANALYSE_OVERDEFINED_ON",
                             "SOLVE_NON_ALGEBRAIC_OFF", "SOLVE_NON_ALGEBRAIC_ON",  "ALLOW_ZERO_RADIUS_OFF",
                             "ALLOW_ZERO_RADIUS_ON",    "SOLVE_LIKE_433C",         "DO_NOT_SOLVE_LIKE_433C"};
constexpr std::array status_versions{"STATUS_400", "STATUS_410"};

/// With a space before it, and exact.
std::string text_of(double number) {
    // Without a format to_chars writes the shortest text that reads back as the same double. That
    // takes at most 24 characters, and no terminating zero is added, so the string is built from
    // the end that it returns.
    char buffer[32];
    return ' ' + std::string(buffer, std::to_chars(buffer, std::end(buffer), number).ptr);
}

std::string text_of(vector2 v) { return text_of(v.x) + text_of(v.y); }

std::string text_of(const figure &shape) {
    std::string text;
    for (const double number : shape.numbers())
        text += text_of(number);
    return shape.closed ? text + " closed" : text;
}

/// Only keeps refusals rare; the engine is the judge.
bool is_plausible(const dimension &d) {
    // For two ends last is the second one, for symmetric and midpoint the third, and for a single
    // end it is the same as first.
    const geometry_type_code first = d.ends.front()->kind, last = d.ends.back()->kind;
    // Holds if every end is of one of the given kinds.
    const auto all_are = [&d](auto... kinds) {
        return std::ranges::all_of(d.ends,
                                   [=](const geometry *end) { return ((end->kind == kinds) || ...); });
    };
    // Compares addresses: a geometry related to itself is turned down, but two equal figures are
    // not.
    if (d.ends.size() > 1 && d.ends[0] == d.ends[1])
        return false;
    switch (d.type) {
    case GRX_ANGLE:
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return all_are(GRX_LINE, GRX_ELLIPSE, GRX_PARAMETRIC, GRX_SPLINE);
    case GRX_CONCENTRIC:
        return all_are(GRX_POINT, GRX_CIRCLE, GRX_ELLIPSE);
    case GRX_COINCIDENT:
        return first == GRX_POINT || last == GRX_POINT || first == last ||
               gap_within_family(*d.ends[0], *d.ends[1]);
    case GRX_IDENTICAL:
        return first == last;
    case GRX_TANGENT:
    case GRX_NORMAL:
        // Curves and lines may mix, but the second half asks for at least one end that is not a
        // line.
        return all_are(GRX_LINE, GRX_CIRCLE, GRX_ELLIPSE, GRX_OFFSET_OF_CURVE, GRX_OFFSET_OF_ELLIPSE,
                       GRX_PARAMETRIC, GRX_SPLINE) &&
               !all_are(GRX_LINE);
    case GRX_RADIUS:
    case GRX_EQUAL_RADIUS:
        return all_are(GRX_CIRCLE);
    case GRX_MAJOR_RADIUS:
    case GRX_MINOR_RADIUS:
        return all_are(GRX_ELLIPSE);
    case GRX_SYMMETRIC:
        // The first two ends mirror each other and must be alike; the last is the line between
        // them.
        return first == d.ends[1]->kind && last == GRX_LINE;
    case GRX_MIDPOINT:
        return first == d.ends[1]->kind && last == GRX_POINT && (first == GRX_POINT || first == GRX_LINE);
    default:
        return true;
    }
}

// Turns a seed into the lines of a sketch file. The writer never runs the engine: it keeps the
// intended geometries, dimensions and variables in its own lists, measures new dimensions on them,
// and writes statements that may draw something else. Later steps leave those intended figures and
// values as they are, even when they write a redraw, a new value or an erase.
class session_writer {
public:
    // Taken from remainders of the seed, so that a run of successive seeds meets each feature
    // regularly. Seed 2 has patterns only, seed 12 sets and patterns. Seed 7 would have patterns
    // too, but its offsets and splines rule them out.
    explicit session_writer(unsigned seed)
        : random(seed), has_sets(seed % 3 == 0), has_offsets(seed % 11 == 7), has_splines(seed % 20 == 7),
          has_equations(seed % 5 == 1), has_patterns(seed % 5 == 2 && !has_offsets && !has_splines) {}

    // Each stage needs those before it: patterns and sets name geometries, dimensions join them,
    // and variables are tied to dimensions. The lines are moved out at the end, so a writer serves
    // for one session.
    std::vector<std::string> write() {
        write_settings();
        // 2 to 11 geometries, or one time in twenty 2 to 61. Splines keep to the small number
        // because measuring them is slow.
        const std::size_t geometry_count = 2 + random.below(random.one_in(20) && !has_splines ? 60 : 10);
        for (std::size_t i = 0; i < geometry_count; ++i)
            add_geometry();
        for (std::size_t left = has_patterns ? 1 + random.below(2) : 0; left > 0; --left)
            add_pattern();
        for (std::size_t left = has_sets ? 1 + random.below(1 + geometry_count / 2) : 0; left > 0; --left)
            add_set();
        // At least one, since the steps below pick from the dimensions without asking whether
        // there are any.
        for (std::size_t left = 1 + random.below(2 * geometry_count + 2); left > 0; --left)
            add_dimension();

        for (std::size_t left = has_equations ? 1 + random.below(4) : 0; left > 0; --left)
            add_equation();
        if (has_equations)
            add_equal_parameter();
        if (has_equations)
            derive_curve_from_variable();

        solve("evaluate");
        for (std::size_t left = random.below(12); left > 0; --left)
            (this->*(has_equations && random.one_in(3) ? &session_writer::edit_equations
                                                       : random.pick(steps)))();
        // Whatever the last step left unsolved is still evaluated before the session ends.
        solve("evaluate");
        return std::move(lines);
    }

private:
    void say(std::string line) { lines.push_back(std::move(line)); }
    // The first test also keeps one_in from being asked with 0.
    bool is_mischief() { return mischief_odds > 0 && random.one_in(mischief_odds); }
    double odd_value() { return random.pick(odd_values); }
    std::string any_geometry() { return ' ' + random.pick(geometries).name; }
    std::string any_dimension() { return ' ' + random.pick(dimensions).name; }

    /// Mostly the same, since a change of mode discards the plan.
    std::string any_mode() {
        return ' ' + std::string(random.one_in(6) ? random.pick(mode_words).word : mode);
    }

    void write_settings() {
        // Goes before all else, because the runner accepts a resolution only as its first
        // statement.
        if (random.one_in(8))
            say(std::string("resolution ") + random.pick(resolutions));
        // Random statements are refused now and then, and without this line a refusal would end
        // the session as a failure.
        say("allow-refusals");
        if (random.one_in(3))
            say("option GRX_OP_CACHE_FRUSTUM_OFF");
        if (random.one_in(20))
            say(std::string("option GRX_OP_") + random.pick(status_versions));
        while (random.one_in(4))
            set_option();

        // Starting with a point leaves something to pick from even if no other kind is chosen. A
        // kind listed twice is drawn more often.
        kinds = {GRX_POINT};
        for (const geometry_type_code kind : {GRX_POINT, GRX_LINE, GRX_LINE, GRX_CIRCLE, GRX_CIRCLE})
            if (random.one_in(2))
                kinds.push_back(kind);
        if (random.one_in(6))
            kinds.push_back(GRX_ELLIPSE);
        if (random.one_in(10))
            kinds.push_back(GRX_PARAMETRIC);
        // More points come along, as spline_line builds its recipe from them.
        if (has_splines)
            kinds.insert(kinds.end(), {GRX_POINT, GRX_SPLINE});

        if (has_offsets)
            kinds.push_back(random.one_in(2) ? GRX_ELLIPSE : GRX_PARAMETRIC);

        // A few types at a time meet each other far more often than all of them together.
        std::vector<dimension_word> words(dimension_words.begin(), dimension_words.end());
        // A patterned dimension needs a pattern and a number of steps, which only add_pattern can
        // write.
        std::erase_if(words, [](const dimension_word &word) { return word.code == GRX_PATTERNED; });
        // Two entries are set beforehand, so the list is not empty if every coin below falls the
        // other way.
        types = {random.pick(words), words.front()};
        for (const dimension_word &word : words)
            if (random.one_in(2))
                types.push_back(word);
    }

    /// Who draws exactly gives whole multiples of a unit.
    double typed(double number, double unit) const {
        // In steps of 0.5, 3.7 becomes 7.4 steps, rounded to 7, which gives 3.5.
        return draws_exactly ? unit * std::round(number / unit) : number;
    }
    vector2 typed(vector2 v, double unit) const { return {typed(v.x, unit), typed(v.y, unit)}; }

    // Drawing

    double grid_step(std::size_t steps_to_choose_from) {
        // On the grid a choice of 5 gives 0 to 4. Off the grid a fraction is added, which makes
        // chance alignments rare.
        const double whole = static_cast<double>(random.below(steps_to_choose_from));
        return on_grid ? whole : whole + random.between(0.0, 1.0);
    }

    // With scale 10 and no shifted origin, the places on the grid have coordinates 0, 10, 20, 30
    // and 40. Braces fix the order of the two draws, x before y, which parentheses would leave to
    // the compiler.
    vector2 any_place() { return origin + scale * vector2{grid_step(5), grid_step(5)}; }

    /// On the grid, with corners, cusps and straight pieces.
    figure any_bezier_chain() {
        const bool closed = random.one_in(4);
        // Three points for each cubic piece, and one more to end an open chain; a closed one ends
        // at its first point. Two pieces take 7 points open and 6 closed.
        std::vector<vector2> control_points(3 * (random.one_in(3) ? 2 + random.below(2) : 1) +
                                            (closed ? 0 : 1));
        std::ranges::generate(control_points, [this] { return any_place(); });
        return bezier_chain(std::move(control_points), closed);
    }

    figure any_spline() {
        const int spline_degree = 1 + static_cast<int>(random.below(4));
        // A spline needs at least one control point more than its degree; up to two are added to
        // that.
        std::vector<vector2> control_points(spline_degree + 1 + random.below(3));
        std::ranges::generate(control_points, [this] { return any_place(); });
        return uniform_spline(spline_degree, std::move(control_points));
    }

    /// Mostly made of the points that there are.
    std::string spline_line(geometry &spline, const figure &drawn) {
        spline.recipe.rigidity = random.pick(std::array{GRX_BS_RIGIDITY_RIGID, GRX_BS_RIGIDITY_SCALABLE,
                                                        GRX_BS_RIGIDITY_FLEXIBLE, GRX_BS_RIGIDITY_FLEXIBLE});
        std::vector<vector2> places;
        for (const geometry &point : geometries)
            if (point.kind == GRX_POINT && !random.one_in(3) && places.size() < 6) {
                // The recipe keeps the address of the point, which stays valid because the deque
                // only grows at its end. The spline itself is already in the list, but its kind
                // keeps it out.
                spline.recipe.points.push_back(&point);
                places.push_back(point.position);
            }
        if (places.size() < 2 || random.one_in(3)) {
            spline.recipe.points.clear();
            // The statement is written from a copy that has the drawn shape, so that the spline in
            // the list keeps the intended one for measuring.
            geometry as_drawn = spline;
            static_cast<figure &>(as_drawn) = drawn;
            return spline_statement(as_drawn);
        }
        // The degree must stay below the number of points: three points allow 2 at most.
        const int spline_degree = std::min(spline.degree, static_cast<int>(places.size()) - 1);
        // The cast replaces the figure alone; name and recipe stay. Places are moved from here, so
        // the degree had to be worked out before.
        static_cast<figure &>(spline) = uniform_spline(spline_degree, std::move(places));
        spline.recipe.passes_through = random.one_in(2);
        return spline_statement(spline);
    }

    figure any_figure(geometry_type_code kind) {
        if (kind == GRX_SPLINE)
            return any_spline();
        if (kind == GRX_PARAMETRIC)
            return any_bezier_chain();
        figure shape{kind, any_place()};
        if (kind == GRX_LINE || kind == GRX_ELLIPSE)
            shape.direction = on_grid ? random.pick(grid_directions) : random.within(1.0);
        // On the grid the factor is 1, 2 or 3, so an intended radius is never zero.
        if (kind == GRX_CIRCLE || kind == GRX_ELLIPSE)
            shape.radius = scale * (1.0 + grid_step(3));
        // Dividing by at least 1 keeps the minor radius from exceeding the major one; at 1 the
        // ellipse is as round as a circle.
        if (kind == GRX_ELLIPSE)
            shape.minor_radius = shape.radius / (1.0 + grid_step(3));
        return shape;
    }

    /// On either side; often deeper than the curvature, and now and then on the parent itself.
    double any_offset_distance() { return 0.5 * scale * (grid_step(7) - 3.0); }

    figure drawn_for(figure shape) {
        // An offset takes its shape from its parent, so only its distance is varied, and the kinds
        // that move a position do not apply.
        if (is_offset(shape) && start != start_kind::intended)
            shape.offset =
                start == start_kind::far ? any_offset_distance() : shape.offset * random.between(0.8, 1.2);
        if (is_offset(shape))
            return shape;
        const vector2 intended = shape.position;
        switch (start) {
        case start_kind::intended:
            break;
        case start_kind::near:
            // An exact session moves by whole half steps or not at all: with scale 1, a shift of
            // 0.3 becomes 0.5 and one of 0.2 becomes 0. A change of 0.1 in a direction rounds to
            // nothing in steps of 0.5.
            shape.position += typed(random.within((draws_exactly ? 0.5 : 0.2) * scale), half_step);
            shape.direction += typed(random.within(0.1), 0.5);
            shape.radius = typed(shape.radius * random.between(0.9, 1.1), half_step);
            break;
        case start_kind::far:
            shape = any_figure(shape.kind);
            break;
        case start_kind::collinear:
            // Everything lands on one horizontal through the origin, with lines and ellipses along
            // it; the x coordinates stay as intended.
            shape.position.y = origin.y;
            shape.direction = {1.0, 0.0};
            break;
        case start_kind::coincident:
            shape.position = origin;
            break;
        }
        if (is_mischief() && random.one_in(4))
            *random.pick(std::array{&shape.position.x, &shape.radius, &shape.direction.x}) = odd_value();
        // Control points follow the shift of the position, or the curve would stay where it was
        // intended. A far figure is excepted, because any_figure has just given it new ones.
        if (start != start_kind::far)
            for (vector2 &control : shape.control_points)
                control += shape.position - intended;
        return shape;
    }

    void add_geometry() {
        const geometry *parent = has_offsets && !geometries.empty() ? &random.pick(geometries) : nullptr;
        // Without a parent the geometry becomes a plain figure of one of the chosen kinds.
        if (parent && (!is_curve(*parent) || random.one_in(4)))
            parent = nullptr;
        add_figure(parent ? offset_of(*parent, any_offset_distance()) : any_figure(random.pick(kinds)),
                   parent);
    }

    // Stores the intended figure and writes the drawn one. Dimensions are measured on what is
    // stored, so they agree with each other however badly the drawing starts.
    void add_figure(const figure &intended, const geometry *parent = nullptr) {
        geometry &added = geometries.emplace_back();
        static_cast<figure &>(added) = intended;
        added.name = "g" + std::to_string(geometries.size());
        const bool is_held = random.one_in(held_odds);
        // The engine cannot move what is held. Drawn elsewhere, it could make dimensions that hold
        // in the intended layout impossible to meet, so that is left to mischief.
        const figure drawn = is_held && !is_mischief() ? figure(added) : drawn_for(added);
        const char *hold = random.one_in(4) ? " frozen" : " fixed";
        // spline_line may also replace the stored shape, when it makes the spline from existing
        // points.
        if (added.kind == GRX_SPLINE)
            return say(spline_line(added, drawn) + (is_held ? hold : ""));
        say(std::string(word_for(geometry_words, added.kind)) + ' ' + added.name +
            (parent ? ' ' + parent->name : "") + text_of(drawn) + (is_held ? hold : ""));
    }

    /// With a few instances of a few originals, which are drawn for it.
    void add_pattern() {
        const geometry &defining = random.pick(geometries);
        const std::string pattern = " p" + std::to_string(++pattern_count);
        say("pattern" + pattern + ' ' + defining.name);
        // Points and circles define a turn about their position, all other kinds a shift along
        // their direction.
        const bool is_ring = defining.kind == GRX_POINT || defining.kind == GRX_CIRCLE;
        const int count = 2 + static_cast<int>(random.below(4));
        const bool closes = is_ring && random.one_in(2);
        // A ring that closes shares out the full circle: four instances, the original included,
        // are 90 degrees apart. Other rings turn by 30 degrees at each step.
        const double turn = (random.one_in(3) ? -degree : degree) * (closes ? 360.0 / count : 30.0);
        // The factor can be 0 on the grid, which puts all instances on top of the original.
        const vector2 shift = scale * grid_step(3) * unit_vector(defining.direction);
        // Writes the relation itself instead of going through add_dimension, as it has to name the
        // pattern and the steps. Mischief falsifies the number of steps, so that it no longer fits
        // the figures.
        const auto relate = [&](geometry &from, geometry &to, int steps) {
            if (is_mischief())
                steps = random.pick(std::array{0, -steps, steps + 1, 1000000, 999999999, -999999999});
            dimension &added = dimensions.emplace_back();
            added.name = "d" + std::to_string(dimensions.size());
            added.type = GRX_PATTERNED;
            added.ends = {&from, &to};
            say(added.name + ": patterned " + from.name + ' ' + to.name + pattern + ' ' +
                std::to_string(steps));
        };
        for (std::size_t left = 1 + random.below(3); left > 0; --left) {
            geometry &original = random.pick(geometries);
            const bool is_chain = random.one_in(2);
            geometry *previous = &original;
            for (int step = 1; step < count; ++step) {
                // Each instance is moved from the original by the whole way, not from its
                // neighbour, so rounding does not add up along a chain. Only the relation differs:
                // one step from the previous instance, or all steps from the original.
                add_figure(is_ring ? moved_figure(original, {}, step * turn, defining.position)
                                   : moved_figure(original, step * shift));
                relate(is_chain ? *previous : original, geometries.back(), is_chain ? 1 : step);
                previous = &geometries.back();
            }
            // From the last of four instances, at 270 degrees, one more step of 90 leads back to
            // the original.
            if (closes)
                relate(*previous, original, 1);
        }
    }

    void edit_patterns() {
        if (random.one_in(2))
            add_pattern();
        else
            say(random.pick(std::array{"erase p", "fix p", "freeze p"}) +
                std::to_string(1 + random.below(pattern_count)));
    }

    // Needs at least one set. Callers ask only where has_sets holds, and write has added one
    // before any step runs.
    std::string any_set() { return " s" + std::to_string(1 + random.below(set_count)); }
    std::string any_geometry_or_set() { return has_sets && random.one_in(3) ? any_set() : any_geometry(); }

    void add_set() {
        std::string line = (random.one_in(3) ? "scalable_set s" : "set s") + std::to_string(++set_count);
        // A set may come out empty, and may name the same geometry twice.
        for (std::size_t left = random.below(6); left > 0; --left)
            line += any_geometry();
        say(line);
        if (random.one_in(3 * held_odds))
            say((random.one_in(3) ? "freeze s" : "fix s") + std::to_string(set_count));
    }

    void edit_sets() {
        // The member may itself be a set, so sets get nested, or are even asked to join
        // themselves.
        const std::string member = any_geometry_or_set();
        if (random.one_in(2))
            say("join" + member + (is_mischief() ? any_geometry() : any_set()));
        else if (random.one_in(4))
            add_set();
        else
            say(random.pick(std::array{"leave", "leave", "erase", "fix", "freeze"}) + member);
    }

    void direct_at_random(dimension &distance) {
        // A picked line gives its direction by reference, and the distance then follows that line.
        // Anything else leads to a fixed direction given in numbers.
        if (const geometry &line = random.pick(geometries); line.kind == GRX_LINE) {
            distance.direction_line = &line;
            distance.direction_kind = random.one_in(2) ? GRX_PARALLEL_TO_LINE : GRX_PERPENDICULAR_TO_LINE;
        } else {
            distance.direction = any_figure(GRX_LINE).direction;
            if (is_mischief())
                distance.direction = odd_value() * distance.direction;
            distance.direction_kind = GRX_FIXED_DIRECTION;
        }
    }

    /// With the value that it has in the intended layout.
    dimension any_dimension_of(const dimension_word &word) {
        dimension made;
        made.type = word.code;
        for (int i = 0; i < word.geometry_count; ++i)
            made.ends.push_back(&random.pick(geometries));
        // The direction has to be known before the value is measured, because it changes which
        // distance is meant.
        if (made.type == GRX_DISTANCE && has_directions && random.one_in(3))
            direct_at_random(made);
        // A value that is not finite is dropped, and the dimension keeps the one it was made with.
        if (const double value = made.has_value() ? measure(made) : 0.0; std::isfinite(value))
            made.value = value;
        return made;
    }

    // Draws ends at random until a dimension fits and holds in the intended layout: at most 10
    // types with 40 attempts each, or 4 each with splines. If none does, the last attempt is
    // returned as it is, and may contradict the others or be refused.
    dimension invent_dimension() {
        // Measuring a spline is a dense search.
        const int attempts_for_each_type = has_splines ? 4 : 40;
        constexpr int types_tried = 10;
        // Decided once for the whole search; with mischief a dimension need not hold, and one in
        // fifty implausible ones gets through too.
        const bool must_hold = !is_mischief();
        dimension made;
        for (int round = 0; round < types_tried; ++round) {
            const dimension_word &word = random.pick(types);
            for (int attempt = 0; attempt < attempts_for_each_type; ++attempt) {
                made = any_dimension_of(word);
                const bool is_fit = is_plausible(made) || (!must_hold && random.one_in(50));
                // The tolerance shrinks with small sketches, where a fixed one would let wrong
                // dimensions pass: at scale 1e-5 it is 1e-14. Above scale 1 it stays at 1e-9.
                if (is_fit && (!must_hold || violation(made) < 1e-9 * std::min(scale, 1.0)))
                    return made;
            }
        }
        return made;
    }

    std::string value_for(const dimension &d, bool changed) {
        // Angles are kept in radians but written in degrees.
        const double value = d.type == GRX_ANGLE ? d.value / degree : d.value;
        if (is_mischief())
            return text_of(random.one_in(2) ? odd_value() : value * random.between(0.0, 4.0));
        const double unit = d.type == GRX_ANGLE ? 15.0 : half_step;
        // In an exact session, 90 degrees changed by a factor of 1.2 is 108, which is 7.2 steps of
        // 15 and so becomes 105. An unchanged value is written unrounded, as it must still hold.
        return text_of(changed ? typed(value * random.between(0.8, 1.25), unit) : value);
    }

    void add_dimension() {
        // A copy of an earlier dimension gives the engine a redundant one on purpose.
        const bool repeats = !dimensions.empty() && (is_mischief() || random.one_in(20));
        dimension &added = dimensions.emplace_back(repeats ? random.pick(dimensions) : invent_dimension());
        // A copied patterned dimension could not be written here, without its pattern and steps,
        // so another takes its place.
        if (added.type == GRX_PATTERNED)
            added = invent_dimension();
        // Nothing is ever taken from the list, so its size gives a name that is not used yet.
        added.name = "d" + std::to_string(dimensions.size());

        std::string line = added.name + ": " + std::string(word_for(dimension_words, added.type));
        for (const geometry *end : added.ends)
            line += ' ' + end->name;
        if (added.type == GRX_DEPENDENCE)
            line += ' ' + std::to_string(random.pick(std::array{0, 1, 2, 3}));
        say(added.has_value() ? line + value_for(added, false) : line);

        // The direction is a statement of its own that refers to the dimension by name, so it has
        // to follow the line above.
        if (added.direction_line)
            say((added.direction_kind == GRX_PARALLEL_TO_LINE ? "along " : "across ") + added.name + ' ' +
                added.direction_line->name);
        else if (added.direction_kind == GRX_FIXED_DIRECTION)
            say("along " + added.name + text_of(added.direction));
        // Ends that take a parameter get a number, on the grid a quarter step from 0 to 2; the
        // others get a place. Offsets of ellipses are helped nearly every time, the rest one time
        // in eight.
        for (const geometry *end : added.ends)
            if (added.ends.size() == 2 && end->kind != GRX_POINT &&
                (random.one_in(8) || (end->kind == GRX_OFFSET_OF_ELLIPSE && !is_mischief())))
                say("help " + added.name + ' ' + end->name +
                    (takes_help_parameter(*end) ? text_of(0.25 * grid_step(9)) : text_of(any_place())) +
                    (end->kind != GRX_CIRCLE && added.direction_kind == GRX_NOT_DIRECTED &&
                             random.one_in(is_offset(*end) ? 8 : 2)
                         ? " fixed"
                         : ""));
    }

    /// Answers its index: mostly that of a new variable, and mostly of one that is tied.
    std::size_t any_variable() {
        if (!variable_values.empty() && random.one_in(3))
            return random.below(variable_values.size());
        const dimension *tied = &random.pick(dimensions);
        // Three more tries for a dimension that has a value. If all miss, the variable is free and
        // gets a value of its own, unless mischief ties it to a dimension without one.
        for (int attempt = 0; attempt < 3 && !tied->has_value(); ++attempt)
            tied = &random.pick(dimensions);
        const bool is_tied = tied->has_value() || is_mischief();
        variable_values.push_back(is_tied ? tied->value : scale * grid_step(5));
        // Mischief may write an odd number here, while the list keeps the intended value for the
        // equations.
        say("variable v" + std::to_string(variable_values.size() - 1) +
            (is_tied ? ' ' + tied->name : text_of(is_mischief() ? odd_value() : variable_values.back())));
        return variable_values.size() - 1;
    }

    /// Two new contacts with one curve, if there is one, that are to meet it at the same place.
    void add_equal_parameter() {
        const auto curve = std::ranges::find_if(geometries, [](const geometry &g) { return is_curve(g); });
        const std::array others{&random.pick(geometries), &random.pick(geometries)};
        // Both partners must be something other than curves, so that the shared curve is the only
        // one with a parameter to compare.
        if (curve == geometries.end() || is_curve(*others[0]) || is_curve(*others[1]))
            return;
        const std::string name = 'e' + std::to_string(equation_count++);
        for (const char *side : {"a", "b"}) {
            // The letter doubles as an index: "a" picks others[0] and "b" others[1].
            const geometry &other = *others[*side - 'a'];
            say(name + side + (other.kind == GRX_POINT ? ": coincident " : ": tangent ") + other.name + ' ' +
                curve->name);
            say("help " + name + side + ' ' + curve->name +
                (takes_help_parameter(*curve) ? text_of(0.25 * grid_step(4)) : text_of(other.position)));
        }
        // Follows both contacts, because it refers to them by name.
        say(name + ": equal_parameter " + name + "a " + name + "b " + curve->name);
    }

    void derive_curve_from_variable() {
        const auto curve = std::ranges::find(geometries, GRX_PARAMETRIC, &geometry::kind);
        if (curve != geometries.end() && !variable_values.empty() && random.one_in(2))
            say("dependence " + curve->name + " v" + std::to_string(random.below(variable_values.size())) +
                ' ' + std::to_string(random.below(4)));
    }

    /// One that holds in the intended layout, or nearly.
    void add_equation() {
        const std::string head = 'e' + std::to_string(equation_count++) + ": ";
        if (random.one_in(4)) {
            const std::size_t bounded = any_variable();
            const double intended = variable_values[bounded];
            // For an intended value of 4 the lower bound falls between 2 and 4.4 and the upper one
            // between 3.6 and 6. The intended value usually fits, but can also lie just outside.
            say(head + "inequality v" + std::to_string(bounded) +
                text_of(random.one_in(3) ? -INFINITY : intended * random.between(0.5, 1.1)) +
                text_of(random.one_in(3) ? INFINITY : intended * random.between(0.9, 1.5)));
            return;
        }
        std::string terms;
        double sum = 0.0;
        for (std::size_t left = is_mischief() ? 0 : 1 + random.below(3); left > 0; --left) {
            double term = is_mischief() ? odd_value() : random.pick(std::array{1.0, -1.0, 2.0, -0.5});
            terms += text_of(term);
            do {
                // A term is a coefficient times one or more variables. With 2 v0 v1 and intended
                // values 3 and 5, it adds 2 * 3 * 5 = 30 to the sum.
                const std::size_t factor = any_variable();
                terms += " v" + std::to_string(factor);
                term *= variable_values[factor];
            } while (random.one_in(6));
            sum += term;
        }
        // Cancels the sum, so that the equation holds in the intended layout; half the time it is
        // off by up to a tenth. In the example above the exact constant is -30.
        const double constant = is_mischief() ? random.pick(std::array<double, 3>{NAN, INFINITY, odd_value()})
                                              : -sum * (random.one_in(2) ? 1.0 : random.between(0.9, 1.1));
        say(head + "equation" + text_of(constant) + terms + (random.one_in(2) ? " no-derivatives" : ""));
    }

    // Working

    void edit_equations() {
        // Without variables there is nothing to erase, which happens when mischief has left the
        // equations without terms. Numbers of equations already erased can come up again.
        if (random.one_in(2) || variable_values.empty())
            add_equation();
        else if (random.one_in(2))
            say("erase e" + std::to_string(random.below(equation_count)));
        else
            say("erase v" + std::to_string(random.below(variable_values.size())));
        solve_again();
    }

    void solve(const std::string &how) {
        std::string line = how + any_mode();
        while (random.one_in(4))
            line += any_geometry_or_set();
        say(line);
    }

    void solve_again() {
        solve(random.pick(std::array{"evaluate", "re-evaluate", "re-evaluate", "re-evaluate unclassified"}));
    }

    void set_option() { say(std::string("option GRX_OP_") + random.pick(options)); }

    // value_for starts from the intended value each time, so repeated changes stay around it and
    // do not drift away.
    void change_values() {
        do {
            if (const dimension &changed = random.pick(dimensions); changed.has_value())
                say("value " + changed.name + (random.one_in(40) ? " nan" : value_for(changed, true)));
            solve_again();
        } while (!random.one_in(3));
    }

    /// As a slider does it: the engine then solves only what the value moves.
    void animate_value() {
        const dimension &changed = random.pick(dimensions);
        // A dimension without a value ends the loop before it begins. The mode is the same at each
        // step, as another one would discard the plan that this is meant to exercise.
        while (changed.has_value() && !random.one_in(6)) {
            say("value " + changed.name + value_for(changed, true) + " lasting");
            say("re-evaluate unclassified " + std::string(mode));
            if (random.one_in(8))
                undo();
        }
    }

    void redraw() {
        const geometry &changed = random.pick(geometries);
        // Either the same figure drawn anew or a quite different one of its kind. Neither is
        // stored, so later dimensions are still measured on the intended layout.
        figure shape = drawn_for(random.one_in(2) ? figure(changed) : any_figure(changed.kind));
        if (random.one_in(20))
            shape.position.x = random.one_in(2) ? NAN : INFINITY;
        say("redraw " + changed.name + text_of(shape));
        solve_again();
    }

    void edit() {
        do {
            if (has_sets && random.one_in(2))
                edit_sets();
            if (has_patterns && random.one_in(4))
                edit_patterns();
            // Two of the six cases add a dimension. Erased things stay in the lists, and so can be
            // named by later statements.
            switch (random.below(6)) {
            case 0:
                add_geometry();
                break;
            case 1:
                say("erase" + (random.one_in(3) ? any_geometry() : any_dimension()));
                break;
            case 2:
                say(random.one_in(3) ? "freeze" + any_geometry() : "fix" + any_geometry());
                break;
            case 3:
                say("erase" + any_dimension());
                break;
            default:
                add_dimension();
            }
        } while (random.one_in(2));
        // One time in four the edits are left unsolved, and the next step has to cope with them.
        if (!random.one_in(4))
            solve_again();
    }

    std::string any_motion() {
        const vector2 shift =
            is_mischief() ? random.within(odd_value()) : typed(random.within(scale), half_step);
        return text_of(shift) + (random.one_in(3) ? text_of(typed(random.between(-100.0, 100.0), 15.0)) : "");
    }

    void drag() {
        const geometry &dragged = random.pick(geometries);
        // Only figures that have a radius can be resized.
        const bool resizes = dragged.radius > 0.0 && random.one_in(3);
        const char *verb = resizes ? "drag-radius" : random.one_in(4) ? "drag-shift" : "drag";
        // Verb, mode and target are chosen once, so that successive lines are steps of one drag
        // and not the beginnings of several.
        const std::string head =
            verb + any_mode() + (has_sets && random.one_in(3) ? any_set() : ' ' + dragged.name);
        do {
            const double radius =
                is_mischief() ? odd_value() : typed(scale * random.between(0.3, 4.0), half_step);
            say(head + (resizes ? text_of(radius) : any_motion()));
            if (random.one_in(8))
                undo();
            else if (random.one_in(12))
                interrupt();
        } while (!random.one_in(6));
    }

    /// Something that comes between two steps of a drag.
    void interrupt() {
        const dimension &changed = random.pick(dimensions);
        if (changed.has_value() && random.one_in(2))
            say("value " + changed.name + value_for(changed, true));
        else if (random.one_in(2))
            say("chirality " + changed.name);
        else
            random.one_in(2) ? check() : count_balance();
    }

    void move() {
        const std::string head = "move" + any_mode();
        const std::string moved = any_geometry_or_set();
        say(head + moved + any_motion());
    }

    void change_chirality() {
        const dimension &changed = random.pick(dimensions);
        std::string line = "chirality " + changed.name;
        // Names none, one or two of the ends, possibly the same one twice; with mischief it may be
        // a geometry that the dimension does not relate.
        for (int given = 0; given < 2 && random.one_in(2); ++given)
            line += is_mischief() ? any_geometry() : ' ' + random.pick(changed.ends)->name;
        say(line);
        if (!random.one_in(4))
            solve_again();
    }

    void check() {
        // Invented like any other but not added to the list, since it is only asked about.
        const dimension proposed = invent_dimension();
        std::string line = "check " + std::string(word_for(dimension_words, proposed.type));
        for (const geometry *end : proposed.ends)
            line += ' ' + end->name;
        say(line);
    }

    void count_balance() { say("balance"); }

    void undo() {
        say(random.one_in(2) ? "undo previous" : "undo initial");
        say("expect-held");
    }

    // The member functions from which write picks its steps. Entries that stand twice are picked
    // twice as often: edit has 2 chances in 15, move has 1.
    static constexpr std::array steps{&session_writer::change_values, &session_writer::change_values,
                                      &session_writer::solve_again,   &session_writer::redraw,
                                      &session_writer::edit,          &session_writer::edit,
                                      &session_writer::drag,          &session_writer::drag,
                                      &session_writer::move,          &session_writer::change_chirality,
                                      &session_writer::check,         &session_writer::count_balance,
                                      &session_writer::undo,          &session_writer::set_option,
                                      &session_writer::animate_value};

    // Must stay the first member: those below draw from it while they are initialised, in the
    // order of declaration. Moving one of them, or adding a draw, changes the session that a seed
    // gives.
    dice random;
    // Exact drawing needs the grid: three quarters of the sessions are on it and two thirds of
    // those are exact, which makes half of all.
    const bool on_grid = !random.one_in(4), draws_exactly = on_grid && !random.one_in(3);
    const bool has_directions = random.one_in(4);
    const double scale = random.pick(scales);
    const double half_step = 0.5 * scale;
    // One session in eight lies far from zero, where coordinates have fewer digits left for small
    // differences.
    const vector2 origin = random.one_in(8) ? typed(random.within(1e4), half_step) : vector2{};
    const start_kind start = random.pick(start_kinds);
    const std::string_view mode = random.pick(mode_words).word;
    const std::size_t held_odds = random.pick(std::array<std::size_t, 3>{3, 6, 100});
    /// One choice in so many is made to hurt; none with 0.
    const std::size_t mischief_odds = random.pick(std::array<std::size_t, 4>{0, 30, 10, 3});
    const bool has_sets;
    const bool has_offsets;
    const bool has_splines;
    const bool has_equations;
    /// As intended.
    std::vector<double> variable_values;
    std::size_t equation_count = 0;
    std::size_t set_count = 0;
    // Has to be declared after has_offsets and has_splines, from which it is worked out.
    const bool has_patterns;
    std::size_t pattern_count = 0;
    std::vector<geometry_type_code> kinds;
    std::vector<dimension_word> types;

    /// As intended, the erased ones too: naming those must be harmless.
    std::deque<geometry> geometries;
    // A deque, because ends, recipes and direction lines point at its elements or at those of the
    // geometries. A vector would move them as it grows.
    std::deque<dimension> dimensions;
    std::vector<std::string> lines;
};

} // namespace

// A new writer for each call, so a seed gives the same session whatever ran before it.
std::vector<std::string> random_session(unsigned seed) { return session_writer(seed).write(); }

} // namespace sketch_solver::test
