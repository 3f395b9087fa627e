#pragma once

// The transmit file: a picture in text of a whole instance, as records that name each other by tags.

#include "engine/base/bounding_box.h"
#include "engine/base/status_codes.h"
#include "engine/interface/journal/sketch_census.h"
#include "engine/interface/journal/xmit_printer.h"

#include <optional>
#include <string>

namespace sketch_solver {

class connector;
class e_node;
class solve_geometry;
class spline_g_node;
struct spline_condition;
class v_node;

/// Whose coordinates and values are written.
enum class xmit_source { engine, application };

/// The instance must be current; nothing in it changes. False when the file cannot be opened.
bool write_transmit_file(dimension_system_impl &instance, const char *file_name, int samples,
                         xmit_source source);

/// Lives for one file.
class xmit_writer {
public:
    xmit_writer(dimension_system_impl &instance, xmit_printer &out, int samples, xmit_source source);
    ~xmit_writer();
    void xmit_write_all();

private:
    // The file as a whole, and what all records share (xmit_writer.cpp)

    void write_header();
    void write_display_list();
    std::vector<g_node *> geometry_order() const;

    /// Starts a record and answers its tag.
    int begin_record(std::string_view class_name);
    /// The same for the record by which others name `subject`.
    int begin_record(std::string_view class_name, const void *subject);
    /// A record that holds only a point, with its separator.
    int write_point(vector2 place);
    void write_display_fields(bool is_visible = true);
    void write_status(const char *public_name, const char *inner_name);
    void write_status(const g_node &geometry);
    void write_status(const connector &connection);
    void write_labels(const void *application, const void *subject);
    void write_partition_of(const node &member);
    /// 0 for what has no record yet.
    int tag_of(const void *subject) const;
    int geometry_tag(g_node *geometry) const;

    /// The shape to read: the node's own, or one that asks the application.
    const solve_geometry &shape_of(const g_node &geometry);
    double value_of(const connector &connection) const;

    // Geometry (xmit_geometry_records.cpp)

    void write_geometry_group(g_node &geometry);
    /// The record of the node itself, which follows that of its shape. Answers its tag.
    int write_node_record(g_node &geometry, std::string_view class_name, std::string_view shape_field,
                          int shape_tag);
    void write_geometry_fields(const g_node &geometry);
    void write_ellipse(g_node &ellipse);
    void write_offsets_of(const g_node &base);
    void write_offset(g_node &offset);
    void write_set(g_node &set);
    void write_pattern(g_node &pattern);
    void write_parametric(g_node &curve);
    void write_samples(const char *count_field, const char *label, const solve_geometry &curve,
                       const std::vector<double> &parameters);

    // Splines (xmit_spline_records.cpp)

    void write_spline(spline_g_node &spline);
    /// Begins with the separator of the record before it.
    void write_spline_condition(const spline_condition &condition, vector2 target);

    // Dimensions and radii (xmit_constraint_records.cpp)

    struct help_tags {
        int foot = 0;
        int data = 0;
    };
    struct constraint_tags {
        help_tags help[2];
        int expression = 0;
        int centre = 0;
    };

    void write_constraint_group(d_node &dimension);
    constraint_tags write_places(d_node &dimension);
    help_tags write_help(const d_node &dimension, g_node &end, vector2 place);
    vector2 end_point(const d_node &dimension, const g_node &end, const g_node &other);
    /// The two records that hold type and value. Answers the tag of the first.
    int write_value_records(const connector &connection);
    void write_constraint_records(d_node &dimension);
    void write_further_geometries(d_node &dimension);
    void write_list_numbers(const d_node &dimension);
    void write_dimension_display(const d_node &dimension, const constraint_tags &tags);
    double display_distance(const d_node &dimension) const;
    void write_radius_group(r_node &radius);
    void write_tag_if_any(std::string_view name, int tag);

    // Variables and equations (xmit_equation_records.cpp)

    /// Gives variables, geometries and parameters the names that they have in formulas.
    void name_unknowns();
    vector2 next_line_of_text();
    void write_variable_group(v_node &variable);
    /// The record that names the variable of a dimension. Answers its tag, or 0 when there is no variable.
    int write_expression(const connector &dimension);
    void write_variable_number(const connector &dimension);
    void write_equation_group(const e_node &equation);
    void write_name_label(const void *subject, std::string_view tag_field);
    void write_linear_fields(const e_node &equation);
    std::string inequality_text(const e_node &inequality) const;
    std::string function_text(const e_node &equation) const;

    dimension_system_impl &instance_;
    xmit_printer &out_;
    const sketch_census census_;
    const int samples_;
    const xmit_source source_;
    bounding_box box_;

    int next_tag_ = 1;
    int next_position_ = 1;
    int next_picking_tag_ = 1;
    int lines_of_text_ = 0;
    std::unordered_map<const void *, std::string> names_;
    std::unordered_map<const void *, int> tags_;
    std::unordered_map<const g_node *, std::unique_ptr<solve_geometry>> live_shapes_;
};

} // namespace sketch_solver
