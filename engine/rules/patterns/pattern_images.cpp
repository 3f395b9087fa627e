// Relations that are carried over to the images of their geometries.

#include "engine/graph/pattern_spoke_searches.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/placement/patterns/pattern_steps.h"
#include "engine/rules/connections/connection_order.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/symmetry/mirror_map.h"
#include "engine/rules/symmetry/mirrored_splines.h"

#include <algorithm>

namespace sketch_solver {

namespace {

// ---- What touches several instances ----

/// How `touched` lies to an instance, in terms that the pattern keeps; none when the drawing shows no side,
/// or when touching many instances would not make it follow the pattern.
std::optional<int> side_of_contact(const g_node &touched, const g_node &instance,
                                   const pattern_node &pattern) {
    // A straight row can only guide a line and a ring only a point or circle, so the mixed cases
    // give no side. The second test covers both at once: a line with a ring and a non-line with a
    // linear pattern compare equal.
    if (touched.is_ellipse_like() || touched.is_line() == is_ring(pattern))
        return std::nullopt;
    // A point lies on what it touches, so there is no side to tell apart and all such contacts
    // count together.
    if (instance.is_point() || (touched.is_point() && instance.is_line()))
        return 0;
    // Two equal circles fix the direction of a line only when both lie on the same side of it. A
    // line that passes between them crosses the row, so the two sides must not be counted
    // together.
    if (touched.is_line())
        return offset_from_line(place_of(instance), *touched.shape) > 0.0;
    if (instance.is_line()) {
        // The line should run clearly past the centre of the ring. With a circle of radius 10, a
        // line drawn 4 from that centre is below the limit of 5 and tells nothing, while one at 9
        // does.
        const double over_centre = offset_from_line(place_of(pattern), *instance.shape);
        if (std::abs(over_centre) < 0.5 * radius_of(touched))
            return std::nullopt;
        // The product is positive when both centres lie on the same side of the line, whichever
        // way the line is directed.
        return over_centre * offset_from_line(place_of(touched), *instance.shape) > 0.0;
    }
    if (instance.is_ellipse_like()) {
        // A rim round the petals of a flower lies about their centre. A circle can touch three ellipses in
        // other ways too.
        if (touched.is_point() || are_drawn_apart(touched, pattern, 4.0 * radius_of(touched)))
            return std::nullopt;
        // Ellipses whose centres lie outside the circle are counted apart from those inside it.
        return (place_of(instance) - place_of(touched)).length() > radius_of(touched);
    }
    if (!are_drawn_apart(instance, pattern, radius_of(instance)))
        return std::nullopt;
    // Touching from inside and from outside are different sides, as a circle that mixes them need
    // not share the centre of the ring.
    return touched.is_point() ? 0 : static_cast<int>(way_of_touching(touched, instance));
}

/// A line that two instances touch alike runs along their row. A point or circle that three do lies at the
/// centre of their ring.
bool pattern_images_touching(graph_contents &graph, const pattern_map &patterns,
                             std::span<d_node *const> contacts) {
    // Three places are enough, since no entry grows beyond what a ring needs.
    step_map<small_array<const g_node *, 3>> instances_touching;
    std::vector<std::pair<g_node *, pattern_node *>> followers;
    const auto note = [&](g_node &touched, const g_node &instance, pattern_node &pattern) {
        const std::optional<int> side = side_of_contact(touched, instance, pattern);
        if (!side || is_pattern_reference(touched, pattern))
            return;
        // The place exists because callers pass only patterns that `patterns_of` gave for this
        // very instance.
        const orbit_place place = *patterns.place_of(instance, pattern);
        const int needed = is_ring(pattern) ? 3 : 2;
        // The side is part of the key, so two contacts on one side and one on the other never add
        // up to the three that a ring needs.
        auto &known = instances_touching[{pattern.rigid_label, touched.rigid_label, place.orbit, *side}];
        const auto is_at_same_place = [&](const g_node *other) {
            return patterns.place_of(*other, pattern)->step == place.step;
        };
        // Geometries at the same step are one instance and count once. A full entry is left alone,
        // so each key yields at most one follower.
        if (known.size() == needed || std::ranges::any_of(known, is_at_same_place))
            return;
        known.push_back(&instance);
        if (known.size() == needed)
            followers.emplace_back(&touched, &pattern);
    };
    // Each contact is looked at from both ends, since either may be the one that touches several
    // instances of the other.
    for (const d_node *contact : contacts)
        for (const link_end *end : {contact->first_end, contact->second_end()})
            for (pattern_node *pattern : patterns.patterns_of(*end->far_node()))
                note(*end->owner_node(), *end->far_node(), *pattern);

    // Relations are added only now, after the contacts have been walked, and every follower gets
    // its turn even when an earlier one changed something.
    bool changed = false;
    for (const auto &[touched, pattern] : followers)
        changed |= add_implied_relation(graph, *touched, is_ring(*pattern) ? GRX_CONCENTRIC : GRX_PARALLEL,
                                        *pattern->defining_node);
    return changed;
}

// ---- Centres ----

bool pattern_centre_images(graph_contents &graph, const pattern_map &patterns) {
    // Centres at the same orbit and step are one place. The first geometry found there is paired
    // with each later one, so three of them give two relations rather than three.
    step_map<g_node *> first_at;
    std::vector<std::pair<g_node *, g_node *>> concentric;
    for (g_node *geometry : distinct_geometries(graph, &g_node::is_basic_kind)) {
        const int centre = pattern_map::label_of_centre(*geometry);
        for (const pattern_node *pattern : patterns.patterns_at(centre)) {
            const orbit_place place = *patterns.place_at(centre, *pattern);
            if (const auto [first, is_new] = first_at.try_emplace({place.orbit, place.step}, geometry);
                !is_new)
                concentric.emplace_back(first->second, geometry);
        }
    }
    bool changed = false;
    for (const auto &[first, second] : concentric)
        changed |= add_implied_relation(graph, *first, GRX_CONCENTRIC, *second);
    return changed;
}

// ---- Contacts ----

/// A new tangency takes its side from the drawing, so the image must be drawn like the original.
bool would_touch_alike(const g_node &first, const g_node &second, const g_node &first_image,
                       const g_node &second_image, const pattern_node &pattern) {
    // Puts the line first, which the bearing below counts on. At most one of the two may be a
    // line.
    if (second.is_line())
        return would_touch_alike(second, first, second_image, first_image, pattern);
    if (!first.is_line())
        return !first.is_ellipse_like() && !second.is_ellipse_like() &&
               way_of_touching(first, second) == way_of_touching(first_image, second_image);
    // A line that turns about the centre of the circle keeps touching it, so the drawing need not
    // be compared. It also keeps known concentric circles from the outward direction below, which
    // they would not have.
    if (second.same_position_label(pattern))
        return true;

    const auto bearing_of_contact = [&](const g_node &line, const g_node &circle) {
        // Reversing the line flips both the offset and the perpendicular, so the normal depends
        // only on where the circle lies.
        const vector2 normal = std::copysign(1.0, offset_from_line(place_of(circle), *line.shape)) *
                               line.shape->direction().perpendicular();
        if (!is_ring(pattern))
            return normal;
        // The normal is measured against the direction from the ring's centre to the circle, which
        // turns along with the instance. Round a centre at (0, 0), a circle at (10, 0) with normal
        // (0, 1) gives (0, 1). A quarter turn on, the circle at (0, 10) with normal (-1, 0) gives
        // (0, 1) again.
        const vector2 outwards = unit_vector(place_of(circle) - place_of(pattern));
        return vector2{dot(outwards, normal), cross(outwards, normal)};
    };
    // Both bearings are unit vectors, so 0.5 allows the drawing to be up to 60 degrees off, while
    // a contact on the opposite side gives about -1.
    return dot(bearing_of_contact(first, second), bearing_of_contact(first_image, second_image)) > 0.5;
}

/// Contacts that are spread over several copies make a figure only when each copy has them all. Where one
/// instance alone has any, nothing is gained by that, and nothing is added.
class contact_images {
public:
    contact_images(graph_contents &graph, const pattern_map &patterns) : graph_(graph), patterns_(patterns) {}

    bool relate_pattern_images(std::span<d_node *const> contacts) {
        for (const d_node *contact : contacts)
            for (const g_node *end : {contact->first_end_node(), contact->second_end_node()})
                note_touched(*end);
        // Leaves before the walk over all geometries that gathering the instances takes.
        if (touched_twice_.empty())
            return false;
        gather_instances();

        bool changed = false;
        // Images of one another share a key, so each class is carried over once per pattern, by
        // the first of its contacts that may be propagated. Relations added here are not in
        // `contacts` and are not carried further in this pass.
        step_map<bool> carried;
        for (d_node *contact : contacts)
            if (help_allows_propagation(*contact) && !contact->has_flag(D_PARAMETER_NODES))
                for (const pattern_node *pattern : patterns_.patterns_of(*contact))
                    if (const auto key = patterns_.image_key(*contact, *pattern);
                        key && carried.try_emplace(*key).second)
                        changed |= carry_over(*contact, *pattern);
        return changed;
    }

private:
    struct member {
        g_node *geometry;
        step_count step;
    };

    void note_touched(const g_node &geometry) {
        for (const pattern_node *pattern : patterns_.patterns_of(geometry)) {
            const orbit_place place = *patterns_.place_of(geometry, *pattern);
            // The first step seen is kept. Touches at steps 2, 2 and 5 enter the orbit at the
            // third, while 2 and 2 alone do not.
            if (first_touched_.try_emplace(place.orbit, place.step).first->second != place.step)
                touched_twice_.insert(place.orbit);
        }
    }

    void gather_instances() {
        for (g_node *geometry : distinct_geometries(graph_, &g_node::is_basic_kind))
            for (const pattern_node *pattern : patterns_.patterns_of(*geometry))
                if (const orbit_place place = *patterns_.place_of(*geometry, *pattern);
                    !place.is_invariant()) {
                    // Every geometry is a member, also several at one step, but only the first at
                    // each step serves as the image there. What the pattern leaves in place is
                    // skipped, because `image_of` answers it directly.
                    members_[place.orbit].push_back({geometry, place.step});
                    instances_.try_emplace({place.orbit, place.step}, geometry);
                }
    }

    g_node *image_of(g_node &geometry, const orbit_place &place, step_count steps) const {
        if (place.is_invariant())
            return &geometry;
        // In a ring of 6, five steps on from step 4 is the place of step 3. In a row that ends
        // earlier nothing is found, and the answer is null.
        const auto found = instances_.find({place.orbit, reduced(place.step + steps, place.modulus)});
        return found == instances_.end() ? nullptr : found->second;
    }

    bool carry_over(const d_node &contact, const pattern_node &pattern) {
        g_node &first = *contact.first_end_node(), &second = *contact.second_end_node();
        const orbit_place of_first = *patterns_.place_of(first, pattern);
        const orbit_place of_second = *patterns_.place_of(second, pattern);
        // At least one end must belong to an orbit that is touched at two different steps, or
        // spreading the contact would gain nothing.
        if (!touched_twice_.contains(of_first.orbit) && !touched_twice_.contains(of_second.orbit))
            return false;

        // The end that takes longer to come back has an instance for every image of the contact.
        const auto steps_to_return = [](const orbit_place &place) {
            // A modulus of 0 means that the steps never come back, which counts as the longest
            // way.
            return place.modulus == 0 ? std::numeric_limits<step_count>::max() : place.modulus;
        };
        // With ends that return after 6 and after 3 steps, following the second would reach only
        // three of the six images.
        const orbit_place &lead =
            steps_to_return(of_first) >= steps_to_return(of_second) ? of_first : of_second;
        bool changed = false;
        for (const member &each : members_[lead.orbit]) {
            // Both ends move by the same number of steps, each wrapping by its own modulus. With
            // ends at steps 1 and 2 of 6, the member at step 5 is four steps on, and the other end
            // comes to step 0.
            g_node *first_image = image_of(first, of_first, each.step - lead.step);
            g_node *second_image = image_of(second, of_second, each.step - lead.step);
            if (first_image && second_image &&
                (contact.type != GRX_TANGENT ||
                 would_touch_alike(first, second, *first_image, *second_image, pattern)))
                changed |= add_implied_relation(graph_, *first_image, contact.type, *second_image);
        }
        return changed;
    }

    graph_contents &graph_;
    const pattern_map &patterns_;
    // These containers use orbits without naming the pattern, so they rely on no two patterns
    // sharing an orbit number.
    std::unordered_map<int, std::vector<member>> members_; ///< by orbit
    step_map<g_node *> instances_;                         ///< by orbit and step
    std::unordered_map<int, step_count> first_touched_;    ///< by orbit
    std::unordered_set<int> touched_twice_;
};

// ---- Splines ----

/// Whether the relation says nothing new of the two, because others lead from one to the other as well.
bool are_instances(const g_node &point, const g_node &image, const pattern_relation &relation,
                   const pattern_map &patterns) {
    const auto from = patterns.place_of(point, *relation.pattern),
               to = patterns.place_of(image, *relation.pattern);
    // With a modulus of 6, a point at step 5 and its image at step 1 agree with a relation of 2
    // steps, as 1 - 5 - 2 is -6, a full turn.
    return from && to && from->orbit == to->orbit &&
           reduced(to->step - from->step - relation.steps, from->modulus) == 0;
}

/// The control points of splines that follow them are instances when the splines are.
bool pattern_spline_points(graph_contents &graph, const pattern_map &patterns) {
    bool changed = false;
    for (const pattern_relation &relation : patterns.relations()) {
        // This check comes before the points are paired by index, which needs both to be splines
        // with matching control points.
        if (!have_like_control_points(*relation.first, *relation.second))
            continue;
        const std::vector<g_node *> &points = relation.first->as_spline()->control_point_nodes();
        const std::vector<g_node *> &images = relation.second->as_spline()->control_point_nodes();
        for (std::size_t i = 0; i < points.size(); ++i)
            if (!points[i]->same_set(*images[i]) && may_be_tied(*points[i], *images[i]) &&
                !are_instances(*points[i], *images[i], relation, patterns)) {
                // The points get the same pattern and step count as their splines, so they move
                // exactly as these do.
                add_pattern_instance(*points[i], *images[i], *relation.pattern, relation.steps,
                                     graph.internal_d_list);
                changed = true;
            }
    }
    return changed;
}

} // namespace

bool rule_pattern_hubs(graph_contents &graph, const pattern_map &patterns) {
    const std::vector<d_node *> contacts = enabled_contacts(graph);
    // The first stage that adds something ends the pass, since `patterns` and `contacts` were
    // taken before the change. Carrying contacts over comes last, when the others have nothing to
    // add.
    return pattern_images_touching(graph, patterns, contacts) || pattern_centre_images(graph, patterns) ||
           pattern_spline_points(graph, patterns) ||
           (!contacts.empty() && contact_images(graph, patterns).relate_pattern_images(contacts));
}

} // namespace sketch_solver
