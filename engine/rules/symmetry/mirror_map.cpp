/*
 * Indexes the symmetries of a graph, and the points that lie on their axes, so that images can be
 * looked up by label. The constructor enters what the graph holds; relate and add_symmetry then
 * change the graph and the index together, so additions that bypass them are not found. Each
 * symmetry is filed once from either member, which lets a lookup take the geometry asked about as
 * the first. Pruned connections stay in the index, and the grounds noted for them tell whether
 * they may still be relied on.
 */
#include "engine/rules/symmetry/mirror_map.h"

#include "engine/graph/symmetric_d_node.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/link_searches.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace sketch_solver {

namespace {

// A line maps onto itself if it is the axis or stands across it. Only sets and labels count here,
// not the drawing.
bool is_own_image_line(const g_node &line, const g_node &axis) {
    return line.is_line() && (line.same_set(axis) || line.opposite_direction_label(axis));
}

// Whether the labels already settle the relation, either way: two lines of one class are known to
// be parallel or perpendicular, so adding either would repeat or contradict that. Different kinds,
// or perpendicular lines, can never be identical.
bool labels_decide(const g_node &first, dimension_type_code type, const g_node &second) {
    switch (type) {
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return share_direction_class(first, second);
    case GRX_CONCENTRIC:
        return first.same_position_label(second);
    case GRX_EQUAL_RADIUS:
        return first.same_radius_label(second);
    case GRX_IDENTICAL:
        return !first.same_kind(second) || first.opposite_direction_label(second);
    default:
        return false;
    }
}

} // namespace

// The order of the parts matters to the hash, so keys for interchangeable members have to be
// sorted first. Negative parts wrap round as unsigned numbers, which is well defined.
std::size_t label_key_hash::operator()(const label_key &key) const {
    constexpr std::size_t multiplier = 1000003;
    std::size_t hash = 0;
    for (const int part : key)
        hash = hash * multiplier + static_cast<std::size_t>(part);
    return hash;
}

// Sorts only the first two: 7, 3, 5, 0 gives the key 3, 7, 5, 0, the same as for 3, 7, 5, 0.
label_key unordered_key(int one, int other, int third, int fourth) {
    return {std::min(one, other), std::max(one, other), third, fourth};
}

symmetry symmetry::of(hub_node &hub) {
    return {*hub.end_1_geometry(), *hub.end_2_geometry(), *hub.third_geometry(), hub};
}

// Turns the symmetry so that the owner of the spoke comes first, which is tested by address.
symmetry symmetry::at(const link_end &spoke) {
    const symmetry forwards = of(*spoke.dimension()->hub_of());
    return &forwards.first == spoke.owner_node() ? forwards : forwards.reversed();
}

// Goes by the axis spoke alone, so that the other spokes of a hub do not list it again.
std::vector<symmetry> enabled_symmetries(const graph_contents &graph) {
    std::vector<symmetry> enabled;
    for (const d_node *spoke : graph.internal_d_list.members<d_node>())
        if (spoke->type == GRX_SYMMETRY_AXIS_SPOKE && spoke->is_fully_enabled())
            enabled.push_back(symmetry::of(*spoke->hub_of()));
    return enabled;
}

// Symmetries with equal keys say the same of directions, up to half turns. Labels 4 and -7 with
// axis -2 give 4, 7, 2, 1. The sign of the axis is left out because its angle counts twice.
label_key direction_key(const g_node &first, const g_node &second, const g_node &axis) {
    return unordered_key(std::abs(first.direction_label), std::abs(second.direction_label),
                         std::abs(axis.direction_label),
                         (first.direction_label < 0) != (second.direction_label < 0));
}

// A point and a circle about it share a place, though they are different geometries.
bool share_place(const g_node &one, const g_node &other) {
    return one.same_set(other) ||
           (one.is_point_or_circle() && other.is_point_or_circle() && one.same_position_label(other));
}

// ---- Entering ----

const mirror_map::entry_list &mirror_map::entries_by_label::at(int label) const {
    static const entry_list none;
    return label > 0 && label < std::ssize(lists_) ? lists_[label] : none;
}

// Labels of 0 and below are not filed, and a lookup of them gets the empty list.
void mirror_map::entries_by_label::add(int label, int entry) {
    if (label <= 0)
        return;
    if (label >= std::ssize(lists_))
        lists_.resize(label + 1);
    lists_[label].push_back(entry);
}

// Disabled symmetries are entered too, unlike in enabled_symmetries; lookups sort them out by the
// parts they ask for.
mirror_map::mirror_map(graph_contents &graph) : graph_(graph) {
    for (const d_node *spoke : graph.internal_d_list.members<d_node>())
        if (spoke->type == GRX_SYMMETRY_AXIS_SPOKE)
            enter(symmetry::of(*spoke->hub_of()));
}

void mirror_map::enter(const symmetry &added) {
    // A line not yet known as an axis first has the points on it collected. Answering false keeps
    // the search going through its whole group.
    if (!is_axis(added.axis))
        find_group_link(added.axis, link_scope::all, std::numeric_limits<int>::max(), [&](link_end &end) {
            if (end.type() == GRX_COINCIDENT && end.far_node()->is_point())
                enter_incidence(*end.dimension(), *end.far_node(), added.axis);
            return false;
        });

    // Symmetry i owns the entries 2i, seen forwards, and 2i + 1, seen from its second member. The
    // third one gets 4 and 5, and seen_from(5) reverses symmetries_[2].
    int entry = 2 * static_cast<int>(symmetries_.size());
    symmetries_.push_back(added);
    for (const g_node *member : {&added.first, &added.second}) {
        by_member_.add(member->rigid_label, entry);
        if (member->is_point_or_circle())
            by_centre_.add(member->centre_label, entry);
        by_axis_.add(added.axis.rigid_label, entry++);
    }
    // Joins the orbits of the two members. The higher root always hangs below the lower, so chains
    // of parents fall steadily and cannot form a loop.
    if (const auto [low, high] =
            std::minmax({orbit_of(added.first.rigid_label), orbit_of(added.second.rigid_label)});
        low != high && low > 0) {
        orbits_.resize(std::max<std::size_t>(orbits_.size(), high + 1));
        orbits_[high] = low;
    }
}

// A parent of 0, or a label past the end, marks a root. The second loop shortens the path: with 9
// below 5 and 5 below 2, label 9 then points straight to 2.
int mirror_map::orbit_of(int label) {
    const auto parent = [this](int of) { return of > 0 && of < std::ssize(orbits_) ? orbits_[of] : 0; };
    int root = label;
    while (parent(root) != 0)
        root = parent(root);
    while (label != root)
        label = std::exchange(orbits_[label], root);
    return root;
}

// The first incidence entered is kept unless it is disabled, so one that stands is not displaced
// by a duplicate.
void mirror_map::enter_incidence(d_node &incidence, const g_node &point, const g_node &axis) {
    d_node *&known = centres_on_axes_[{point.centre_label, axis.rigid_label}];
    if (!known || known->first_end->is_disabled())
        known = &incidence;
}

// ---- Looking up ----

symmetry mirror_map::seen_from(int entry) const {
    return entry % 2 == 0 ? symmetries_[entry / 2] : symmetries_[entry / 2].reversed();
}

// A list longer than most_mirrors gives nothing at all rather than its beginning, so an empty
// answer does not prove that there are no symmetries. Pairs whose members have become one are left
// out.
mirror_map::symmetry_list mirror_map::select(const entry_list &entries, hub_code parts) const {
    symmetry_list selected;
    if (entries.size() <= most_mirrors)
        for (const int entry : entries)
            if (const symmetry each = seen_from(entry); each.has(parts) && !each.first.same_set(each.second))
                selected.push_back(each);
    return selected;
}

mirror_map::symmetry_list mirror_map::of(const g_node &geometry, hub_code parts) const {
    return select(by_member_.at(geometry.rigid_label), parts);
}

mirror_map::symmetry_list mirror_map::at_place_of(const g_node &geometry) const {
    return geometry.is_point_or_circle()
               ? select(by_centre_.at(geometry.centre_label), HUB_POSITIONS_AND_DIRECTIONS)
               : of(geometry);
}

// Scans the shorter of the two lists. Entries from the axis list may belong to other members, so
// the predicate has to check both members itself; the axis is checked here because the member list
// mixes axes. The length limit of select does not apply.
template <class Accepts>
std::optional<symmetry> mirror_map::search(const entry_list &entries, const g_node &axis, hub_code parts,
                                           Accepts accepts) const {
    const entry_list &of_axis = by_axis_.at(axis.rigid_label);
    for (const int entry : entries.size() <= of_axis.size() ? entries : of_axis)
        if (const symmetry each = seen_from(entry);
            each.axis.same_set(axis) && each.has(parts) && accepts(each))
            return each;
    return std::nullopt;
}

std::optional<symmetry> mirror_map::find(const g_node &first, const g_node &second, const g_node &axis,
                                         hub_code parts) const {
    return search(by_member_.at(first.rigid_label), axis, parts, [&](const symmetry &each) {
        return each.first.same_set(first) && each.second.same_set(second);
    });
}

std::optional<symmetry> mirror_map::find_by_place(const g_node &first, const g_node &second,
                                                  const g_node &axis, hub_code parts) const {
    if (!first.is_point_or_circle())
        return find(first, second, axis, parts);
    return search(by_centre_.at(first.centre_label), axis, parts, [&](const symmetry &each) {
        return share_place(each.first, first) && share_place(each.second, second);
    });
}

// An ellipse counts only if it is parallel or perpendicular to the axis, since a tilted one with
// its centre there is not its own image. The incidence returned may be a pruned one.
d_node *mirror_map::incidence_of_centre(const g_node &geometry, const g_node &axis) const {
    const bool is_upright = geometry.kind() == GRX_ELLIPSE && share_direction_class(geometry, axis);
    if (geometry.centre_label == 0 || !(geometry.is_point_or_circle() || is_upright))
        return nullptr;
    const auto found = centres_on_axes_.find({geometry.centre_label, axis.rigid_label});
    return found != centres_on_axes_.end() ? found->second : nullptr;
}

// A pruned incidence counts only while connections that still stand account for it. For a line the
// incidence may be null.
mirror_image mirror_map::own_image(g_node &geometry, const g_node &axis) const {
    d_node *incidence = incidence_of_centre(geometry, axis);
    if (is_own_image_line(geometry, axis) || (incidence && !grounds_of(*incidence).empty()))
        return {&geometry, incidence};
    return {};
}

// Asks less than own_image: a pruned incidence is enough here, even if nothing that stands
// supports it.
bool mirror_map::is_or_was_own_image(const g_node &geometry, const g_node &axis) const {
    return is_own_image_line(geometry, axis) || incidence_of_centre(geometry, axis);
}

// Being its own image comes before any entered partner, and an empty result means that no image is
// known.
mirror_image mirror_map::image_of(g_node &geometry, const g_node &axis) const {
    if (const mirror_image itself = own_image(geometry, axis))
        return itself;
    const std::optional<symmetry> found =
        search(by_member_.at(geometry.rigid_label), axis, HUB_RETIRED,
               [&](const symmetry &each) { return each.first.same_set(geometry) && each.is_whole(); });
    return found ? mirror_image{&found->second, found->hub.spokes[0]} : mirror_image{};
}

// Too long a list is dropped whole, since a shortened one would hide some of what the pruning
// rests on. The pruned connection then has no known grounds.
void mirror_map::note_grounds(const d_node &pruned, const ptr_stack<d_node> &grounds) {
    if (grounds.size() <= most_mirrors)
        for (d_node *each : grounds)
            grounds_[&pruned].push_back(each);
}

// Follows pruned connections back to those that still stand. If A was pruned because of B and C,
// and C because of B and D, the answer for A is B and D. The list met is both queue and record of
// visits, so grounds that rest only on each other end in an empty answer.
small_array<d_node *, 8> mirror_map::grounds_of(d_node &reason) const {
    small_array<d_node *, 8> met{&reason}, standing;
    for (int index = 0; index < met.size(); ++index) {
        if (met[index]->first_end->is_enabled()) {
            standing.push_back(met[index]);
            continue;
        }
        const auto found = grounds_.find(met[index]);
        // One pruned connection without noted grounds spoils the whole answer, as does a search
        // that grows too long. Callers must take empty as unsupported.
        if (found == grounds_.end() || met.size() > 2 * most_mirrors)
            return {};
        for (d_node *ground : found->second)
            if (!met.contains(ground))
                met.push_back(ground);
    }
    return standing;
}

// ---- Adding ----

bool add_implied_relation(graph_contents &graph, g_node &first, dimension_type_code type, g_node &second) {
    // Points have no extent, so sharing a centre makes them one.
    if (type == GRX_CONCENTRIC && first.is_point() && second.is_point())
        type = GRX_IDENTICAL;
    // A relation that was once there and has been pruned is refused as well; otherwise adding and
    // pruning could alternate without end. Identity is looked up as COINCIDENT.
    if (first.same_set(second) || labels_decide(first, type, second) ||
        fixedness_of({&first, &second}) != FIXEDNESS_FREE || !first.pair_not_both_held(second) ||
        is_or_was_linked(first, second, type == GRX_IDENTICAL ? GRX_COINCIDENT : type))
        return false;

    // The group of the first is labelled anew when it becomes one with the second.
    const bool turn_round = type == GRX_IDENTICAL && is_more_crowded(first, second);
    d_node *added = (turn_round ? second : first)
                        .add_internal_constraint(type, turn_round ? first : second, graph.internal_d_list);
    added->add_parallel_for_lines(graph.internal_d_list, true);
    return true;
}

bool mirror_map::relate(g_node &first, dimension_type_code type, g_node &second) {
    if (!add_implied_relation(graph_, first, type, second))
        return false;
    // Entries stay filed under the labels their members had on entering, so a merge that relabels
    // a group has to be remembered.
    has_merged_ |= first.same_set(second);
    const auto [point, line] = first.is_point() ? std::pair(&first, &second) : std::pair(&second, &first);
    // A new point on a known axis must be entered at once, or own_image would miss it. The link is
    // searched for because add_implied_relation answers only whether it added one.
    if (type == GRX_COINCIDENT && point->is_point() && is_axis(*line))
        enter_incidence(*point->find_link_of_type_to(GRX_COINCIDENT, *line), *point, *line);
    return true;
}

bool mirror_map::put_centre_on(g_node &geometry, g_node &axis) {
    // Without a centre point, the held state is tested on the geometry itself, before a point is
    // requested for a relation that would be refused.
    if (!find_centre_point(geometry) && !geometry.pair_not_both_held(axis))
        return false;
    return relate(*geometry.centre_point_node(graph_), GRX_COINCIDENT, axis);
}

bool mirror_map::add_symmetry(g_node &first, g_node &second, g_node &axis) {
    if (first.same_set(second) || first.same_set(axis) || second.same_set(axis) ||
        !first.triple_not_all_held(second, axis) || is_or_was_mirrored(first, second, axis))
        return false;
    // Nothing would check a symmetry among geometry that cannot move.
    if (fixedness_of({&first, &second, &axis}) != FIXEDNESS_FREE &&
        !are_symmetric(*first.shape, *second.shape, *axis.shape))
        return false;
    const auto *added = static_cast<symmetric_d_node *>(
        first.add_internal_d(second, GRX_SYMMETRIC, graph_.internal_d_list, &axis));
    // Entering it at once makes it visible to later lookups, so the same pair and axis are not
    // added again.
    enter(symmetry::of(*added->hub));
    return true;
}

} // namespace sketch_solver
