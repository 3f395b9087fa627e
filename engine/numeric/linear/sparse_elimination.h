#pragma once

#include "engine/numeric/linear/sparse_matrix.h"

#include <vector>

namespace sketch_solver {

/// Gaussian elimination that keeps a sparse matrix sparse. It always takes the shortest row next, and of that
/// row's large elements the one whose unknown the fewest other rows hold. A sketch whose parts are tied only
/// to their neighbours then costs time in proportion to its size.
///
/// Keep one object for matrices that differ only in their numbers. Later runs then allocate nothing, and use
/// the pivots of the last for as long as those are good, which is several times faster than choosing.
class sparse_elimination {
public:
    enum class pivots {
        sparsest, ///< among the large elements of a row
        diagonal  ///< for a symmetric matrix, which then stays so, and fills up far less
    };

    explicit sparse_elimination(pivots taken = pivots::sparsest)
        : takes_diagonal(taken == pivots::diagonal) {}

    /// Brings the matrix to triangular form, and with it the right-hand side of matrix * x = -`residuals` if
    /// that is given. False as soon as a row has lost all but `least_remainder` times its largest element,
    /// and also for a row that is negligible beside the others or not finite.
    bool run(const sparse_matrix &matrix, double least_remainder, const double *residuals = nullptr);

    /// Like `run`, but goes on past each row that is lost, and answers how many are not: the rank, or 0 for a
    /// matrix that is not finite. `independent` gets false for every row that takes part in a dependency.
    /// Of the rows of a dependency, one of `wanted_late` is lost if it has any.
    int find_rank(const sparse_matrix &matrix, double least_remainder, std::vector<bool> &independent,
                  const std::vector<bool> *wanted_late = nullptr);
    /// After `find_rank`.
    bool has_lost(int row) const { return !row_states[row].is_open && row_states[row].pivot.column == none; }

    /// Makes the next run choose its pivots anew.
    void forget_pivots() { is_complete = false; }

    // After a successful run

    /// The solution of least norm. False, with `solution` left alone, if it is not finite or was not found;
    /// each column beyond the number of rows costs a few more passes over the matrix. Writes `count` entries.
    bool substitute(double *solution, int count);
    /// Adds to that solution of a square system what rounding has kept it from. Pivots on the diagonal may be
    /// so small that this is most of its digits.
    void refine(const sparse_matrix &matrix, const double *residuals, double *solution, int count);
    /// For a square matrix.
    bool has_negative_determinant() const;

private:
    using element = sparse_matrix::element;

    static constexpr int none = -1;

    struct row_state {
        double scale = 0.0; ///< the largest magnitude before the elimination
        double right_hand_side = 0.0;
        element pivot{none, 0.0}; ///< no longer among the row's elements
        bool is_open = true;      ///< neither a pivot row nor lost
        // The rows without a pivot are chained by their lengths.
        int previous = none;
        int next = none;
        // The chain of the subtractions from this row
        int first_subtraction = none;
        int last_subtraction = none;
    };

    struct column_state {
        int open_rows = 0; ///< the rows without a pivot that hold it
        /// Its element in the pivot row; 0 when that has none.
        double pivot_row_value = 0.0;
        /// The last update of a row that found the column there.
        long long last_met = 0;
    };

    struct subtraction {
        int row;
        int pivot_row;
        double multiplier;
        int next = none; ///< from the same row
    };

    bool repeat(const sparse_matrix &matrix, double least_remainder, const double *residuals);
    bool repeat_row(int row, std::span<const element> given, double least_remainder);
    double subtract_from_spread_row(int row, int pivot_row);
    void eliminate_in_late_rows();
    void note_subtraction(int row, int pivot_row, double multiplier);
    int next_row();
    bool load(const sparse_matrix &matrix, const double *residuals,
              const std::vector<bool> *wanted_late = nullptr);
    bool has_negligible_row() const;
    void discard(int row);
    void trace_dependencies(std::vector<double> weights, std::vector<bool> &independent) const;
    void admit(int row);
    void substitute_back(std::vector<double> &values, double right_hand_side_share) const;
    void gather_in_free_columns(std::vector<double> &values) const;
    bool shorten_solution();
    void enqueue(int row);
    void dequeue(int row);
    bool choose_pivot(int row, double least_remainder);
    void eliminate_with(int pivot_row);
    double update_row(int row, int pivot_row);

    bool takes_diagonal;
    packed_lists<element> rows;
    /// For each column the rows that hold it, or did when they got their pivots.
    packed_lists<int> holders;
    std::vector<row_state> row_states;
    std::vector<column_state> column_states;
    std::vector<int> first_of_length;
    int least_length = 0; ///< no open row is shorter
    int queued_rows = 0;
    long long updates = 0;
    std::vector<int> pivot_order;
    std::vector<subtraction> subtractions;
    /// They wait until all others have their pivots. Long rows do, since each pivot would otherwise cost a
    /// pass over them.
    std::vector<int> late_rows;
    /// One row with a place for every column; all zero between uses.
    std::vector<double> spread_row;
    bool is_complete = false; ///< every row has a pivot
    /// The largest magnitude in the matrix, and at least 1.
    double largest_element = 1.0;
    std::vector<double> unknowns;
};

} // namespace sketch_solver
