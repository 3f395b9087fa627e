/*
 * Supplies a connection with its required value, its measuring direction and its help points,
 * taken from the engine's record or from the application's callbacks. An evaluation begins with
 * init_flags, refresh reads value and help anew, release_help opens a stage, and
 * report_help_updates hands moved help back at the end. A help point lives in a help_end, whose
 * curve_handle does the moving while the fields beside it serve undo and decide when to read
 * again. Operations on one end look it up with help_for, which also finds borrowed help;
 * for_each_help visits only the access's own, so two operations add the borrowed one themselves.
 */
#include "engine/graph/values/dimension_value_access.h"

#include "engine/base/callback_dispatch.h"
#include "engine/base/evaluation_mode.h"
#include "engine/base/evaluation_state.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/solve_scalar.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <cassert>
#include <cmath>
#include <utility>

namespace sketch_solver {

namespace {

// These types get ACCESS_ABSOLUTE while they have no record, so that an application's -5 reads as
// 5. An angle has a value too but keeps its sign.
bool is_length_type(dimension_type_code type) {
    return type == GRX_DISTANCE || type == GRX_RADIUS || type == GRX_MAJOR_RADIUS || type == GRX_MINOR_RADIUS;
}

/// The application gives the help on such a curve as a parameter, and on all others as a point.
bool takes_help_parameter(const solve_geometry &shape) {
    return shape.kind == GRX_PARAMETRIC || shape.kind == GRX_SPLINE || shape.kind == GRX_OFFSET_OF_CURVE;
}

// Null answers false, so an access made without shapes never asks for a direction.
bool can_end_directed_distance(const solve_geometry *shape) {
    return shape && (shape->kind == GRX_POINT || is_curved_kind(*shape));
}

// No application, a callback that declines and a point that is not finite all give the same empty
// answer, so callers need a single test.
std::optional<vector2> application_help_point(void *application, const solve_geometry &shape) {
    vector2 point;
    if (!application || !frustum::dimension_point(&point, application, shape.application_geometry))
        return std::nullopt;
    return point.is_finite() ? std::optional(point) : std::nullopt;
}

// A coincidence of two curved ends gets no help. With one uncurved end it passes here, and
// end_takes_help then decides for each end by itself.
bool type_takes_help(dimension_type_code type, const solve_geometry &first, const solve_geometry &second) {
    if (type == GRX_COINCIDENT)
        return !is_curved_kind(first) || !is_curved_kind(second);
    return type == GRX_DISTANCE || type == GRX_TANGENT || type == GRX_NORMAL;
}

bool end_takes_help(const dimension_value_access &access, const solve_geometry &shape) {
    if (!is_curved_kind(shape))
        return false;
    // A record decides alone by its count, even when there is an application as well.
    if (access.record)
        return access.record->help_count() > 0;
    if (!access.application)
        return false;
    // The first two tests need no callback. On other curves the end gets help only if the
    // application can name a finite point at this moment.
    return takes_help_parameter(shape) || shape.kind == GRX_OFFSET_OF_ELLIPSE ||
           application_help_point(access.application, shape);
}

} // namespace

// One end's help point with its bookkeeping. The handle starts out from the shape alone; load_help
// then puts it where the record or the application says.
struct dimension_value_access::help_end {
    explicit help_end(const solve_geometry &end_shape) : shape(end_shape), handle(end_shape) {}

    // Matches a candidate by the application's pointer, its own or that of its underlying
    // geometry. The null test comes first because two shapes without application geometry would
    // otherwise match through their equal null pointers.
    bool has_application_geometry_of(const solve_geometry &candidate) const {
        return shape.application_geometry &&
               (candidate.application_geometry == shape.application_geometry ||
                candidate.underlying_geometry().application_geometry == shape.application_geometry);
    }

    const solve_geometry &shape;
    curve_handle handle;
    // Stays empty until restore_help_point first gets a point from the application, and for good
    // on ends whose help is a parameter.
    std::optional<undo_memory<vector2>> earlier_points;

    /// Solving has given the handle a parameter; with the copies that undo exchanges it with.
    bool moved = false;
    // Written by keep and exchanged by swap_help_saved.
    bool saved_moved = false;
    // Exchanged by swap_help, so a second call in a row brings the first state back.
    bool older_moved = false;

    /// Where the application was left with a held help point on an ellipse.
    std::optional<vector2> left_at;
    /// The held point need not be read anew for the stage that begins.
    bool keeps_place = false;
};

dimension_value_access::dimension_value_access(void *application_dimension,
                                               std::unique_ptr<dimension_item> value_record,
                                               dimension_type_code dimension_type,
                                               const solve_geometry *first, const solve_geometry *second)
    : type(dimension_type), application(application_dimension), record(std::move(value_record)) {
    // Tests the member and not the argument, which has been moved from and is null by now.
    if (record)
        value_ = record->value;
    // init_flags does not set this bit again, so it has to survive from here through the
    // evaluations.
    if (type == GRX_DISTANCE && can_end_directed_distance(first) && can_end_directed_distance(second))
        flags |= ACCESS_MAY_BE_DIRECTED;
}

// Defined here because help_end and dimension_item are complete only in this place, and the
// unique_ptr members need that to destroy them.
dimension_value_access::~dimension_value_access() = default;

// Hands out changeable help_ends from a const method, since a unique_ptr does not pass its
// constness on. Borrowed help is left out: its lender takes it through the stages.
template <class Operation>
void dimension_value_access::for_each_help(Operation operation) const {
    for (const std::unique_ptr<help_end> &help : help_)
        if (help)
            operation(*help);
}

// ---- Value and direction ----

void dimension_value_access::init_flags() {
    // Reads the help whatever the evaluation mode, and sets `moved` to false, on which the copies
    // below depend.
    release_help(STAGE_FIRST, true);
    for_each_help([](help_end &help) {
        help.handle.reset_displacements();
        // This clears both copies, so that a later swap cannot bring back a true from an earlier
        // evaluation.
        help.saved_moved = help.older_moved = help.moved;
        if (help.earlier_points)
            help.earlier_points->begin_plan();
    });

    offset_side = 0;
    chirality_bits = 0;
    // Must be set before refresh, which reads no value without it; value() would then answer 0
    // unless another source or a variable supplies it.
    if (is_length_type(type) || type == GRX_ANGLE)
        flags |= ACCESS_HAS_VALUE;
    if (is_length_type(type) && !record)
        flags |= ACCESS_ABSOLUTE;
}

void dimension_value_access::refresh(bool with_direction) {
    // The record goes before the application. While a variable is set the application is not
    // asked, because value() answers from the variable before it looks at value_.
    if (flags & ACCESS_HAS_VALUE) {
        if (record)
            value_ = record->value;
        else if (application && !variable_)
            value_ = frustum::dimension_value(application);
    }
    // With this option the help points stay where they are, and only value and direction are read.
    if (!current_options().solve_like_433c)
        load_all_help();
    if (with_direction && (flags & ACCESS_MAY_BE_DIRECTED))
        refresh_direction();
}

void dimension_value_access::refresh_direction() {
    // Without an application the record gives the direction, and with neither the distance is
    // undirected.
    if (!application) {
        direction_ = record ? record->direction() : measuring_direction{};
        return;
    }
    vector2 vector;
    void *line = nullptr;
    switch (const distance_direction kind = frustum::directed_distance(application, &vector, &line)) {
    case GRX_NOT_DIRECTED:
        direction_ = {};
        break;
    case GRX_FIXED_DIRECTION:
        direction_ = {kind, vector, nullptr};
        break;
    case GRX_PERPENDICULAR_TO_LINE:
    case GRX_PARALLEL_TO_LINE:
        // The callback must answer with the g_node of the line, as the cast makes no check. The
        // vector is dropped, since the line defines the direction.
        direction_ = {kind, {}, static_cast<g_node *>(line)};
        break;
    // An answer outside the four kinds leaves the direction as last read.
    default:
        break;
    }
}

// Gives the variable's value the sign it started with: 3 with a negative start sign reads as -3.
// Neither `offset` nor ACCESS_ABSOLUTE acts on this path. Needs variable_ to be set.
double dimension_value_access::variable_value() const {
    return variable_->start_sign() == GRX_VDIST_NEGATIVE ? -variable_->value() : variable_->value();
}

// Changes the record and the cached value together, so that value() need not wait for a refresh.
void dimension_value_access::set_value(double new_value) {
    if (record)
        value_ = record->value = new_value;
}

void dimension_value_access::ensure_record() {
    if (record)
        return;
    record = std::make_unique<dimension_item>(type, 0.0);
    // Without this a later set_value(-5) would read as 5.
    flags &= ~ACCESS_ABSOLUTE;
}

// Brings back the ACCESS_ABSOLUTE that init_flags withholds from a length with a record. The
// cached value stays the record's until the next refresh.
void dimension_value_access::adopt(void *application_dimension) {
    application = application_dimension;
    record.reset();
    if (is_length_type(type))
        flags |= ACCESS_ABSOLUTE;
}

bool dimension_value_access::same_value(const dimension_value_access &other) const {
    const double tolerance = type == GRX_ANGLE ? angular_resolution() : linear_resolution();
    // The negated comparison makes a NaN difference count as unequal; a plain `>=` would let it
    // pass.
    if (type != other.type || !(std::abs(value() - other.value()) < tolerance))
        return false;

    // The cross product vanishes for opposite vectors too, so (1, 0) and (-1, 0) count as one
    // direction.
    const measuring_direction &theirs = other.direction_;
    if (direction_.kind != theirs.kind || direction_.line != theirs.line ||
        !(std::abs(cross(direction_.vector, theirs.vector)) < angular_resolution()))
        return false;

    bool same = true;
    // Goes through the help points of this access only, and asks the other application no more
    // once one has differed.
    for_each_help([&](const help_end &help) { same = same && same_help(help, other); });
    return same;
}

// Compares places, not parameters: the other application's parameter is first evaluated on this
// end's shape, so that one linear tolerance serves both sorts of help.
bool dimension_value_access::same_help(const help_end &help, const dimension_value_access &other) const {
    std::optional<vector2> theirs;
    if (!takes_help_parameter(help.shape))
        theirs = application_help_point(other.application, help.shape);
    else if (other.application)
        theirs =
            help.shape
                .evaluate(frustum::dimension_parameter(other.application, help.shape.application_geometry))
                .point;
    // An application that gives no help point means whichever place was proposed.
    return !theirs || (*theirs - help.handle.point()).length() < linear_resolution();
}

void dimension_value_access::report_status(d_status_code old_status, d_status_code new_status) const {
    if (application && old_status != new_status)
        frustum::d_status(old_status, new_status, application);
}

// ---- The help point of one end ----

void dimension_value_access::add_help(const solve_geometry &shape) {
    // The count doubles as the index of the next slot: 0 for the first help point, 1 for the
    // second. Borrowed help counts as well, so an access must add its own before it borrows, or
    // slot 0 stays empty.
    assert(help_kind() < 2);
    help_[help_kind()] = std::make_unique<help_end>(shape);
}

dimension_value_access::help_end *dimension_value_access::help_for(const solve_geometry &shape) const {
    // An application may give two geometries one pointer; the shapes themselves tell them apart.
    for (const std::unique_ptr<help_end> &help : help_)
        if (help && (&help->shape == &shape || &help->shape == &shape.source_geometry()))
            return help.get();
    // Runs only after both slots have failed by identity. In a single loop, slot 0 could win
    // through a shared pointer before slot 1 is seen to be the very shape.
    for (const std::unique_ptr<help_end> &help : help_)
        if (help && help->has_application_geometry_of(shape))
            return help.get();
    const bool is_borrowed = borrowed_help_ && (&borrowed_help_->shape == &shape.source_geometry() ||
                                                borrowed_help_->has_application_geometry_of(shape));
    return is_borrowed ? borrowed_help_ : nullptr;
}

curve_handle *dimension_value_access::help_handle(const solve_geometry &shape) const {
    help_end *help = help_for(shape);
    return help ? &help->handle : nullptr;
}

vector2 dimension_value_access::help_point(const solve_geometry &shape) const {
    const curve_handle *handle = help_handle(shape);
    return handle ? handle->point() : shape.position();
}

std::optional<vector2> dimension_value_access::help_point_if_any(const solve_geometry &shape) const {
    const curve_handle *handle = help_handle(shape);
    return handle ? std::optional(handle->point()) : std::nullopt;
}

double dimension_value_access::help_parameter(const solve_geometry &shape) const {
    const curve_handle *handle = help_handle(shape);
    // 0 can also be a real parameter; has_help tells the two cases apart.
    return handle ? handle->parameter() : 0.0;
}

bool dimension_value_access::help_moved(const solve_geometry &shape) const {
    const help_end *help = help_for(shape);
    return help && help->moved;
}

// Leaves `moved` alone, unlike move_help_parameter, so help_moved does not tell of this move.
void dimension_value_access::move_help_to(const solve_geometry &shape, const curve_handle &source) {
    curve_handle *handle = help_handle(shape);
    if (handle && !handle->is_fixed())
        handle->move_to_adaptor(source);
}

void dimension_value_access::move_help_parameter(const solve_geometry &shape, double parameter) {
    help_end *help = help_for(shape);
    if (!help || help->handle.is_fixed())
        return;
    help->handle.move_to_parameter(parameter);
    // Set even if the parameter is the one the handle had: it records that solving has chosen, not
    // that the place differs.
    help->moved = true;
}

void dimension_value_access::follow_help(const solve_geometry &shape, vector2 point) {
    if (curve_handle *handle = help_handle(shape))
        handle->move_to_point(point);
}

void dimension_value_access::set_help_parameter(const solve_geometry &shape, double parameter) {
    help_end *help = help_for(shape);
    if (!help)
        return;
    help->handle.move_to_parameter(help->handle.wrap_parameter(parameter));
    help->handle.held = true;
    help->moved = true;
}

// Ends the hold only; the place and `moved` stay as set_help_parameter left them.
void dimension_value_access::release_handle(const solve_geometry &shape) {
    if (curve_handle *handle = help_handle(shape))
        handle->held = false;
}

void dimension_value_access::settle_help_for(const solve_geometry &shape, bool to_drawing) {
    curve_handle *handle = help_handle(shape);
    if (handle && !handle->is_fixed())
        handle->reset_selected(to_drawing);
}

// ---- The help points of both ends ----

void dimension_value_access::load_help(help_end &help) {
    // The record is asked first, and the application only if that gives nothing. With neither, the
    // handle keeps its place.
    if ((record && record->give_help(&help.handle, help.shape)) || !application)
        return;
    // It lies on the curve where the application has drawn that.
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    // If the application gives no finite point, the handle stays where it is.
    if (takes_help_parameter(help.shape))
        help.handle.set_parameter(frustum::dimension_parameter(application, help.shape.application_geometry));
    else if (const std::optional<vector2> point = application_help_point(application, help.shape))
        help.handle.set_point(*point);
}

void dimension_value_access::load_all_help() {
    for_each_help([this](help_end &help) { load_help(help); });
}

// Unlike load_help, this works in the current evaluation mode and does not ask the record. Ends
// whose help is a point are left alone.
void dimension_value_access::reload_curve_help(const solve_geometry &curve) {
    help_end *help = help_for(curve);
    if (help && application && takes_help_parameter(help->shape))
        help->handle.move_to_parameter(help->handle.wrap_parameter(
            frustum::dimension_parameter(application, help->shape.application_geometry)));
}

void dimension_value_access::reload_held_help() {
    for_each_help([this](help_end &help) {
        if (help.handle.is_fixed()) {
            // The exchange uses keeps_place up, so it spares one reading; a later call reads again
            // unless release_help has set it anew.
            if (!std::exchange(help.keeps_place, false))
                load_help(help);
            help.moved = true;
        }
    });
}

void dimension_value_access::release_help(solve_stage stage, bool always_reload) {
    for_each_help([&](help_end &help) {
        help.handle.held = false;
        help.handle.commit_step(stage == STAGE_FIRST);
        // Within one plan the ellipse is read as it was drawn, while the application has moved on.
        help.keeps_place = !always_reload && help.left_at && help.handle.is_fixed() &&
                           application_help_point(application, help.shape) == help.left_at;
        // Without always_reload, the help is read only if it does not keep its place and the mode
        // does not count from the start.
        if (always_reload || !(help.keeps_place || counts_from_start(current_evaluation_mode())))
            load_help(help);
        help.moved = false;
    });
}

bool dimension_value_access::help_changed(const help_end &help) const {
    if (!application)
        return false;
    // Wrapped just as reload_curve_help stores it, so a parameter that was merely read back shows
    // no change.
    if (takes_help_parameter(help.shape)) {
        const double theirs = frustum::dimension_parameter(application, help.shape.application_geometry);
        return std::abs(help.handle.wrap_parameter(theirs) - help.handle.parameter()) >
               help.shape.parameter_tolerance();
    }
    // No answer counts as unchanged, so report_help sends no point to an application that gave
    // none.
    const std::optional<vector2> theirs = application_help_point(application, help.shape);
    return theirs && (*theirs - help.handle.point()).length() > zero_tolerance();
}

bool dimension_value_access::help_changed() const {
    bool changed = false;
    for_each_help([&](const help_end &help) { changed = changed || help_changed(help); });
    return changed;
}

/// True when this is an undo and has given the application its earlier help point back.
bool dimension_value_access::restore_help_point(help_end &help, hand_over occasion) const {
    // Help given as a parameter leaves this empty, and report_help goes on to its ordinary
    // comparison.
    const std::optional<vector2> present =
        takes_help_parameter(help.shape) ? std::nullopt : application_help_point(application, help.shape);
    if (!present)
        return false;
    if (!help.earlier_points)
        help.earlier_points.emplace(*present);
    const std::optional<vector2> earlier = help.earlier_points->exchange(occasion, *present);
    // The earlier point is the way back only if the solution has returned to it within the
    // resolution. The application then gets its own former coordinates, not the handle's computed
    // ones, which may differ in the last digits.
    if (!earlier || !((*earlier - help.handle.point()).length() < linear_resolution()))
        return false;
    if (*earlier != *present)
        frustum::dimension_point_update(&*earlier, application, help.shape.application_geometry);
    // True even when the point was already there and no callback was made, so report_help stops in
    // that case too.
    return true;
}

void dimension_value_access::report_help(help_end &help, hand_over occasion) {
    help.handle.held = false;
    // The order matters: restore_help_point must come before help_changed, because it has to
    // exchange the remembered points even if nothing has changed. Past this test the application
    // is not null, as help_changed answers false without one.
    if ((record && record->take_help(help.handle, help.shape)) || restore_help_point(help, occasion) ||
        !help_changed(help))
        return;
    if (takes_help_parameter(help.shape)) {
        frustum::dimension_parameter_update(help.handle.parameter(), application,
                                            help.shape.application_geometry);
    } else {
        const vector2 point = help.handle.point();
        frustum::dimension_point_update(&point, application, help.shape.application_geometry);
    }
}

void dimension_value_access::report_help_updates(hand_over occasion) {
    // The handles keep their displacements, as shapes keep their transforms: undo needs the way back. It
    // starts from where the application is left, which need not be read again before the next evaluation.
    if (!(flags & ACCESS_HELP_REPORTED))
        for_each_help([&](help_end &help) {
            report_help(help, occasion);
            // Read after the report, so it holds the place the application really took, which
            // release_help later compares with.
            if (application && help.handle.is_fixed() && help.shape.kind == GRX_ELLIPSE)
                help.left_at = application_help_point(application, help.shape);
            help.handle.set_from_adaptor(help.handle);
        });
    // init_flags does not clear this bit; until a caller does, further reports do nothing.
    flags |= ACCESS_HELP_REPORTED;
}

// Saves only the flag; the handles are not touched.
void dimension_value_access::keep() {
    for_each_help([](help_end &help) { help.saved_moved = help.moved; });
}

// The flag travels with the handle, so that help_moved speaks of the place now in force.
void dimension_value_access::swap_help() {
    for_each_help([](help_end &help) {
        help.handle.invert_selected();
        std::swap(help.moved, help.older_moved);
    });
}

void dimension_value_access::swap_help_saved() {
    for_each_help([](help_end &help) {
        help.handle.exchange_selected();
        std::swap(help.moved, help.saved_moved);
    });
}

void dimension_value_access::count_help_from_initial() {
    for_each_help([](help_end &help) { help.handle.count_from_initial(); });
}

void dimension_value_access::reset_help_displacements() {
    for_each_help([](help_end &help) { help.handle.reset_displacements(); });
}

// Fixed handles are included here, whereas settle_help_for passes them over.
void dimension_value_access::settle_help(bool to_drawing) {
    for_each_help([&](help_end &help) { help.handle.reset_selected(to_drawing); });
}

void dimension_value_access::set_help_mode(bool starts_fresh) {
    for_each_help([&](help_end &help) { help.handle.starts_fresh = starts_fresh; });
    // for_each_help does not reach borrowed help. The handle is the lender's own, so the lender
    // sees the new mode as well.
    if (borrowed_help_)
        borrowed_help_->handle.starts_fresh = starts_fresh;
}

void dimension_value_access::shift_help(double step, double distance) {
    for (help_end *help : {help_[0].get(), help_[1].get(), borrowed_help_})
        if (help && !help->handle.is_fixed())
            help->handle.nudge(step, distance);
}

std::unique_ptr<dimension_value_access> make_value_access(void *application,
                                                          std::unique_ptr<dimension_item> record,
                                                          dimension_type_code type, g_node &first,
                                                          g_node &second) {
    auto access = std::make_unique<dimension_value_access>(application, std::move(record), type,
                                                           first.shape.get(), second.shape.get());
    // Past this line both nodes must have a shape, although the constructor accepts null.
    if (first.offset_base() == second.offset_base() || !type_takes_help(type, *first.shape, *second.shape))
        return access;
    // The record has moved into the access, which is why end_takes_help asks there. The second end
    // takes slot 0 if it has help, so help_for prefers it when only a shared application pointer
    // can decide.
    for (const g_node *end : {&second, &first})
        if (end_takes_help(*access, *end->shape))
            access->add_help(*end->shape);
    return access;
}

} // namespace sketch_solver
