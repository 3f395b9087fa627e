#pragma once

#include <utility>
#include <vector>

namespace sketch_solver {

/// Unknowns that are 0 but for an error each, and exact linear equations between them. The equations so far
/// are kept as a triangular system, whose sum of squares is least at the likeliest place.
class elastic_places {
public:
    /// Unknowns and their factors, in ascending order.
    using equation = std::vector<std::pair<int, double>>;
    /// The stiffness of an unknown is one divided by its error.
    explicit elastic_places(const std::vector<double> &stiffness = {});

    /// What an equation measures, as seen from the triangular system: the product of two such projections
    /// tells how much the measured values still vary together.
    equation project(const equation &measured);
    static double product(const equation &first, const equation &second);
    /// The likeliest value of what has been projected.
    double expected(const equation &projected) const;
    /// From now on `equation` has this value.
    void fix(equation terms, double value);
    std::vector<double> likeliest() const;

private:
    std::vector<equation> triangle_; ///< each row from its diagonal element on
    std::vector<double> values_;
    std::vector<double> spread_; ///< a place for every unknown; all zero between uses
};

} // namespace sketch_solver
