// A symmetry carried through symmetries. Circles count as their centres here: their radii have connections of
// their own.

#include "engine/rules/symmetry/mirrored_relations.h"

#include "engine/graph/symmetry_queries.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/symmetry/mirror_searches.h"

#include <cmath>

namespace sketch_solver {

namespace {

/// Two geometries that are images in the axis, whether or not a symmetry says so.
struct mirrored_triple {
    g_node *first;
    g_node *second;
    g_node *axis;
};

/// The members of a triple, mirrored once more.
struct second_reflection {
    g_node &mirror; ///< of the first member
    mirror_image first;
    mirror_image second;
    /// Set when the second member is mirrored in the image of `mirror`: the symmetry between the two.
    d_node *between_mirrors = nullptr;
};

mirror_image image_by(const symmetry &pair) { return {&pair.second, pair.hub.spokes[0]}; }

second_reflection reflect_second(const mirror_map &mirrors, const mirrored_triple &triple,
                                 const symmetry &of_first, const mirror_map::symmetry_list &of_second) {
    g_node &mirror = of_first.axis;
    if (const mirror_image itself = mirrors.own_image(*triple.second, mirror))
        return {mirror, image_by(of_first), itself};
    for (const symmetry &each : of_second)
        if (each.axis.same_set(mirror))
            return {mirror, image_by(of_first), image_by(each)};
    for (const symmetry &each : of_second)
        if (const std::optional<symmetry> axes = mirrors.find(each.axis, mirror, *triple.axis))
            return {mirror, image_by(of_first), image_by(each), axes->hub.spokes[0]};
    return {mirror, {}, {}};
}

small_array<second_reflection, 4> second_reflections(const mirror_map &mirrors,
                                                     const mirrored_triple &triple) {
    small_array<second_reflection, 4> found;
    const auto take = [&](const second_reflection &step) {
        if (step.first && step.second && !step.mirror.same_set(*triple.axis) &&
            !share_place(*step.first.node, *triple.second) &&
            !share_place(*step.first.node, *step.second.node))
            found.push_back(step);
    };
    const mirror_map::symmetry_list of_second = mirrors.at_place_of(*triple.second);
    for (const symmetry &each : of_second)
        if (!each.axis.same_set(*triple.axis))
            take({each.axis, mirrors.own_image(*triple.first, each.axis), image_by(each)});
    for (const symmetry &each : mirrors.at_place_of(*triple.first))
        if (!each.axis.same_set(*triple.axis))
            take(reflect_second(mirrors, triple, each, of_second));
    return found;
}

mirror_image axis_after(const mirror_map &mirrors, const mirrored_triple &triple,
                        const second_reflection &step) {
    return step.between_mirrors ? mirror_image{triple.axis, step.between_mirrors}
                                : mirrors.image_of(*triple.axis, step.mirror);
}

// ---- Adding ----

bool add_between_images(mirror_map &mirrors, g_node *first, g_node *second, g_node &axis) {
    if (first->same_set(axis) || second->same_set(axis) ||
        mirrors.find_by_place(*first, *second, axis, HUB_RETIRED))
        return false;
    if (!first->same_kind(*second) || (first->is_circle_kind() && !first->same_radius_label(*second))) {
        first = first->centre_point_node(mirrors.graph());
        second = second->centre_point_node(mirrors.graph());
    }
    if (coincident_with(*first, axis, false) || coincident_with(*second, axis, false))
        return mirrors.relate(*first, GRX_IDENTICAL, *second);
    return mirrors.add_symmetry(*first, *second, axis);
}

/// Whether the axis is the only line of about its direction that mirrors the members. It need not be if they
/// share a place, or may be meant as one line across it.
bool is_only_axis(const symmetry &pair) {
    return pair.first.is_line() ? !are_nearer_perpendicular(pair.first, pair.axis) ||
                                      are_nearer_perpendicular(pair.first, pair.second)
                                : lie_apart(pair.first, pair.second);
}

/// The axis between the two images; of the two that lines have, the one that lies like the image of `axis`.
g_node *find_symmetry_near_mirrored_axis(const mirror_map &mirrors, const second_reflection &step,
                                         const g_node &axis) {
    const vector2 wanted = mirror_in_line(axis.shape->direction(), *step.mirror.shape);
    for (const symmetry &each : mirrors.at_place_of(*step.first.node)) {
        const vector2 direction = each.axis.shape->direction();
        if (share_place(each.second, *step.second.node) && is_only_axis(each) &&
            std::abs(dot(direction, wanted)) >= std::abs(cross(direction, wanted)))
            return &each.axis;
    }
    return nullptr;
}

/// The axis between the images is the image of the axis.
bool relate_image_axis(mirror_map &mirrors, const second_reflection &step, g_node &axis) {
    g_node *image = find_symmetry_near_mirrored_axis(mirrors, step, axis);
    if (!image)
        return false;
    const g_node &first = *step.first.node, &second = *step.second.node;
    const bool is_diagonal =
        first.opposite_direction_label(second) && share_direction_class(first, step.mirror);
    if (is_diagonal && mirrors.relate(axis, GRX_PERPENDICULAR, *image))
        return true;
    if (image->same_set(axis))
        return are_nearer_perpendicular(axis, step.mirror) &&
               mirrors.relate(axis, GRX_PERPENDICULAR, step.mirror);
    if (!mirrors.add_symmetry(*image, axis, step.mirror))
        return false;
    if (axis.same_direction_label(step.mirror))
        mirrors.relate(*image, GRX_PARALLEL, axis);
    return true;
}

/// What this adds the caller comes to in its turn, so there is no walk.
bool add_consequences(mirror_map &mirrors, const mirrored_triple &triple) {
    bool changed = false;
    for (const second_reflection &step : second_reflections(mirrors, triple)) {
        const mirror_image axis = axis_after(mirrors, triple, step);
        changed |= axis ? add_between_images(mirrors, step.first.node, step.second.node, *axis.node)
                        : relate_image_axis(mirrors, step, *triple.axis);
    }
    return changed;
}

// ---- Pruning ----

/// Every triple that it comes to follows from the symmetries that it keeps.
class implied_symmetry_walk {
public:
    explicit implied_symmetry_walk(mirror_map &mirrors) : mirrors_(mirrors) {}

    void run(const symmetry &given) {
        kept_.insert(given.hub.spokes[0]);
        walk_from({&given.first, &given.second, &given.axis});
        for (std::size_t next = 0; next < reached_.size(); ++next)
            walk_from(mirrored_triple(reached_[next]));
    }

    /// The step back: the symmetry follows from its own image, if that stands.
    bool retire_for_its_image(const symmetry &derived) {
        const mirrored_triple triple{&derived.first, &derived.second, &derived.axis};
        for (const second_reflection &step : second_reflections(mirrors_, triple)) {
            const mirror_image axis = axis_after(mirrors_, triple, step);
            const auto image =
                axis ? mirrors_.find_by_place(*step.first.node, *step.second.node, *axis.node) : std::nullopt;
            kept_.clear();
            if (image && keep(image_by(*image)) && keep(step.first) && keep(step.second) && keep(axis) &&
                retire_unless_kept(derived))
                return true;
        }
        return false;
    }

    /// Its members are the images, in two axes that it mirrors, of a geometry that is its own image.
    bool retire_for_mirrored_axes(const symmetry &derived) {
        for (const symmetry &one : mirrors_.at_place_of(derived.first)) {
            const mirror_image middle = mirrors_.own_image(one.second, derived.axis);
            const mirror_image axis = middle ? mirrors_.image_of(one.axis, derived.axis) : mirror_image{};
            const auto other =
                axis ? mirrors_.find_by_place(derived.second, one.second, *axis.node) : std::nullopt;
            kept_.clear();
            if (other && keep(image_by(one)) && keep(image_by(*other)) && keep(middle) && keep(axis) &&
                retire_unless_kept(derived))
                return true;
        }
        return false;
    }

private:
    bool retire_unless_kept(const symmetry &implied) {
        if (kept_.contains(implied.hub.spokes[0]) || !implied.hub.retire_connections(PRUNED))
            return false;
        mirrors_.note_grounds(*implied.hub.spokes[0], kept_.members());
        return true;
    }

    void walk_from(const mirrored_triple &triple) {
        for (const second_reflection &step : second_reflections(mirrors_, triple)) {
            const mirror_image axis = axis_after(mirrors_, triple, step);
            g_node &first = *step.first.node, &second = *step.second.node;
            if (!axis || !mirrors_.find_by_place(first, second, *axis.node, HUB_RETIRED) ||
                !keep(step.first) || !keep(step.second) || !keep(axis))
                continue;
            if (const auto implied = mirrors_.find_by_place(first, second, *axis.node))
                retire_unless_kept(*implied);
            if (visited_
                    .insert(unordered_key(place_label(first), place_label(second), axis.node->rigid_label))
                    .second)
                reached_.push_back({&first, &second, axis.node});
        }
    }

    /// False when what makes it an image has been retired meanwhile.
    bool keep(const mirror_image &image) {
        if (!image.reason)
            return true;
        const auto grounds = mirrors_.grounds_of(*image.reason);
        for (d_node *ground : grounds)
            kept_.insert(ground);
        return !grounds.empty();
    }

    static int place_label(const g_node &geometry) {
        return geometry.is_point_or_circle() ? -geometry.centre_label : geometry.rigid_label;
    }

    mirror_map &mirrors_;
    visited_set<d_node> kept_; ///< incidences, and the first spokes of symmetries
    label_set visited_;
    std::vector<mirrored_triple> reached_;
};

} // namespace

bool derive_symmetry_consequences(mirror_map &mirrors, const symmetry &given) {
    return !share_place(given.first, given.second) &&
           add_consequences(mirrors, {&given.first, &given.second, &given.axis});
}

void prune_symmetry_consequences(mirror_map &mirrors) {
    // The latest first: what the rules have derived then goes while all that it was derived from stands.
    mirrors.for_each([&](const symmetry &each) {
        implied_symmetry_walk back(mirrors);
        return each.hub.owner_d_node()->is_internal() &&
               (back.retire_for_its_image(each) || back.retire_for_mirrored_axes(each));
    });
    mirrors.for_each([&](const symmetry &each) {
        if (!share_place(each.first, each.second))
            implied_symmetry_walk(mirrors).run(each);
        return false;
    });
}

} // namespace sketch_solver
