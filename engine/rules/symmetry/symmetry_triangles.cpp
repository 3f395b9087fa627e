// Three lines through one point. That is all that the position part of a symmetry between lines says, and
// what a point on all three says too. An angle part that has been given up still holds: only directions imply
// it.

#include "engine/rules/symmetry/symmetry_pruning.h"

#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/symmetry/mirror_searches.h"

#include <algorithm>

namespace sketch_solver {

namespace {

using line_triple = std::array<g_node *, 3>;

/// The ways in which the first of three lines may be known to pass through the crossing of the others.
enum triangle_case : unsigned {
    COMMON_POINT = 1,
    AXIS_OF_THE_OTHERS = 2,
    ONE_IMAGE_ABOUT_BOTH = 4,
    MIRRORED_ONTO_ONE = 8,
    MIRRORED_ELSEWHERE = 16,
    ALL_CASES = 255,
};

/// The last step of a proof, which in turn follows from the others when the three lines are known to meet.
struct triangle_match {
    link_end *incidence = nullptr;
    hub_node *position_part = nullptr;

    explicit operator bool() const { return incidence || position_part; }
    bool prune() const {
        return incidence ? incidence->dimension()->retire(PRUNED) : position_part->release_by_kind();
    }
};

class triangle_matcher {
public:
    /// No proof uses the `spared` symmetries.
    triangle_matcher(const mirror_map &mirrors, std::initializer_list<const hub_node *> spared)
        : mirrors_(mirrors), spared_(spared) {}

    triangle_match match_symmetry_triangle(g_node &a, g_node &b, g_node &c, unsigned cases = ALL_CASES) {
        const line_triple triple{&a, &b, &c};
        // Parallels meet nowhere, and the position part of their symmetry says how far apart they are.
        if (!lines_cross(a, b) || !lines_cross(a, c) || !lines_cross(b, c) ||
            triangle_list_.size() >= most_triangles || triangle_list_.contains(triple))
            return {};
        triangle_list_.push_back(triple);

        triangle_match found;
        if (cases & COMMON_POINT)
            found = common_point(a, b, c);
        if (const auto others = mirrors_.find(b, c, a, HUB_POSITIONS);
            !found && (cases & AXIS_OF_THE_OTHERS) && others && may_use(*others))
            found = {.position_part = &others->hub};
        for (const symmetry &pair : mirrors_.of(a, HUB_POSITIONS))
            if (!found && may_use(pair) && passes_by(pair, b, c, cases))
                found = {.position_part = &pair.hub};
        return found;
    }

private:
    /// A proof that is longer than this is not looked for.
    static constexpr int most_triangles = 24;

    bool may_use(const symmetry &pair) const { return !spared_.contains(&pair.hub); }

    triangle_match common_point(g_node &a, g_node &b, g_node &c) const {
        for (const auto &[one, other] : {std::pair(&b, &c), std::pair(&c, &b)}) {
            const auto point = uncrowded_common_point(a, *one);
            if (!point)
                continue;
            if (incidence_of(*point->node, *other))
                return {.incidence = point->first};
            for (const symmetry &pair : mirrors_.of(*one, HUB_POSITIONS))
                if (may_use(pair) && pair.second.same_set(*other) && !pair.axis.same_set(a) &&
                    mirrors_.own_image(*point->node, pair.axis))
                    return {.position_part = &pair.hub};
        }
        return {};
    }

    /// Whether a line, its image and their axis meet where `b` and `c` do.
    bool passes_by(const symmetry &pair, g_node &b, g_node &c, unsigned cases) {
        g_node &image = pair.second, &axis = pair.axis;
        if (axis.same_set(b) || axis.same_set(c)) {
            const auto twin = mirrors_.find(pair.first, image, axis.same_set(b) ? c : b, HUB_POSITIONS);
            return (cases & ONE_IMAGE_ABOUT_BOTH) && twin && may_use(*twin);
        }
        spared_.push_back(&pair.hub);
        const bool passes = image.same_set(b) || image.same_set(c)
                                ? (cases & MIRRORED_ONTO_ONE) && match_symmetry_triangle(axis, b, c)
                                : (cases & MIRRORED_ELSEWHERE) && match_symmetry_triangle(b, image, axis) &&
                                      match_symmetry_triangle(c, image, axis);
        spared_.pop_back();
        return passes;
    }

    const mirror_map &mirrors_;
    small_array<const hub_node *, 8> spared_;
    small_array<line_triple, 8> triangle_list_; ///< each is tried once, which also ends circular proofs
};

std::vector<symmetry> with_position_part(const mirror_map &mirrors) {
    std::vector<symmetry> found;
    for (const symmetry &pair : enabled_symmetries(mirrors.graph()))
        if (pair.has(HUB_POSITIONS))
            found.push_back(pair);
    return found;
}

/// Two lines with both their bisectors.
struct double_symmetry {
    symmetry one;
    symmetry other;

    bool holds() const { return one.has(HUB_POSITIONS) && other.has(HUB_POSITIONS); }
};

std::vector<double_symmetry> double_symmetries(const mirror_map &mirrors) {
    std::vector<double_symmetry> found;
    for (const symmetry &one : with_position_part(mirrors))
        if (one.first.is_line())
            for (const symmetry &other : mirrors.of(one.first, HUB_POSITIONS))
                if (other.second.same_set(one.second) && other.axis.rigid_label > one.axis.rigid_label &&
                    other.axis.opposite_direction_label(one.axis))
                    found.push_back({one, other});
    return found;
}

void prune_double_symmetries(const mirror_map &mirrors, const double_symmetry &a, const double_symmetry &b) {
    for (g_node *first : {&a.one.first, &a.one.second})
        for (g_node *third : {&a.one.axis, &a.other.axis})
            for (g_node *second : {&b.one.first, &b.one.second}) {
                triangle_matcher matcher(mirrors, {&a.one.hub, &a.other.hub, &b.one.hub, &b.other.hub});
                if (const triangle_match found = matcher.match_symmetry_triangle(*first, *second, *third))
                    found.prune();
            }
}

/// Reflections in three lines through one point are together the reflection in a fourth line through it. What
/// they lead back to itself stands across the fourth, wherever it is, or is the fourth. Three lines that are
/// drawn through one place, each the image of the next, are held there by their symmetries alone.
bool comes_back_anywhere(const symmetry &across, const symmetry &out, const symmetry &back) {
    const vector2 start = across.first.shape->line_direction();
    vector2 direction = start;
    for (const symmetry *each : {&out, &back, &across})
        direction = mirror_in_line(direction, *each->axis.shape);
    return dot(direction, start) < 0.0;
}

/// Whether one of the three lines is known to pass through the crossing of the axes, so that all do.
bool pass_through_crossing(const mirror_map &mirrors, const symmetry &across, const symmetry &out,
                           const symmetry &back) {
    return std::ranges::any_of(line_triple{&across.first, &across.second, &out.second}, [&](g_node *line) {
        return bool(
            triangle_matcher(mirrors, {&back.hub}).match_symmetry_triangle(*line, across.axis, out.axis));
    });
}

void prune_symmetry_triangle(const mirror_map &mirrors, const symmetry &across, const symmetry &out,
                             const symmetry &back) {
    if (!across.has(HUB_POSITIONS) || !out.has(HUB_POSITIONS) || !back.has(HUB_POSITIONS))
        return;
    const triangle_match found =
        triangle_matcher(mirrors, {&back.hub}).match_symmetry_triangle(back.axis, across.axis, out.axis);
    if (!found)
        return;
    // Three lines are images about axes that do not meet, too; three points are not.
    if (!across.first.is_line())
        found.prune();
    else if (comes_back_anywhere(across, out, back) || pass_through_crossing(mirrors, across, out, back))
        back.hub.release_positions();
}

} // namespace

void prune_double_symmetries_pass(const mirror_map &mirrors) {
    // Each is compared with a few only: thousands of lines may pass through the crossing of two axes.
    constexpr std::size_t most_partners = 8;
    label_map<std::vector<double_symmetry>> by_axes;
    for (const double_symmetry &each : double_symmetries(mirrors)) {
        std::vector<double_symmetry> &earlier =
            by_axes[{each.one.axis.rigid_label, each.other.axis.rigid_label}];
        for (const double_symmetry &other : earlier)
            if (each.holds() && other.holds()) {
                prune_double_symmetries(mirrors, each, other);
                prune_double_symmetries(mirrors, other, each);
            }
        if (earlier.size() < most_partners)
            earlier.push_back(each);
    }
}

void prune_double_symmetry_pass(const mirror_map &mirrors) {
    for (const auto &[one, other] : double_symmetries(mirrors))
        for (g_node *line : {&one.first, &one.second})
            if (one.has(HUB_POSITIONS) && other.has(HUB_POSITIONS) &&
                triangle_matcher(mirrors, {&other.hub})
                    .match_symmetry_triangle(*line, one.axis, other.axis, ALL_CASES & ~ONE_IMAGE_ABOUT_BOTH))
                other.hub.release_positions();
}

void prune_symmetry_triangles_pass(const mirror_map &mirrors) {
    for (const symmetry &across : with_position_part(mirrors))
        for (const symmetry &out : mirrors.of(across.first, HUB_POSITIONS))
            if (!out.second.same_set(across.second))
                for (const symmetry &back : mirrors.of(out.second, HUB_POSITIONS))
                    if (back.second.same_set(across.second))
                        prune_symmetry_triangle(mirrors, across, out, back);
}

} // namespace sketch_solver
