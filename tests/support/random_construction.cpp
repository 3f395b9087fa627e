/*
 * Builds a sketch whose solution is known in advance: each geometry is drawn at random, tied to
 * earlier ones, moved until the ties hold, and only then are the dimensions measured from it. A
 * frame comes first; each later step refers to geometries by their index in the list of steps, so
 * the order of that list must not change. Drawings that fail a check for clearness are thrown away
 * and drawn again. Every ambiguity test rests on the same view of a tie, which turns a pair of
 * figures into signed gaps and conditions. Varying and redirecting work on copies and replace the
 * steps only on success.
 */
#include "tests/support/random_construction.h"

#include "tests/support/measures.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace sketch_solver::test {

namespace {

// Half the side of the square that positions are drawn from, and also the lever that turns angles
// into lengths: a turn of 0.01 radians counts as 0.1.
constexpr double extent = 10.0;
/// What a disturbed drawing cannot blur: the least radius or distance, and the least lead of the meant
/// solution over another.
constexpr double clearance = 0.8;
/// The least sine of the angle at which two conditions cross.
constexpr double least_crossing = 0.45;

using numbers = std::vector<double>;
using step_list = std::vector<construction_step>;

bool is_line(const figure &f) { return f.kind == GRX_LINE; }
bool is_circle(const figure &f) { return f.kind == GRX_CIRCLE; }
// A line has two, its shift across itself and its turn, since sliding along itself changes
// nothing. The ties of a random step must add up to exactly this number.
std::size_t freedoms_of(const figure &f) { return is_circle(f) ? 3 : 2; }

vector2 turned(vector2 v, double angle) { return std::cos(angle) * v + std::sin(angle) * vector2{-v.y, v.x}; }

/// Each freedom is measured as a length.
figure moved_along(figure f, std::size_t freedom, double by) {
    // A line takes its turn about its own position. With `by` at 0.1 it turns by 0.01 radians, so
    // steps in each freedom are of comparable size and gradients can be compared.
    if (is_line(f) && freedom == 0)
        f.position += by * f.direction.perpendicular();
    else if (is_line(f))
        f.direction = turned(f.direction, by / extent);
    else
        (freedom == 0 ? f.position.x : freedom == 1 ? f.position.y : f.radius) += by;
    return f;
}

double scalar_product(const numbers &a, const numbers &b) {
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

/// A tie seen from the geometry that it places.
struct tie_view {
    // A radius has no second geometry. While a step is being made its `partner` is the index that
    // the step will get later, past the end of `steps`, so it must not be looked up.
    tie_view(const figure &placed, const construction_tie &viewed, const step_list &steps)
        : own(placed), other(viewed.type == GRX_RADIUS ? placed : steps[viewed.partner].solution),
          tie(viewed) {
        // A given direction takes precedence. Otherwise a line is measured across itself, with
        // `own` preferred when both are lines, and what remains is measured from centre to centre.
        if (tie.direction_kind == GRX_FIXED_DIRECTION)
            axis = tie.direction;
        else if (tie.direction_kind == GRX_PARALLEL_TO_LINE)
            axis = steps[tie.direction_line].solution.direction;
        else if (tie.direction_kind == GRX_PERPENDICULAR_TO_LINE)
            axis = steps[tie.direction_line].solution.direction.perpendicular();
        else if (is_line(own) || is_line(other))
            axis = (is_line(own) ? own : other).direction.perpendicular();
        else
            axis = unit_vector(own.position - other.position);
    }

    double between_centres() const { return dot(own.position - other.position, axis); }
    double sine() const { return cross(own.direction, other.direction); }
    double cosine() const { return dot(own.direction, other.direction); }
    bool is_identity() const { return tie.type == GRX_COINCIDENT && own.kind == other.kind; }

    /// From the near or far side of one to the near or far side of the other, the shortest first.
    numbers gaps() const {
        // Two circles of radius 2 and 1 with centres 5 apart have the gaps 2, 4, 6 and 8. A radius
        // of zero gives the same gap twice, which is kept once, so that it does not look like a
        // rival solution.
        numbers all;
        for (const double own_side : {-own.radius, own.radius})
            for (const double other_side : {-other.radius, other.radius})
                if (const double gap = between_centres() + own_side + other_side;
                    !std::ranges::count(all, gap))
                    all.push_back(gap);
        // Sorted by size but kept signed: the sign tells on which side the gap lies, and both the
        // conditions and the touch point need it.
        std::ranges::sort(all, {}, [](double gap) { return std::abs(gap); });
        return all;
    }

    double value() const {
        // The angle runs from the first end to the second. Swapping the ends changes its sign, so
        // this has to agree with the order that `describe` gives them.
        if (tie.type == GRX_ANGLE)
            return std::atan2(tie.partner_first ? -sine() : sine(), cosine());
        return tie.type == GRX_RADIUS     ? own.radius
               : tie.type == GRX_DISTANCE ? std::abs(gaps().front())
                                          : 0.0;
    }

    /// What the tie holds at zero.
    numbers conditions() const {
        // One entry for each freedom that the tie takes without a value. The number depends on the
        // type and the kinds alone, not on where the figures stand, so rows keep their meaning
        // while a figure is moved.
        const vector2 apart = own.position - other.position;
        if (tie.type == GRX_CONCENTRIC || (is_identity() && own.kind == GRX_POINT))
            return {apart.x, apart.y};
        if (is_identity() && is_circle(own))
            return {apart.x, apart.y, own.radius - other.radius};
        // The sine is scaled to a length, so that one tolerance serves for turns and shifts alike.
        if (is_identity())
            return {extent * sine(), between_centres()};
        // A distance between lines has a meaning only when they are parallel. Together with its
        // value it therefore takes both freedoms of a line.
        if (tie.type == GRX_PARALLEL || (tie.type == GRX_DISTANCE && is_line(own) && is_line(other)))
            return {extent * sine()};
        if (tie.type == GRX_PERPENDICULAR)
            return {extent * cosine()};
        if (tie.type == GRX_TANGENT || tie.type == GRX_COINCIDENT)
            return {gaps().front()};
        // Other distances, angles and radii demand nothing of the figure: their value is simply
        // read off where it stands.
        return {};
    }

    bool leaves_no_doubt() const {
        // Near 0 or half a turn, the angle and its mirror image lie too close together to be told
        // apart.
        if (tie.type == GRX_ANGLE)
            return std::abs(sine()) > 0.1;
        if (is_identity() ||
            (tie.type != GRX_DISTANCE && tie.type != GRX_TANGENT && tie.type != GRX_COINCIDENT))
            return true;
        // The runner-up must be longer by the clearance. Gaps of 2 and 4 pass, as 4 is more than
        // 2.8; gaps of 2 and 2.5 do not. A tangency has its shortest gap at zero, so there the
        // second must exceed 0.8.
        const numbers all = gaps();
        return (tie.type != GRX_DISTANCE || std::abs(all[0]) > clearance) &&
               (all.size() == 1 || std::abs(all[1]) > std::abs(all[0]) + clearance);
    }

    /// Where the shortest gap begins on `own`.
    vector2 touch_point() const {
        // With centres 5 apart and radii 2 and 1, the shortest gap is 2, while the far side of
        // `own` gives 6 and 8. So the point lies on the near side, 2 back along the axis. The
        // tolerance absorbs the rounding of sums taken in another order.
        const auto is_shortest = [this](double gap) { return std::abs(gap - gaps().front()) < 1e-9; };
        const double ahead = between_centres() + own.radius;
        const bool is_ahead = is_shortest(ahead + other.radius) || is_shortest(ahead - other.radius);
        return own.position + (is_ahead ? own.radius : -own.radius) * axis;
    }

    // References only: a view must not outlive the figure, the tie or the list of steps, nor a
    // change that reallocates that list.
    const figure &own;
    const figure &other;
    const construction_tie &tie;
    /// Along which the gaps are measured.
    vector2 axis;
};

/// Everything that the ties of a step hold: their conditions, and if asked their values.
numbers held_by(const construction_step &step, const figure &own, const step_list &steps, bool with_values) {
    // Rows follow the order of the ties, each with its conditions before its value. Callers pick
    // rows by index and take the size as the number of freedoms used.
    numbers all;
    for (const construction_tie &tie : step.ties) {
        const tie_view view(own, tie, steps);
        std::ranges::copy(view.conditions(), std::back_inserter(all));
        // The other types have a constant zero as value. Counted here, it would pass for a freedom
        // taken and have no gradient.
        if (with_values && (tie.type == GRX_DISTANCE || tie.type == GRX_ANGLE || tie.type == GRX_RADIUS))
            all.push_back(view.value());
    }
    return all;
}

numbers gradient_of(std::size_t row, const construction_step &step, const step_list &steps,
                    bool with_values) {
    // Central differences on moved copies, so the step itself stays as it is. The error shrinks
    // with the square of the probe.
    constexpr double probe = 1e-6;
    numbers gradient;
    for (std::size_t freedom = 0; freedom < freedoms_of(step.solution); ++freedom) {
        const auto at = [&](double by) {
            return held_by(step, moved_along(step.solution, freedom, by), steps, with_values)[row];
        };
        gradient.push_back((at(probe) - at(-probe)) / (2.0 * probe));
    }
    return gradient;
}

/// Moves the figure onto one condition after the other, until it is on all.
bool meet_conditions(construction_step &step, const step_list &steps) {
    constexpr int sweeps_to_settle_in = 3;
    constexpr double slowest_approach = 0.85;
    // Values are left out: they are measured afterwards, and only the conditions have to be
    // reached.
    const std::size_t rows = held_by(step, step.solution, steps, false).size();
    double last_worst = 0.0;
    for (int sweep = 0;; ++sweep) {
        double worst = 0.0;
        for (std::size_t row = 0; row < rows; ++row) {
            // Measured anew for each row, because the rows before it have just moved the figure.
            const double miss = held_by(step, step.solution, steps, false)[row];
            const numbers gradient = gradient_of(row, step, steps, false);
            const double steepness = scalar_product(gradient, gradient);
            // A flat condition gives no direction to move in, and dividing by its steepness would
            // throw the figure far off. Written as a negation, the test also stops on a steepness
            // that is not a number.
            if (!(steepness > 1e-3))
                return false;
            // The shortest move that cancels the miss to first order. A miss of 0.5 with gradient
            // (1, 0, -1) has steepness 2, so x changes by -0.25 and the radius by 0.25.
            for (std::size_t freedom = 0; freedom < gradient.size(); ++freedom)
                step.solution = moved_along(step.solution, freedom, -miss * gradient[freedom] / steepness);
            worst = std::max(worst, std::abs(miss));
        }
        // `worst` holds the misses found before each correction, so success means that a whole
        // sweep had next to nothing left to do. Without conditions it is reached at once.
        if (worst < 2e-14)
            return true;
        // From the fourth sweep on, each must shrink the worst miss to less than 0.85 of the one
        // before. This ends the loop when conditions contradict each other or meet at too slight
        // an angle.
        if (sweep >= sweeps_to_settle_in && !(worst < slowest_approach * last_worst))
            return false;
        last_worst = worst;
    }
}

bool conditions_cross_well(const construction_step &step, const step_list &steps) {
    std::vector<numbers> basis;
    while (basis.size() < held_by(step, step.solution, steps, true).size()) {
        numbers gradient = gradient_of(basis.size(), step, steps, true);
        const double whole = std::sqrt(scalar_product(gradient, gradient));
        for (const numbers &earlier : basis) {
            const double shared = scalar_product(gradient, earlier);
            for (std::size_t i = 0; i < gradient.size(); ++i)
                gradient[i] -= shared * earlier[i];
        }
        const double rest = std::sqrt(scalar_product(gradient, gradient));
        if (!(rest > least_crossing * whole))
            return false;
        for (double &entry : gradient)
            entry /= rest;
        basis.push_back(gradient);
    }
    return true;
}

/// Makes the step's figure a solution and measures the values there; false unless it is a clear one.
bool settle(construction_step &step, const step_list &steps) {
    // The limits are tested after the conditions are met, as meeting them moves and resizes the
    // figure. On failure the step is left changed, so callers hand in a copy or discard it.
    if (!meet_conditions(step, steps) || step.solution.position.length() > 2.0 * extent ||
        (is_circle(step.solution) && (step.solution.radius < clearance || step.solution.radius > extent)))
        return false;
    for (construction_tie &tie : step.ties) {
        const tie_view view(step.solution, tie, steps);
        if (!view.leaves_no_doubt())
            return false;
        tie.value = view.value();
    }
    // Last, because the gradients of values need the doubts ruled out: an angle jumps at half a
    // turn, and the size of a distance has a kink at zero.
    return conditions_cross_well(step, steps);
}

figure random_figure(geometry_type_code kind, dice &random) {
    figure made{kind, random.within(extent)};
    if (kind == GRX_LINE)
        made.direction = turned({1.0, 0.0}, random.between(0.0, 2.0 * std::numbers::pi));
    if (kind == GRX_CIRCLE)
        made.radius = random.between(1.0, 0.6 * extent);
    return made;
}

// A type that is listed twice is drawn twice as often. The order of the tests matters: each one
// relies on the pairs that those above have already taken.
std::vector<dimension_type_code> types_between(const figure &a, const figure &b) {
    if (is_line(a) && is_line(b))
        return {GRX_DISTANCE, GRX_COINCIDENT, GRX_ANGLE, GRX_ANGLE, GRX_PARALLEL, GRX_PERPENDICULAR};
    if (is_circle(a) && is_circle(b))
        return {GRX_DISTANCE, GRX_COINCIDENT, GRX_TANGENT, GRX_TANGENT, GRX_CONCENTRIC};
    if (!is_circle(a) && !is_circle(b))
        return {GRX_DISTANCE, GRX_DISTANCE, GRX_COINCIDENT};
    if (is_line(a) || is_line(b))
        return {GRX_DISTANCE, GRX_TANGENT};
    return {GRX_DISTANCE, GRX_COINCIDENT, GRX_CONCENTRIC};
}

void give_direction(construction_tie &tie, const step_list &steps, const std::vector<std::size_t> &known,
                    dice &random) {
    tie.direction_line = random.pick(known);
    if (is_line(steps[tie.direction_line].solution)) {
        // The index picked above serves as direction only when it is a line; otherwise it stays
        // unused and one of the fixed directions is taken.
        tie.direction_kind = random.one_in(2) ? GRX_PARALLEL_TO_LINE : GRX_PERPENDICULAR_TO_LINE;
    } else {
        tie.direction_kind = GRX_FIXED_DIRECTION;
        // All of length one, as the gaps are read as lengths along them.
        tie.direction = random.pick(std::array{vector2{1.0, 0.0}, vector2{0.0, -1.0}, vector2{0.6, 0.8}});
    }
}

construction_tie random_tie(const figure &own, const step_list &steps, const std::vector<std::size_t> &known,
                            const construction_options &options, dice &random) {
    const std::size_t partner = random.pick(known);
    const figure &other = steps[partner].solution;
    const std::vector<dimension_type_code> types = types_between(own, other);
    // Braces evaluate from left to right, so the type is drawn before the order of the ends and a
    // seed gives the same sketch with every compiler.
    construction_tie tie{random.pick(types), partner, random.one_in(2)};

    const bool is_contact = tie.type == GRX_DISTANCE || tie.type == GRX_TANGENT;
    tie.has_help = options.help_points && is_contact && random.one_in(2);
    // Lines are left out because a distance to one is already measured across it.
    if (options.directed_distances && tie.type == GRX_DISTANCE && !is_line(own) && !is_line(other))
        give_direction(tie, steps, known, random);
    return tie;
}

construction_step random_step(const step_list &steps, const std::vector<std::size_t> &known,
                              const construction_options &options, dice &random) {
    // Drawn once, outside the loop, so that kinds which fail more often do not become rarer.
    const geometry_type_code kind = random.pick(std::array{GRX_POINT, GRX_LINE, GRX_CIRCLE});
    while (true) {
        construction_step step{random_figure(kind, random), false, {}};
        // The step will be appended at this index, so the tie names its own circle.
        if (kind == GRX_CIRCLE && random.one_in(2))
            step.ties.push_back({GRX_RADIUS, steps.size()});
        const auto taken = [&] { return held_by(step, step.solution, steps, true).size(); };
        // A tie may take more than is left: a point with one distance that then coincides with
        // another point has 3 of 2. Such a step is dropped below and begun afresh with a new
        // figure.
        while (taken() < freedoms_of(step.solution))
            step.ties.push_back(random_tie(step.solution, steps, known, options, random));
        if (taken() == freedoms_of(step.solution) && settle(step, steps))
            return step;
    }
}

step_list frame(bool is_fixed, dice &random) {
    const figure point = random_figure(GRX_POINT, random);
    figure line = random_figure(GRX_LINE, random);
    line.position = point.position;
    // The point has two freedoms and the line through it keeps one, its turn: together the three
    // of a rigid body.
    if (!is_fixed)
        return {{point, false, {}}, {line, false, {{GRX_COINCIDENT, 0}}}};

    // Often a pair of axes through the point, whose relations the engine finds by itself.
    const figure upright{GRX_LINE, line.position, line.direction.perpendicular()};
    const figure third =
        random.one_in(2) ? upright
                         : random_figure(random.pick(std::array{GRX_POINT, GRX_LINE, GRX_CIRCLE}), random);
    return {{point, true, {}}, {line, true, {}}, {third, true, {}}};
}

} // namespace

construction::construction(dice &random, const construction_options &options)
    : steps(frame(options.fixed_frame, random)) {
    std::vector<std::size_t> frame_steps(steps.size());
    std::iota(frame_steps.begin(), frame_steps.end(), 0);
    for (int island = 0; island < options.islands; ++island) {
        // Each island starts again from the frame and does not see the steps of the others.
        std::vector<std::size_t> known = frame_steps;
        // Only lines can be shared without joining two islands.
        if (island > 0)
            std::erase_if(known, [this](std::size_t index) { return !is_line(steps[index].solution); });
        if (island > 0) {
            // The new point's own index, taken before it is appended. It gives the island a place
            // to be tied to besides the frame's lines.
            known.push_back(steps.size());
            steps.push_back({random_figure(GRX_POINT, random), true, {}});
        }
        for (int count = 0; count < options.steps; ++count) {
            // The step is complete before it is appended, so its ties can refer only to earlier
            // ones, apart from a radius.
            steps.push_back(random_step(steps, known, options, random));
            known.push_back(steps.size() - 1);
        }
    }
}

void construction::vary(dice &random) {
    constexpr double farthest = 0.1;
    // Up to 16 tries, each with half the reach of the one before. If none succeeds, the
    // construction stays as it was.
    for (double reach = 0.05; reach > 1e-6; reach *= 0.5) {
        step_list varied = steps;
        bool is_near = true;
        // In order, so that each step settles against partners that have already moved. Fixed ones
        // keep their place.
        for (std::size_t index = 0; index < steps.size() && is_near; ++index) {
            construction_step &step = varied[index];
            if (step.is_fixed)
                continue;
            step.solution = disturbed(step.solution, reach, random);
            // A small disturbance may still settle on a different solution; the distance from the
            // old one rules that out.
            is_near = settle(step, varied) && difference(step.solution, steps[index].solution) < farthest;
        }
        if (is_near) {
            steps = std::move(varied);
            return;
        }
    }
}

bool construction::redirect(std::size_t index) {
    construction_step changed = steps[index];
    construction_tie *last = nullptr;
    for (construction_tie &tie : changed.ties) {
        if (tie.direction_kind == GRX_NOT_DIRECTED)
            continue;
        // Swapping with the previous directed tie passes the directions round: A, B, C become B,
        // C, A. A single one keeps its own.
        if (last) {
            std::swap(tie.direction_kind, last->direction_kind);
            std::swap(tie.direction, last->direction);
            std::swap(tie.direction_line, last->direction_line);
        }
        last = &tie;
    }
    // Directed distances set no conditions, so the figure stays where it is but for rounding and
    // only the values are measured again. That is why later steps need no new settling.
    if (!last || !settle(changed, steps))
        return false;
    steps[index] = std::move(changed);
    return true;
}

dimension construction::describe(std::size_t index, const construction_tie &tie,
                                 const std::vector<geometry *> &geometries) const {
    dimension described;
    described.type = tie.type;
    described.value = tie.value;
    described.ends = {geometries[index]};
    // A radius has one end only. For the others this order decides the sign of an angle.
    if (tie.type != GRX_RADIUS)
        described.ends.insert(tie.partner_first ? described.ends.begin() : described.ends.end(),
                              geometries[tie.partner]);

    described.direction_kind = tie.direction_kind;
    described.direction = tie.direction;
    if (tie.direction_kind == GRX_PARALLEL_TO_LINE || tie.direction_kind == GRX_PERPENDICULAR_TO_LINE)
        described.direction_line = geometries[tie.direction_line];

    const tie_view view(steps[index].solution, tie, steps);
    if (tie.has_help && is_circle(view.own))
        described.help.push_back({geometries[index], view.touch_point()});
    // Goes back from the touch point by the shortest gap. For circles of radius 2 and 1 with
    // centres 5 apart, and no given direction, that leads from 3 to 1 along the axis, onto the
    // partner's rim.
    if (tie.has_help && is_circle(view.other))
        described.help.push_back(
            {geometries[tie.partner], view.touch_point() - view.gaps().front() * view.axis});
    return described;
}

// A point uses two random numbers, a line or a circle three, so the kind decides where the
// sequence goes on. The result no longer meets the ties.
figure disturbed(figure drawn, double reach, dice &random) {
    drawn.position += random.within(reach);
    if (is_line(drawn))
        drawn.direction = turned(drawn.direction, random.between(-reach, reach) / extent);
    if (is_circle(drawn))
        drawn.radius += random.between(-reach, reach);
    return drawn;
}

} // namespace sketch_solver::test
