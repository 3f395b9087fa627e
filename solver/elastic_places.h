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
        double value = 0;
        terms errors; ///< independent ones that add up to that of the value

        double error() const;
    };

    /// Adds the unknown, or forgets the equations of one whose whole group is loosened. Its stiffness is one
    /// divided by its error.
    void loosen(int unknown, double stiffness);

    /// What the equations so far tell of a sum of terms.
    estimate sum_of(const terms &measured);
    /// How far two estimates vary together.
    static double covariance(const estimate &first, const estimate &second);
    /// From now on the sum has this value.
    void fix(terms sum, double value);
    /// Of all unknowns that equations tie together, in ascending order.
    std::vector<double> likeliest(const std::vector<int> &group);

private:
    std::vector<terms> triangle_; ///< each row from its diagonal element on
    std::vector<double> values_;
    std::vector<double> spread_; ///< a place for every unknown; all zero between uses
};

} // namespace sketch_solver
