/*
 * Follows the pull on one figure through a sketch by small numeric steps, on copies of the
 * figures. The constructor turns free figures into unknowns and dimensions into residuals, which
 * are zero where the conditions hold. `follow` then repeats one cycle: linearise at the present
 * place, step towards the target along what the conditions leave free, and correct back onto them.
 * `is_valid_` is settled on construction; `is_smooth_` is cleared by the first doubtful event on
 * the way and not set again, and `can_follow` judges by it.
 */
#include "tests/support/mechanism.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "tests/support/sketch_sets.h"
#include "tests/support/track.h"

namespace sketch_solver::test {

namespace {

using numbers = std::vector<double>;

// For a sketch of size 100, steps are at most 3 and at least 0.00001 long, circles end at a radius
// of 0.2, and conditions hold to within 1e-10.
constexpr double longest_step = 0.03; ///< as a fraction of the size, like the next three
constexpr double shortest_step = 1e-7;
constexpr double smallest_radius = 2e-3;
constexpr double closure = 1e-12;
/// Gradients have lengths near one. Below the first bound one counts as dependent on the others, below the
/// second as dangerously near to that.
constexpr double dependent = 1e-6;
constexpr double nearly_dependent = 0.1;

// Three bits: one for the sign of the whole and one for the side of each figure. Two gaps in one
// condition take 64 branches.
constexpr unsigned branches_of_gap = 8;

// Runs over the length of `a`; `b` may be longer, and its surplus is disregarded.
// `return_to_conditions` relies on that, so the order of the arguments matters.
double product(const numbers &a, const numbers &b) {
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}
double length_of(const numbers &a) { return std::sqrt(product(a, a)); }

void add_multiple(numbers &sum, double factor, const numbers &added) {
    for (std::size_t i = 0; i < sum.size(); ++i)
        sum[i] += factor * added[i];
}

bool is_line(const figure &f) { return f.kind == GRX_LINE; }
// Takes the directions as unit vectors. Whatever writes a direction into `figures_` has to keep it
// at length one.
double sine_between(const figure &a, const figure &b) { return cross(a.direction, b.direction); }
double turn_between(const figure &a, const figure &b) {
    return std::atan2(sine_between(a, b), dot(a.direction, b.direction));
}
// Signed: the sign tells the side of the line, so the value passes smoothly through zero when the
// point crosses.
double beside(const figure &line, vector2 point) { return cross(line.direction, point - line.position); }

/// One of the signed distances between two figures. The bits of `branch` choose the sides and the sign.
double gap(const figure &a, const figure &b, unsigned branch, std::optional<vector2> along = {}) {
    const auto sign = [branch](unsigned bit) { return branch & bit ? -1.0 : 1.0; };
    const double between = is_line(a)   ? beside(a, b.position)
                           : is_line(b) ? beside(b, a.position)
                           : along      ? dot(*along, b.position - a.position)
                                        : (b.position - a.position).length();
    // With centres 10 apart and radii 2 and 3, branch 0 gives 15, branch 6 gives 5 from near side
    // to near side, and branch 7 gives -5.
    return sign(1) * (between + sign(2) * a.radius + sign(4) * b.radius);
}

void add_parallelism(const figure &a, const figure &b, double size, numbers &out) {
    // The sine is multiplied by the size so that it weighs like a length beside the other
    // residuals.
    if (is_line(a) && is_line(b))
        out.push_back(size * sine_between(a, b));
}

void add_same_position(const figure &a, const figure &b, numbers &out) {
    out.insert(out.end(), {a.position.x - b.position.x, a.position.y - b.position.y});
}

void add_identity(const figure &a, const figure &b, double size, numbers &out) {
    // Two numbers suffice for a line. Comparing positions would forbid it to slide along itself,
    // which changes nothing.
    if (is_line(a))
        out.insert(out.end(), {beside(a, b.position), size * sine_between(a, b)});
    else
        add_same_position(a, b, out);
    if (a.kind == GRX_CIRCLE)
        out.push_back(a.radius - b.radius);
}

figure image_in(const figure &axis, figure original) {
    const auto reflect = [&axis](vector2 v) { return 2.0 * dot(v, axis.direction) * axis.direction - v; };
    original.position = axis.position + reflect(original.position - axis.position);
    original.direction = reflect(original.direction);
    return original;
}

} // namespace

mechanism::mechanism(sketch &drawing, const pull &asked, double size) : asked_(asked), size_(size) {
    asked_.target.direction = unit_vector(asked.target.direction);
    for (const geometry &g : drawing.geometries()) {
        if (g.erased)
            continue;
        // The index is taken before the figure is appended, so that `index_` and `figures_` stay
        // in step.
        const std::size_t owner = index_[&g] = figures_.size();
        figures_.push_back(g);
        figures_.back().direction = unit_vector(g.direction);
        is_valid_ = is_valid_ && !is_curve(g) && g.is_finite();
        // A frozen figure stays where it is unless it is the one being pulled.
        const bool is_held = g.fixed_at || (drawing.status(g) == G_FROZEN && &g != asked.pulled);
        const bool is_member = g.set && !g.set->erased;
        // Members move with their set. One that is held, or whose set is fixed, is beyond this
        // model, and so is a pull on a set itself.
        is_valid_ = is_valid_ && !(is_member && (is_held || g.set->fixed_at)) && !is_set(*asked.pulled);
        if (is_member)
            members_.push_back(&g);
        // Points and lines have two freedoms, circles a radius as well, sets a turn, and scalable
        // sets a growth on top.
        const int components = g.kind == GRX_SCALABLE_SET ? 4 : g.kind == GRX_CIRCLE || is_set(g) ? 3 : 2;
        for (int component = 0; !is_held && !is_member && component < components; ++component)
            unknowns_.push_back({owner, component});
    }
    // The conditions come after this loop, because each looks up its ends in the finished index.
    pulled_ = index_.at(asked.pulled);
    start_ = figures_[pulled_];
    for (const dimension &d : drawing.dimensions())
        if (!d.erased)
            add_condition(d);
    // The drawing must be solved at the start, or the first correction would jump. `start_` has to
    // be set by now, as the residuals include what the pull is to keep. NaN fails the comparison
    // and makes the mechanism invalid too.
    is_valid_ = is_valid_ && length_of(residuals()) < drawing.tolerance() * std::max(size, 1.0);
}

void mechanism::add_condition(const dimension &source) {
    condition added{&source, {}};
    for (const geometry *end : source.ends)
        added.ends.push_back(index_.at(end));
    // Goes to the end of the list, where `add_residuals` finds it as `last`.
    if (source.direction_line)
        added.ends.push_back(index_.at(source.direction_line));

    // Circles of one size leave a choice. Of the branches that hold, the last one measures from near side to
    // near side, and goes on doing so when a size changes.
    const double noise = 1e-9 * size_;
    double least = HUGE_VAL;
    unsigned chosen = 0;
    numbers missed;
    for (; added.branch < (source.ends.size() > 2 ? branches_of_gap : 1) * branches_of_gap; ++added.branch) {
        missed.clear();
        add_residuals(added, missed);
        // Ties go to the later branch. Two points at the distance 5 fulfil branches 0, 2, 4 and 6
        // alike, and 6 is kept. The noise keeps rounding from deciding between equals.
        if (const double by = length_of(missed); by <= least + noise) {
            least = std::min(least, by);
            chosen = added.branch;
        }
    }
    added.branch = chosen;
    // Remembered because `follow` must then refuse a place where another pair of sides has become
    // the nearer one.
    added.is_nearest = source.type == GRX_DISTANCE && source.direction_kind == GRX_NOT_DIRECTED &&
                       is_between_closest_points(added);
    conditions_.push_back(added);
}

// The equations

void mechanism::add_residuals(const condition &held, numbers &out) const {
    // How many numbers are appended, and in which order, depends on the kinds and the dimension,
    // not on where the figures are. `differentiate` compares row by row and needs this.
    const dimension &d = *held.source;
    const figure &a = figures_[held.ends.front()], &last = figures_[held.ends.back()];
    if (d.is_radius())
        return out.push_back(a.radius - d.value);

    const figure &b = figures_[held.ends[1]];
    switch (d.type) {
    case GRX_ANGLE:
        // The remainder spares the residual a jump where the angle itself passes from half a turn
        // to minus half a turn.
        return out.push_back(size_ * std::remainder(turn_between(a, b) - d.value, 2.0 * std::numbers::pi));
    case GRX_PARALLEL:
        return add_parallelism(a, b, size_, out);
    case GRX_PERPENDICULAR:
        return out.push_back(size_ * dot(a.direction, b.direction));
    case GRX_CONCENTRIC:
        return add_same_position(a, b, out);
    case GRX_EQUAL_RADIUS:
        return out.push_back(a.radius - b.radius);
    case GRX_NORMAL:
        // A line is normal to a circle if it runs through the centre. Two circles cross at right
        // angles if the radii and the line of centres form a right triangle: radii 3 and 4 need
        // centres 5 apart.
        return out.push_back(is_line(a) ? beside(a, b.position)
                             : is_line(b)
                                 ? beside(b, a.position)
                                 : (b.position - a.position).length() - std::hypot(a.radius, b.radius));
    case GRX_SYMMETRIC:
        return add_identity(image_in(last, a), b, size_, out);
    case GRX_MIDPOINT:
    case GRX_EQUAL_DISTANCE: {
        const bool is_middle = d.type == GRX_MIDPOINT;
        const figure &a_partner = is_middle ? last : b, &c = is_middle ? b : figures_[held.ends[2]];
        add_parallelism(a, a_partner, size_, out);
        add_parallelism(c, last, size_, out);
        // The first gap reads the low three bits, the second the next three: branch 50 means 2 for
        // the first and 6 for the second.
        return out.push_back(gap(a, a_partner, held.branch) - gap(c, last, held.branch / branches_of_gap));
    }
    default:
        break;
    }

    std::optional<vector2> along;
    if (d.direction_kind != GRX_NOT_DIRECTED)
        along = d.direction_line ? last.direction : unit_vector(d.direction);
    if (d.direction_kind == GRX_PERPENDICULAR_TO_LINE)
        along = along->perpendicular();
    const double value = d.has_value() ? d.value : 0.0;
    // A length has no usable gradient at zero, so two points that should coincide are compared by
    // their coordinates. Other relations between figures of one kind mean identity, except
    // tangency.
    const bool are_one =
        d.type == GRX_DISTANCE ? a.kind == GRX_POINT && value == 0.0 && !along : d.type != GRX_TANGENT;
    if (are_one && a.kind == b.kind)
        return add_identity(a, b, size_, out);
    add_parallelism(a, b, size_, out);
    out.push_back(gap(a, b, held.branch, along) - value);
}

/// Whether no other pair of sides is nearer. A circle across a line has its far side there only while its
/// centre does not cross.
bool mechanism::is_between_closest_points(const condition &held) const {
    const figure &a = figures_[held.ends[0]], &b = figures_[held.ends[1]];
    // For a circle of radius 2 whose centre is 5 from a line, the sides lie at 3 and 7; a branch
    // that measures 7 is not the nearest. The small allowance lets ties pass.
    const double least = std::abs(gap(a, b, held.branch)) - 1e-9 * size_;
    for (unsigned other = 0; other < branches_of_gap; ++other)
        if (std::abs(gap(a, b, other)) < least)
            return false;
    return true;
}

void mechanism::add_misses(const std::vector<aim> &aims, const figure &from, numbers &out) const {
    const figure &pulled = figures_[pulled_];
    for (const aim each : aims) {
        if (each == aim::position)
            add_same_position(pulled, from, out);
        else if (each == aim::direction)
            out.push_back(size_ * turn_between(from, pulled));
        else
            out.push_back(each == aim::offset ? beside(pulled, from.position) : pulled.radius - from.radius);
    }
}

// Conditions first, then what the pull keeps. `differentiate` appends the misses after these and
// parts them again by this count.
numbers mechanism::residuals() const {
    numbers all;
    all.reserve(3 * conditions_.size() + 2);
    for (const condition &held : conditions_)
        add_residuals(held, all);
    add_misses(asked_.kept, start_, all);
    return all;
}

double mechanism::miss() const {
    numbers misses;
    add_misses(asked_.wanted, asked_.target, misses);
    return length_of(misses);
}

// Moving

/// A turn and a growth count by what they do at the size of the sketch.
void mechanism::shift_set(const unknown &changed, double amount) {
    figure &frame = figures_[changed.owner];
    // At size 100, an amount of 1 moves by 1, turns by 0.01 radians or adds 0.01 to the scale.
    if (changed.component < 2)
        (changed.component == 0 ? frame.position.x : frame.position.y) += amount;
    else if (changed.component == 2)
        frame.direction = std::cos(amount / size_) * frame.direction -
                          std::sin(amount / size_) * frame.direction.perpendicular();
    else
        frame.radius += amount / size_;
    // Members are placed afresh from the frame, not moved along, so no error builds up in them,
    // and an amount of zero brings them back in line with a restored frame.
    for (const geometry *member : members_) {
        if (index_.at(member->set) != changed.owner)
            continue;
        figure &shape = figures_[index_.at(member)] = placed_in(frame, member->in_set);
        shape.direction = unit_vector(shape.direction);
    }
}

void mechanism::shift(const unknown &changed, double amount) {
    if (is_set(figures_[changed.owner]))
        return shift_set(changed, amount);
    figure &f = figures_[changed.owner];
    // A line moves across itself or turns about its position. Moving along itself would be a
    // freedom without effect and would blur the count of real ones.
    if (!is_line(f))
        (changed.component == 0 ? f.position.x : changed.component == 1 ? f.position.y : f.radius) += amount;
    else if (changed.component == 0)
        f.position += amount * f.direction.perpendicular();
    else
        f.direction = unit_vector(f.direction + amount / size_ * f.direction.perpendicular());
}

void mechanism::move_by(const numbers &step, double factor) {
    for (std::size_t i = 0; i < unknowns_.size(); ++i)
        shift(unknowns_[i], factor * step[i]);
}

void mechanism::differentiate() {
    const auto values_after = [this](const unknown &changed, double amount) {
        const figure before = figures_[changed.owner];
        shift(changed, amount);
        numbers values = residuals();
        add_misses(asked_.wanted, asked_.target, values);
        // Restoring the owner is not enough for a set: its members were placed by the shift and
        // must be placed again.
        figures_[changed.owner] = before;
        if (is_set(figures_[changed.owner]))
            shift_set(changed, 0.0);
        return values;
    };
    const double step = 1e-5 * size_;
    std::vector<numbers> gradients;
    for (std::size_t column = 0; column < unknowns_.size(); ++column) {
        // Differences to both sides cancel the error of second order that a one-sided difference
        // would leave: for a square they give the slope 2x exactly, apart from rounding.
        const numbers ahead = values_after(unknowns_[column], step);
        const numbers behind = values_after(unknowns_[column], -step);
        gradients.resize(ahead.size(), numbers(unknowns_.size()));
        for (std::size_t row = 0; row < ahead.size(); ++row)
            gradients[row][column] = (ahead[row] - behind[row]) / (2.0 * step);
    }
    const std::size_t rows = residuals().size();
    // The misses lie behind the residuals and must be copied out before `resize` cuts them off.
    miss_gradients_.assign(gradients.begin() + static_cast<std::ptrdiff_t>(rows), gradients.end());
    gradients.resize(rows);

    // A gradient that swings round within one step has passed through a place where branches cross.
    for (std::size_t row = 0; row < gradients_.size(); ++row)
        is_smooth_ = is_smooth_ && product(gradients[row], gradients_[row]) >=
                                       0.7 * length_of(gradients[row]) * length_of(gradients_[row]);
    // Replaced only after the comparison above, which needs the gradients of the step before. On
    // the first call there are none, and nothing is compared.
    gradients_ = std::move(gradients);
}

void mechanism::linearise() {
    differentiate();
    basis_.clear();
    basis_parts_.clear();
    basis_rows_.clear();
    for (std::size_t row = 0; row < gradients_.size(); ++row) {
        numbers rest = gradients_[row];
        numbers parts;
        // Takes away what earlier rows already say and notes how much. For the rows (1, 0) and
        // (0.6, 0.8) the parts are {1} and {0.6, 0.8}, and the basis is (1, 0) and (0, 1).
        for (const numbers &member : basis_)
            add_multiple(rest, -parts.emplace_back(product(rest, member)), member);
        const double length = parts.emplace_back(length_of(rest));
        // A dependent row adds no direction. It stays among the residuals, so
        // `return_to_conditions` still fails if it cannot be met.
        if (length < dependent)
            continue;
        is_smooth_ = is_smooth_ && length > nearly_dependent;
        for (double &entry : rest)
            entry /= length;
        basis_.push_back(std::move(rest));
        basis_parts_.push_back(std::move(parts));
        basis_rows_.push_back(row);
    }
    // A rank other than at the start means that conditions have become dependent or independent on
    // the way.
    is_smooth_ = is_smooth_ && basis_.size() == first_rank_.value_or(basis_.size());
    first_rank_ = basis_.size();
}

// What is left of a direction when everything that would change a condition, to first order, has
// been removed. It needs a basis of perpendicular unit vectors.
numbers mechanism::free_part(numbers direction) const {
    for (const numbers &member : basis_)
        add_multiple(direction, -product(direction, member), member);
    return direction;
}

/// The shortest motion along the freedoms that takes away as much of the miss as can be taken.
numbers mechanism::step_towards_target() {
    numbers misses;
    add_misses(asked_.wanted, asked_.target, misses);
    std::vector<numbers> ways;
    for (const numbers &gradient : miss_gradients_)
        ways.push_back(free_part(gradient));

    // Turn two ways into each other until they are perpendicular; then each can be gone by itself.
    if (ways.size() == 2) {
        // For the ways (1, 0) and (0.6, 0.8) this is an eighth of a turn. It yields (1.6, 0.8) and
        // (-0.4, 0.8), both over the root of 2, whose product is zero.
        const double turn = 0.5 * std::atan2(2.0 * product(ways[0], ways[1]),
                                             product(ways[0], ways[0]) - product(ways[1], ways[1]));
        const auto mix = [c = std::cos(turn), s = std::sin(turn)](double &first, double &second) {
            const double mixed = c * first + s * second;
            second = c * second - s * first;
            first = mixed;
        };
        // The misses are mixed like the ways, so that each still belongs to its own way.
        mix(misses[0], misses[1]);
        for (std::size_t i = 0; i < unknowns_.size(); ++i)
            mix(ways[0][i], ways[1][i]);
    }

    numbers step(unknowns_.size());
    int mobility = 0;
    for (std::size_t i = 0; i < ways.size(); ++i) {
        const double length = length_of(ways[i]);
        // The conditions block this way. Dividing by its length would ask for an enormous step.
        if (length < dependent)
            continue;
        ++mobility;
        is_smooth_ = is_smooth_ && length > nearly_dependent;
        // A way of length 0.5 with a miss of 0.2 gets a step of length 0.4, which changes the miss
        // by just 0.2.
        add_multiple(step, -misses[i] / (length * length), ways[i]);
    }
    is_smooth_ = is_smooth_ && mobility == first_mobility_.value_or(mobility);
    first_mobility_ = mobility;
    return step;
}

/// With the gradients of the step's start, which suffice only if the step was short enough.
bool mechanism::return_to_conditions() {
    constexpr int most_corrections = 20;
    for (int correction = 0; correction < most_corrections; ++correction) {
        const numbers missed = residuals();
        if (length_of(missed) < closure * size_)
            return true;
        numbers amounts, step(unknowns_.size());
        for (std::size_t i = 0; i < basis_.size(); ++i) {
            // Solves row by row, as each row involves only the basis vectors up to its own. With
            // the parts {1} and {0.6, 0.8} and misses of 0.5 and 0.7, the amounts are 0.5 and (0.7
            // - 0.3) / 0.8 = 0.5.
            const double left = missed[basis_rows_[i]] - product(amounts, basis_parts_[i]);
            add_multiple(step, amounts.emplace_back(left / basis_parts_[i].back()), basis_[i]);
        }
        move_by(step, -1.0);
    }
    return false;
}

void mechanism::follow(int most_steps) {
    const auto has_vanished = [this](const unknown &each) {
        const figure &shape = figures_[each.owner];
        // The radius of a set is its scale, hence a bound that does not depend on the size.
        return is_set(shape) ? shape.radius < 0.05
                             : each.component == 2 && shape.radius < smallest_radius * size_;
    };
    const auto has_lost_closest_points = [this](const condition &held) {
        return held.is_nearest && !is_between_closest_points(held);
    };
    double reach = longest_step * size_;
    for (int steps = 0; steps < most_steps; ++steps) {
        linearise();
        const numbers step = step_towards_target();
        const std::vector<figure> start = figures_;
        const double missed = miss(), length = length_of(step);
        // Each round may double the last reach, but goes no farther than the computed step. Every
        // failure quarters it.
        for (reach = std::min({2.0 * reach, longest_step * size_, length});; reach /= 4.0) {
            // Also ends the search when the step is zero, before its length becomes a divisor. The
            // smoothness is left as it is, since this is how a way ends at its nearest place.
            if (reach < shortest_step * size_)
                return;
            move_by(step, reach / length);
            const bool is_possible = return_to_conditions() &&
                                     std::ranges::none_of(unknowns_, has_vanished) &&
                                     std::ranges::none_of(conditions_, has_lost_closest_points);
            if (is_possible && miss() < missed)
                break;
            // Failing to get nearer is no fault of the way; failing to meet the conditions is,
            // once the reach is small. At size 100 the tries are 3, 0.75 and 0.1875, and an
            // impossible third one counts.
            is_smooth_ = is_smooth_ && (is_possible || reach > 0.1 * longest_step * size_);
            figures_ = start;
        }
    }
    // The steps ran out before the way came to an end.
    is_smooth_ = false;
}

bool mechanism::can_follow(bool is_loose) {
    constexpr int longest_way = 120;
    // Taken first, because `follow` moves the figures.
    const double first_miss = miss();
    follow(longest_way);
    // A dead centre may be taken for the nearest place if the way starts in one, or if conditions depend on
    // each other.
    const bool is_doubtful = has_dependent_conditions() || (is_loose && first_miss - miss() < 1e-6 * size_);
    // A pulled position may stop short of the target at the nearest place it can reach; other
    // pulls have to arrive.
    const bool has_place_to_go =
        miss() < 1e-6 * size_ || (asked_.wanted.front() == aim::position && !is_doubtful);
    return is_smooth_ && has_place_to_go;
}

std::vector<const geometry *> mechanism::determined_geometries() {
    // Starts from the present place of the figures, so after `follow` it speaks of the end of the
    // way.
    linearise();
    for (const numbers &gradient : miss_gradients_) {
        const numbers way = free_part(gradient);
        if (const double length = length_of(way); length > dependent)
            add_multiple(basis_.emplace_back(way.size()), 1.0 / length, way);
    }

    std::vector<bool> moves(figures_.size());
    for (std::size_t column = 0; column < unknowns_.size(); ++column) {
        numbers axis(unknowns_.size());
        axis[column] = 1.0;
        // An unknown is determined if its axis lies wholly within the basis. One free unknown is
        // enough to let its figure move.
        if (length_of(free_part(axis)) > dependent)
            moves[unknowns_[column].owner] = true;
    }
    // Members have no unknowns of their own and take the answer of their set, which must be known
    // by now. Held figures have none either and count as determined.
    for (const geometry *member : members_)
        moves[index_.at(member)] = moves[index_.at(member->set)];
    std::vector<const geometry *> determined;
    for (const auto &[g, index] : index_)
        if (!moves[index])
            determined.push_back(g);
    return determined;
}

} // namespace sketch_solver::test
