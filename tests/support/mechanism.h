#pragma once

#include "tests/support/sketch.h"

#include <map>
#include <vector>

namespace sketch_solver::test {

/// Something about a geometry that a drag asks for.
enum class aim { position, direction, offset, radius };

struct pull {
    const geometry *pulled;
    figure target;
    std::vector<aim> wanted;
    /// What must stay as it is meanwhile.
    std::vector<aim> kept = {};
};

/// A copy of a solved sketch that moves as a physical model of it would: in short steps along its freedoms,
/// so that it can never jump. It judges drags, and so uses nothing of the engine: its equations are its own
/// and their derivatives are finite differences.
class mechanism {
public:
    /// `size` is the length that stands for one radian, and the measure of what is short.
    mechanism(sketch &drawing, const pull &asked, double size);

    /// False for a sketch with an ellipse, a curve or a held member of a set, for a pulled set, and with a
    /// dimension that does not hold.
    bool is_valid() const { return is_valid_; }
    const figure &place_of(const geometry &g) const { return figures_[index_.at(&g)]; }
    /// How far the pulled geometry is from its target, as a length.
    double miss() const;

    /// Follows the pull for at most `most_steps` steps, or until it comes no nearer.
    void follow(int most_steps);
    /// Whether a drag that has moved nothing could have gone on: the pull leads somewhere, and no dead centre
    /// or vanishing radius is in the way. `is_loose`: the pulled geometry is known to have a freedom.
    bool can_follow(bool is_loose);
    /// Whether the way so far has kept clear of dead centres, branchings and vanishing radii, and has ended.
    bool way_was_smooth() const { return is_smooth_; }
    /// Whether some condition follows from the others here, always or only in this special position.
    bool has_dependent_conditions() const { return basis_.size() < gradients_.size(); }
    /// The geometries that cannot move while the wanted aims are held.
    std::vector<const geometry *> determined_geometries();

private:
    using numbers = std::vector<double>;

    struct condition {
        const dimension *source;
        std::vector<std::size_t> ends; ///< in `figures_`, and last the line of a directed distance
        unsigned branch = 0;           ///< the signs under which it holds
        bool is_nearest = false;       ///< a distance between the closest points, which it stays
    };

    struct unknown {
        std::size_t owner;
        int component;
    };

    void add_condition(const dimension &source);
    void add_residuals(const condition &held, numbers &out) const;
    bool is_between_closest_points(const condition &held) const;
    void add_misses(const std::vector<aim> &aims, const figure &from, numbers &out) const;
    numbers residuals() const;
    void shift(const unknown &changed, double amount);
    void shift_set(const unknown &changed, double amount);
    void move_by(const numbers &step, double factor);
    void differentiate();
    void linearise();
    numbers free_part(numbers direction) const;
    numbers step_towards_target();
    bool return_to_conditions();

    pull asked_;
    double size_;
    std::vector<figure> figures_;
    std::map<const geometry *, std::size_t> index_;
    std::size_t pulled_ = 0;
    figure start_;
    std::vector<const geometry *> members_; ///< of sets, whose frames are the unknowns
    std::vector<unknown> unknowns_;
    std::vector<condition> conditions_;

    // An orthonormal basis of the conditions' gradients. Member i is row `basis_rows_[i]` less its parts
    // along the members before it, divided by the last of `basis_parts_[i]`.
    std::vector<numbers> basis_;
    std::vector<numbers> basis_parts_;
    std::vector<std::size_t> basis_rows_;
    std::vector<numbers> gradients_;
    std::vector<numbers> miss_gradients_;

    std::optional<std::size_t> first_rank_;
    std::optional<int> first_mobility_;
    bool is_valid_ = true;
    bool is_smooth_ = true;
};

} // namespace sketch_solver::test
