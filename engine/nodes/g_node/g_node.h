#pragma once

#include "engine/base/evaluation_state.h"
#include "engine/base/one_byte.h"
#include "engine/base/operation_codes.h"
#include "engine/base/placement_level.h"
#include "engine/base/pooled.h"
#include "engine/base/ptr_stack.h"
#include "engine/base/status_codes.h"
#include "engine/base/type_codes.h"
#include "engine/base/undo_memory.h"
#include "engine/graph/link_end.h"
#include "engine/graph/node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/drag/drag_record.h"
#include "engine/nodes/g_node/fix_state.h"
#include "engine/nodes/g_node/reference_record.h"
#include "engine/nodes/planning/local_codes.h"
#include "engine/nodes/shapes/solve_geometry.h"
#include "engine/placement/geometry/application_place.h"

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace sketch_solver {

struct bounding_box;
class circular_pattern_node;
class component_collector;
class connector;
class cyclic_counter;
class d3_hub_node;
class d4_value_node;
class d_node;
class hub_node;
class linear_pattern_node;
class node_functor;
class graph_contents;
class numeric_cluster;
class p_node;
class pattern_node;
class r_node;
class rigid_proxy_node;
class shape_follower;
class spline_g_node;
class symmetric_hub_node;
class v_node;
class value_node;
struct member_record;
enum connection_aspect : int;
enum group_variant : int;

/// Bits of `g_node::state_flags`.
enum g_node_flag : int {
    G_SCALE_DEPENDENT = 1, ///< the last solve moved it, so a drag must solve it again
    G_DIAGNOSE = 4,        ///< the trial solve placed it, so a failure can be explained
    G_INCREMENTAL = 8,
    G_SEARCH_POSTPONED = 16, ///< its classification was cut short, see `search_budget`
    G_IN_LOOSE_RING = 32,    ///< see `mark_loose_rings`
};

/// What kind of group placed a node.
enum group_kind : int {
    GROUP_NONE = 0,
    GROUP_PLAIN = 1,
    GROUP_SPLIT = 2,
    GROUP_SOLVED_CLUSTER = 3,
    GROUP_PARTIAL_CLUSTER = 4,
    GROUP_PLACEMENT = 5,
    GROUP_BUNDLE = 6,
    GROUP_CHAIN = 7,
};

/// `g_node::orientation` of a node that a group moves, and that must not be placed from its own links.
inline constexpr int PLACED_BY_GROUP = -1;
/// `g_node::underdefined_word` of a node that has not been classified.
inline constexpr int NOT_CLASSIFIED = -1;
/// `g_node::drag_level` of a node that no drag has reached.
inline constexpr int NO_DRAG_LEVEL = -1;

/// How `g_node::finish_solution` is to work.
struct finish_options {
    bool report = false;    ///< the final stage: groups pass a failure of their members on
    bool follow = false;    ///< free directions follow the motion of the neighbours
    bool refresh = false;   ///< mark what moved as scale dependent
    bool test_only = false; ///< only answer whether the node can be placed
};

/// How `g_node::walk_not_changed` is to work.
struct not_changed_options {
    bool clear_underdefined_word = false;
    g_node *second_start = nullptr;
    bool cross_disabled = false; ///< also cross connections with both ends disabled
    /// When given, nodes join this set instead of moving back; `walk_clear_mask` moves them later.
    visited_set<g_node> *mask = nullptr;
};

/// What `g_node::freedoms_of` answers.
struct freedom_counts {
    int held = 0; ///< the freedoms of a rigid motion that fixing or freezing takes
    int free = 0;
};

/// The vertex of the constraint graph: a geometry of the sketch, or an auxiliary vertex that the engine adds
/// (a value, the hub of a three-geometry dimension, a proxy, a group).
///
/// A node is owned by the list that it is on and owns its shape, whose kind is the node's kind. Connections
/// reach it through the link ends on `links` and `radius_links`. Nodes of the kinds GRX_VALUE, GRX_HUB and
/// GRX_AUXILIARY are *placeholders*: they have no position, and most operations pass them over.
///
/// An *identity group* is a set of nodes joined by identity links (coincidences of like geometries). No walk
/// recurses, and unless its contract says otherwise each leaves no mark behind.
class g_node : public node, public pooled<g_node> {
public:
    /// A node for application geometry, or with null for a placeholder; the shape is made for `kind` and has
    /// not been read yet (`push_shape_to_copies`). Like the next, it goes to the front of `owner`.
    g_node(void *application_geometry, node_list &owner, geometry_type_code kind);
    /// A node over a given shape: one made from values, or a `solve_geometry_copy`.
    g_node(std::unique_ptr<solve_geometry> shape, node_list &owner);
    ~g_node() override;

    // ==== Data ====

    // In the order in which passes need it, a cache line at a time. All read the first group, which with the
    // links of the list and the first field of `links`, by which a neighbour is reached, fills one line.
    const std::unique_ptr<solve_geometry> shape; ///< never null
    int rigid_label = 0;                         ///< equal ones mean the same geometry; 0 is no label
    one_byte<node_status> status = UNKNOWN;
    one_byte<g_status_code> public_status = G_UNKNOWN; ///< what the application is to be told
    fix_state_code fix_state : 7 = FIX_FREE;

private:
    // As the shape has them, which lies elsewhere in memory.
    bool is_detached_ : 1;
    one_byte<geometry_type_code> kind_;

public:
    link_list links{this}; ///< ends of the dimensions on this node

private:
    unsigned link_types_ = 0; ///< see `may_have_link`

public:
    /// The level reached in the result and in the trial.
    std::array<placement_level, 2> mode_words{LEVEL_EXACT, LEVEL_EXACT};
    unsigned state_flags = 0; ///< `g_node_flag` bits
    int orientation = 0;      ///< which solution the drawing shows, or PLACED_BY_GROUP
    // More labels: equal ones mean a known relation.
    int direction_label = 0;                ///< parallel; perpendicular geometries carry the negation
    int centre_label = 0;                   ///< same position
    int radius_label = 0;                   ///< same (major) radius
    int underdefined_word = NOT_CLASSIFIED; ///< `underdefined_bits` of what is left free
    std::unique_ptr<shape_follower> shape_hook;

    int extra_label = 0; ///< same minor radius; of a line, its distance class
    int freedoms = 0;
    one_byte<local_solve_code> local_code = LOCAL_NONE;
    one_byte<changed_mode> change_mode = UNCHANGED;
    // "Saved" is the result before the last, "reported" the one that the application knows.
    one_byte<node_status> saved_status = UNKNOWN;
    one_byte<node_status> reported_status = UNKNOWN;
    one_byte<g_status_code> saved_public_status = G_UNKNOWN;
    one_byte<g_status_code> reported_public_status = G_UNKNOWN;
    int saved_underdefined_word = NOT_CLASSIFIED;
    int reported_underdefined_word = NOT_CLASSIFIED;
    std::vector<p_node *> p_nodes;     ///< the parameter nodes on this curve, oldest first; not owned
    std::unique_ptr<drag_record> drag; ///< null unless the node takes part in a drag or move
    std::unique_ptr<undo_memory<application_place>> earlier_places; ///< null until a solution moves it

    // The plan of the solve.
    link_list radius_links{this};            ///< ends of its radius nodes
    g_node *group = nullptr;                 ///< the group or placement node that places this one
    member_record *cluster_record = nullptr; ///< set while a numeric cluster has equations for it
    double measure = 0.0;                    ///< rank among the nodes that wait to be placed
    group_variant placement_variant{};
    int placement_stamp = 0; ///< order of placement, from the graph's counter

    link_list term_links{this};     ///< its terms in equations; for a variable also the tie to its dimension
    double drag_distance = 0.0;     ///< separation from the origin of the drag
    int drag_level = NO_DRAG_LEVEL; ///< the smallest number of steps from a dragged node

    // Other nodes; the vectors do not own them.
    std::vector<g_node *> offsets;      ///< the offset curves that are built directly on it, newest first
    std::vector<g_node *> owned_nodes;  ///< its images in split parts, and dependent curves; newest first
    std::vector<g_node *> split_copies; ///< its copies in other partitions, oldest first
    reference_record references;

    // ==== Kind ====

    geometry_type_code kind() const { return kind_; }
    geometry_type_code folded_kind() const { return fold_kind(kind_); }
    /// Makes a circle a member of a set, or a plain circle again, with the freedoms of that kind.
    void change_kind(geometry_type_code new_kind);
    template <class... Kinds>
    bool is_kind(Kinds... kinds) const {
        return ((kind() == kinds) || ...);
    }
    void *application_geometry() const { return shape->application_geometry; }

    /// A placeholder.
    bool is_auxiliary_node() const { return is_kind(GRX_VALUE, GRX_HUB, GRX_AUXILIARY); }
    bool is_point() const { return kind() == GRX_POINT; }
    bool is_line() const { return kind() == GRX_LINE; }
    bool is_circle_kind() const { return is_kind(GRX_CIRCLE, GRX_CIRCLE_IN_SET); }
    bool is_basic_kind() const { return is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE, GRX_ELLIPSE); }
    bool is_parametric_or_spline() const { return is_kind(GRX_PARAMETRIC, GRX_SPLINE); }
    bool is_set_node() const { return is_kind(GRX_SET, GRX_SCALABLE_SET); }
    bool is_pattern_node() const { return is_kind(GRX_LINEAR_PATTERN, GRX_CIRCULAR_PATTERN); }
    /// An ellipse, parametric curve, spline or offset curve.
    bool is_ellipse_like() const { return fold_kind(kind_) == GRX_ELLIPSE; }
    /// Also a circular pattern. A turn about its own place shows on none of them.
    bool is_point_or_circle() const { return fold_kind(kind_) == GRX_POINT; }
    /// A point or a single curve of any kind.
    bool is_simple_kind() const { return is_point() || is_line() || is_circle_kind() || is_ellipse_like(); }
    /// A point, line, circle or value.
    bool is_simple_or_value_kind() const {
        return is_circle_kind() || is_kind(GRX_POINT, GRX_LINE, GRX_VALUE);
    }
    bool has_position_kind() const {
        return is_circle_kind() || is_kind(GRX_POINT, GRX_ELLIPSE, GRX_CIRCULAR_PATTERN);
    }
    /// A line, ellipse, curve or linear pattern; with `independent_only`, no curve in a dependence.
    bool has_direction_kind(bool independent_only = false) const;
    /// The same kinds, and sets.
    virtual bool has_direction() const;
    bool same_kind(const g_node &other) const { return kind() == other.kind(); }
    /// How many radii, scales or steps it has.
    int size_value_count() const;
    /// Free, resolvable, in no set, and of a kind that needs no curve evaluation of the application.
    bool is_free_simple_node() const;
    /// The same for points, lines, values, patterns and groups only.
    bool is_free_point_line_node() const;
    /// A parametric curve or spline that depends on other geometry.
    bool curve_has_dependence() const;

    // ==== Class ====

    bool is_g_node() const final { return true; }
    /// Made by the engine for one evaluation: never reported, and erased by `reset`.
    virtual bool is_temporary() const { return is_detached_; }
    virtual bool is_owner_group() const { return false; }
    virtual bool is_midpoint_hub() const { return false; }
    virtual bool is_symmetry_proxy() const { return false; } ///< Nothing here calls it.
    virtual bool is_offset() const { return false; }
    virtual bool is_spline() const { return false; }
    virtual hub_node *as_hub() { return nullptr; }
    virtual symmetric_hub_node *as_symmetric_hub() { return nullptr; }
    virtual d3_hub_node *as_d3_hub() { return nullptr; }
    virtual value_node *as_value_node() { return nullptr; }
    virtual d4_value_node *as_d4_value_node() { return nullptr; }
    virtual rigid_proxy_node *as_rigid_proxy() { return nullptr; }
    virtual v_node *as_v_node() { return nullptr; }
    virtual pattern_node *as_pattern() { return nullptr; }
    virtual linear_pattern_node *as_linear_pattern() { return nullptr; }
    virtual circular_pattern_node *as_circular_pattern() { return nullptr; }
    virtual spline_g_node *as_spline() { return nullptr; }
    bool is_variable() const { return const_cast<g_node *>(this)->as_v_node() != nullptr; }
    bool is_any_value_node() const { return const_cast<g_node *>(this)->as_value_node() != nullptr; }
    bool is_d4_value_node() const { return const_cast<g_node *>(this)->as_d4_value_node() != nullptr; }

    // ==== Nodes that stand for others ====

    /// For a split copy the node that it was split from; else this node.
    virtual g_node *representative() { return this; }
    /// For a proxy or an image the node that it stands for; else this node.
    virtual g_node *source_node() { return this; }
    /// For an image the node that it copies; else null.
    virtual g_node *companion_node() { return nullptr; }
    /// For a symmetry or radius proxy its subject; else null.
    virtual g_node *proxy_target() { return nullptr; }
    /// For images and spline points the node at the bottom of the chain; else this node.
    virtual g_node *image_base() { return this; } ///< Nothing here calls it.
    /// Makes an image the image of `source`.
    virtual void set_image_word(g_node & /*source*/) {}
    /// Merges an image into `target`.
    virtual void image_hook(g_node & /*target*/) {}
    /// Whether this is an image that is marked busy: walks pass between such an image and its source.
    virtual bool image_query() const { return false; }
    virtual void mark_busy() {}
    virtual void clear_busy() {}

    void add_owned_node(g_node &owned);
    void remove_owned_node(g_node &owned);
    void clear_owned_nodes() { owned_nodes.clear(); }
    /// Null beyond the last one.
    g_node *owned_node(int index) const;

    /// `copy` must not be listed yet.
    void add_split_copy(g_node &copy);
    /// A split copy takes itself off the list when it is erased.
    void remove_split_copy(g_node &copy);
    int split_copy_count() const { return static_cast<int>(split_copies.size()); } ///< Nothing here calls it.
    /// This node or its first split copy that lies in `graph`; null when none does.
    g_node *version_in(const graph_contents *graph);

    // ==== Life cycle and order ====

    /// Removes every connection on the node, tells the application unless the node is the engine's own, and
    /// deletes the node.
    void remove() override;
    void erase() { remove(); }
    /// Drops what an evaluation has hung on the node. A temporary node is erased.
    virtual void reset();
    virtual void notify_erased();

    /// The serial number of the shape; 0 for a placeholder.
    int sort_key() const override;
    /// 1 when this node sorts first, -1 when `other` does, 0 when undecided.
    int compare_to(const node &other) const override;
    /// Enables all link ends and sorts them.
    void before_sort() override;
    /// The total order of the shapes, as `compare_to` answers.
    virtual int compare_shapes(const g_node &other) const;

    /// Moves the node to the front of `list`, unless it is a member of a set.
    void move_to_graph_list(node_list &list);

    // ==== Shape: all of these pass over a placeholder ====

    /// Reads the shape from the application and hands it to the split copies; a copy asks its representative.
    void push_shape_to_copies();
    /// Applies `motion` on top of the present place; its scale is absorbed.
    virtual void transform_by_current(const transform &motion, bool record = false);
    /// Makes the current transform `target`; its scale is absorbed.
    void store_current_transform(const transform &target, bool record = false);
    /// The same without absorbing the scale.
    void store_current_transform_unabsorbed(const transform &target, bool record = false);
    /// Overwrites the selected transform.
    void set_transform_for_mode(const transform &selected);
    /// The identity for a placeholder.
    transform current_transform() const;
    /// False for a placeholder.
    virtual bool current_is_identity() const;
    virtual void reset_transforms();
    virtual void reset_current_transform(bool to_raw_values);
    /// Commits the transforms for `stage` and resets the level.
    virtual void reset_saved_transforms_and_level(solve_stage stage);
    virtual void store_inverse_transform();
    virtual void invert_current_transform();
    virtual void exchange_transforms();
    /// Whether every stage starts from the drawn place.
    virtual void set_shape_flag(bool starts_fresh);
    virtual void add_to_bounding_box(bounding_box &box) const;
    /// A shape of the engine's own takes its current values as raw ones.
    virtual void refresh_shape();
    /// Displaces a free node a little, by the counter's present step, and advances the counter.
    virtual bool nudge(cyclic_counter &counter, double scale);
    /// Hands the solved place of an application geometry to the application; no other node is touched.
    virtual void refresh_identity_group(hand_over occasion);
    /// After a curve has changed: tells the application and reads it and what it depends on again.
    virtual void refresh_after_solve();
    void disable_evaluation_cache() { shape->disable_evaluation_cache(); }
    void enable_evaluation_cache() { shape->enable_evaluation_cache(); }

    // ==== Fix state ====

    bool is_plainly_fixed() const { return fix_state == FIX_FIXED && !is_auxiliary_node(); }
    bool is_plainly_frozen() const { return fix_state == FIX_FROZEN && !is_auxiliary_node(); }
    bool is_plainly_fixed_or_frozen() const { return fix_state != FIX_FREE && !is_auxiliary_node(); }
    /// Plainly fixed; a set also when a member is.
    virtual bool is_fixed() const { return is_plainly_fixed(); }
    /// The fix state with the containing set taken into account.
    fix_state_code effective_fix_state() const;
    /// The solver may not move it.
    virtual bool is_held() const { return effective_fix_state() != FIX_FREE || is_fixed(); }
    /// False only when all are held and one of them is not plainly fixed.
    bool pair_not_both_held(const g_node &other) const;
    bool triple_not_all_held(const g_node &second, const g_node &third) const;
    /// Fix a node that is not fixed (frozen), free one that is, and tell the application at once.
    void toggle_fixed();
    void toggle_frozen();
    /// The first plainly fixed node of the identity group, this one included; null when none.
    g_node *fixed_member_of_group(const link_end *skip = nullptr);
    bool group_has_fixed_member(const link_end *skip = nullptr) {
        return fixed_member_of_group(skip) != nullptr;
    }

    // ==== Links ====

    /// False when no connection of these types has ever ended here. Most searches are in vain, and this
    /// spares them the links, which lie elsewhere in memory.
    template <class... Types>
    bool may_have_link(Types... types) const {
        return (link_types_ & (link_type_bit(types) | ...)) != 0;
    }
    /// Told by every link end that comes to this node or changes its type.
    void note_link(dimension_type_code type) { link_types_ |= link_type_bit(type); }

    // ==== Freedoms: only enabled links count ====

    /// Sets `freedoms` from the kind and answers it.
    int init_freedom_count();
    virtual freedom_counts freedoms_of() const;
    /// What the radius nodes take.
    virtual int radius_freedoms() const;
    /// The same, and one more when there is an EQUAL_RADIUS.
    int radius_freedoms_taken() const;
    int freedoms_taken_by_links() const;
    int freedoms_left() const { return freedoms - radius_links.active(); }
    int free_after_radius() const { return freedoms < 0 ? 0 : freedoms - radius_freedoms(); }
    /// A circle whose radius nothing determines.
    bool is_free_circle() const;
    /// A point, or a circle whose radius is given by a radius node or by being fixed or frozen.
    bool is_point_like() const;
    bool is_near_circular_ellipse() const;
    bool all_links_take_no_freedoms() const;
    bool has_no_radius_links() const;
    bool is_unconstrained() const { return all_links_take_no_freedoms() && has_no_radius_links(); }

    // ==== Internal status ====

    virtual void set_status(node_status new_status);
    /// Takes `ceiling` when the status is above it, and answers whether it did.
    bool lower_status(node_status ceiling);
    /// Lowers the node and its radius nodes to NOT_CHANGED; with `move_back` a node that is not held returns
    /// to its raw place.
    virtual void mark_not_changed(bool move_back);
    /// RESOLVED, and to be moved by a group. Rigid bodies that depend on a curve move to `list`.
    virtual void set_resolved(node_list &list);
    /// RESOLVED and nothing else.
    void set_resolved_simple();
    /// Plainly fixed, or neither failed nor unknown.
    bool is_settled() const;
    /// It stands where it will stay: finished, not changed, or plainly fixed.
    bool status_is_done() const;
    /// WELL_DEF when trial and final solve agree on it, else UNDER_DEF. `loosely`: within the resolutions
    /// only.
    virtual void classify_definition(bool loosely);
    /// Promotes an UNDER_DEF node that its well-defined neighbours determine, and so on from there; demotes a
    /// line that only an angle of 0 or 180 degrees holds. Nothing here calls it.
    void refine_definedness();
    /// The same for all of these that are not temporary, in time linear in their links.
    static void refine_definedness_of(std::span<node *const> geometries);

    /// How exactly the node has been placed in the running stage, that is under the selected transform.
    placement_level mode_word() const { return mode_words[mode_word_index()]; }
    void set_mode_word(placement_level level) { mode_words[mode_word_index()] = level; }
    void lower_mode_word(placement_level level) { set_mode_word(std::min(level, mode_word())); }
    /// Spreads a move priority through `number` (0: none yet; smaller wins), growing with the distance.
    /// Identity links cost nothing unless their near node carries `mark`. Nothing here calls it.
    void propagate_level(int level, const visit_mark *mark = nullptr);
    void mark_scale_dependent();
    bool is_scale_dependent() const { return (state_flags & G_SCALE_DEPENDENT) != 0; }

    // ==== Public status ====

    /// The public status that the fix state and the internal status stand for.
    g_status_code g_status() const;
    /// Keeps the more severe of `new_status` and what is recorded.
    virtual void record_status(g_status_code new_status);
    /// Tells the application what differs from the saved or the reported copies; updates neither.
    virtual void report_status(bool against_saved);
    /// Forgets the result and its copies, and notes why.
    void reset_public_status(changed_mode change);
    bool has_no_public_status() const;
    /// UNCHANGED; with `keep_until_evaluate`, a node changed until the next full evaluation stays so.
    void reset_change_mode(bool keep_until_evaluate);
    virtual void save_state();
    virtual void swap_saved_state();
    virtual void swap_reported_state();

    // ==== Steps of an evaluation ====

    /// Forgets plan and result before a fresh evaluation.
    virtual void reset_solution();
    /// Counts the node in the current solving context.
    virtual void count_held();
    virtual void reset_report_state();
    /// Starts a stage.
    virtual void reset_for_evaluation(solve_stage stage);
    /// Moves a RESOLVED node to where its connections hold. False: it could not be placed.
    virtual bool finish_solution(const finish_options &options);
    /// RESOLVED becomes UNDER_DEF: finished, until `classify_definition` knows better.
    virtual void mark_under_defined();
    virtual void notify_connections();
    /// Gives the shape the values of its radius nodes.
    virtual placement_level apply_radius_values();
    /// Places the node from its enabled links, in list order.
    virtual placement_level place_from_connections(bool follow);
    /// These two run a hook of the enabled connections; they change no link end of this node.
    virtual void disable_links();
    virtual void enable_links();
    virtual void disable_own_links() {}
    virtual void enable_own_links() {}
    /// The first distance or displacement that computes its value; null when none.
    d_node *find_computed_distance() const;
    /// Has a dependent curve regenerated from the present place of what it depends on.
    void propagate_dependence_change();

    // ==== Failure ====

    /// After a failed `finish_solution`: finds out why, marks the dimensions that take part, and leaves the
    /// whole network NOT_CHANGED at its raw place.
    void spread_failure();
    /// Lowers the node and its radius nodes to `failure` and answers it. For UNKNOWN the kind of
    /// inconsistency is diagnosed, or with `blame_dimensions` taken to be NOT_CONSISTENT_DIMENSIONS.
    virtual node_status mark_not_consistent(bool blame_dimensions, node_status failure);
    virtual void walk_not_changed(const not_changed_options &options);
    /// Takes `mask` off the network and moves the nodes that had it back.
    virtual void walk_clear_mask(const visit_mark &mask);
    virtual void spread_status_to_links(node_status failure);
    /// Spreads `failure` from the nodes at `ends` to what they were placed from, but no further back than
    /// where the branches of two or three ends meet.
    void spread_link_status(const ptr_stack<link_end> &ends, node_status failure);
    /// Marks this node, and `other` when given, not consistent and spreads the status from them.
    void status_pair_walk(g_node *other, node_status failure);
    /// Collects the nearest finished nodes that this one is placed from, and the link ends passed on the way.
    /// False when the frontier is incomplete.
    virtual bool collect_fixed_frontier_marked(ptr_stack<g_node> &frontier,
                                               ptr_stack<link_end> *path = nullptr);
    /// One branch of that walk. With `is_start` it goes on even when this node is finished.
    bool collect_fixed_frontier(ptr_stack<g_node> &frontier, visited_set<g_node> &entered, bool is_start,
                                ptr_stack<link_end> *path);
    /// Whether trial and final solve gave it the same size.
    virtual bool size_unchanged();
    virtual rigid_frame rigid_record(transform_slot slot);

    // ==== Groups and numeric clusters ====

    virtual group_kind group_query() const { return group ? group->group_query() : GROUP_NONE; }
    /// Whether a placement or cluster node places its members from `connection`.
    virtual bool owns_link(const connector & /*connection*/) const { return false; }
    /// The placing links of a placement node, by whose ends a walk that has entered it reaches its members.
    virtual std::span<link_end *const> member_links() const { return {}; }
    /// From how many links a placement or bundle node places its members.
    virtual int placing_link_count() const { return static_cast<int>(member_links().size()); }
    virtual void discard_solution() {}
    /// Changes the freedoms by one step of the numeric solver. Needs `cluster_record`.
    virtual void shift_freedom(std::span<const double> increments);
    /// A node that stands for a value measures it again.
    virtual void value_hook() {}

    // ==== Local solving ====

    /// Which local solution the node admits. `out_node` receives the node that stands for it, `links_out`
    /// the link ends that it uses.
    virtual local_solve_code classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                                  bool allow_centre_split);
    /// Classifies the node, keeps the code in `local_code`, and answers how soon it should be placed.
    virtual local_readiness local_solve(g_node **out_node, bool allow_centre_split);
    /// Takes the node out of the graph as `local_code` says, and answers whether it could.
    virtual bool place_locally(node_list &resolved, node_list &candidates, node_list &internal_connections);
    virtual void offer_neighbours(node_list &candidates);
    virtual void settle_local_links(node_status state);
    /// Answers the orientation of the drawing, or NOT_RECORDABLE.
    virtual int record_local_sides(bool *keeps_help);
    /// Whether this is a free circle whose radius the placement of its group of `variant` may choose.
    bool free_circle_group_test(group_variant variant);
    /// Sets `measure` to how firmly the local solution in `local_code` would hold the node.
    void refresh_measure();
    /// Makes the node RESOLVED and the next one of the plan, at the front of `resolved`.
    void mark_resolved_into(node_list &resolved);

    // ==== Dragging ====
    // A dragged node is first held as strictly as its drag type asks: fixed, or tied to fixed handles. Where
    // the plan cannot be completed like that, the hold is relaxed step by step. Each call of the drag then
    // moves the node or its handles.

    drag_record &make_drag_record();
    void set_drag_code(::sketch_solver::drag_type type) { make_drag_record().type = type; }
    ::sketch_solver::drag_type drag_type() const { return drag ? drag->type : GRX_DT_NONE; }
    drag_record_code record_code() const { return drag ? drag->code : DRAG_RECORD_NONE; }
    drag_tie_role drag_tie() const { return drag ? drag->role : DRAG_TIE_NONE; }
    /// The fixed nodes that it follows; null when there are none.
    g_node *position_handle() const { return drag ? drag->position_handle : nullptr; }
    g_node *direction_handle() const { return drag ? drag->direction_handle : nullptr; }

    /// The radius that a drag of this type changes; none when the node has no such radius.
    std::optional<double> dragged_radius(::sketch_solver::drag_type type) const;
    /// Does nothing for a value that no radius can have.
    void set_dragged_radius(::sketch_solver::drag_type type, double value);

    /// Before the rules: takes `code`, and keeps the direction of what may only be translated.
    void prepare_direction_handle(drag_record_code code);
    /// After the rules: holds the node as the type in its record asks.
    void prepare_drag();
    /// Loosens the hold by one step, and puts what has to be planned again on `waiting`. The first geometry
    /// of a drag stays drawn to its target.
    drag_relaxation relax_drag(bool is_first, node_list &waiting);
    /// After the plan, for which the node was nudged, and its handles with it: puts them where the node lies
    /// now. What follows a handle would take the nudge for a motion.
    void seat_drag_handles();
    /// Frees a node that is still fixed for a drag whose planning was aborted.
    void end_drag();
    /// Spreads `drag_level` from here, one higher with each connection, wherever it gets lower by that.
    virtual void spread_drag_level(int level, g_node &origin);

    /// Begins a stage: the node has not had its motion yet.
    void clear_radius_chain_codes();
    /// `is_listed` is false for the images of a dragged node.
    virtual void apply_drag(::sketch_solver::drag_type type, const transform &motion,
                            std::optional<double> radius, bool is_listed);
    /// The node, an image of it or the holder of its dragged radius could not be solved.
    bool radius_chain_unsolved();

    // ==== Partitioning ====

    virtual void collect_component(component_collector &collector);

    // ==== Labels: what they say about two nodes. An unlabelled node is like no other, nor like itself ====

    /// Identical geometry: they share a rigid label. This has nothing to do with the sets of the application.
    bool same_set(const g_node &other) const { return rigid_label > 0 && rigid_label == other.rigid_label; }
    bool same_direction_label(const g_node &other) const {
        return direction_label != 0 && direction_label == other.direction_label;
    }
    /// Perpendicular.
    bool opposite_direction_label(const g_node &other) const {
        return direction_label != 0 && direction_label == -other.direction_label;
    }
    bool same_position_label(const g_node &other) const {
        return centre_label != 0 && centre_label == other.centre_label;
    }
    bool same_radius_label(const g_node &other) const {
        return radius_label != 0 && radius_label == other.radius_label;
    }
    bool same_extra_label(const g_node &other) const {
        return extra_label != 0 && extra_label == other.extra_label;
    }

    /// At the same place, where a circle counts as its centre.
    bool same_geometry(const g_node &other) const;
    /// Concentric points and circles, or parallel lines.
    bool same_class_for_kind(const g_node &other) const;
    /// They belong to one group of the variant.
    bool same_label(const g_node &other, group_variant variant) const;
    /// A CONCENTRIC, PARALLEL or PERPENDICULAR between them would say nothing new.
    bool relation_implied(const g_node &other, dimension_type_code type) const;
    /// The centre label of a point or circle, the direction label of a line; else 0.
    int defining_label() const;

    /// The label that connections of `type` spread; 0, and not settable, for a type that spreads none.
    int label(dimension_type_code type) const;
    void clear_shape_labels() { direction_label = centre_label = radius_label = extra_label = 0; }

    // ==== Internal connections ====

    /// Makes an internal dimension from this node to `other` on `list`; `axis` is that of a SYMMETRIC. With
    /// `merge` an identity link gives this node's rigid group the label of `other`.
    d_node *add_internal_d(g_node &other, dimension_type_code type, node_list &list, g_node *axis = nullptr,
                           bool merge = true);
    /// The same, and the labels of both sides are made to say so. IDENTICAL makes an identity link.
    d_node *add_internal_constraint(dimension_type_code type, g_node &other, node_list &list);
    d_node *add_identity_link(g_node &other, node_list &list);
    /// Merges the label classes of the two nodes as a connection of `type` between them implies.
    void carry_labels(g_node &target, dimension_type_code type);
    /// The point at the centre of a circle: one that exists, or a new internal one.
    g_node *centre_point_node(graph_contents &graph);
    g_node *new_centre_point_node(graph_contents &graph);
    /// Moves the links, references and dependants of this node to `heir`.
    void hand_over_links(g_node &heir);

    // ==== Direct lookups, over enabled and disabled ends ====

    /// Null when there is none.
    d_node *find_link_of_type_to(dimension_type_code type, const g_node &far) const;

    // ==== Network walks ====

    /// Walks everything that `walker` accepts, depth first. The nodes entered stay marked.
    void visit(node_functor &walker, link_end *incoming = nullptr);
    void run_network_walk(node_functor &walker) { visit(walker); }
    /// Takes the walker's mark off every node that it has entered, from whatever start.
    void end_network_walk(node_functor &walker);

    // ==== Structure that coincident geometry holds twice ====

    /// The first enabled radius node of `type` that computes its value; null when none.
    r_node *find_attachment_r_node(dimension_type_code type) const;
    /// Whether PARALLEL and PERPENDICULAR connections form a cycle around it. Nothing here calls this.
    bool direction_network_has_cycle();

    // ==== References and enquiries ====

    /// The application's connections that name this node; adding one twice changes nothing.
    void add_reference(connector &connection) { references.connections.add(&connection); }
    void remove_reference(connector &connection) { references.connections.remove(&connection); }
    virtual void add_dependant(g_node &dependant);
    virtual void remove_dependant(g_node &dependant);
    /// `erased`, which this node depends on, is going.
    virtual void forget(g_node &erased) { remove_dependant(erased); }
    virtual void replace_defining_node(g_node & /*old_node*/, g_node & /*new_node*/) {}
    /// Nothing refers to the node, so erasing it changes no other.
    bool has_no_references() const;

    /// The geometries that depend on this one or share a dimension with it, each once.
    virtual std::vector<g_node *> enquire_dependants();
    virtual std::vector<d_node *> enquire_d_nodes() const;
    virtual std::vector<r_node *> enquire_r_nodes() const;
    virtual g_node *enquire_set() const { return owning_set(); }

    // ==== Sets ====

    void join_set(g_node &set);
    void leave_set();
    /// The set that the application has put the node into.
    g_node *owning_set() const { return references.set; }
    /// The set on whose member list the node stands now; null when it is on a list of the graph.
    g_node *containing_set(bool exclude_scalable = false) const;
    bool in_scalable_set() const;
    bool in_rigid_set() const { return containing_set(true) != nullptr; }
    /// The containing set, or this node.
    g_node *rigid_body();

    // Only sets do anything here.
    virtual node_list *member_list() { return nullptr; }
    virtual void set_members_status(node_status /*new_status*/) {}
    virtual bool prune_between_members() { return false; }
    virtual int count_constrained_members() const { return 0; }

    // ==== Offset curves ====

    /// For an offset the curve at the bottom, and the one that it is built on; else this node.
    virtual g_node *offset_base() { return this; }
    virtual g_node *offset_parent() { return this; }
    virtual bool is_offset_of(const g_node & /*parent*/) const { return false; }

    // ==== Splines ====

    /// Whether a spline carries constraints on its derivatives.
    virtual bool spline_has_links() const { return false; }

private:
    /// Two types may share a bit.
    static unsigned link_type_bit(dimension_type_code type) { return 1u << static_cast<unsigned>(type) % 32; }
    static int mode_word_index() { return solve_geometry::selected_slot() == TRIAL_MOTION ? 1 : 0; }
    void number_shape();
};

inline g_node *link_list::owner() const { return static_cast<g_node *>(holder()); }

/// Stores `status`, unless it is one that only connections take; answers `status`.
inline node_status set_solve_state(g_node &geometry, node_status status) {
    if (status != BETWEEN_FIXED && status != BETWEEN_SET_MEMBERS && status != PRUNED && status != REDUNDANT)
        geometry.status = status;
    return status;
}

constexpr bool status_is_resolved(node_status status) {
    return status == RESOLVED || status == WELL_DEF || status == UNDER_DEF;
}

/// `g_node::propagate_level` from many nodes at the cost of one.
void propagate_levels(std::span<g_node *const> starts, int level, const visit_mark *mark = nullptr);

/// Whether the trial and the final solve differ on these nodes by one rigid motion only.
bool is_rigid_motion(const ptr_stack<g_node> &nodes);

} // namespace sketch_solver
