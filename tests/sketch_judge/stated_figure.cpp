/*
 * Turns a seed into the text of a sketch: a solved figure is generated, partly fixed, given a
 * random subset of the relations that hold in it, and then drawn slightly off. The relations are
 * found by measuring, so they have to be chosen before the coordinates are disturbed. They refer
 * to the geometries by pointer, which is why the figure stays in one deque until its lines are
 * written. Equations over the exact figure tell, by the rank of their gradients, how much freedom
 * is left and which relations repeat others.
 */
#include "tests/sketch_judge/stated_figure.h"

#include "tests/sketch_judge/figures.h"
#include "tests/support/jacobian.h"
#include "tests/support/measures.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_words.h"

#include <charconv>
#include <cmath>
#include <set>

namespace sketch_solver::test {

namespace {

// Wide enough for rounding errors, and far below the five decimals that disturb() rounds to, so
// measuring makes sense on the undisturbed figure only.
constexpr double exact = 1e-9;
/// Nothing smaller is given a value: the disturbance could change its sides.
constexpr double least_length = 0.5;

bool is_point(const geometry *g) { return g->kind == GRX_POINT; }
bool is_line(const geometry *g) { return g->kind == GRX_LINE; }
bool is_circle(const geometry *g) { return g->kind == GRX_CIRCLE; }
bool holds(const dimension &d) { return violation(d) < exact; }

/// The length that a distance between the two has beyond doubt: none where they cross, or where a centre lies
/// so near to the other figure that the side is open.
std::optional<double> plain_distance(geometry *a, geometry *b) {
    // The relation is built with the value 0, as only its measured length is wanted here. Lines
    // that are not parallel have no constant distance and are turned down next.
    const double gap = measure(relation(GRX_DISTANCE, {a, b}));
    if (!(gap > least_length) || (is_line(a) && is_line(b) && !holds(relation(GRX_PARALLEL, {a, b}))))
        return std::nullopt;
    // Puts a circle first if there is one, and the larger one if there are two, so the tests below
    // need to look at one order only.
    if (is_circle(b) && (!is_circle(a) || b->radius > a->radius))
        std::swap(a, b);
    if (!is_circle(a))
        return gap;
    // The distance from the centre to the line, which takes the direction to have length 1, or
    // else the distance between the two positions.
    const double between = is_line(b) ? std::abs(cross(b->direction, a->position - b->position))
                                      : (a->position - b->position).length();
    // Circles of radius 3 and 1 pass with their centres 5 apart, since 5 > 4, and as a ring with a
    // common centre. With centres 1 apart they are neither, and no distance is given.
    const bool is_ring = is_circle(b) && between < exact;
    return is_ring || between > a->radius + b->radius ? std::optional(gap) : std::nullopt;
}

/// The engine takes no equal distance between a line and a circle.
bool can_be_shared(const dimension &distance) {
    return distance.ends[0]->kind == distance.ends[1]->kind || std::ranges::any_of(distance.ends, is_point);
}

/// All that holds in a figure, by type.
class true_relations {
public:
    // Keeps pointers into the deque and measures at once, so the lists describe the figure as it
    // is now. Patterns are left out. Each pair is visited once, with the earlier geometry first.
    explicit true_relations(std::deque<geometry> &geometries) {
        for (geometry &g : geometries)
            if (!is_pattern(g))
                all_.push_back(&g);
        for (std::size_t i = 0; i < all_.size(); ++i) {
            if (is_circle(all_[i]))
                offer(relation(GRX_RADIUS, {all_[i]}, all_[i]->radius));
            for (std::size_t j = 0; j < i; ++j) {
                find_of_pair(all_[j], all_[i]);
                find_between(all_[j], all_[i]);
            }
        }
    }

    /// A random one of the type, if there is any. Equal distances are too many to list.
    std::optional<dimension> pick(dimension_type_code type, figure_dice &random) {
        // Equal distances are put together on demand from two entries of the distance list. A type
        // of which nothing was found gets an empty list here.
        const std::vector<dimension> &listed = by_type_[type == GRX_EQUAL_DISTANCE ? GRX_DISTANCE : type];
        if (listed.empty())
            return std::nullopt;
        const dimension first = random.one_of(listed);
        if (type != GRX_EQUAL_DISTANCE)
            return first;
        if (!can_be_shared(first))
            return std::nullopt;
        // Four times in five both distances must join the same kinds in the same order; otherwise,
        // say, a distance between points may equal one from a point to a line.
        const bool alike = random.chance(0.8);
        std::vector<const dimension *> equals;
        for (const dimension &d : listed)
            if (std::abs(d.value - first.value) < exact && d.ends != first.ends && can_be_shared(d) &&
                (!alike ||
                 (d.ends[0]->kind == first.ends[0]->kind && d.ends[1]->kind == first.ends[1]->kind)))
                equals.push_back(&d);
        if (equals.empty())
            return std::nullopt;
        const dimension &second = *random.one_of(equals);
        return relation(type, {first.ends[0], first.ends[1], second.ends[0], second.ends[1]});
    }

private:
    // Drops whatever does not hold, so the finders below can offer a relation without testing it
    // first.
    void offer(dimension d) {
        if (holds(d))
            by_type_[d.type].push_back(std::move(d));
    }

    void find_of_pair(geometry *a, geometry *b) {
        if (a->kind == b->kind || is_point(a) || is_point(b))
            offer(relation(GRX_COINCIDENT, {a, b}));
        if (const std::optional<double> length = plain_distance(a, b))
            offer(relation(GRX_DISTANCE, {a, b}, *length));
        if (is_line(a) && is_line(b)) {
            offer(relation(GRX_PARALLEL, {a, b}));
            offer(relation(GRX_PERPENDICULAR, {a, b}));
            // The signed turn from a to b. A turn of -60 degrees is offered as 60 degrees from b
            // to a, so the stated value is positive. The sine keeps out lines within about 6
            // degrees of parallel.
            const double angle =
                std::atan2(cross(a->direction, b->direction), dot(a->direction, b->direction));
            if (std::abs(std::sin(angle)) > 0.1)
                offer(angle > 0.0 ? relation(GRX_ANGLE, {a, b}, angle) : relation(GRX_ANGLE, {b, a}, -angle));
        }
        // From here on at least one of the two is a circle, so equal kinds below mean two circles.
        if (!is_circle(a) && !is_circle(b))
            return;
        if (!is_line(a) && !is_line(b))
            offer(relation(GRX_CONCENTRIC, {a, b}));
        if (a->kind == b->kind)
            offer(relation(GRX_EQUAL_RADIUS, {a, b}));
        // Two circles that coincide are left out, as they touch everywhere rather than at one
        // place.
        if (!is_point(a) && !is_point(b) && (a->kind != b->kind || difference(*a, *b) > exact))
            offer(relation(GRX_TANGENT, {a, b}));
    }

    /// Axes and middles.
    void find_between(geometry *a, geometry *b) {
        // Two that coincide have no definite axis or middle between them.
        if (a->kind != b->kind || difference(*a, *b) < exact)
            return;
        for (geometry *third : all_) {
            if (third == a || third == b || is_circle(third))
                continue;
            if (is_line(third))
                offer(relation(GRX_SYMMETRIC, {a, b, third}));
            // This has a meaning for points only. For lines, plain_distance() makes sure that they
            // are parallel and apart, and offer() measures whether the third point lies midway.
            const bool is_halfway = (third->position - 0.5 * (a->position + b->position)).length() < exact;
            if (is_point(third) && (is_point(a) ? is_halfway : is_line(a) && plain_distance(a, b)))
                offer(relation(GRX_MIDPOINT, {a, b, third}));
        }
    }

    std::vector<geometry *> all_;
    std::map<dimension_type_code, std::vector<dimension>> by_type_;
};

/// Gathers the relations to state, and knows which of them say something new.
class statement_list {
public:
    explicit statement_list(const std::deque<geometry> &geometries) : equations_(geometries) {}

    // Each independent gradient takes one freedom: 10 unknowns with a rank of 7 leave 3.
    int freedoms() const { return equations_.unknown_count() - span_.rank(); }

    /// One that repeats others, wholly or in part, is stated only if `may_repeat`.
    void offer(const dimension &d, bool may_repeat) {
        // As a set, the ends compare alike in either order, and an end that occurs twice shows by
        // the smaller size. Equal distances may share an end, as AB = BC does. The pairing is
        // lost, however: once AB = CD is known, AC = BD counts as known too.
        const std::set<geometry *> ends(d.ends.begin(), d.ends.end());
        if (std::ranges::all_of(ends, [](const geometry *g) { return g->fixed_at.has_value(); }) ||
            (ends.size() < d.ends.size() && d.type != GRX_EQUAL_DISTANCE) || known_.contains({d.type, ends}))
            return;
        // Comes before the rank is noted, so a ring's concentricity stays in the span and in the
        // list even if the distance itself is then turned down.
        state_what_it_needs(d);
        const int rank_before = span_.rank();
        bool repeats = false;
        // The call to add() stands first in the condition so that every row enters the span, even
        // after one has been found to repeat.
        for (matrix_row &row : equations_.gradients(d))
            repeats = !span_.add(std::move(row)) || repeats;
        // A distance between lines that are parallel already is no repetition to anybody.
        const bool is_line_distance = d.type != GRX_SYMMETRIC && d.type != GRX_COINCIDENT;
        // A distance with one known row and one new row raises the rank and is accepted. A
        // symmetry in the same position is refused, and the span goes back to its former rank, so
        // that later offers are not measured against a relation nobody stated.
        if (repeats && !may_repeat &&
            !(is_line_distance && d.type != GRX_CONCENTRIC && span_.rank() > rank_before))
            return span_.shrink_to(rank_before);
        known_.insert({d.type, ends});
        stated.push_back(d);
    }

    std::vector<dimension> stated;

private:
    /// The width of a ring is a distance only while its circles are concentric.
    void state_what_it_needs(const dimension &d) {
        // This also ends the recursion, since the concentric relation offered below needs nothing
        // itself.
        if (d.type != GRX_DISTANCE && d.type != GRX_EQUAL_DISTANCE)
            return;
        // The ends come in pairs, one for a distance and two for an equal distance. The ring may
        // repeat others, because the distance depends on it in any case.
        for (std::size_t i = 0; i < d.ends.size(); i += 2)
            if (const dimension ring = relation(GRX_CONCENTRIC, {d.ends[i], d.ends[i + 1]});
                is_circle(d.ends[i]) && is_circle(d.ends[i + 1]) && holds(ring))
                offer(ring, true);
    }

    sketch_equations equations_;
    row_space span_;
    std::set<std::pair<dimension_type_code, std::set<geometry *>>> known_;
};

// Turns about the origin, which leaves lengths and the angles between lines as they are. It has to
// run before fix_some(), which copies the places to hold.
void turn_whole(std::deque<geometry> &geometries, double angle) {
    const auto turned = [angle](vector2 v) {
        return std::cos(angle) * v + std::sin(angle) * v.perpendicular();
    };
    for (geometry &g : geometries) {
        g.position = turned(g.position);
        g.direction = turned(g.direction);
    }
}

/// Mostly a point and a line, which hold the figure as a whole; sometimes much of it.
void fix_some(std::deque<geometry> &geometries, figure_dice &random) {
    // Half of the figures get nothing fixed in this first pass.
    const double share = random.one_of({0.0, 0.0, 0.1, 0.3});
    for (geometry &g : geometries)
        if (!is_pattern(g) && random.chance(share))
            g.fixed_at = g;
    // First something that is not a line, which may be a circle as well as a point, then a line.
    // The choice can fall on one that is fixed already.
    for (const bool wants_line : {false, true}) {
        std::vector<geometry *> candidates;
        for (geometry &g : geometries)
            if (!is_pattern(g) && is_line(&g) == wants_line)
                candidates.push_back(&g);
        if (!candidates.empty() && random.chance(0.9)) {
            geometry *chosen = random.one_of(candidates);
            chosen->fixed_at = *chosen;
        }
    }
}

/// The types to pick from, each as often as this figure likes it, so that some figures are dense in one type.
std::vector<dimension_type_code> taste(figure_dice &random) {
    // A type is entered as many times as it weighs, and the caller picks evenly: with weights 16
    // and 2, one type comes up eight times as often as the other.
    std::vector<dimension_type_code> types;
    const auto add = [&](dimension_type_code type, int weight) {
        types.insert(types.end(), static_cast<std::size_t>(weight), type);
    };
    for (const auto type : {GRX_COINCIDENT, GRX_TANGENT, GRX_PARALLEL, GRX_PERPENDICULAR, GRX_CONCENTRIC})
        add(type, random.one_of({2, 8, 16}));
    // A weight of 0 keeps the type out of the figure's random picks. The other two groups have no
    // 0, so the list is never empty.
    for (const auto type : {GRX_EQUAL_RADIUS, GRX_EQUAL_DISTANCE, GRX_SYMMETRIC, GRX_MIDPOINT})
        add(type, random.one_of({0, 0, 4, 16}));
    for (const auto type : {GRX_DISTANCE, GRX_RADIUS, GRX_ANGLE})
        add(type, random.one_of({1, 1, 3}));
    return types;
}

// States the relations of the drawing first, then random true ones until few enough freedoms are
// left and the allowed repetitions are used up.
std::vector<dimension> choose_relations(exact_figure &drawn, figure_dice &random) {
    statement_list list(drawn.geometries);
    const double drawn_share = random.one_of({0.7, 1.0, 1.0});
    for (const dimension &d : drawn.drawn_with)
        if (random.chance(drawn_share))
            list.offer(d, true);

    true_relations candidates(drawn.geometries);
    const std::vector<dimension_type_code> types = taste(random);
    const int freedoms_to_leave = random.one_of({0, 0, 0, 1, 2, 4});
    int repetitions_left = random.one_of({0, 0, 1, 1, 2, 4, 12});
    constexpr int most_tries = 300;
    // The tries are limited because a figure may not have enough relations to reach both goals.
    for (int i = 0; i < most_tries && (list.freedoms() > freedoms_to_leave || repetitions_left > 0); ++i) {
        const std::optional<dimension> picked = candidates.pick(random.one_of(types), random);
        if (!picked)
            continue;
        // Relations with a value are not let in as repetitions here; they get in as such only by
        // the small chance below.
        const bool may_repeat = repetitions_left > 0 && !picked->has_value() && random.chance(0.5);
        // With no more freedoms to take, a relation that must be new has no place.
        if (!may_repeat && list.freedoms() <= freedoms_to_leave)
            continue;
        // A repetition is used up only if the list has grown and the freedoms have not changed.
        // One that repeats in part, taking the freedoms from 3 to 2, costs none.
        const auto before = std::pair(list.freedoms(), list.stated.size());
        list.offer(*picked, may_repeat || (repetitions_left > 0 && random.chance(0.03)));
        if (list.freedoms() == before.first && list.stated.size() > before.second)
            --repetitions_left;
    }
    return std::move(list.stated);
}

// Moves the free geometries only; the stated values stay those of the exact figure. With 0.02, a
// coordinate of 2.5 ends up between 2.48 and 2.52.
void disturb(std::deque<geometry> &geometries, double by, figure_dice &random) {
    // Few digits keep a failing figure readable.
    const auto shake = [&](double &number, double width) {
        number = std::round(1e5 * (number + random.real(-width, width))) / 1e5;
    };
    for (geometry &g : geometries) {
        if (g.fixed_at)
            continue;
        for (double *number : {&g.position.x, &g.position.y, &g.radius})
            shake(*number, by);
        // Directions are shaken less, by the lever that weighs a turn against a length.
        for (double *number : {&g.direction.x, &g.direction.y})
            shake(*number, by / sketch_equations::lever);
    }
}

/// With a space before it, in the fewest digits that give it back.
std::string text_of(double number) {
    char digits[32];
    // Adding 0.0 turns a negative zero into a plain one, so that no "-0" is written.
    return ' ' + std::string(digits, std::to_chars(digits, digits + sizeof digits, number + 0.0).ptr);
}

// Writes geometries, then patterns, then dimensions, so that a line names only what stands above
// it. Names are given on the way, so the dimensions have to come last.
std::vector<std::string> lines_of(std::deque<geometry> &geometries, std::vector<dimension> stated,
                                  figure_dice &random) {
    std::vector<std::string> lines;
    for (geometry &g : geometries) {
        if (is_pattern(g))
            continue;
        const std::string word(word_for(geometry_words, g.kind));
        // The number of lines so far serves as a counter, which makes the name unique. It is taken
        // before the shuffle, so the numbers do not show the order in the file.
        g.name = word.front() + std::to_string(lines.size());
        std::string &line = lines.emplace_back(word + ' ' + g.name);
        for (const double number : g.numbers())
            line += text_of(number);
        line += g.fixed_at ? " fixed" : "";
    }
    random.shuffle(lines);
    for (geometry &g : geometries)
        if (is_pattern(g)) {
            g.name = 'P' + std::to_string(lines.size());
            lines.push_back("pattern " + g.name + ' ' + g.defining->name);
        }
    random.shuffle(stated);
    for (dimension &d : stated) {
        // The order of the first two ends is varied, except for an angle, whose sign depends on
        // it. A pattern's multiplier changes sign with the swap, since it counts from one end to
        // the other.
        if (d.ends.size() > 1 && d.type != GRX_ANGLE && random.chance(0.5)) {
            std::swap(d.ends[0], d.ends[1]);
            d.multiplier = -d.multiplier;
        }
        std::string &line = lines.emplace_back(word_for(dimension_words, d.type));
        for (const geometry *end : d.ends)
            line += ' ' + end->name;
        // Angles are held in radians and written in degrees.
        line += d.has_value() ? text_of(d.type == GRX_ANGLE ? d.value / degree : d.value) : "";
        line += d.type == GRX_PATTERNED ? text_of(d.multiplier) : "";
    }
    return lines;
}

} // namespace

// The one generator is passed through all steps, so a seed gives the same lines again as long as
// the order of the draws is kept.
std::vector<std::string> stated_figure(unsigned seed) {
    figure_dice random(seed);
    exact_figure drawn = seed < FIRST_PATTERN_SEED  ? random_figure(random)
                         : seed < FIRST_MIRROR_SEED ? random_patterned_figure(random)
                                                    : random_mirrored_figure(random);
    // People draw on a grid, and so does every second seed.
    const bool is_exact = random.chance(0.5);
    // A quarter of the figures are turned, all of them among those that are disturbed later.
    if (!is_exact && random.chance(0.5))
        turn_whole(drawn.geometries, random.real(0.0, 360.0 * degree));
    fix_some(drawn.geometries, random);
    std::vector<dimension> stated = choose_relations(drawn, random);
    if (!is_exact)
        disturb(drawn.geometries, random.one_of({0.002, 0.02, 0.02}), random);
    return lines_of(drawn.geometries, std::move(stated), random);
}

} // namespace sketch_solver::test
