/*
 * Plays the application to the engine: it keeps the figures and dimensions, answers the engine's
 * questions from them and applies what the engine hands back. An edit changes the sketch's own
 * object first and then tells the engine, which reads and writes the objects through the callback
 * table, with their addresses as application pointers. On the way the callbacks note what must not
 * happen, the last status told and the rounding gathered, and the watching methods compare these
 * with the engine's answers. Objects stay in their deques once erased, since the engine alone
 * reports an erasure and `close` checks that it did.
 */
#include "tests/support/sketch.h"

#include "tests/support/measures.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_dependences.h"
#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_sets.h"
#include "tests/support/sketch_splines.h"

#include <algorithm>
#include <cmath>
#include <sstream>

namespace sketch_solver::test {

// Three rows of three, with the shift in entries 2 and 5, where `transform` reads it. The offset
// makes `centre` land on `centre + shift`: for a quarter turn about (1, 0) without a shift, the
// turned centre is (0, 1), the offset (1, -1), and their sum (1, 0) again.
motion_matrix motion(vector2 shift, double angle, vector2 centre) {
    const double c = std::cos(angle), s = std::sin(angle);
    const vector2 offset =
        shift + (centre - vector2{c * centre.x - s * centre.y, s * centre.x + c * centre.y});
    return {c, -s, offset.x, s, c, offset.y, 0.0, 0.0, 1.0};
}

namespace {

/// Fixed geometry follows the application itself: a redrawing, a drag or move that names it, and an undo.
void accept_place(geometry &g) {
    // Takes the figure as it now stands for the one that `breach` compares with. It climbs through
    // the sets, because a set that is fixed may have gone along with its member.
    if (g.fixed_at)
        g.fixed_at = g;
    if (g.set)
        accept_place(*g.set);
}

} // namespace

/// The callbacks.
struct sketch::frustum {
    // The engine instance that is calling carries its sketch, so the table itself needs none and
    // several sketches can share it.
    static sketch &caller() { return *static_cast<sketch *>(current_application_pointer()); }

    // `Object` must be the very type whose address was given to the engine, since a cast from
    // `void *` adjusts nothing. An erased object is noted and still answered, so that the engine's
    // call can run on.
    template <class Object>
    static Object &live(void *application) {
        auto &object = *static_cast<Object *>(application);
        if (object.erased)
            caller().note_breach("a callback names " + object.name + ", which is erased");
        return object;
    }

    /// For a callback that hands something over.
    template <class Object>
    static Object &told(const char *entry, void *application, std::initializer_list<double> numbers) {
        Object &object = live<Object>(application);
        if (!std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); }))
            caller().note_breach(std::string(entry) + " hands " + object.name +
                                 " a number that is not finite");
        // Recorded after the checks but whatever their outcome, so a call with a number that is
        // not finite is in the list too.
        if (caller().records_calls)
            caller().calls.push_back({entry, &object, numbers});
        return object;
    }

    // One body for the radius of a circle and both radii of an ellipse; the template argument says
    // which field is meant.
    template <double figure::*Radius>
    static void set_radius(const char *entry, double radius, void *g) {
        geometry &resized = told<geometry>(entry, g, {radius});
        // An undo gives back what the application had, whatever that was.
        if (radius < 0.0 && !caller().is_undoing_)
            caller().note_breach(resized.name + " is handed a negative radius by " + entry);
        // Before the assignment, because the old radius counts towards the rounding as well as the
        // new one.
        resized.rounding += rounding_of({resized.*Radius, radius});
        resized.*Radius = radius;
        resized.was_moved = true;
    }

    static void position(vector2 *out, void *g) { *out = live<geometry>(g).position; }
    static void direction(vector2 *out, void *g) { *out = live<geometry>(g).direction; }
    static double radius(void *g) { return live<geometry>(g).radius; }

    /// The members' places are told from that of their set, so they share what rounding does to it.
    static void add_rounding(geometry &moved, double rounding) {
        moved.rounding += rounding;
        for (geometry *member : moved.members)
            member->rounding += rounding;
    }

    // Only the first two rows matter for a rigid motion. Places are turned and shifted, directions
    // just turned.
    static void transform(const double *m, void *g) {
        geometry &moved = told<geometry>("transform", g, {m[0], m[1], m[2], m[3], m[4], m[5]});
        const auto turn = [m](vector2 v) {
            return vector2{m[0] * v.x + m[1] * v.y, m[3] * v.x + m[4] * v.y};
        };
        moved.was_moved = true;
        const vector2 turned = turn(moved.position), shift{m[2], m[5]};
        // Taken from the two parts and not from their sum: a turned place of 10000 and a shift of
        // -9999 leave 1, yet carry the rounding of the large numbers.
        add_rounding(moved, rounding_of(turned) + rounding_of(shift));
        moved.position = turned + shift;
        for (vector2 &control : moved.control_points)
            control = turn(control) + shift;
        if (moved.kind == GRX_LINE || moved.kind == GRX_ELLIPSE || moved.kind == GRX_PARAMETRIC ||
            moved.kind == GRX_SPLINE || is_set(moved))
            moved.direction = turn(moved.direction);
    }

    static void scale_transform(double factor, void *g) {
        geometry &scaled = told<geometry>("scale_transform", g, {factor});
        // Written as a negation so that a NaN is noted as well, which `factor <= 0.0` would let
        // through. The scaling is carried out all the same.
        if (scaled.kind != GRX_SCALABLE_SET || !(factor > 0.0))
            caller().note_breach(scaled.name + " is scaled by " + std::to_string(factor));
        // The scaling is about the origin: with factor 3 a place (2, 1) becomes (6, 3), and a
        // radius of 4 becomes 12.
        scaled.position = factor * scaled.position;
        scaled.radius *= factor;
        // What has been rounded grows with the set. That of a member does not shrink, since it may be of the
        // same solution.
        scaled.rounding *= factor;
        for (geometry *member : scaled.members)
            member->rounding *= std::max(factor, 1.0);
        add_rounding(scaled, rounding_of(scaled.position));
    }

    // The sign of `offset` holds the side, negative for left or inside, while `offset_distance`
    // answers the size alone. Zero counts as right or outside.
    static offset_side offset_orientation(void *g, void *parent) {
        const geometry &offset = live<geometry>(g);
        if (offset.parent != &live<geometry>(parent))
            caller().note_breach(offset.name + " is asked about a curve that is not its parent");
        if (offset.kind == GRX_OFFSET_OF_ELLIPSE)
            return offset.offset < 0.0 ? GRX_OFFSET_INSIDE : GRX_OFFSET_OUTSIDE;
        return offset.offset < 0.0 ? GRX_OFFSET_LEFT : GRX_OFFSET_RIGHT;
    }

    static void update_offset_data(void *g, void *, offset_side side, double distance, int changes) {
        geometry &offset = told<geometry>("update_offset_data", g, {double(side), distance, double(changes)});
        // The reverse of the two questions above: left at distance 2 is stored as -2, right as 2.
        offset.offset = side == GRX_OFFSET_LEFT || side == GRX_OFFSET_INSIDE ? -distance : distance;
        offset.was_moved = true;
        // A fixed offset keeps its distance from the base, whatever the offsets in between do.
        constexpr int parent_changed = 4;
        if ((changes & parent_changed) != 0 && is_offset(*offset.parent))
            accept_place(offset);
    }

    // Null when the dimension keeps no help point on this geometry. Both callbacks below rely on
    // that.
    static help_point *help_on(dimension &d, void *g) {
        const auto found = std::ranges::find(d.help, static_cast<geometry *>(g), &help_point::on);
        return found == d.help.end() ? nullptr : &*found;
    }

    // Answers 1 with `out` filled, or 0 with `out` left as it was.
    static int dimension_point(vector2 *out, void *d, void *g) {
        const help_point *help = help_on(live<dimension>(d), g);
        if (help)
            *out = help->point;
        return help != nullptr;
    }

    // The call is checked and recorded even when there is no help point to take the new place.
    static void dimension_point_update(const vector2 *point, void *d, void *g) {
        if (help_point *help = help_on(told<dimension>("dimension_point_update", d, {point->x, point->y}), g))
            help->point = *point;
    }

    static distance_direction directed_distance(void *d, vector2 *direction, void **line) {
        const dimension &distance = live<dimension>(d);
        *direction = distance.direction;
        *line = distance.direction_line ? distance.direction_line->handle : nullptr;
        return distance.direction_kind;
    }

    // The node type decides what the pointer is cast to, so each kind must be paired with its own
    // object type; a radius node belongs to a `dimension` like any other. The flag is set after
    // `told` has looked at it, so a second report for one object finds it erased and becomes a
    // breach.
    static void erased_node(node_type type, void *, void *application) {
        if (type == GRX_G_NODE)
            told<geometry>("erased_node", application, {}).erased = true;
        else if (type == GRX_V_NODE)
            told<sketch_variable>("erased_node", application, {}).erased = true;
        else if (type == GRX_E_NODE && application)
            told<sketch_equation>("erased_node", application, {}).erased = true;
        else if (type == GRX_D_NODE || type == GRX_R_NODE)
            told<dimension>("erased_node", application, {}).erased = true;
    }
};

// None of these lambdas captures anything, which is what lets them become plain function pointers.
// All they know comes from the application pointers and from `caller`. Questions go through
// `live`, while calls that hand something over go through `told` and so can be recorded.
frustum_functions sketch::callbacks() {
    frustum_functions table;
    table.g_identify = [](void *g) { return frustum::live<geometry>(g).kind; };
    table.point_point = table.line_point = table.circle_center = table.ellipse_center = frustum::position;
    table.line_direction = table.ellipse_direction = frustum::direction;
    table.circle_radius = table.ellipse_major_radius = frustum::radius;
    table.ellipse_minor_radius = [](void *g) { return frustum::live<geometry>(g).minor_radius; };
    serve_parametric_curves(table);
    serve_proposals(table);
    table.parametric_regenerate = [](void *g) {
        regenerate(frustum::live<geometry>(g), frustum::caller().engine());
    };

    table.offset_orientation = frustum::offset_orientation;
    table.offset_distance = [](void *g, void *) { return std::abs(frustum::live<geometry>(g).offset); };
    table.update_offset_data = frustum::update_offset_data;
    table.spline_update = [](void *g, int fields) {
        frustum::told<geometry>("spline_update", g, {double(fields)});
    };
    // `spline_update` above just records its call; here the new shape is read back from the engine
    // into the sketch's own copy.
    table.spline_changed = [](void *g) {
        geometry &changed = frustum::told<geometry>("spline_changed", g, {});
        read_spline(changed, frustum::caller().engine());
        changed.was_moved = true;
    };
    table.spline_status = [](void *g) { frustum::told<geometry>("spline_status", g, {}); };

    table.dimension_type = [](void *d) { return frustum::live<dimension>(d).type; };
    table.dimension_value = [](void *d) { return frustum::live<dimension>(d).value; };
    table.pattern_multiplier = [](void *d, void *, void *) { return frustum::live<dimension>(d).multiplier; };
    table.dimension_point = frustum::dimension_point;
    table.dimension_point_update = frustum::dimension_point_update;
    table.dimension_parameter_update = [](double t, void *d, void *g) {
        set_help_parameter(frustum::told<dimension>("dimension_parameter_update", d, {t}),
                           frustum::live<geometry>(g), t);
    };
    table.directed_distance = frustum::directed_distance;

    table.transform = frustum::transform;
    table.scale_transform = frustum::scale_transform;
    table.set_radius = [](double r, void *g) { frustum::set_radius<&figure::radius>("set_radius", r, g); };
    table.set_major_radius = [](double r, void *g) {
        frustum::set_radius<&figure::radius>("set_major_radius", r, g);
    };
    table.set_minor_radius = [](double r, void *g) {
        frustum::set_radius<&figure::minor_radius>("set_minor_radius", r, g);
    };
    // This entry and the next two keep the last thing told, which `untold_status` later holds
    // against what the engine answers.
    table.g_status = [](g_status_code from, g_status_code to, void *g) {
        frustum::told<geometry>("g_status", g, {double(from), double(to)}).told_status = to;
    };
    table.new_underdefined_status = [](int from, int to, void *g) {
        frustum::told<geometry>("new_underdefined_status", g, {double(from), double(to)}).told_mask = to;
    };
    table.d_status = [](d_status_code from, d_status_code to, void *d) {
        frustum::told<dimension>("d_status", d, {double(from), double(to)}).told_status = to;
    };
    serve_equations(table);
    table.erased_node = frustum::erased_node;
    return table;
}

// `this` goes to the engine as the application pointer that `caller` gets back. With the default
// resolution of 1e-6 the tolerance is 1e-5.
sketch::sketch(double linear_resolution, double model_size)
    : tolerance_(10.0 * linear_resolution),
      engine_(std::make_unique<dimension_system>(linear_resolution, model_size, this)) {
    const frustum_functions table = callbacks();
    engine_->register_frustum_functions(&table);
}

// `engine_` is the last member and so the first to be destroyed, while the deques that its erasure
// callbacks write to are still there. Keep that order when adding members.
sketch::~sketch() = default;

// The object is in its deque, with its figure and name, before the engine hears of it, because the
// engine may ask about it while adding it. A deque does not move its elements when it grows at the
// end, so the address handed over stays good. Unnamed geometry is numbered by the count so far:
// the third is `g3`.
geometry &sketch::add(const figure &drawn, std::string name) {
    geometry &added = geometries_.emplace_back();
    static_cast<figure &>(added) = drawn;
    added.name = name.empty() ? "g" + std::to_string(geometries_.size()) : std::move(name);
    added.handle =
        added.parent ? engine_->add_offset_g(&added, added.parent->handle) : engine_->add_g(&added);
    added.erased = !added.handle;
    return added;
}

dimension &sketch::add(dimension described) {
    dimension &added = dimensions_.emplace_back(std::move(described));
    if (added.name.empty())
        added.name = "d" + std::to_string(dimensions_.size());

    const auto end = [&added](std::size_t index) { return added.ends[index]->handle; };
    // The special forms are asked for first, since they cannot be told by the number of ends.
    // After them one end means a radius, and more than three are taken to be four. A radius fills
    // `radius_handle` and leaves `handle` null, which `set_value`, `erase` and `status` go by.
    if (added.type == GRX_EQUAL_PARAMETER)
        added.handle = add_equal_parameter(added, *engine_);
    else if (added.height)
        added.handle = engine_->add_dv(&added, end(0), reinterpret_cast<g_node *>(added.height->handle));
    else if (added.ends.size() == 1)
        added.radius_handle = engine_->add_r(&added, end(0));
    else if (added.ends.size() == 2)
        added.handle = engine_->add_d(&added, end(0), end(1));
    else if (added.ends.size() == 3)
        added.handle = engine_->add_d3(&added, end(0), end(1), end(2));
    else
        added.handle = engine_->add_d4(&added, end(0), end(1), end(2), end(3));
    // Set before the help points are held: should that be refused, `erase` brings on the callback
    // that marks the dimension as erased, and a later assignment here would undo it.
    added.erased = !added.handle && !added.radius_handle;
    if (added.handle && added.type == GRX_DEPENDENCE)
        added.ends[0]->dependences.push_back(&added);
    if (added.handle && !hold_fixed_help(added, *engine_))
        erase(added);
    return added;
}

dimension &sketch::add(dimension_type_code type, std::vector<geometry *> ends, double value) {
    dimension described;
    described.type = type;
    described.ends = std::move(ends);
    described.value = value;
    return add(std::move(described));
}

// `fixed_at` is toggled in step with the engine. It is a copy of the figure at this moment, which
// later shows whether the geometry has moved.
geometry &sketch::fix(geometry &toggled) {
    // While a line was fixed, its set could slide along it.
    note_place_in_set(toggled);
    toggled.fixed_at = toggled.fixed_at ? std::nullopt : std::optional<figure>(toggled);
    engine_->fix(toggled.handle);
    return toggled;
}

// Without `fixed_at`, `breach` no longer watches this geometry for movement.
geometry &sketch::freeze(geometry &toggled) {
    toggled.fixed_at.reset();
    engine_->freeze(toggled.handle);
    return toggled;
}

void sketch::redraw(geometry &changed, const figure &drawn, changed_mode mode) {
    // The figure includes the parent, so a drawn one without it would cut an offset loose from its
    // base. It is put back below.
    const geometry *parent = changed.parent;
    if (changed.kind == GRX_SPLINE)
        redraw_spline(changed, drawn);
    else
        static_cast<figure &>(changed) = drawn;
    changed.parent = parent;
    // The kept places have to follow the new figure before the engine is told, or a redrawn fixed
    // geometry would be reported as moved.
    accept_place(changed);
    note_place_in_set(changed);
    changed.undo_may_shift_in_set = true;
    engine_->changed_g(changed.handle, mode);
    // Whoever changes a geometry knows that its status is void, and is not told so.
    changed.told_status = status(changed);
}

// The value is stored first, since the engine gets it by asking `dimension_value`.
void sketch::set_value(dimension &changed, double value, changed_mode mode) {
    changed.value = value;
    if (changed.radius_handle)
        engine_->changed_r(changed.radius_handle, mode);
    else
        engine_->changed_d(changed.handle, mode);
}

// The object is marked by `erased_node`, not here, so an erasure that the engine fails to report
// stays visible.
void sketch::erase(geometry &erased) { engine_->erase_g(erased.handle); }

void sketch::erase(dimension &erased) {
    if (erased.radius_handle)
        engine_->erase_r(erased.radius_handle);
    else
        engine_->erase_d(erased.handle);
}

// The engine takes arrays with one entry for each dragged geometry; here they are the addresses of
// single values. The place reached is accepted afterwards, since naming a fixed geometry in a drag
// is leave to move it.
evaluation_type sketch::drag(geometry &dragged, const motion_matrix &whole_motion, drag_type type,
                             solve_mode mode, double radius) {
    const double *matrix = whole_motion.data();
    const int type_code = type;
    const evaluation_type answer = engine_->dynamic_evaluate(1, &dragged.handle, &matrix, &radius, &type_code,
                                                             &last_drag_result_, GRX_DRAG_POSSIBLE, mode);
    accept_place(dragged);
    return answer;
}

m_and_e_result sketch::move(geometry &moved, const motion_matrix &by, solve_mode mode) {
    const double *matrix = by.data();
    const m_and_e_result answer =
        engine_->move_and_evaluate(1, &moved.handle, &matrix, nullptr, nullptr, mode);
    accept_place(moved);
    return answer;
}

void sketch::undo(undo_mode mode) {
    // Collected before the undo, whose own callbacks set `was_moved` too. Collected afterwards, a
    // fixed geometry that nothing but the undo has moved would be accepted instead of reported.
    std::vector<geometry *> may_go_back;
    for (geometry &g : geometries_)
        if (g.was_moved)
            may_go_back.push_back(&g);
    // Lets `set_radius` take a negative radius for as long as the old figures are being handed
    // back.
    is_undoing_ = true;
    engine_->undo_evaluation(mode);
    is_undoing_ = false;
    for (geometry *g : may_go_back)
        accept_place(*g);
    for (geometry &g : geometries_) {
        if (g.undo_may_shift_in_set)
            note_place_in_set(g);
    }
}

d_status_code sketch::status(const dimension &d) const {
    return d.radius_handle ? engine_->status_r(d.radius_handle) : engine_->status_d(d.handle);
}

// Erased objects do not count against it, and an empty sketch is solved. Equations are asked as
// well as dimensions.
bool sketch::is_solved() const {
    const auto holds = [this](const auto &stated) { return stated.erased || status(stated) == D_SOLVED; };
    return std::ranges::all_of(dimensions_, holds) && std::ranges::all_of(equations_, holds);
}

// What the callbacks noted comes first. A fixed figure that was not finite to begin with is passed
// over, since a NaN is unequal even to itself and would look like movement.
std::string sketch::breach() const {
    if (!first_breach_.empty())
        return first_breach_;
    for (const geometry &g : geometries_)
        if (!g.erased && g.fixed_at && g.fixed_at->is_finite() && *g.fixed_at != g)
            return g.name + " is fixed and has moved";
    return {};
}

std::string sketch::breach_after_solve() const {
    for (const dimension &d : dimensions_) {
        // A NaN violation is not `<= tolerance_`, so it gets past this line and is reported. At a
        // tolerance of 1e-5 a miss of 2e-5 is reported and one of 5e-6 is not. Dimensions with
        // another status may be missed by any amount.
        if (d.erased || status(d) != D_SOLVED || violation_of(d) <= tolerance_)
            continue;
        std::ostringstream text;
        text << d.name << " is reported solved and is missed by " << violation_of(d);
        return text.str();
    }
    for (const geometry &g : geometries_)
        if (g.kind == GRX_SPLINE && !g.erased)
            if (std::string found = spline_breach(g, *engine_, tolerance_); !found.empty())
                return found;
    if (std::string found = breach_of_equations(); !found.empty())
        return found;
    // The application itself reshapes a curve that depends on other geometry.
    const auto has_been_dependent = [this](const geometry &curve) {
        // Dependences that have been erased are not left out, so a curve that once had one stays
        // excused.
        return std::ranges::any_of(
            dimensions_, [&](const dimension &d) { return d.type == GRX_DEPENDENCE && d.ends[0] == &curve; });
    };
    for (const geometry &g : geometries_)
        if (departure_from_set(g) > tolerance_ && !has_been_dependent(g))
            return g.name + " has left its place in its set by " + std::to_string(departure_from_set(g));
    return breach();
}

// Answers the first difference it meets, geometry before dimensions and equations last. Erased
// objects are skipped, for their handles no longer stand for anything in the engine.
std::string sketch::untold_status() const {
    const auto mismatch = [](const std::string &what, int answered, int told) {
        return what + " is " + std::to_string(answered) + ", but was last told as " + std::to_string(told);
    };
    for (const geometry &g : geometries_) {
        if (g.erased)
            continue;
        if (status(g) != g.told_status)
            return mismatch("the status of " + g.name, status(g), g.told_status);
        // "Not classified" is told as an empty mask.
        if (const int mask = std::max(engine_->underdefined_status(g.handle), 0); mask != g.told_mask)
            return mismatch("the under-defined mask of " + g.name, mask, g.told_mask);
    }
    for (const dimension &d : dimensions_)
        if (!d.erased && status(d) != d.told_status)
            return mismatch("the status of " + d.name, status(d), d.told_status);
    return untold_equation_status();
}

void sketch::close() {
    // Destroying the engine brings on the last erasure callbacks, so the flags are looked at after
    // it. From here on `engine_` is null, and methods that go through it must not be called.
    engine_.reset();
    const auto expect_erased = [this](const sketch_object &object) {
        if (!object.erased)
            note_breach("the erasure of " + object.name + " was never reported");
    };
    std::ranges::for_each(geometries_, expect_erased);
    std::ranges::for_each(dimensions_, expect_erased);
    std::ranges::for_each(variables_, expect_erased);
    std::ranges::for_each(equations_, expect_erased);
}

// The first breach is kept and later ones are dropped, as they may just follow from it. Nothing
// here clears it, so `breach` goes on answering it even if the next solve goes well.
void sketch::note_breach(std::string what) {
    if (first_breach_.empty())
        first_breach_ = std::move(what);
}

} // namespace sketch_solver::test
