#include "engine/graph/node_labels.h"

#include "engine/base/resolution_context.h"
#include "engine/base/small_array.h"
#include "engine/base/solving_context.h"
#include "engine/graph/d_node.h"
#include "engine/graph/list_traversals.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/link_walk.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace sketch_solver {

namespace {

using label_field = int g_node::*;

/// The label that connections of the type spread; null when they spread none.
label_field field_of(dimension_type_code type) {
    switch (type) {
    case GRX_IDENTICAL:
        return &g_node::rigid_label;
    case GRX_PARALLEL:
        return &g_node::direction_label;
    case GRX_CONCENTRIC:
        return &g_node::centre_label;
    case GRX_EQUAL_RADIUS:
    case GRX_EQUAL_MAJOR_RADIUS:
        return &g_node::radius_label;
    case GRX_EQUAL_MINOR_RADIUS:
        return &g_node::extra_label;
    default:
        return nullptr;
    }
}

/// A size that fixed geometries may share without any connection between them.
struct size_relation {
    dimension_type_code relation;
    dimension_type_code dimension;
    geometry_type_code kind;
};

constexpr std::array<size_relation, 3> size_relations{{
    {GRX_EQUAL_RADIUS, GRX_RADIUS, GRX_CIRCLE},
    {GRX_EQUAL_MAJOR_RADIUS, GRX_MAJOR_RADIUS, GRX_ELLIPSE},
    {GRX_EQUAL_MINOR_RADIUS, GRX_MINOR_RADIUS, GRX_ELLIPSE},
}};

/// The set in which a geometry keeps its place; null when that is the plane.
const g_node *frame_of(const g_node &geometry) {
    return geometry.effective_fix_state() == FIX_FIXED ? nullptr : geometry.containing_set();
}

/// An equality of sizes that a rigid set has given to one end, and that nothing can change at the other.
bool holds_by_rigidity(const d_node &connection) {
    const g_node &first = *connection.first_end_node(), &second = *connection.second_end_node();
    const auto has_given_size = [](const g_node &end) {
        return end.in_rigid_set() || end.is_plainly_fixed();
    };
    return connection.is_equal_radius_like() && (first.in_rigid_set() || second.in_rigid_set()) &&
           has_given_size(first) && has_given_size(second) && connection.check_satisfied();
}

/// Spreads one label, depth first in the order of the link lists, over the connections that state a relation:
/// GRX_IDENTICAL, GRX_PARALLEL (with PERPENDICULAR), GRX_CONCENTRIC, or an equality of sizes. A connection
/// that leads to geometry which has the label already is redundant, and is dropped.
///
/// Some geometries share the label whatever these connections say: identical ones, and held ones between
/// which the engine has found the relation. They get it as soon as the first of them does and are *pending*
/// until the walk enters them, so that of two reasons for a label it is the application's connection that is
/// dropped.
class label_walk {
public:
    /// `counters` may be null for GRX_IDENTICAL.
    label_walk(dimension_type_code relation, label_pass pass, label_counters *counters)
        : relation_(relation), field_(field_of(relation)), pass_(pass), counters_(counters) {}

    void run(g_node &start, int label, const d_node *via) {
        arrive(start, label, via);
        while (!steps_.empty()) {
            const step next = steps_.back();
            steps_.pop_back();
            if (next.end)
                follow(*next.end);
            else if (pending_.is_on(*next.pending))
                enter(*next.pending, nullptr);
        }
    }

private:
    /// A link end to follow, or else a pending geometry to enter.
    struct step {
        link_end *end;
        g_node *pending;
    };

    /// The sign with which a connection that states the relation passes the label on; 0 for any other.
    int stated_sign(const link_end &end) const {
        if (relation_ == GRX_IDENTICAL)
            return is_identity_link(end) ? 1 : 0;
        if (relation_ == GRX_PARALLEL && end.type() == GRX_PERPENDICULAR)
            return -1;
        return end.type() == relation_ ? 1 : 0;
    }

    /// Identical geometries share every label, but the direction of coincident lines is a connection of its
    /// own.
    bool passes_by_identity(const link_end &end) const {
        return relation_ != GRX_IDENTICAL && is_identity_link(end) &&
               !(relation_ == GRX_PARALLEL && end.owner_node()->is_line());
    }

    bool may_pass_on(const g_node &geometry) const {
        return geometry.may_have_link(relation_, GRX_COINCIDENT) ||
               (relation_ == GRX_PARALLEL && geometry.may_have_link(GRX_PERPENDICULAR));
    }

    /// The same sign for a connection that is never the one to drop.
    int given_sign(const link_end &end) const {
        if (passes_by_identity(end))
            return 1;
        const int sign = stated_sign(end);
        return sign != 0 && end.dimension()->is_out_of_play() && !end.dimension()->is_equal_radius_like()
                   ? sign
                   : 0;
    }

    /// Only rigid labels are overwritten: two groups that an identity link joins become one.
    bool takes(const g_node &geometry, int label) const {
        return relation_ == GRX_IDENTICAL ? geometry.*field_ != label : geometry.*field_ == 0;
    }

    void assign(g_node &geometry, int label) {
        geometry.*field_ = label;
        if (relation_ != GRX_PARALLEL)
            return;
        if (label < 0)
            counters_->met_perpendicular = true;
        if (geometry.is_line() && (geometry.is_plainly_fixed() || geometry.in_rigid_set()))
            counters_->alike[frame_of(geometry)].lines_by_direction[label].push_back(&geometry);
    }

    void arrive(g_node &geometry, int label, const d_node *via) {
        assign(geometry, label);
        if (pass_ == LABEL_IN_PLAY)
            label_given_partners(geometry);
        enter(geometry, via);
    }

    /// Labels all that is given to share the label of `origin`, and leaves it pending.
    void label_given_partners(g_node &origin) {
        const int first_new = steps_.size();
        const auto add = [this](g_node &partner, int label) {
            assign(partner, label);
            pending_.set(partner);
            steps_.push_back({nullptr, &partner});
        };
        const auto spread_from = [&](const g_node &geometry) {
            if (may_pass_on(geometry))
                for (const link_end *end : geometry.links.enabled())
                    if (const int label = given_sign(*end) * (geometry.*field_);
                        label && takes(*end->far_node(), label))
                        add(*end->far_node(), label);
            for (g_node *twin : take_of_same_size(geometry))
                add(*twin, geometry.*field_);
        };

        spread_from(origin);
        for (int index = first_new; index < steps_.size(); ++index)
            spread_from(*steps_[index].pending);
        std::reverse(steps_.begin() + first_new, steps_.end());
    }

    /// The unlabelled geometries that cannot but keep the size of `geometry`: fixed ones if it is fixed, or
    /// else the connected members of its set.
    std::vector<g_node *> take_of_same_size(const g_node &geometry) {
        const auto size = std::ranges::find(size_relations, relation_, &size_relation::relation);
        const g_node *set = geometry.is_plainly_fixed() ? nullptr : geometry.containing_set();
        if (size == size_relations.end() || !(set || geometry.is_plainly_fixed()))
            return {};
        const auto size_of = [&](const g_node &sized) {
            return *radius_value_of(size->dimension, *sized.shape);
        };

        auto &unlabelled = counters_->alike[set].unlabelled_by_size[size - size_relations.begin()];
        if (!unlabelled) {
            unlabelled.emplace();
            const g_node *top = !set && geometry.containing_set() ? geometry.containing_set() : &geometry;
            for_each_node(*top->owner(), [&](g_node &other) {
                if (other.kind() == size->kind &&
                    (set ? other.links.active() > 0 : other.is_plainly_fixed()) &&
                    std::isfinite(size_of(other)))
                    unlabelled->emplace(size_of(other), &other);
            });
        }

        std::vector<g_node *> twins;
        const double own = size_of(geometry);
        auto candidate = unlabelled->upper_bound(own - linear_resolution());
        while (candidate != unlabelled->end() && candidate->first < own + linear_resolution()) {
            if (candidate->second->*field_ == 0)
                twins.push_back(candidate->second);
            candidate = unlabelled->erase(candidate);
        }
        return twins;
    }

    /// Schedules the links of a labelled geometry; ahead of them, the partners that are held with it.
    void enter(g_node &geometry, const d_node *via) {
        pending_.clear(geometry);
        if (!may_pass_on(geometry))
            return;
        const int first_new = steps_.size();
        if (pass_ == LABEL_IN_PLAY && geometry.is_held())
            for (const link_end *end : geometry.links.enabled())
                if (given_sign(*end) != 0 && pending_.is_on(*end->far_node()))
                    steps_.push_back({nullptr, end->far_node()});

        for (link_end *end : geometry.links.enabled()) {
            if ((stated_sign(*end) != 0 || passes_by_identity(*end)) && end->connection() != via &&
                end->dimension()->is_out_of_play() == (pass_ == LABEL_OUT_OF_PLAY))
                steps_.push_back({end, nullptr});
        }
        std::reverse(steps_.begin() + first_new, steps_.end());
    }

    void follow(link_end &end) {
        if (end.is_disabled())
            return; // Dropped from its other end since it was scheduled.
        d_node &connection = *end.dimension();
        g_node &near = *end.owner_node();
        g_node &far = *end.far_node();
        const int sign = stated_sign(end);
        const int label = sign < 0 ? -(near.*field_) : near.*field_;

        if (sign != 0 && far.*field_ != label && holds_by_rigidity(connection))
            drop_redundant(connection);
        if (takes(far, label))
            arrive(far, label, &connection);
        else if (sign == 0 && pending_.is_on(far))
            enter(far, &connection);
        else if (sign != 0 && far.*field_ == label)
            drop_redundant(connection);
        else if (sign != 0 && relation_ == GRX_PARALLEL)
            note_conflict(near, label, far.*field_);
    }

    void drop_redundant(d_node &connection) const {
        if (pass_ == LABEL_OUT_OF_PLAY) {
            connection.disable_ends();
            return;
        }
        connection.retire(PRUNED);
        if (connection.is_equal_radius_like() && connection.first_end_node()->is_plainly_fixed() &&
            connection.second_end_node()->is_plainly_fixed())
            connection.set_state(NOT_RESOLVABLE);
    }

    static void note_conflict(g_node &geometry, int wanted, int found) {
        set_solve_state(geometry, NOT_RESOLVABLE);
        current_solving_context().conflicts.add_unique(wanted, found);
    }

    dimension_type_code relation_;
    label_field field_;
    label_pass pass_;
    label_counters *counters_;
    visit_mark pending_;
    small_array<step, 32> steps_;
};

/// Starts a new class at `geometry` unless it is in one.
void label_class(g_node &geometry, dimension_type_code relation, int &next_label, label_counters &counters,
                 label_pass pass) {
    if (geometry.label(relation) == 0)
        label_walk(relation, pass, &counters).run(geometry, next_label++, nullptr);
}

/// The same for the lines whose distance from `line` is known: from a dimension, or because both are
/// fixed or in one set.
void label_line_distance_group(g_node &line, label_counters &counters) {
    if (line.extra_label != 0)
        return;
    const int label = counters.next_radius++;
    ptr_stack<g_node> waiting;
    const auto reach = [&](g_node &other) {
        if (std::exchange(other.extra_label, label) != label)
            waiting.push(&other);
    };

    reach(line);
    while (const g_node *reached = waiting.pop()) {
        if (reached->is_plainly_fixed() || reached->in_rigid_set())
            if (const auto parallel =
                    counters.alike[frame_of(*reached)].lines_by_direction.extract(reached->direction_label))
                for (g_node *other : parallel.mapped())
                    if (other->extra_label == 0)
                        reach(*other);
        for (const link_end *end : reached->links.enabled())
            if (measure_type(end->type()) == GRX_DISTANCE && end->dimension()->is_known_line_distance())
                reach(*end->far_node());
    }
}

bool depends_on_unlabelled(const g_node &geometry) {
    for (const link_end *end : geometry.links.enabled())
        if (end->type() == GRX_DEPENDENCE && end->far_node()->rigid_label == 0)
            return true;
    return false;
}

/// Labels the identity group of `start` if none of its members waits for other geometry; else changes
/// nothing.
bool label_identity_group(g_node &start, int label) {
    visited_set<g_node> group;
    group.insert(&start);
    for (int index = 0; index < group.size(); ++index) {
        if (depends_on_unlabelled(*group[index]))
            return false;
        for (const link_end *end : group[index]->links.enabled())
            if (is_identity_link(*end))
                group.insert(end->far_node());
    }
    return label_rigid_group(start, label, LABEL_IN_PLAY);
}

} // namespace

// ---- The walks ----

bool label_rigid_group(g_node &geometry, int label, label_pass pass, const d_node *via) {
    if (label <= 0 || geometry.rigid_label == label || (!via && geometry.rigid_label != 0))
        return false;
    label_walk(GRX_IDENTICAL, pass, nullptr).run(geometry, label, via);
    return true;
}

int assign_rigid_labels(g_node &geometry, int label, label_pass pass) {
    if (geometry.is_auxiliary_node()) {
        geometry.rigid_label = AUXILIARY_LABEL;
        return label;
    }
    if (!geometry.is_parametric_or_spline() && !geometry.is_set_node())
        return label_rigid_group(geometry, label, pass) ? label + 1 : label;

    geometry.rigid_label = label++;
    if (const node_list *members = geometry.member_list())
        for (g_node *member : members->members<g_node>())
            label = assign_rigid_labels(*member, label, pass);
    return label;
}

int label_rigid_groups_with_dependences(std::vector<g_node *> geometries, int label) {
    std::vector<g_node *> postponed;
    std::ranges::reverse(geometries);
    for (int label_before = 0; label != label_before;) {
        label_before = label;
        for (g_node *geometry : geometries) {
            if (geometry->rigid_label != 0)
                continue;
            if (label_identity_group(*geometry, label))
                ++label;
            else
                postponed.push_back(geometry);
        }
        geometries = std::exchange(postponed, {});
    }
    // What is left depends on itself in a circle.
    for (g_node *geometry : geometries)
        geometry->rigid_label = label++;
    return label;
}

void assign_labels(g_node &geometry, label_counters &counters, label_pass pass, bool include_unlinked) {
    if (geometry.is_set_node()) {
        geometry.direction_label = counters.next_class++;
        geometry.centre_label = counters.next_class++;
        if (const node_list *members = geometry.member_list())
            for (g_node *member : members->members<g_node>())
                if (include_unlinked || member->links.active() > 0 || member->is_plainly_fixed())
                    assign_labels(*member, counters, pass, include_unlinked);
        return;
    }

    if (geometry.has_direction_kind())
        label_class(geometry, GRX_PARALLEL, counters.next_class, counters, pass);
    if (geometry.has_position_kind())
        label_class(geometry, GRX_CONCENTRIC, counters.next_class, counters, pass);

    if (geometry.is_line()) {
        label_line_distance_group(geometry, counters);
    } else if (geometry.is_circle_kind()) {
        label_class(geometry, GRX_EQUAL_RADIUS, counters.next_radius, counters, pass);
    } else if (geometry.kind() == GRX_ELLIPSE) {
        label_class(geometry, GRX_EQUAL_MAJOR_RADIUS, counters.next_radius, counters, pass);
        label_class(geometry, GRX_EQUAL_MINOR_RADIUS, counters.next_radius, counters, pass);
    }
}

// ---- What the labels say ----

int g_node::label(dimension_type_code type) const {
    const label_field field = field_of(type);
    return field ? this->*field : 0;
}

bool g_node::same_geometry(const g_node &other) const {
    if (folded_kind() != other.folded_kind())
        return false;
    if (is_point() || is_circle_kind())
        return same_position_label(other);
    if (is_kind(GRX_LINE, GRX_ELLIPSE))
        return same_set(other);
    return this == &other && (is_ellipse_like() || is_set_node());
}

bool g_node::same_class_for_kind(const g_node &other) const {
    return folded_kind() == other.folded_kind() && defining_label() != 0 &&
           defining_label() == other.defining_label();
}

bool g_node::same_label(const g_node &other, group_variant variant) const {
    switch (variant) {
    case VARIANT_CENTRE:
    case VARIANT_DISPLACEMENT:
        return same_position_label(other);
    case VARIANT_IDENTITY:
        return same_set(other);
    case VARIANT_LINE_DISTANCE:
        return same_extra_label(other);
    case VARIANT_OFFSET:
        return same_set(other) || same_offset_base(*shape, *other.shape);
    default:
        return false;
    }
}

bool g_node::relation_implied(const g_node &other, dimension_type_code type) const {
    switch (type) {
    case GRX_CONCENTRIC:
        return same_position_label(other);
    case GRX_PARALLEL:
        return same_direction_label(other);
    case GRX_PERPENDICULAR:
        return opposite_direction_label(other);
    default:
        return false;
    }
}

int g_node::defining_label() const {
    if (is_point() || is_circle_kind() || kind() == GRX_CIRCULAR_PATTERN)
        return centre_label;
    return is_kind(GRX_LINE, GRX_LINEAR_PATTERN) ? direction_label : 0;
}

} // namespace sketch_solver
