#pragma once

#include "tests/support/sketch_equations.h"
#include "tests/support/sketch_objects.h"
#include "tests/support/sketch_proposals.h"

#include <array>
#include <deque>
#include <memory>

namespace sketch_solver::test {

/// A rigid motion as the engine's interface takes it.
using motion_matrix = std::array<double, 9>;

/// An anticlockwise turn about `centre`, then a shift.
motion_matrix motion(vector2 shift, double angle = 0.0, vector2 centre = {});

/// A callback that has handed something to the application.
struct callback_record {
    std::string entry;
    const sketch_object *object;
    /// Its numeric arguments; of a matrix the first two rows.
    std::vector<double> numbers;
};

/// A small application of the engine: it holds geometry and dimensions, serves the callbacks from them and
/// watches what the engine does to them. The sketch runner, the tests and the benchmarks all stand on it.
class sketch {
public:
    explicit sketch(double linear_resolution = 1e-6, double model_size = 1e4);
    sketch(const sketch &) = delete;
    sketch &operator=(const sketch &) = delete;
    ~sketch();

    dimension_system &engine() { return *engine_; }
    /// The table that the sketch has registered. Its entries work for any sketch that is calling.
    static frustum_functions callbacks();

    // Building. What the engine refuses comes back marked as erased.

    geometry &add(const figure &drawn, std::string name = {});
    geometry &point(vector2 position) { return add({GRX_POINT, position}); }
    geometry &line(vector2 point, vector2 direction) { return add({GRX_LINE, point, direction}); }
    geometry &circle(vector2 centre, double radius) { return add({GRX_CIRCLE, centre, {1.0, 0.0}, radius}); }

    geometry &add_set(geometry_type_code kind, const std::vector<geometry *> &members, std::string name = {});

    /// With points in the recipe, the figure needs only its degree.
    geometry &add_spline(const figure &drawn, const spline_recipe &recipe, std::string name = {});
    geometry &add_spline(spline_data &data, std::string name = {}, int *status = nullptr);

    geometry &add_pattern(geometry &defining, std::string name = {});
    dimension &patterned(geometry &original, geometry &image, geometry &pattern, int multiplier);

    dimension &add(dimension described);
    dimension &add(dimension_type_code type, std::vector<geometry *> ends, double value = 0.0);
    dimension &distance(geometry &a, geometry &b, double value) { return add(GRX_DISTANCE, {&a, &b}, value); }

    // Variables and equations (sketch_equations.cpp)

    sketch_variable &add(sketch_variable described);
    /// Refused when the engine refuses one of its variables.
    sketch_equation &add(sketch_equation described);
    sketch_variable &variable(double start);
    sketch_variable &variable(dimension &tied);
    sketch_equation &equation(double constant, std::vector<summand> terms);
    void erase(sketch_variable &erased) { engine_->erase_v(erased.handle); }
    void erase(sketch_equation &erased) { engine_->erase_e(erased.handle); }
    double value(const sketch_variable &v) const { return engine_->value(v.handle); }
    g_status_code status(const sketch_variable &v) const { return engine_->status_v(v.handle); }
    d_status_code status(const sketch_equation &e) const { return engine_->status_e(e.handle); }
    /// Null when the dimension has none.
    const sketch_variable *variable_of(const dimension &d) const;
    bool has_variables() const { return !variables_.empty(); }
    std::deque<sketch_equation> &equations() { return equations_; }

    // Editing; each tells the engine.

    /// Toggles, as the engine does.
    geometry &fix(geometry &toggled);
    geometry &freeze(geometry &toggled);
    /// False when the engine refuses.
    bool move_to_set(geometry &member, geometry *set);
    void redraw(geometry &changed, const figure &drawn, changed_mode mode = CHANGED_UNTIL_RE_EVALUATE);
    void set_value(dimension &changed, double value, changed_mode mode = CHANGED_UNTIL_RE_EVALUATE);
    void erase(geometry &erased);
    void erase(dimension &erased);

    /// One step of a drag of one geometry; `whole_motion` counts from the drag's first step.
    evaluation_type drag(geometry &dragged, const motion_matrix &whole_motion,
                         drag_type type = GRX_DT_GENERAL, solve_mode mode = GRX_STANDARD_SOLVE,
                         double radius = 0.0);
    drag_result last_drag_result() const { return static_cast<drag_result>(last_drag_result_); }
    m_and_e_result move(geometry &moved, const motion_matrix &by, solve_mode mode = GRX_STANDARD_SOLVE);
    void undo(undo_mode mode);

    // Watching

    /// In the order of adding, the erased ones too.
    std::deque<geometry> &geometries() { return geometries_; }
    std::deque<dimension> &dimensions() { return dimensions_; }
    g_status_code status(const geometry &g) const { return engine_->status_g(g.handle); }
    d_status_code status(const dimension &d) const;
    /// Whether every dimension is reported solved.
    bool is_solved() const;

    /// Ten times the linear resolution: a solved dimension is missed by no more.
    double tolerance() const { return tolerance_; }
    /// What must never happen, in words: a callback names an erased object, fixed geometry has moved, or a
    /// number that was finite no longer is. Empty when all is well.
    std::string breach() const;
    /// The same right after a solve, when a dimension that is reported solved must also hold, and the
    /// members of a set must have moved as it has.
    std::string breach_after_solve() const;
    /// A status that the engine answers and its callbacks have not told, in words. Empty when there is none.
    std::string untold_status() const;

    /// Destroys the engine instance, which must report every object that is left as erased.
    void close();

    proposal_policy proposals;

    /// While this is set, `calls` grows.
    bool records_calls = false;
    std::vector<callback_record> calls;

private:
    struct frustum;
    struct equation_frustum;

    static void serve_equations(frustum_functions &table);
    /// Against its variable, if it has one.
    double violation_of(const dimension &d) const;
    std::string breach_of_equations() const;
    std::string untold_equation_status() const;

    /// One that is given by points is only fitted to them again.
    void redraw_spline(geometry &changed, const figure &drawn);
    void note_breach(std::string what);

    std::deque<geometry> geometries_;
    std::deque<dimension> dimensions_;
    std::deque<sketch_variable> variables_;
    std::deque<sketch_equation> equations_;
    std::string first_breach_;
    double tolerance_;
    bool is_undoing_ = false;
    int last_drag_result_ = GRX_DRAG_FAILED;
    std::unique_ptr<dimension_system> engine_;
};

} // namespace sketch_solver::test
