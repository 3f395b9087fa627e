/*
 * Derives the place of a line from geometry that stays put, by looking up labels instead of
 * solving. `line_anchors` indexes that geometry once, then searches the points and tangencies of a
 * line and keeps the answer under the line's label. An answer carries the geometries it rests on,
 * and `add_incidence_given` records how such geometries are drawn, so that a later change can be
 * noticed. `fixed_line_index` goes the opposite way, from a computed place to a fixed line lying
 * there.
 */
#include "engine/rules/fixed_geometry/anchored_lines.h"

#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/fixed_geometry/rigid_groups.h"
#include "engine/rules/fixed_geometry/shape_keys.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// A COINCIDENT that follows from where some fixed geometries are drawn.
class given_incidence final : public d_node {
public:
    given_incidence(g_node &point, g_node &line, node_list &owner, const premises &given)
        : d_node(point, line, &owner, GRX_COINCIDENT) {
        // The drawings are copied now, as the state that `premise_holds` compares with later.
        for (const g_node *geometry : given)
            drawn_.push_back(drawing_of(*geometry));
    }

    bool premise_holds() const override {
        // The comparison is exact, without a tolerance, so even a tiny move of one premise ends
        // the validity of the conclusion.
        return std::ranges::all_of(drawn_,
                                   [](const drawing &then) { return then == drawing_of(*then.geometry); });
    }

private:
    struct drawing {
        // Held as a bare pointer and read again at each check, so the geometry has to outlive this
        // dimension.
        const g_node *geometry;
        vector2 position, direction;
        std::array<double, 3> radii;

        bool operator==(const drawing &) const = default;
    };

    static drawing drawing_of(const g_node &geometry) {
        const solve_geometry &shape = *geometry.shape;
        // The radii start at zero. A circle fills slot 0 and an ellipse slots 1 and 2, so a kind
        // without radii compares equal on them.
        drawing drawn{&geometry, shape.position(false), shape.direction(false), {}};
        if (geometry.is_circle_kind())
            drawn.radii[0] = shape.circle_radius(false);
        else if (geometry.kind() == GRX_ELLIPSE)
            drawn.radii = {0.0, shape.ellipse_major_radius(false), shape.ellipse_minor_radius(false)};
        return drawn;
    }

    std::vector<drawing> drawn_;
};

const g_node *with_label(const std::unordered_map<int, const g_node *> &index, int label) {
    const auto found = index.find(label);
    return found == index.end() ? nullptr : found->second;
}

/// How far a tangent with this normal passes from the centre.
double reach_along(const solve_geometry &round, vector2 normal) {
    if (round.kind != GRX_ELLIPSE)
        return round.circle_radius();
    const vector2 axis = round.direction();
    // `normal` must have unit length. With radii 5 and 3 the result is 5 for a normal along the
    // major axis, 3 for one across it, and about 4.12 at 45 degrees, the root of 12.5 + 4.5.
    return std::hypot(round.ellipse_major_radius() * dot(axis, normal),
                      round.ellipse_minor_radius() * cross(axis, normal));
}

std::vector<g_node *> staying_lines(const graph_contents &graph) {
    std::vector<g_node *> lines;
    for (g_node *geometry : graph.unknown_list.members<g_node>())
        if (geometry->is_line() && stays_put(*geometry))
            lines.push_back(geometry);
    return lines;
}

// The keys keep the order of the geometries, because the tree's answers are used as indices into
// the list of lines.
std::vector<disc> identity_keys(const std::vector<g_node *> &geometries) {
    std::vector<disc> keys;
    for (const g_node *geometry : geometries)
        keys.push_back(identity_key(*geometry->shape));
    return keys;
}

} // namespace

bool stays_put(const g_node &geometry) {
    const g_node *set = geometry.containing_set();
    // A drag record on the containing set counts as well as one on the geometry itself. A fixed
    // geometry whose shape is out of range is refused too, so it cannot serve as an anchor.
    return geometry.effective_fix_state() == FIX_FIXED && !geometry.is_auxiliary_node() &&
           geometry.record_code() == DRAG_RECORD_NONE && (!set || set->record_code() == DRAG_RECORD_NONE) &&
           !is_drag_handle(geometry) && geometry.shape->is_in_range();
}

g_node *staying_member(g_node &geometry) {
    g_node *fixed = geometry.fixed_member_of_group();
    return fixed && stays_put(*fixed) ? fixed : nullptr;
}

// The new dimension is given the internal list as its owner, and no pointer to it is kept here.
void add_incidence_given(graph_contents &graph, g_node &point, g_node &line, const premises &given) {
    (new given_incidence(point, line, graph.internal_d_list, given))->begin_evaluation();
}

std::vector<hub_node *> whole_symmetries_of(const graph_contents &graph, bool (g_node::*is_wanted)() const) {
    std::vector<hub_node *> hubs;
    // The hubs are reached through their enabled axis spokes. The kind is tested on the first end
    // alone, and a symmetry whose two ends are in one identity set is left out.
    for (const d_node *spoke : enabled_connections(graph, GRX_SYMMETRY_AXIS_SPOKE))
        if (hub_node *hub = spoke->hub_of(); hub->code == HUB_POSITIONS_AND_DIRECTIONS &&
                                             (hub->end_1_geometry()->*is_wanted)() &&
                                             !hub->end_1_geometry()->same_set(*hub->end_2_geometry()))
            hubs.push_back(hub);
    return hubs;
}

line_anchors::line_anchors(const graph_contents &graph) {
    for_each_node(graph.unknown_list, [this](const g_node &geometry) {
        if (geometry.is_set_node() || !stays_put(geometry))
            return;
        // `emplace` keeps the first geometry found under a label; later ones with the same label
        // are ignored.
        by_identity_.emplace(geometry.rigid_label, &geometry);
        // Zero means that there is no label. If it were entered, geometries without a centre would
        // pass for concentric.
        if (geometry.centre_label != 0)
            by_centre_.emplace(geometry.centre_label, &geometry);
        // The sign is dropped so that one entry serves both the direction and its perpendicular;
        // `direction_of` tells them apart.
        if (geometry.is_line() && geometry.direction_label != 0)
            by_direction_.emplace(std::abs(geometry.direction_label), &geometry);
    });
}

const g_node *line_anchors::fixed_twin(const g_node &geometry) const {
    return with_label(by_identity_, geometry.rigid_label);
}

bool line_anchors::has_fixed_place(const g_node &geometry) const {
    return by_centre_.contains(geometry.centre_label);
}

std::optional<vector2> line_anchors::direction_of(const g_node &line) const {
    const g_node *bearing = with_label(by_direction_, std::abs(line.direction_label));
    if (!bearing)
        return std::nullopt;
    const vector2 along = bearing->shape->direction();
    // The magnitudes of the labels agree here, so a line that does not have the same direction
    // label is perpendicular to the fixed one.
    return bearing->same_direction_label(line) ? along : along.perpendicular();
}

const anchored_line *line_anchors::remembered(answers &known, line_search search, g_node &line) const {
    // An empty answer is stored too, so a failed search is not repeated, and identical lines share
    // one entry. The returned pointer stays valid while other answers are added, since an
    // unordered map does not move its elements.
    const auto [entry, is_new] = known.try_emplace(line.rigid_label);
    if (is_new)
        entry->second = (this->*search)(line);
    return entry->second ? &*entry->second : nullptr;
}

const anchored_line *line_anchors::through_fixed_points(g_node &line) {
    return remembered(through_points_, &line_anchors::search_fixed_points, line);
}

const anchored_line *line_anchors::place_from_anchors(g_node &line) {
    // `search_anchors` dereferences the fixed line and the direction without a test, so it may run
    // only after this check.
    if (!by_direction_.contains(std::abs(line.direction_label)))
        return nullptr;
    return remembered(from_anchors_, &line_anchors::search_anchors, line);
}

const anchored_line *line_anchors::in_any_way(g_node &line) {
    // A fixed twin comes first, as it gives the place directly, and `search_twin` relies on its
    // being there. Two fixed points are then preferred to a direction with an anchor.
    if (fixed_twin(line))
        return remembered(as_twin_, &line_anchors::search_twin, line);
    const anchored_line *found = through_fixed_points(line);
    return found ? found : place_from_anchors(line);
}

std::optional<anchored_line> line_anchors::search_twin(g_node &line) const {
    const g_node *twin = fixed_twin(line);
    return anchored_line{twin->shape->position(), twin->shape->direction(), {twin}};
}

std::optional<anchored_line> line_anchors::search_fixed_points(g_node &line) const {
    const g_node *first = nullptr;
    for (const auto [point, on_line] : points_on(line)) {
        const g_node *fixed = fixed_twin(point);
        if (fixed && !first)
            first = fixed;
        else if (fixed && !same_position(*first->shape, *fixed->shape))
            return anchored_line{first->shape->position(),
                                 unit_vector(fixed->shape->position() - first->shape->position()),
                                 {first, fixed}};
    }
    return std::nullopt;
}

std::optional<anchored_line> line_anchors::search_anchors(g_node &line) const {
    const g_node &bearing = *with_label(by_direction_, std::abs(line.direction_label));
    const vector2 direction = *direction_of(line);

    for (const auto [point, on_line] : points_on(line))
        if (const g_node *anchor = with_label(by_centre_, point.centre_label))
            return anchored_line{anchor->shape->position(), direction, {&bearing, anchor}};

    for (const auto [curve, touch] : neighbours(line, GRX_TANGENT)) {
        const g_node *anchor = fixed_twin(curve);
        if (!anchor || !(anchor->is_circle_kind() || anchor->kind() == GRX_ELLIPSE))
            continue;
        // A circle or ellipse has two tangents in a given direction. The side is taken from how
        // the line and the curve are drawn now, the distance from the fixed anchor.
        const solve_geometry &drawn = *touch.owner_node()->shape;
        const vector2 drawn_normal = drawn.direction().perpendicular();
        const vector2 outwards = drawn_normal * dot(drawn.position() - curve.shape->position(), drawn_normal);
        // For a circle of radius 2 at the origin and direction (1, 0), a line drawn at y = -5
        // gives outwards (0, -5). The normal becomes (0, -1) and the line is placed through (0,
        // -2). If the line is drawn through the centre, the product is zero and the perpendicular
        // is not reversed.
        const vector2 normal =
            direction.perpendicular() * (dot(direction.perpendicular(), outwards) < 0.0 ? -1.0 : 1.0);
        return anchored_line{anchor->shape->position() + reach_along(*anchor->shape, normal) * normal,
                             direction,
                             {&bearing, anchor}};
    }
    return std::nullopt;
}

// The tree and the tolerance are computed from `lines_`, which therefore has to be declared before
// them in the class.
fixed_line_index::fixed_line_index(const graph_contents &graph)
    : lines_(staying_lines(graph)), tree_(identity_keys(lines_)), tolerance_(identity_key_tolerance(lines_)) {
}

g_node *fixed_line_index::find(const solve_line &place) const {
    std::vector<int> alike;
    // A small error in angle shifts a line more the further its position is from the origin, so
    // the search widens with that distance. The tree yields candidates, and `are_identical`
    // decides.
    tree_.find_alike(identity_key(place), tolerance_ + 4.0 * angular_resolution() * place.position().length(),
                     alike);
    for (const int index : alike)
        if (g_node *line = lines_[static_cast<std::size_t>(index)]; are_identical(place, *line->shape))
            return line;
    return nullptr;
}

} // namespace sketch_solver
