#pragma once

#include "engine/base/small_array.h"
#include "engine/nodes/sets/set_node.h"

namespace sketch_solver {

/// Whether a body can hang on this geometry alone. With `keeps_direction` the body's direction is settled
/// elsewhere, which only a geometry without a direction allows.
bool is_anchor_kind(const g_node &geometry, bool keeps_direction);

/// Whether one computed connection can tie these two geometries together, so that a body can hang on them.
bool is_anchor_pair(const g_node &first, const g_node &second, bool keeps_direction);

/// The same for two geometries of which no value may be left to an iteration.
bool pair_placeable(const g_node &first, const g_node &second, bool keeps_direction);

/// Two members of one set hold it in the same way: at one position, or by one line.
bool is_same_anchor(const g_node &first, const g_node &second);

/// Whether the set has to be held by this member: it is fixed, or a connection from outside constrains it.
/// With `keeps_direction` angular connections do not count.
bool is_anchor(const g_node &member, bool keeps_direction);

/// What the enabled connections on the members of a set ask of it.
struct anchor_census {
    /// May stop at the third anchor of a rigid set, and may reorder the members.
    explicit anchor_census(set_node &set);

    /// Something has to be taken out of the graph before the set can; the counts are then incomplete.
    bool is_blocked = false;

    /// Anchors that are the same count once; the first two are remembered.
    small_array<g_node *, 2> anchors;
    int anchor_count = 0;
    int held_anchors = 0;
    /// The second anchor is a line that only angular connections reach.
    bool second_is_angular = false;
    /// A circle or a curve is among the anchors, so that they feel the scale.
    bool has_sized_anchor = false;
    /// A connection ends on a fixed member, or asks more of a member than it has freedoms.
    bool has_overloaded_member = false;

    /// By connections that are neither angular nor about a size.
    int freedoms_taken = 0;
    int scale_constraints = 0;
    int angular = 0;
    /// Of those, the ones that would not leave the set with an anchor.
    int angular_left = 0;

private:
    void count_member(const set_node &set, g_node &member);
    bool count_link(const set_node &set, const link_end &end, int &member_freedoms);
    void add_anchor(g_node &member);
    void recount_angular(const set_node &set);
};

} // namespace sketch_solver
