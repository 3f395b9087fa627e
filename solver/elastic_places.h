#pragma once

#include <utility>
#include <vector>

namespace sketch_solver {

/// Unknowns that are 0 but for an error each, and exact linear equations between them. The equations so far
/// are kept as a triangular system, whose sum of squares is least at the likeliest place.
class elastic_places {
public:
    /// Unknowns and their factors, in ascending order.
    using terms = std::vector<std::pair<int, double>>;
    struct estimate {
        double value;
        double error;
    };

    /// The stiffness of an unknown is one divided by its error.
    explicit elastic_places(const std::vector<double> &stiffness = {});

    /// What the equations so far tell of a sum of terms.
    estimate sum_of(const terms &measured);
    /// From now on the sum has this value.
    void fix(terms sum, double value);
    std::vector<double> likeliest() const;
    /// A number for each unknown. Those that equations tie together, also through others, have the same.
    std::vector<int> groups() const;

private:
    std::vector<terms> triangle_; ///< each row from its diagonal element on
    std::vector<double> values_;
    std::vector<double> spread_; ///< a place for every unknown; all zero between uses
};

} // namespace sketch_solver
