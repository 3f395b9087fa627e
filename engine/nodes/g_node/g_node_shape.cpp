/*
 * Builds the shape behind a node and passes the solver's motions and place exchanges on to it.
 * make_shape picks the shape by kind, and the methods then forward to it, nearly all after testing
 * is_auxiliary_node, so callers may treat mixed nodes alike. Results go out through
 * refresh_identity_group, which acts for a whole identity group at its representative and keeps an
 * undo memory of earlier places. In the other direction push_shape_to_copies and
 * refresh_after_solve read values from the application into the shapes that follow a node.
 */
#include "engine/nodes/g_node/g_node.h"

#include "engine/base/cyclic_counter.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_ellipse.h"
#include "engine/nodes/shapes/solve_parametric.h"
#include "engine/nodes/shapes/solve_scalar.h"
#include "engine/numeric/cluster/cluster_records.h"
#include "engine/placement/geometry/geometry_extent.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/solution_reports.h"

namespace sketch_solver {

namespace {

template <class Shape>
std::unique_ptr<solve_geometry> make_bound(void *application, geometry_type_code kind) {
    // With cache_frustum set the shape gets its own type, which implies the kind; without it the
    // general class has to be told the kind code.
    if (current_options().cache_frustum)
        return std::make_unique<Shape>(application);
    return std::make_unique<solve_geometry>(application, kind, false);
}

std::unique_ptr<solve_geometry> make_shape(void *application, geometry_type_code kind) {
    switch (kind) {
    case GRX_POINT:
        return make_bound<solve_point>(application, kind);
    case GRX_LINE:
        return make_bound<solve_line>(application, kind);
    case GRX_CIRCLE:
        return make_bound<solve_circle>(application, kind);
    case GRX_ELLIPSE:
        return make_bound<solve_ellipse>(application, kind);
    case GRX_VALUE:
        // Values and parametric shapes have their own type whatever the options say. A value is
        // also told whether it has an application object behind it.
        return std::make_unique<solve_scalar>(application, application == nullptr);
    case GRX_PARAMETRIC:
        return std::make_unique<solve_parametric>(application);
    case GRX_SCALABLE_SET:
    case GRX_SET:
        return std::make_unique<solve_geometry>(application, kind, false);
    default:
        // A kind that is not listed is built from its code alone, so an application pointer passed
        // along with it is dropped.
        return std::make_unique<solve_geometry>(kind);
    }
}

// Ends in one of three ways: the earlier place is put back, the solved place is reported, or
// nothing is sent because the shape is back at its raw values.
void hand_over_place(g_node &geometry, hand_over occasion) {
    const solve_geometry &shape = *geometry.shape;
    auto &earlier_places = geometry.earlier_places;
    const transform motion = shape.current_transform();
    // The memory is made at the first real motion. Once it exists, even an identity motion has to
    // pass through the exchange below, or the memory would miss that occasion.
    if (!earlier_places && (is_undo(occasion) || motion.is_full_identity()))
        return;

    // Read before anything is sent, because this place seeds a new memory, goes into the exchange
    // and is what the motion is checked against.
    const application_place present = read_application_place(shape);
    if (!earlier_places)
        earlier_places = std::make_unique<undo_memory<application_place>>(present);
    // What the application has moved in the meantime only has the solver's motion taken back.
    const std::optional<application_place> earlier = earlier_places->exchange(occasion, present);
    // The remembered values are put back as they were recorded, but only if the solver's motion
    // really leads from the present place to them. Otherwise the ordinary report applies.
    if (earlier && (geometry.is_basic_kind() || geometry.is_circle_kind()) &&
        leads_to(motion, present, *earlier))
        restore_application_place(shape, *earlier);
    else if (!shape.is_back_at_raw_values())
        report_solved_geometry(shape, false);
}

} // namespace

g_node::g_node(void *application, node_list &owner, geometry_type_code shape_kind)
    : g_node(make_shape(application, shape_kind), owner) {}

void g_node::number_shape() {
    // An auxiliary node without application geometry gets a number only if it is a value whose
    // shape is not detached.
    if (is_auxiliary_node() && !application_geometry() && (kind() != GRX_VALUE || shape->is_detached()))
        return;
    // Numbers come from the graph at the top, so nodes in nested lists share one sequence. Without
    // a graph the serial stays as it is.
    if (graph_contents *graph = top_owner())
        shape->serial = graph->next_shape_serial();
}

// ---- Exchange with the application ----

void g_node::push_shape_to_copies() {
    // Starting from the representative makes the call work alike from whichever member of the
    // group it is made.
    g_node *original = representative();
    if (!original || original->is_auxiliary_node())
        return;
    // Has to precede the loop, since the copies take their values from this shape and not from the
    // application.
    original->shape->read_from_application();
    for (g_node *copy : original->split_copies)
        copy->shape->take_values_from(*original->shape);
    // Offsets have application geometry of their own to read, unlike the copies. The original is
    // among the collected members and has been read already.
    if (!original->offsets.empty())
        for (g_node *member : collect_with_offsets(*original))
            if (member != original)
                member->shape->read_from_application();
}

void g_node::refresh_identity_group(hand_over occasion) {
    // Only the representative passes, so calling this for each node of a group of three still
    // hands over one place.
    if (is_auxiliary_node() || is_temporary() || representative() != this)
        return;
    hand_over_place(*this, occasion);
    if (!offsets.empty())
        report_solved_offsets(*this, occasion);
}

void g_node::refresh_after_solve() {
    if (is_parametric_or_spline())
        notify_curve_changed(*shape);
    // The curves that depend on this one are read when they have been regenerated in their turn.
    for (const link_end *end : links.enabled())
        if (end->type() == GRX_DEPENDENCE && end == end->connection()->first_end)
            end->far_node()->shape->read_from_application();
    // The family of the source is refreshed as well when the source is another node; the test
    // keeps a node that is its own source from being done twice.
    offset_base()->push_shape_to_copies();
    if (source_node() != this)
        source_node()->offset_base()->push_shape_to_copies();
}

void g_node::refresh_shape() {
    if (!is_auxiliary_node() && (shape->is_detached() || is_pattern_node()))
        shape->take_current_values();
}

// ---- Moving ----

void g_node::transform_by_current(const transform &motion, bool record) {
    if (!is_auxiliary_node())
        shape->apply_transform(motion, record);
}

void g_node::store_current_transform(const transform &target, bool record) {
    if (!is_auxiliary_node())
        shape->move_current_to(target, record);
}

void g_node::store_current_transform_unabsorbed(const transform &target, bool record) {
    if (!is_auxiliary_node())
        shape->set_current_to(target, record);
}

void g_node::set_transform_for_mode(const transform &selected) {
    // Unlike the other motions, this one also reaches an auxiliary node if it is a variable.
    if (!is_auxiliary_node() || is_variable())
        shape->set_current_transform(selected);
}

void g_node::shift_freedom(std::span<const double> increments) {
    // reset_solution clears the cluster record, so the node must have been given one again before
    // its freedoms are shifted.
    assert(cluster_record);
    geometry_vars &vars = cluster_record->vars;
    // The qualified name is needed because the member of the same name hides the free function.
    sketch_solver::shift_freedom(*shape, vars.reference_point, vars.angular_scale, increments);
}

// Answers whether the node was moved. A skipped node leaves the counter alone, so it uses up no
// ratio.
bool g_node::nudge(cyclic_counter &counter, double scale) {
    if (is_auxiliary_node() || is_plainly_fixed_or_frozen())
        return false;
    nudge_geometry(*shape, counter.ratio(), scale);

    // The image of a held line only lends its direction, so it has to turn with this one.
    if (is_line())
        for (const link_end *end : links.enabled()) {
            g_node &far = *end->far_node();
            const g_node *imaged = far.companion_node();
            // Only a parallel line of the same list whose companion is held turns along. It gets
            // the same ratio as this line because the counter steps after the loop.
            if (end->type() == GRX_PARALLEL && far.is_line() && far.owner() == owner() && imaged &&
                imaged->is_plainly_fixed_or_frozen())
                nudge_geometry(*far.shape, counter.ratio(), scale);
        }
    counter.step();
    return true;
}

// ---- Reading ----

transform g_node::current_transform() const {
    return is_auxiliary_node() ? transform() : shape->current_transform();
}

// False for an auxiliary node, although current_transform hands out a default transform for it, so
// false does not prove a motion.
bool g_node::current_is_identity() const {
    return !is_auxiliary_node() && shape->current_transform().is_identity();
}

void g_node::add_to_bounding_box(bounding_box &box) const {
    // A fixed line may be an axis that passes far away, and makes the drawing no wider.
    const bool may_be_axis = is_line() && is_plainly_fixed();
    // A frozen line still counts towards the box; only a plainly fixed one is left out.
    if (!is_auxiliary_node() && !may_be_axis)
        sketch_solver::add_to_bounding_box(*shape, box);
}

// ---- Stages ----

void g_node::reset_transforms() {
    if (!is_auxiliary_node())
        shape->reset_transforms();
}

void g_node::reset_current_transform(bool to_raw_values) {
    if (!is_auxiliary_node())
        shape->reset_current_transform(to_raw_values);
}

void g_node::reset_saved_transforms_and_level(solve_stage stage) {
    if (!is_auxiliary_node())
        shape->commit_transforms(stage == STAGE_FIRST);
    // A placeholder passes its level on like any other node, so a failure must not stick to it.
    set_mode_word(LEVEL_EXACT);
}

void g_node::store_inverse_transform() {
    if (!is_auxiliary_node())
        shape->store_inverse_transform();
}

void g_node::invert_current_transform() {
    if (!is_auxiliary_node())
        shape->invert_selected_transform();
}

void g_node::exchange_transforms() {
    if (!is_auxiliary_node())
        shape->exchange_transforms();
}

void g_node::set_shape_flag(bool starts_fresh) {
    if (!is_auxiliary_node())
        shape->set_keep_flag(starts_fresh);
}

} // namespace sketch_solver
