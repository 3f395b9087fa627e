#pragma once

#include "engine/base/evaluation_state.h"
#include "engine/base/vector2.h"
#include "engine/graph/connector.h"
#include "engine/graph/link_end.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/graph/values/dimension_value_access.h"

#include <array>
#include <initializer_list>
#include <memory>
#include <optional>
#include <vector>

namespace sketch_solver {

class hub_node;
class p_node;
class value_node;

/// Bits of `d_node::flags`.
enum d_node_flag : unsigned {
    D_IDENTITY_LINK = 1,    ///< a COINCIDENT between geometries of one kind: they are the same geometry
    D_OUT_OF_PLAY = 2,      ///< takes no freedoms and is never retired, as between fixed geometry
    D_PARAMETER_NODES = 8,  ///< parameter nodes hang on its ends
    D_OFFSET_FAMILY = 16,   ///< both ends are offsets of one curve, or that curve
    D_PARAMETER_LINKS = 32, ///< its parameter nodes share their parameter with others
    D_HELP_UNKNOWN = 64,    ///< its help parameter is an unknown
    D_HELP_PARAMETER = 128, ///< its value is a help parameter
    D_POSITION_PAIR = 256,  ///< fixes the position of one end relative to the other
    D_INCREMENTAL = 512,    ///< takes part in the running incremental evaluation
};

/// What two joined geometries have in common: bit numbers in `d_node::aspects`, and answers of `pair_class`.
enum connection_aspect : int {
    ASPECT_LINE_DISTANCE = 0,
    ASPECT_POSITION = 1,
    ASPECT_IDENTITY = 2,
    ASPECT_DIRECTION = 3,
    ASPECT_RADIUS = 4,
    ASPECT_MAJOR_RADIUS = 5,
    ASPECT_MINOR_RADIUS = 6,
    ASPECT_NONE = 7,
};

/// What glues geometries into a group that is placed as one.
enum group_variant : int {
    VARIANT_CENTRE = 0,
    VARIANT_IDENTITY = 1,
    VARIANT_DISPLACEMENT = 2,
    VARIANT_LINE_DISTANCE = 3,
    VARIANT_OFFSET = 4,
    VARIANT_NONE = 5,
};

/// Answer of `d_node::query_ends`.
enum ends_relation : int {
    ENDS_UNRELATED = 0,
    ENDS_IN_ONE_GROUP = 1,
    ENDS_MAY_BE_DISPLACED = 2, ///< VARIANT_DISPLACEMENT only: they could be glued, but not by their labels
};

/// How free the geometries of a constraint are to move relative to each other.
enum fixedness : int {
    FIXEDNESS_ONE_SET = 0, ///< all members of one set
    FIXEDNESS_FIXED = 1,   ///< all fixed
    FIXEDNESS_FROZEN = 2,  ///< all held, one of them only frozen
    FIXEDNESS_FREE = 3,
};

/// Which help points choose between the solutions of a dimension.
enum help_choice_code : int {
    HELP_CHOICE_NONE = 0,
    HELP_CHOICE_ONE_SIDE = 1,  ///< one help point, which only picks the near or the far side
    HELP_CHOICE_TWO_SIDES = 2, ///< a help point on each of two circles
    HELP_CHOICE_GENERAL = 3,
};

/// The value that placement has to reach: between centres and lines, with the radii already accounted for.
struct placement_target {
    dimension_type_code measure_type;
    double value;
};

/// Sorts of dimension types.
bool is_angular_type(dimension_type_code type);
bool is_dimension_like(dimension_type_code type);

/// A constraint between two geometries: a dimension or logical constraint of the application, or a connection
/// that the engine adds while it solves.
///
/// It has one link end on each geometry. Solving may move these to other nodes; `end_node_1` and `end_node_2`
/// remember where they belong, `first_end_node` and `second_end_node` tell where they are.
class d_node : public connector {
public:
    /// Joins the front of `owner` and of both geometries' links. `record` holds the value of a connection
    /// that the engine makes; `application` is the application's dimension. Both may be null.
    d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second, node_list *owner,
           dimension_type_code dimension_type, void *application = nullptr);

    /// For a connection of the engine that has no value.
    d_node(g_node &first, g_node &second, node_list *owner, dimension_type_code dimension_type);

    /// Erases the dimension, and tells the application when it is one of its own.
    void remove() override;

    unsigned flags = 0;   ///< `d_node_flag`s
    unsigned aspects = 0; ///< one bit for each `connection_aspect`
    int freedoms_taken = 0;

    g_node *end_node_1;
    g_node *end_node_2;
    /// Of these two, the one that is not `end`.
    g_node *opposite(const g_node &end) const { return end_node_1 == &end ? end_node_2 : end_node_1; }

    /// The connection that took over from this one in the running evaluation, if any.
    d_node *replaced_by = nullptr;
    /// Those of its ends, in no order, which it owns; a fixed link only names the one that it holds. See
    /// p_node.h.
    std::array<p_node *, 2> parameter_nodes{};

    // --- Ends ---

    link_end *second_end() const { return first_end->partner_end(); }
    g_node *first_end_node() const { return first_end->owner_node(); }
    g_node *second_end_node() const { return first_end->far_node(); }

    /// Null when `end` is at neither end.
    g_node *other_end_node(const g_node *end) const;

    bool joins_same_nodes(const d_node &other) const;

    void disable_ends();
    void enable_ends();

    /// Both link ends are disabled, respectively enabled. A connection that places a geometry is neither:
    /// only its end on that geometry stays enabled.
    bool is_retired() const { return first_end->is_disabled() && second_end()->is_disabled(); }
    bool is_fully_enabled() const { return first_end->is_enabled() && second_end()->is_enabled(); }

    void move_first_end(g_node &target);
    void move_second_end(g_node &target);

    /// Moves the link end that is on `from`; nothing when neither is.
    void move_end(const g_node &from, g_node &target);

    /// Makes `new_node` the geometry that the dimension belongs to in place of `old_node`. Moves no link end.
    virtual void refresh_after_change(const g_node *old_node, g_node *new_node);

    /// The end of the chain of `replaced_by`.
    d_node *representative();
    const d_node *representative() const { return const_cast<d_node *>(this)->representative(); }

    // --- Classification ---

    using connector::as_d_node;
    d_node *as_d_node() final { return this; }
    bool is_internal() const final;
    int compare_to(const node &other) const override;

    bool has_flag(d_node_flag flag) const { return (flags & flag) != 0; }
    bool is_identity_link() const { return has_flag(D_IDENTITY_LINK); }
    bool is_out_of_play() const { return has_flag(D_OUT_OF_PLAY); }
    bool has_aspect(connection_aspect aspect) const { return (aspects >> aspect & 1u) != 0; }

    /// Sets D_IDENTITY_LINK of a COINCIDENT from the kinds of its present ends.
    void set_like_geometry_flag();

    /// GRX_ANGLE for all that relate directions, GRX_DISTANCE for all kinds of contact, else the type itself.
    dimension_type_code measure_type() const;

    /// ANGLE, PARALLEL, PERPENDICULAR, and a spoke that only relates directions.
    virtual bool is_angular_type() const;

    /// Carries a value, as opposed to a logical constraint.
    bool is_dimension_like() const { return sketch_solver::is_dimension_like(type); }
    bool is_constraint_like() const { return !is_dimension_like(); }

    /// A logical constraint between exactly two geometries.
    bool is_pure_relation() const;

    bool is_concentric_like() const;
    bool is_equal_radius_like() const;
    bool is_parallel_or_coincident() const { return type == GRX_PARALLEL || type == GRX_COINCIDENT; }

    /// Holds two lines at a distance, possibly zero, and so makes them parallel.
    bool is_line_pair_distance() const;

    /// The same with a value that is no unknown, so that the two lines move as one body.
    bool is_known_line_distance() const;

    /// Its ends are offsets of each other: concentric, parallel or identical.
    bool is_parallel_like() const;

    /// An identity link or a CONCENTRIC between points, lines and circles.
    bool simple_identity_or_concentric() const;

    connection_aspect pair_class() const;

    /// Whether this connection glues its ends into a group of the variant.
    bool query(group_variant variant) const;

    /// Whether the labels of its ends say that they are in one group of the variant.
    ends_relation query_ends(group_variant variant) const;

    /// `circle` is a circle, and the connection constrains its centre and not its rim.
    virtual bool acts_on_centre(const g_node &circle) const;

    /// Needs no solving: it lies between fixed geometry, inside a set, or others carry it.
    bool is_settled() const;

    /// Another PARALLEL between the same two nodes, or null.
    d_node *parallel_twin() const { return twin_of_type(GRX_PARALLEL); }

    /// Another DEPENDENCE joins the same two nodes.
    bool has_dependence_twin() const { return twin_of_type(GRX_DEPENDENCE) != nullptr; }

    /// Other connections already fix what this one measures: its ends are identical, touch, or cross.
    virtual bool has_companion() const;

    /// The logical constraints between the first end and the second or what is identical to it.
    std::vector<d_node *> parallel_constraints() const;

    /// Has a fixed value, and its ends are not one and the same place.
    bool crosses_sets() const;

    /// A translation along `direction` leaves it satisfied: it is angular, or it ends on such a line.
    bool is_parallel_to(vector2 direction) const;

    /// `circle` is a circle at one of its ends, on whose rim the last solve had a side to choose.
    bool is_failed_circle_link(const g_node &circle) const;

    /// The drag constraint, which the numeric solver minimises and does not enforce.
    virtual bool always_satisfied() const { return false; }

    // --- Sets and fixed geometry ---

    virtual fixedness fixedness_class() const;

    /// It joins two members of one set.
    bool ends_in_one_set() const;

    /// As `ends_in_one_set`, for all geometries that the constraint involves.
    virtual bool both_in_one_set() const { return ends_in_one_set(); }

    /// Computes its value between members of one set, and scaling the set cannot change that value.
    bool within_one_set() const;
    bool computed_within_one_set() const;

    // --- Values ---

    /// The required value.
    double value() const;

    /// None when the value is not known (yet).
    virtual std::optional<placement_target> placement_value() const;

    /// For a displacement: the vector from the first end to the second, or back when `reversed`.
    virtual vector2 target_vector(bool reversed) const;

    /// The value access whose side code placement has to follow.
    virtual dimension_value_access *measuring_access() const { return access.get(); }

    std::optional<double> current_value() const override;

    /// What `check_satisfied` compares: the value of a dimension, the error of a logical constraint. With
    /// `near_required` a distance that can have its required value at its help points answers that value.
    /// None for the types that have no single measure.
    std::optional<double> measure(bool near_required) const;

    /// Along what a DISTANCE is measured; not directed for every other type.
    measuring_direction distance_direction() const;

    void update_value_access(bool with_direction) override;
    bool has_no_fixed_value() const override;
    bool value_link_determined() const override;
    bool check_satisfied(check_stage stage = CHECK_USE_STORED_VALUE,
                         check_level level = CHECK_QUIETLY) const final;

    // --- Chirality and help points ---

    /// The side code of the ends as they were drawn; 0 when unknown.
    side_code chirality() const { return chirality_; }
    void set_chirality(side_code code) { chirality_ = code; }
    void record_chirality();
    void choose_help();

    /// The side code carries the signs of the radii directly.
    bool chirality_flag() const;

    /// Flips bit `bit` of the side code, and notes the flip for the first (bit 0) or the second end.
    void toggle_chirality_bit(int bit);

    /// Asks for the other side of the circle at `end`, or with null for the mirrored solution.
    void flip_chirality_at(const g_node *end);

    help_choice_code help_choice() const { return help_choice_; }

    /// What the kinds of the ends and their help points alone say, whatever the chirality.
    help_choice_code help_case() const;

    /// Moves the help points to where the dimension acts on the solved geometry.
    virtual void update_help_points();

    /// Where the dimension touches `end`; none when there is no such point.
    std::optional<vector2> help_point_on(const g_node &end) const;

    // --- One evaluation ---

    void begin_evaluation() override;

    /// Brings the connection into solving: enabled, UNRESOLVED, with sides, chirality and aspects recorded.
    virtual void prepare();

    void prepare_freedoms();

    /// Whether held geometry still lies as the plan has taken for granted on account of this connection.
    virtual bool premise_holds() const {
        return !is_out_of_play() || !is_pure_relation() || check_satisfied();
    }

    /// Brings a retired connection back: enabled and UNRESOLVED.
    void reactivate();

    /// Gets ready to be solved again in `stage`, as does `clear_failure`: lets go of the help points.
    void release_after_solve(solve_stage stage);

    /// Adds to `internal_connections` the PARALLEL that a distance between two lines implies, unless there is
    /// one. Lines that are labelled parallel get it only with `even_if_labelled`. Answers whether it did.
    bool add_parallel_for_lines(node_list &internal_connections, bool even_if_labelled);

    void restore_ends() override;
    bool retire(node_status final_state) override;
    void prune() override;
    void prune_and_refile(node_list &waiting);
    void place() override;
    void settle(node_status final_state) override;
    void settle_value_link() override;
    void refile_ends(node_list &waiting) override;
    constraint_record *cluster_record() const override;
    void detach_outside(const numeric_cluster &cluster) override;
    void refile_outside(const numeric_cluster &cluster, node_list &waiting) override;
    void visit_ends(node_functor &functor) override;
    void collect_component(component_collector &collector) override;

    /// Called on each of its connections by a geometry's `disable_links` and `enable_links`.
    virtual void disable_hook() {}
    virtual void enable_hook() {}

    /// A PRUNED or REDUNDANT connection takes over a failure of what implies it.
    void settle_pruned_state();

    /// A connection that was never solved for takes its public status from what surrounds it.
    void merge_status_from_ends();

    // --- Trial dimensions ---

    /// Joins these geometries, in this order, with the value of `other`. `third` is for three-geometry types.
    bool matches_dimension(const dimension_value_access &other, const g_node *first, const g_node *second,
                           const g_node *third = nullptr) const;

    // --- Enquiries ---

    /// The application's geometries that the dimension involves, each once.
    std::vector<g_node *> g_of_d() const;

    // --- Shared values (EQUAL_DISTANCE) ---
    // Distances that are to be the same, whatever they are, hang on one node of the engine's own.

    /// The second pair of an EQUAL_DISTANCE.
    virtual g_node *pair_2_first() const { return nullptr; }
    virtual g_node *pair_2_second() const { return nullptr; }

    /// The third link end of a connection that takes its value from such a node, on which it stands; else
    /// null.
    virtual link_end *value_node_link() const { return nullptr; }

    /// The node itself. The EQUAL_DISTANCE that it serves answers it too, and has no link to it.
    virtual sketch_solver::value_node *value_node() const;

    bool is_shared_distance() const { return type == GRX_DISTANCE && value_node_link() != nullptr; }

    /// The number of that node, by which connections of one value are known; 0 when the value is not shared.
    int value_node_serial() const;

    // --- Constraints over three geometries (SYMMETRIC, MIDPOINT) and their spokes ---

    /// The axis or the middle: answered by the constraint itself and by each of its spokes.
    virtual g_node *third_geometry() const { return nullptr; }

    /// The hub of a spoke; null for every other connection, the constraint itself included.
    virtual hub_node *hub_of() const { return nullptr; }

    /// The geometries at the three spokes of a spoke's hub; null when this is no spoke.
    g_node *hub_first_geometry() const;
    g_node *hub_second_geometry() const;
    g_node *hub_third_geometry() const;

    /// The hub's second geometry for its first and the reverse; null for any other node or for no spoke.
    g_node *other_node_of(const g_node *end) const;

    /// The value access of the constraint that a spoke serves, which keeps its side code; else its own.
    virtual dimension_value_access *relation_access() const { return access.get(); }

    /// What a spoke's hub still relates; false for other connections.
    bool needs_direction_test() const;
    bool needs_position_test() const;

    /// Drop a part of a spoke's constraint that others imply; false when there was none to drop.
    bool release_directions();
    bool release_positions();
    bool release_by_kind();

    // --- Computed connections ---

    /// The next connection of the ring that shares a computed value; null for other connections.
    virtual d_node *ring_next() const { return nullptr; }

    /// A computed connection that still takes part in solving.
    virtual bool is_active_member() const { return false; }

    /// A computed PERPENDICULAR whose right angle follows from relations on the other side of the split.
    virtual bool is_implied_perpendicular() const { return false; }

protected:
    /// The dimension outlives an evaluation, so its geometries list it among their references. Those of any
    /// other connection may be gone before it is.
    bool is_referenced() const;

    /// Other connections have been made to carry this one: it leaves the evaluation as REDUNDANT.
    void step_aside() {
        disable_ends();
        set_state(REDUNDANT);
    }

private:
    bool ends_cannot_move() const final { return fixedness_class() != FIXEDNESS_FREE; }
    d_node *twin_of_type(dimension_type_code twin_type) const;
    void classify_ends();
    void compute_aspects();
    std::optional<double> measure_near(std::optional<double> required) const;
    double value_to_check(check_stage stage) const;
    bool has_required_measure(check_stage stage) const;
    bool holds(check_stage stage) const;

    side_code chirality_ = 0;
    help_choice_code help_choice_ = HELP_CHOICE_NONE;
};

/// How free these geometries are relative to each other. With `rigid_sets_only`, as for lengths, members of a
/// scalable set do not count as being in a set.
fixedness fixedness_of(std::initializer_list<const g_node *> geometries, bool rigid_sets_only = false);

} // namespace sketch_solver
