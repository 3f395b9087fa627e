#pragma once

#include "engine/base/callback_codes.h"
#include "engine/base/evaluation_state.h"
#include "engine/base/pooled.h"
#include "engine/base/status_codes.h"
#include "engine/base/type_codes.h"
#include "engine/base/undo_memory.h"
#include "engine/base/vector2.h"

#include <array>
#include <cmath>
#include <memory>
#include <optional>

namespace sketch_solver {

class curve_handle;
class dimension_item;
class g_node;
class solve_geometry;
class solve_scalar;

/// Bits of `dimension_value_access::flags`.
enum value_access_flag : unsigned {
    ACCESS_HAS_VALUE = 1,
    ACCESS_ABSOLUTE = 2,        ///< the sign of the application's value is ignored
    ACCESS_MAY_BE_DIRECTED = 4, ///< a distance between geometries that the application may give a direction
    ACCESS_HELP_REPORTED = 8,   ///< the moved help of this evaluation has been handed to the application
};

/// Bits of `dimension_value_access::chirality_bits`: how the wanted solution differs from the drawn one.
enum chirality_bit : unsigned {
    CHIRALITY_NEGATED_VALUE = 1, ///< between two positions, which know no side
    CHIRALITY_FIRST_END = 2,
    CHIRALITY_SECOND_END = 4,
    CHIRALITY_REACHES_ACROSS = 8, ///< of an ellipse: the edge that faces the line lies beyond it
    CHIRALITY_TANGENT_SENSE = 16,
};

/// Along what a distance is measured.
struct measuring_direction {
    distance_direction kind = GRX_NOT_DIRECTED;
    vector2 vector{};       ///< for GRX_FIXED_DIRECTION
    g_node *line = nullptr; ///< for the two kinds that are relative to a line

    bool is_directed() const { return kind != GRX_NOT_DIRECTED; }
    /// Both are along one line, or along one vector, or neither is directed.
    bool agrees_with(const measuring_direction &other) const;

    /// The direction of a directed distance as its line lies now.
    vector2 unit() const;
};

/// Gives a connection its required value, its direction and its help points, and hides where they come from:
/// the application's callbacks, a record that the engine made, or nowhere.
///
/// A help point tells at which place of a curved end a dimension acts. It is a `curve_handle` that follows
/// the end's shape while the sketch is solved. A dimension has one for neither, either or both of its ends;
/// help operations do nothing for a shape without one.
class dimension_value_access : public pooled<dimension_value_access> {
public:
    /// Without help points. The shapes decide only whether a distance may be directed; either may be null.
    dimension_value_access(void *application_dimension, std::unique_ptr<dimension_item> value_record,
                           dimension_type_code dimension_type, const solve_geometry *first = nullptr,
                           const solve_geometry *second = nullptr);
    ~dimension_value_access();

    dimension_value_access(const dimension_value_access &) = delete;
    dimension_value_access &operator=(const dimension_value_access &) = delete;

    dimension_type_code type;

    /// Side code of the last side recording (1 to 4), by which placement chooses its branch; 0 when none.
    int offset_side = 0;

    /// The application's dimension; null for connections that the engine made.
    void *application;

    /// The value of a connection that the engine made; null for the application's.
    std::unique_ptr<dimension_item> record;

    unsigned chirality_bits = 0; ///< `chirality_bit`s
    unsigned flags = 0;          ///< `value_access_flag`s

    /// Added to the value while a scan finds out which geometry depends on it.
    double offset = 0.0;

    // --- Value and direction ---

    /// Starts an evaluation: forgets sides and chirality, and puts the help points back where they were read.
    void init_flags();

    /// Reads the value and the help points anew; `with_direction` also the direction.
    void refresh(bool with_direction);

    /// The required value as last read; 0 for a type that has none.
    double value() const {
        if (value_source_)
            return value_source_->value();
        if (variable_)
            return variable_value();
        if (!(flags & ACCESS_HAS_VALUE))
            return 0.0;
        return offset + (flags & ACCESS_ABSOLUTE ? std::abs(value_) : value_);
    }

    /// From now on the value is that of `source`, which must outlive this object.
    void read_value_from(const dimension_value_access &source) { value_source_ = &source; }

    /// From now on the value is the present one of a variable, and may be negative; null ends that.
    void read_variable(const solve_scalar *variable) { variable_ = variable; }

    /// Changes the value of the record; does nothing without one.
    void set_value(double new_value);

    /// Gives the connection a record with the value 0, so that `set_value` takes signed values.
    void ensure_record(); ///< Nothing here calls it, nor `set_direction`.

    const measuring_direction &directed_data() const { return direction_; }
    void set_direction(const measuring_direction &direction) { direction_ = direction; }

    /// Lets the application's dimension take the place of the record.
    void adopt(void *application_dimension);

    /// Same type, value, direction and help points, within the resolutions.
    bool same_value(const dimension_value_access &other) const;

    /// Tells the application of a change of the public status.
    void report_status(d_status_code old_status, d_status_code new_status) const;

    // --- The help point of one end ---

    /// Gives the end with this shape a help point. At most two; the shape must outlive this object.
    void add_help(const solve_geometry &shape);

    /// Works with the help point that `lender` has for `shape`, if any, as if it were its own. The lender,
    /// which must outlive this object, goes on taking it through the stages and reporting it.
    void borrow_help(const dimension_value_access &lender, const solve_geometry &shape) {
        borrowed_help_ = lender.help_for(shape);
    }

    /// The number of ends that have a help point.
    int help_kind() const { return (help_[0] ? 1 : 0) + (help_[1] ? 1 : 0) + (borrowed_help_ ? 1 : 0); }

    /// A copy of an end's shape, and any shape of the same application geometry, count as that end.
    bool has_help(const solve_geometry &shape) const { return help_handle(shape) != nullptr; }
    curve_handle *help_handle(const solve_geometry &shape) const;

    /// The help point, or the shape's position when it has none.
    vector2 help_point(const solve_geometry &shape) const;
    std::optional<vector2> help_point_if_any(const solve_geometry &shape) const;

    /// The curve parameter of the help point; 0 without one.
    double help_parameter(const solve_geometry &shape) const;

    /// Solving has given the help point a parameter in this evaluation.
    bool help_moved(const solve_geometry &shape) const;

    /// Move the help point unless it is held.
    void move_help_to(const solve_geometry &shape, const curve_handle &source);
    void move_help_parameter(const solve_geometry &shape, double parameter);

    /// Moves the help point whether or not it is held.
    void follow_help(const solve_geometry &shape, vector2 point);

    /// Holds the help point at the parameter until `release_handle`. Nothing here calls it.
    void set_help_parameter(const solve_geometry &shape, double parameter);
    void release_handle(const solve_geometry &shape);

    /// Drops the move of the help point in the current stage, unless it is held. With `to_drawing` it goes
    /// back to where it was read, not to the last solution.
    void settle_help_for(const solve_geometry &shape, bool to_drawing);

    // --- The help points of both ends ---

    void load_all_help();
    void reload_held_help();
    /// Moves the help point on a regenerated curve to the parameter that the application now answers.
    void reload_curve_help(const solve_geometry &curve);

    /// Lets go of the help points and commits their moves for the `stage` that begins. They are read anew
    /// unless the evaluation continues from the last solution and `always_reload` is false.
    void release_help(solve_stage stage, bool always_reload);

    /// The application's help point or parameter is no longer where the handle is.
    bool help_changed() const;

    /// Hands moved help points to the application, once until ACCESS_HELP_REPORTED is cleared.
    void report_help_updates(hand_over occasion = hand_over::first_solution);

    /// For undo: `keep` saves, `swap_help` goes back to the drawing, `swap_help_saved` to the last solution.
    void keep();
    void swap_help();
    void swap_help_saved();
    void count_help_from_initial();

    void reset_help_displacements();
    void settle_help(bool to_drawing);

    /// Whether the next stage starts from the drawing (true) or from the last solution.
    void set_help_mode(bool starts_fresh);

    /// Shifts help points a little along their curves; `step` counts the shifts made, to vary them.
    void shift_help(double step, double distance);

private:
    struct help_end;

    help_end *help_for(const solve_geometry &shape) const;
    template <class Operation>
    void for_each_help(Operation operation) const;
    void load_help(help_end &help);
    void report_help(help_end &help, hand_over occasion);
    bool restore_help_point(help_end &help, hand_over occasion) const;
    double variable_value() const;
    void refresh_direction();
    bool help_changed(const help_end &help) const;
    bool same_help(const help_end &help, const dimension_value_access &other) const;

    std::array<std::unique_ptr<help_end>, 2> help_; ///< filled from the front
    help_end *borrowed_help_ = nullptr;
    double value_ = 0.0;
    const dimension_value_access *value_source_ = nullptr;
    const solve_scalar *variable_ = nullptr;
    measuring_direction direction_;
};

/// The value access of a dimension between two geometries, with a help point for each end that needs one.
std::unique_ptr<dimension_value_access> make_value_access(void *application,
                                                          std::unique_ptr<dimension_item> record,
                                                          dimension_type_code type, g_node &first,
                                                          g_node &second);

} // namespace sketch_solver
