/*
 * Builds a random framework from a seed and draws a disturbed copy of it into a sketch.
 * Construction repeats whole attempts until one passes: points come first, then rails, lines,
 * circles and related figures, together with the ties they were fitted to. Those ties, and after
 * them random dimensions, must pass a rank test on their gradients, until no freedom is left. The
 * steps share the solution, the ties, the fixed flags, the loads and the basis, and name figures
 * by index, so the order of adding matters. Drawing displaces the free figures but takes dimension
 * values from the solution.
 */
#include "tests/support/frameworks.h"

#include "engine/numeric/linear/dense_matrix.h"
#include "tests/support/measures.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

namespace sketch_solver::test {

namespace {

constexpr double pi = std::numbers::pi;
constexpr int plane_motions = 3;

/// A gradient has this many entries for each figure: x, y, and the direction or the radius.
constexpr int entries_per_figure = 3;

// As shares of the size. Shorter distances and flatter angles would not survive a rough drawing.
constexpr double shortest_distance = 0.25;
constexpr double smallest_radius = 0.15;
constexpr double largest_radius = 0.4;
// As an angle, a sine of 0.3 is about 17.5 degrees away from parallel.
constexpr double flattest_sine = 0.3;

/// The share of a tie's gradient that must lie outside the span of the others, at first and at last.
constexpr double most_news = 0.5;
// Both shares are sines of the angle between a gradient of length 1 and the span: 0.5 asks for 30
// degrees, 0.1 for about 5.7.
constexpr double fewest_news = 0.1;

// A line stores a position and a direction but has only two freedoms, because sliding it along
// itself leaves the same line.
int freedoms_of(const figure &shape) { return shape.kind == GRX_CIRCLE ? 3 : 2; }

vector2 turned(vector2 direction, double angle) {
    return std::cos(angle) * direction - std::sin(angle) * direction.perpendicular();
}

// Signed, so that it tells the side of the line; reversing the direction flips the sign. It
// measures a distance only while directions have length 1.
double offset_from(const figure &line, const figure &other) {
    return cross(line.direction, other.position - line.position);
}

double centre_distance(const figure &first, const figure &second) {
    return (first.position - second.position).length();
}

/// From a point to a point or a line.
double gap_between(const figure &point, const figure &other) {
    return other.kind == GRX_LINE ? std::abs(offset_from(other, point)) : centre_distance(point, other);
}

// The rows are zero where image and partner coincide. For lines the cross product also vanishes
// when the directions are opposite, so a mirrored line may run either way.
std::vector<double> symmetry_rows(const figure &image, const figure &partner) {
    if (image.kind == GRX_LINE)
        return {cross(image.direction, partner.direction), offset_from(partner, image)};
    std::vector<double> rows{image.position.x - partner.position.x, image.position.y - partner.position.y};
    if (image.kind == GRX_CIRCLE)
        rows.push_back(image.radius - partner.radius);
    return rows;
}

/// One number for each freedom that the tie takes, smooth near the solution. For a dimension it is the value.
std::vector<double> tie_rows(const tie &measured, const std::vector<figure> &figures) {
    const figure &first = figures[measured.ends.front()];
    const figure &second = figures[measured.ends.back()];
    switch (measured.type) {
    case GRX_RADIUS:
        return {first.radius};
    case GRX_ANGLE:
        // Negating both arguments moves the jump of atan2 from half a turn to equal directions,
        // and the result runs from 0 to 2 pi. A cross product of 1 with a dot product of 0 gives
        // pi - pi / 2 = pi / 2. Angles are offered only between lines well away from parallel, so
        // the differences never straddle the jump.
        return {pi + std::atan2(-cross(first.direction, second.direction),
                                -dot(first.direction, second.direction))};
    case GRX_PARALLEL:
        return {cross(first.direction, second.direction)};
    case GRX_PERPENDICULAR:
        return {dot(first.direction, second.direction)};
    case GRX_CONCENTRIC:
        return {first.position.x - second.position.x, first.position.y - second.position.y};
    case GRX_EQUAL_RADIUS:
        return {first.radius - second.radius};
    case GRX_SYMMETRIC:
        return symmetry_rows(mirrored(first, second), figures[measured.ends[1]]);
    case GRX_MIDPOINT:
        return {gap_between(second, first) - gap_between(second, figures[measured.ends[1]])};
    case GRX_EQUAL_DISTANCE:
        return {gap_between(first, figures[measured.ends[1]]) -
                gap_between(figures[measured.ends[2]], second)};
    default:
        if (second.kind != GRX_LINE)
            return {centre_distance(first, second) - first.radius - second.radius};
        const double offset = offset_from(second, first);
        // A coincidence keeps the sign because the absolute value has a kink at zero: a step to
        // either side would give a positive difference, and the gradient would lose the signs of
        // its entries.
        return {measured.type == GRX_COINCIDENT ? offset : std::abs(offset) - first.radius};
    }
}

int row_count(const tie &counted, const std::vector<figure> &figures) {
    return static_cast<int>(tie_rows(counted, figures).size());
}

bool has_end(const tie &asked, int index) { return std::ranges::count(asked.ends, index) > 0; }

double dot_product(const std::vector<double> &first, const std::vector<double> &second) {
    return std::inner_product(first.begin(), first.end(), second.begin(), 0.0);
}

// A row of zeros stays zero instead of being divided by zero; `offer` then turns it down as saying
// nothing new.
void normalise(std::vector<double> &entries) {
    const double length = std::sqrt(dot_product(entries, entries));
    for (double &entry : entries)
        entry = length > 0.0 ? entry / length : 0.0;
}

} // namespace

// The engine runs on from one attempt to the next, so each attempt differs, yet the same recipe
// gives the same framework. Without a fixed share, at least half of the figures must remain in the
// core.
framework::framework(const framework_recipe &wanted) : recipe(wanted), random(wanted.seed) {
    while (!generate() || (recipe.fixed_share == 0.0 && 2 * core_size() < std::ssize(solution))) {
    }
}

// The engine yields 32 bits, so dividing by 2^32 gives a share from 0 up to but not including 1.
double framework::uniform(double low, double high) {
    return low + (high - low) * static_cast<double>(random()) / 4294967296.0;
}

vector2 framework::any_direction() { return turned({1.0, 0.0}, uniform(0.0, 2.0 * pi)); }

int framework::any_below(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }

// ---- The solution ----

/// False when the places have come out too awkward for a framework that is clearly rigid.
bool framework::generate() {
    // A failed attempt leaves its figures and ties behind, and the indices of the next one must
    // start from zero.
    solution.clear();
    ties.clear();
    is_fixed.clear();
    loads.clear();
    basis.clear();

    add_points();
    if (recipe.rails > 0)
        add_rails();
    if (recipe.with_curves) {
        for (int number = 0; number < recipe.points / 3; ++number)
            add_line(number);
        for (int number = 0; number < recipe.points / 5; ++number)
            add_circle(number);
    }

    // An attempt to add a related figure may add nothing, so the loop counts the figures and not
    // the attempts.
    for (const std::size_t wanted = solution.size() + recipe.relations; solution.size() < wanted;)
        add_related_figure();
    // A tie between fixed figures alone has a gradient of zeros. It would be refused below and
    // make the whole attempt fail.
    std::erase_if(ties, [this](const tie &each) {
        return std::ranges::all_of(each.ends, [this](int end) { return is_fixed[end]; });
    });

    // Each figure so far was made to fit its ties, so these are independent.
    for (const tie &fitted : std::exchange(ties, {}))
        if (!offer(fitted, fewest_news))
            return false;
    // With 6 points the factor is about 0.9917, so the demand falls from 0.5 to 0.1 in about 193
    // tries. Strongly independent dimensions thus get the first chance, and weaker ones only fill
    // what remains.
    const double decay = 1.0 - 0.05 / recipe.points;
    for (double least_news = most_news; least_news > fewest_news && freedoms_left() > 0; least_news *= decay)
        offer_dimension(least_news);
    return freedoms_left() == 0;
}

// Answers the index of the new figure. Its load starts at minus its freedoms, so it reaches zero
// once its ties have as many rows as it has freedoms.
int framework::add_figure(const figure &shape) {
    solution.push_back(shape);
    is_fixed.push_back(recipe.fixed_share > 0.0 && uniform(0.0, 1.0) < recipe.fixed_share);
    loads.push_back(-freedoms_of(shape));
    return static_cast<int>(solution.size()) - 1;
}

void framework::add_points() {
    for (int i = 0; i < recipe.points; ++i)
        add_figure({GRX_POINT, any_place()});
    // With lines the second anchor is the first of them, which passes through neither.
    is_fixed[recipe.points - 1] = recipe.anchored;
    // These assignments replace what `add_figure` drew from the fixed share, so without anchoring
    // the last two points are free whatever that share is.
    is_fixed[recipe.points - 2] = recipe.anchored && !recipe.with_curves && recipe.rails == 0;
}

void framework::add_rails() {
    const vector2 direction = any_direction();
    for (int number = 0; number < recipe.rails; ++number) {
        const int rail = add_figure({GRX_LINE, any_place(), direction});
        is_fixed[rail] = recipe.anchored && number == 0;
        // Chaining each rail to the one before it is enough: a tie between rails 0 and 2 would
        // follow from the other two and be refused as nothing new.
        if (number > 0)
            ties.push_back({GRX_PARALLEL, {rail - 1, rail}});
    }
}

/// Passes through a point of its own, and now and then through a second, or along or across the line before
/// it.
void framework::add_line(int number) {
    const int first = 2 * number;
    const int second = first + 1;
    const int line = add_figure({GRX_LINE, solution[first].position, any_direction()});
    is_fixed[line] = recipe.anchored && number == 0;
    ties.push_back({GRX_COINCIDENT, {first, line}});

    vector2 &direction = solution[line].direction;
    // Two choices in six aim at the second point, one each at a right angle and a parallel, and
    // the rest keep the random direction. The first line has no line before it, so index `line -
    // 1` is not read for it.
    const int choice = any_below(6);
    if (choice < 2 && centre_distance(solution[first], solution[second]) > shortest_distance * recipe.size) {
        direction = unit_vector(solution[second].position - solution[first].position);
        ties.push_back({GRX_COINCIDENT, {second, line}});
    } else if (choice == 2 && number > 0) {
        direction = solution[line - 1].direction.perpendicular();
        ties.push_back({GRX_PERPENDICULAR, {line - 1, line}});
    } else if (choice == 3 && number > 0) {
        direction = solution[line - 1].direction;
        ties.push_back({GRX_PARALLEL, {line - 1, line}});
    }
}

/// Stands about a point or passes through one, and touches a line or the circle before it.
void framework::add_circle(int number) {
    const int circle = add_figure({GRX_CIRCLE});
    figure &shape = solution[circle];
    for (;;) {
        const int point = any_below(recipe.points);
        const int touched =
            number > 0 && any_below(2) == 0 ? circle - 1 : recipe.points + any_below(recipe.points / 3);
        const figure &other = solution[touched];
        // The gap is negative inside another circle. The radius test below then turns such a place
        // down.
        const auto gap_from = [&](vector2 place) {
            return other.kind == GRX_LINE ? std::abs(offset_from(other, {GRX_POINT, place}))
                                          : (place - other.position).length() - other.radius;
        };

        // The centre leaves the point along a ray until the circle through the point touches.
        const bool is_centred = any_below(4) == 0;
        const vector2 start = solution[point].position;
        const vector2 ray = any_direction();
        double low = 0.0;
        double high = is_centred ? 0.0 : recipe.size;
        // At a distance t along the ray, the circle through the point has radius t, so the search
        // is for a gap equal to t. `low` moves up while the gap is still larger. From a size of
        // 100, 60 halvings go below the spacing of doubles near the result. For a centred circle
        // both limits are zero and the centre stays on the point.
        for (int halvings = 0; halvings < 60; ++halvings) {
            const double middle = 0.5 * (low + high);
            (gap_from(start + middle * ray) > middle ? low : high) = middle;
        }
        shape.position = start + low * ray;
        shape.radius = gap_from(shape.position);
        // When the ray never reaches a touching circle, `low` ends near the full size and fails
        // the first test. A point lying on the touched line gives a radius near zero and fails the
        // second.
        if (low < largest_radius * recipe.size && shape.radius > smallest_radius * recipe.size &&
            shape.radius < largest_radius * recipe.size) {
            ties.push_back({is_centred ? GRX_CONCENTRIC : GRX_COINCIDENT, {point, circle}});
            ties.push_back({GRX_TANGENT, {circle, touched}});
            return;
        }
        // A point that lies badly for every choice must not keep the search going for ever.
        if (any_below(100) == 0) {
            // The circle stays at the last place tried without any ties, and is left to the random
            // dimensions.
            shape.radius = smallest_radius * recipe.size;
            return;
        }
    }
}

// Each of these adds a figure, unless it would stand too near to those that it is related to.

void framework::add_related_figure() {
    // The mirror image stands twice to be picked in two cases out of six.
    constexpr std::array choices{&framework::add_mirror_image,
                                 &framework::add_mirror_image,
                                 &framework::add_axis,
                                 &framework::add_equidistant_point,
                                 &framework::add_point_at_equal_distance,
                                 &framework::add_circle_or_centre};
    (this->*choices[any_below(std::ssize(choices))])();
}

void framework::add_mirror_image() {
    const int axis = any_of_kind(GRX_LINE);
    const int original = any_below(static_cast<int>(solution.size()));
    if (axis < 0)
        return;
    const figure &shape = solution[original];
    // Sine times cosine is half the sine of the doubled angle, so the test keeps angles from about
    // 18.4 to 71.6 degrees. A line nearly parallel or perpendicular to the axis would have an
    // image nearly parallel to itself. The axis picked as its own original has a sine of zero and
    // drops out. For other shapes, a gap above 12.5 at size 100 keeps the image more than 25 away.
    const double sine = cross(shape.direction, solution[axis].direction);
    if (shape.kind == GRX_LINE
            ? std::abs(sine * dot(shape.direction, solution[axis].direction)) > flattest_sine
            : gap_between(shape, solution[axis]) > 0.5 * shortest_distance * recipe.size)
        ties.push_back({GRX_SYMMETRIC, {original, add_figure(mirrored(shape, solution[axis])), axis}});
}

void framework::add_axis() {
    // Both picks may be the same point; the chord then has no length and no axis is added.
    const int first = any_of_kind(GRX_POINT);
    const int second = any_of_kind(GRX_POINT);
    const vector2 chord = solution[second].position - solution[first].position;
    const figure axis{GRX_LINE, solution[first].position + 0.5 * chord, unit_vector(chord).perpendicular()};
    if (chord.length() > shortest_distance * recipe.size)
        ties.push_back({GRX_SYMMETRIC, {first, second, add_figure(axis)}});
}

/// From two points or two lines: it is sought between two places, of which each is nearer to another end.
void framework::add_equidistant_point() {
    const geometry_type_code kind = any_below(3) == 0 ? GRX_LINE : GRX_POINT;
    const int first = any_of_kind(kind);
    const int second = any_of_kind(kind);
    // Without any line both indices are -1, so this comparison also returns before either is used.
    if (first == second || (kind == GRX_POINT &&
                            gap_between(solution[first], solution[second]) < shortest_distance * recipe.size))
        return;
    const auto is_nearer_to_first = [&](const figure &point) {
        return gap_between(point, solution[first]) < gap_between(point, solution[second]);
    };
    figure low{GRX_POINT, any_place()};
    figure high{GRX_POINT, any_place()};
    if (!is_nearer_to_first(low) || is_nearer_to_first(high))
        return;
    // The first end stays nearer to `low` and the second no farther from `high`, so halving closes
    // in on a place where both gaps are equal.
    for (int halvings = 0; halvings < 60; ++halvings) {
        const figure middle{GRX_POINT, 0.5 * (low.position + high.position)};
        (is_nearer_to_first(middle) ? low : high) = middle;
    }
    if (gap_between(low, solution[first]) > 0.5 * shortest_distance * recipe.size)
        ties.push_back({GRX_MIDPOINT, {first, second, add_figure(low)}});
}

void framework::add_point_at_equal_distance() {
    const int point = any_of_kind(GRX_POINT);
    const int other = any_of_kind(any_below(3) == 0 ? GRX_LINE : GRX_POINT);
    const int start = any_of_kind(GRX_POINT);
    // The length is zero when no line exists, when a point is paired with itself and when the line
    // passes through the point. Nothing is added in those cases.
    const double length = other < 0 ? 0.0 : gap_between(solution[point], solution[other]);
    if (length > shortest_distance * recipe.size) {
        const int end = add_figure({GRX_POINT, solution[start].position + length * any_direction()});
        ties.push_back({GRX_EQUAL_DISTANCE, {point, other, start, end}});
    }
}

void framework::add_circle_or_centre() {
    const int circle = any_of_kind(GRX_CIRCLE);
    if (circle < 0)
        return;
    // Copied, because `add_figure` appends to `solution` and may move its elements.
    const figure shape = solution[circle];
    const bool has_centre = std::ranges::any_of(
        ties, [circle](const tie &each) { return each.type == GRX_CONCENTRIC && has_end(each, circle); });
    if (has_centre || any_below(2) == 0)
        ties.push_back({GRX_EQUAL_RADIUS,
                        {circle, add_figure({GRX_CIRCLE, any_place(), shape.direction, shape.radius})}});
    else
        ties.push_back({GRX_CONCENTRIC, {add_figure({GRX_POINT, shape.position}), circle}});
}

/// -1 when there is none.
int framework::any_of_kind(geometry_type_code kind) {
    // Without this count the search below would never end for a kind that does not occur.
    if (std::ranges::count(solution, kind, &figure::kind) == 0)
        return -1;
    for (;;)
        if (const int index = any_below(static_cast<int>(solution.size())); solution[index].kind == kind)
            return index;
}

// Braces evaluate from left to right, so x always takes the first number and y the second, with
// every compiler.
vector2 framework::any_place() {
    return recipe.corner + recipe.size * vector2{uniform(0.0, 1.0), uniform(0.0, 1.0)};
}

// ---- The dimensions ----

int framework::freedoms_left() const {
    // A floating framework keeps its three plane motions, which no tie can take. Six floating
    // points need 12 - 3 = 9 independent rows; with two of them fixed it is 4 * 2 = 8.
    int freedoms = recipe.anchored ? 0 : -plane_motions;
    for (std::size_t i = 0; i < solution.size(); ++i)
        freedoms += is_fixed[i] ? 0 : freedoms_of(solution[i]);
    return freedoms - static_cast<int>(basis.size());
}

int framework::least_tied_figure() {
    const int count = static_cast<int>(solution.size());
    // The least load of five random picks, not of all figures, so that the choice still varies.
    int least = any_below(count);
    for (int tries = 0; tries < 4; ++tries)
        if (const int other = any_below(count); loads[other] < loads[least])
            least = other;
    return least;
}

// With rails, two points may be tied only within a run of seven whose last point starts the next
// piece. Points 0 and 6 pass because 6 <= 6; points 5 and 7 do not. Pairs with a rail or any later
// figure always pass.
bool framework::share_a_piece(int first, int second) const {
    constexpr int points_per_piece = 6;
    const auto [low, high] = std::minmax(first, second);
    return recipe.rails == 0 || high >= recipe.points ||
           high <= (low / points_per_piece + 1) * points_per_piece;
}

void framework::offer_dimension(double least_news) {
    int first = least_tied_figure();
    int second = least_tied_figure();
    if (!share_a_piece(first, second))
        return;
    // Afterwards a line can come first only if both are lines, which the choice of an angle below
    // relies on.
    if (solution[first].kind == GRX_LINE || solution[second].kind == GRX_POINT)
        std::swap(first, second);

    if (first == second) {
        if (solution[first].kind == GRX_CIRCLE)
            offer({GRX_RADIUS, {first}}, least_news);
    } else if (solution[first].kind == GRX_LINE) {
        if (std::abs(cross(solution[first].direction, solution[second].direction)) > flattest_sine)
            offer({GRX_ANGLE, {first, second}}, least_news);
    } else if (const tie distance{GRX_DISTANCE, {first, second}};
               tie_rows(distance, solution).front() > shortest_distance * recipe.size) {
        offer(distance, least_news);
    }
}

/// Takes the tie when more than `least_news` of each of its gradients lies outside the span of those taken.
bool framework::offer(const tie &candidate, double least_news) {
    // A tie can have several rows, and each is tested against those before it too. If a later one
    // fails, the basis goes back to this size, so a tie is taken whole or not at all.
    const std::size_t known_rows = basis.size();
    for (gradient &row : gradients(candidate)) {
        std::vector<double> shares(basis.size());
        for (std::size_t i = 0; i < row.size(); ++i)
            for (std::size_t k = 0; row[i] != 0.0 && k < basis.size(); ++k)
                shares[k] += row[i] * basis[k][i];
        // The row has length 1 and the basis is orthonormal, so this difference is the squared
        // length of the part outside the span. Shares of 0.6 and 0.8 leave 1 - 0.36 - 0.64 = 0,
        // nothing new.
        if (dot_product(row, row) - dot_product(shares, shares) <= least_news * least_news) {
            basis.resize(known_rows);
            return false;
        }
        for (std::size_t k = 0; k < basis.size(); ++k)
            if (shares[k] != 0.0)
                add_multiple(row.data(), -shares[k], basis[k].data(), static_cast<int>(row.size()));
        normalise(row);
        basis.push_back(std::move(row));
    }
    ties.push_back(candidate);
    // The ends are counted as often as they are listed, just as `core_size` takes them off again.
    for (const int end : candidate.ends)
        loads[end] += row_count(candidate, solution);
    return true;
}

/// By differences, each of length 1. A turn counts as the arc that it sweeps at half the size.
std::vector<framework::gradient> framework::gradients(const tie &measured) const {
    // The rows need no division by the step, because normalising removes the common factor. At
    // size 100 the step is 1e-4 and a turn is 2e-6, which sweeps 1e-4 at a radius of 50.
    const double step = 1e-6 * recipe.size;
    const std::vector<double> before = tie_rows(measured, solution);
    std::vector<gradient> rows(before.size(), gradient(entries_per_figure * solution.size()));
    std::vector<figure> moved = solution;
    for (const int end : measured.ends) {
        for (int entry = 0; entry < entries_per_figure && !is_fixed[end]; ++entry) {
            figure &shape = moved[end];
            if (entry < 2)
                (entry == 0 ? shape.position.x : shape.position.y) += step;
            else if (shape.kind == GRX_LINE)
                shape.direction = turned(shape.direction, 2.0 * step / recipe.size);
            else if (shape.kind == GRX_CIRCLE)
                shape.radius += step;
            const std::vector<double> after = tie_rows(measured, moved);
            for (std::size_t row = 0; row < rows.size(); ++row)
                rows[row][entries_per_figure * end + entry] = after[row] - before[row];
            // Each entry must be measured from the solution, so the step is undone before the next
            // one.
            shape = solution[end];
        }
    }
    std::ranges::for_each(rows, normalise);
    return rows;
}

int framework::core_size() const {
    std::vector<int> load = loads;
    std::vector<tie> left = ties;
    std::vector<bool> is_placed = is_fixed;
    for (int index = 0; index < std::ssize(solution); ++index) {
        // More rows than freedoms means that the figure cannot simply be placed last. A point with
        // two distances has load -2 + 2 = 0 and can.
        if (is_placed[index] || load[index] > 0)
            continue;
        is_placed[index] = true;
        for (const tie &each : left)
            if (has_end(each, index))
                for (const int end : each.ends)
                    load[end] -= row_count(each, solution);
        std::erase_if(left, [index](const tie &each) { return has_end(each, index); });
        // Taking its ties away lowers the loads of its neighbours, perhaps of ones already passed,
        // so the scan starts again from the first figure.
        index = -1;
    }
    return static_cast<int>(std::ranges::count(is_placed, false));
}

// ---- The drawing ----

std::vector<geometry *> framework::draw(sketch &target, double offset) {
    std::vector<figure> drawn = solution;
    for (int index = 0; index < std::ssize(drawn); ++index) {
        // Where hardly any place that far off is on the right sides, a nearer one has to do.
        for (double reach = offset; !is_fixed[index]; reach *= 0.99) {
            drawn[index] = displaced(solution[index], reach);
            // Figures after this one still stand at their solution and those before it are already
            // displaced, so each accepted place leaves the whole drawing on the right sides. After
            // 69 refusals the reach has about halved.
            if (keeps_sides(index, drawn))
                break;
        }
    }

    std::vector<geometry *> geometries;
    for (std::size_t i = 0; i < drawn.size(); ++i) {
        geometries.push_back(&target.add(drawn[i]));
        if (is_fixed[i])
            target.fix(*geometries.back());
    }
    for (const tie &each : ties) {
        dimension described;
        described.type = each.type;
        for (const int end : each.ends)
            described.ends.push_back(geometries[end]);
        // Measured on the solution, not on the drawing, so that the dimensions agree with one
        // another.
        described.value = described.has_value() ? tie_rows(each, solution).front() : 0.0;
        target.add(std::move(described));
    }
    return geometries;
}

figure framework::displaced(figure shape, double offset) {
    shape.position += offset * recipe.size * any_direction();
    const double change = any_below(2) == 0 ? offset : -offset;
    if (shape.kind == GRX_LINE)
        shape.direction = turned(shape.direction, change);
    shape.radius *= 1.0 + change;
    return shape;
}

bool framework::keeps_sides(int moved, const std::vector<figure> &drawn) const {
    // The side tests for these two relations run whichever figure moved; the tests further down
    // concern only distances and tangencies of the moved one.
    return std::ranges::all_of(ties, [&](const tie &each) {
        const auto is_on_its_side = [&](int point, int line) {
            return solution[line].kind != GRX_LINE ||
                   offset_from(drawn[line], drawn[point]) * offset_from(solution[line], solution[point]) >
                       0.0;
        };
        if (each.type == GRX_MIDPOINT)
            return is_on_its_side(each.ends[2], each.ends[0]) && is_on_its_side(each.ends[2], each.ends[1]);
        if (each.type == GRX_EQUAL_DISTANCE)
            return is_on_its_side(each.ends[0], each.ends[1]);
        // Signs of offsets are compared with those in the solution: a positive product means the
        // same side. Ends that are not lines have no sides and pass.
        if (!has_end(each, moved) || (each.type != GRX_DISTANCE && each.type != GRX_TANGENT))
            return true;
        const int near = each.ends[0];
        const int far = each.ends[1];
        const figure &first = drawn[near];
        const figure &second = drawn[far];
        if (second.kind == GRX_POINT) {
            // The line may be drawn askew too, so the order must be plain.
            const vector2 true_way = unit_vector(solution[far].position - solution[near].position);
            return !share_a_line(near, far) ||
                   dot(unit_vector(second.position - first.position), true_way) > 0.5;
        }
        if (each.type == GRX_DISTANCE && tie_rows(each, drawn).front() <= 0.0)
            return false;
        if (second.kind == GRX_LINE)
            return offset_from(second, first) * offset_from(solution[far], solution[near]) > 0.0;
        // Neither centre may lie within the other circle, which keeps the two apart from a drawing
        // of one inside the other.
        return centre_distance(first, second) > std::max(first.radius, second.radius);
    });
}

/// Then the drawing gives the order of the two points along it.
bool framework::share_a_line(int first, int second) const {
    const auto line_of = [&](int point) {
        for (const tie &each : ties)
            if (each.type == GRX_COINCIDENT && each.ends[0] == point &&
                solution[each.ends[1]].kind == GRX_LINE)
                return each.ends[1];
        return -1;
    };
    // Two points that lie on no line both give -1, and must not pass as sharing one.
    return line_of(first) >= 0 && line_of(first) == line_of(second);
}

} // namespace sketch_solver::test
