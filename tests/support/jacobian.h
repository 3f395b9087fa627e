#pragma once

// A sketch as a system of equations of the tests' own, to tell what is loose and what is stated twice. It
// judges the engine, so it shares no formula with it. Dense: meant for some dozen geometries.

#include "tests/support/sketch_objects.h"

#include <deque>
#include <functional>
#include <map>

namespace sketch_solver::test {

using matrix_row = std::vector<double>;

/// An orthonormal basis of the rows that were added.
class row_space {
public:
    row_space() = default;
    /// Of all the rows, the clearest first: after one that adds next to nothing, another would seem to add
    /// something, too, for the errors of the first.
    explicit row_space(std::vector<matrix_row> rows);

    /// False when the row is a combination of the earlier ones.
    bool add(matrix_row row);
    /// Takes back the latest rows.
    void shrink_to(int rank) { basis_.resize(static_cast<std::size_t>(rank)); }
    int rank() const { return static_cast<int>(basis_.size()); }
    matrix_row part_in_null_space(matrix_row row) const;
    /// How much of one unknown's unit vector lies in the null space: 0 if the rows determine it, at most 1.
    double share_in_null_space(int column) const;
    /// The sine of the largest angle by which a combination of the rows leaves the space of the others.
    double tilt_from(const row_space &others) const;

private:
    std::vector<matrix_row> basis_;
};

/// The figures of all geometries, in the order of their adding.
using configuration = std::vector<figure>;

class sketch_equations {
public:
    /// The unknowns are the numbers of all geometry that is neither fixed nor erased.
    explicit sketch_equations(const std::deque<geometry> &geometries);
    /// With the equations of all dimensions that are not erased.
    sketch_equations(const std::deque<geometry> &geometries, const std::deque<dimension> &dimensions);

    /// The equations keep to the sides on which the geometry is drawn. False, and nothing is added, for a
    /// dimension for which there is no formula here.
    bool add(const dimension &stated);
    /// Whether every dimension was understood.
    bool is_complete() const { return is_complete_; }

    const configuration &drawn() const { return drawn_; }
    int unknown_count() const { return unknown_count_; }
    /// Those of one geometry; fixed geometry has none.
    int unknown_count_of(std::size_t geometry_index) const;
    int first_column_of(std::size_t geometry_index) const { return first_column_[geometry_index]; }

    /// The gradients of one dimension's equations at the drawing; it need not have been added.
    std::vector<matrix_row> gradients(const dimension &stated) const;
    std::vector<matrix_row> jacobian(const configuration &at) const;
    row_space span_of_jacobian(const configuration &at) const;
    /// The largest share that a number of the geometry has in the null space.
    double looseness(const row_space &span, std::size_t geometry_index) const;

    /// `from`, with each unknown changed by its entry of `step`. A turn counts by what it does at `lever`.
    configuration stepped(configuration from, const matrix_row &step) const;
    /// The same equations, and one more: that one unknown of a geometry is `by` larger than in `from`.
    sketch_equations with_shift(const configuration &from, std::size_t geometry_index, int unknown,
                                double by) const;
    /// The same equations, and some that keep each unknown of a geometry that is alike in both.
    sketch_equations with_kept(const configuration &from, const configuration &to,
                               std::size_t geometry_index) const;
    /// By how much the equations are missed at most where they count as solved.
    static constexpr double solved_miss = 1e-12;
    /// The solution that steps of least length lead to, if they do.
    std::optional<configuration> solution_near(configuration start, double most_miss = solved_miss) const;
    /// Lines have no sense, so half a turn less may suit a ring of them as well, and the smaller step counts.
    /// Through the centre both do, which shows only at a solution: a rough drawing prefers one by accident.
    configuration with_smaller_steps(configuration at) const;
    /// Each step half a turn off wherever that suits as well.
    configuration with_other_steps(configuration at) const;

    static constexpr double lever = 10.0;

private:
    using end_figures = std::vector<figure>;
    using residual_function = std::function<matrix_row(const end_figures &)>;
    struct equation_block {
        std::vector<std::size_t> ends;
        residual_function residuals;
    };

    /// `at`, with the step that suits its relations best as the radius of each pattern. A ring's step counts
    /// by what it does at `lever`.
    configuration with_pattern_steps(configuration at) const;
    /// The sum of the squares by which the relations of a pattern are missed with that step.
    double pattern_miss(const configuration &at, std::size_t pattern, double step) const;
    /// The step of the geometry itself where the other does not suit it, or it is no pattern.
    double step_half_a_turn_off(const configuration &at, std::size_t i) const;
    std::optional<equation_block> block_of(const dimension &stated) const;
    void append_gradients(const equation_block &block, const configuration &at,
                          std::vector<matrix_row> &rows) const;
    matrix_row residuals(const configuration &at) const;

    static constexpr int no_column = -1;
    configuration drawn_;
    std::map<const geometry *, std::size_t> index_of_;
    std::vector<int> first_column_;
    int unknown_count_ = 0;
    std::vector<equation_block> blocks_;
    bool is_complete_ = true;
};

/// How far a figure has moved, a turn counting by what it does at `lever`.
double displacement(const figure &from, const figure &to, double lever = sketch_equations::lever);

} // namespace sketch_solver::test
