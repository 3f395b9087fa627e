#pragma once

namespace sketch_solver {

class dense_vector;
class numeric_cluster;
class sparse_matrix;

/// How far the first derivatives of a row can be trusted when a geometry turns.
enum class row_trust { small_turns, full_turn };

/// What is wanted of one row, and where it goes. `differentiate_row` answers it from the row's formula.
struct row_request {
    numeric_cluster &cluster;
    int order;            ///< 0: the residual, 1: its first derivatives, 2: its second ones
    int row;              ///< in the system
    dense_vector &values; ///< the residuals for order 0, else the step bounds
    sparse_matrix *matrix = nullptr;
    double weight = 1.0; ///< of the second derivatives

    // For a row that is linear in its unknowns; each does nothing unless it is asked for.
    void set_residual(double residual) const;
    void add_slope(int column, double slope) const;
};

/// An equation of class `Base` that writes all it knows of a row in one place.
template <class Base>
class with_row_requests : public Base {
public:
    void add_residuals(dense_vector &residuals) final {
        for (int row = 0; row < this->row_count; ++row)
            write_row(row, {this->cluster, 0, this->first_row + row, residuals});
    }
    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) final {
        for (int row = 0; row < this->row_count; ++row)
            write_row(row, {this->cluster, 1, this->first_row + row, step_bounds, &jacobian});
    }
    void add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds, int row,
                                double weight) final {
        write_row(row, {this->cluster, 2, this->first_row + row, step_bounds, &hessian, weight});
    }

protected:
    using Base::Base;

    /// `row` counts from 0 within the equation.
    virtual void write_row(int row, const row_request &request) const = 0;
};

} // namespace sketch_solver
