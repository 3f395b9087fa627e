#pragma once

// Curves cut into pieces that are smooth and nearly straight. Only the library itself uses this.

#include "host/errors.h"
#include "host/plane_curves.h"

#include <algorithm>
#include <cassert>
#include <numeric>
#include <span>

namespace sketch_solver {

inline double checked_finite(double value) {
    host_require(std::isfinite(value), "a measure of a curve is not finite");
    return value;
}

/// Positive where the curve turns left.
inline double signed_curvature(const QEBCrvEvaluation &at) {
    const double speed = at.first.Norm();
    return at.first.Cross(at.second) / (speed * speed * speed);
}

double gap_between(const QEBSurLimits &first, const QEBSurLimits &second);

/// What a range holds of one arc.
struct arc_part {
    const QEBPCurve *curve;
    int arc;
    QEBCrvLimits limits;
};

/// In rising order, at least one; of a periodic curve those of the first turn only.
std::vector<arc_part> arcs_of(const QEBCurveRange &range);

/// A range within one arc, over which the tangent turns by about a fifth of a radian at most.
struct curve_piece {
    const QEBPCurve *curve;
    int arc;
    double low;
    double high;
    QEBSurParam start;
    QEBSurParam end;
    QEBMathVector2D start_velocity;
    QEBMathVector2D end_velocity;
    /// No point of the piece is further from its chord.
    double bulge;
    /// Which of the ranges of a `piece_tree` it was cut from.
    std::size_t range = 0;

    QEBCrvEvaluation at(double t) const { return curve->EvalOnArc(arc, t); }
    /// The parameter of the place nearest to `point`. It is sure unless the point lies about as far from the
    /// piece as its centres of curvature, where all places are nearly equally near.
    double foot_of(QEBSurParam point) const;

    // Bounds from below.
    double least_distance_to(QEBSurParam point) const;
    double least_distance_to(const curve_piece &other) const;
};

void append_pieces(const arc_part &part, std::vector<curve_piece> &pieces);
std::vector<curve_piece> pieces_of(const QEBCurveRange &range);

/// Where `function`, whose values at the two ends differ in sign, is zero to within `noise`.
template <class Function>
double root_between(Function function, double low, double at_low, double high, double at_high, double noise) {
    // False position. An end that stays has its value halved, so that the bracket closes from both sides.
    constexpr int most_steps = 200;
    double t = low;
    int moved_last = 0;
    for (int step = 0; step < most_steps; ++step) {
        t = low + (high - low) * (at_low / (at_low - at_high));
        if (!(low < t && t < high))
            return t <= low ? low : high;
        const double value = function(t);
        if (!(std::abs(value) > noise))
            break;
        const int moved = (value < 0.0) == (at_low < 0.0) ? -1 : 1;
        (moved < 0 ? low : high) = t;
        (moved < 0 ? at_low : at_high) = value;
        if (moved == moved_last)
            (moved < 0 ? at_high : at_low) /= 2;
        moved_last = moved;
    }
    return t;
}

/// Rising parameters that divide a piece, from one end of it to the other.
class parameter_cuts {
public:
    explicit parameter_cuts(const curve_piece &piece) : cuts_{piece.low, piece.high} {}

    /// Adds a cut in each interval over which `function` changes its sign. Values within `noise` have none.
    template <class Function>
    void split_where_zero(Function function, double noise = 0.0) {
        double at_high = function(cuts_[count_ - 1]);
        for (std::size_t high = count_ - 1; high > 0; --high) {
            const double at_low = function(cuts_[high - 1]);
            if (std::min(at_low, at_high) < -noise && std::max(at_low, at_high) > noise)
                insert(high, root_between(function, cuts_[high - 1], at_low, cuts_[high], at_high, noise));
            at_high = at_low;
        }
    }

    const double *begin() const { return cuts_.data(); }
    const double *end() const { return cuts_.data() + count_; }

private:
    void insert(std::size_t position, double cut) {
        assert(count_ < cuts_.size());
        for (std::size_t i = count_++; i > position; --i)
            cuts_[i] = cuts_[i - 1];
        cuts_[position] = cut;
    }

    /// Room for five rounds of splitting.
    std::array<double, 33> cuts_;
    std::size_t count_ = 2;
};

/// The pieces of some ranges, in their order, under a hierarchy of boxes.
class piece_tree {
public:
    explicit piece_tree(std::span<const QEBCurveRange> ranges);

    const std::vector<curve_piece> &pieces() const { return pieces_; }

    /// Visits the pieces that may come within `reach` of `point`. The visitor may lower `reach`.
    template <class Visit>
    void for_each_near(QEBSurParam point, const double &reach, Visit visit) const {
        descend(root(), {point, point}, reach, [&](const curve_piece &piece) {
            if (piece.least_distance_to(point) <= reach)
                visit(piece);
        });
    }

    /// Likewise for the pairs of one of these pieces and one of `other`.
    template <class Visit>
    void for_each_near_pair(const piece_tree &other, const double &reach, Visit visit) const {
        for (const curve_piece &own : pieces_) {
            other.descend(other.root(), box_of(own), reach, [&](const curve_piece &piece) {
                if (own.least_distance_to(piece) <= reach)
                    visit(own, piece);
            });
        }
    }

private:
    /// Holds the pieces from `first` up to but without `last`. Its box stands before those of its branches.
    struct branch {
        std::size_t index, first, last;

        bool is_leaf() const { return last - first == 1; }
        branch left() const { return {index + 1, first, std::midpoint(first, last)}; }
        branch right() const { return {index + 2 * (left().last - first), left().last, last}; }
    };

    static QEBSurLimits box_of(const curve_piece &piece);
    branch root() const { return {0, 0, pieces_.size()}; }
    const QEBSurLimits &enclose(branch node);

    /// The nearer branch first, so that a reach that falls rules out the other.
    template <class Visit>
    void descend(branch node, const QEBSurLimits &target, const double &reach, const Visit &visit) const {
        if (node.is_leaf())
            return visit(pieces_[node.first]);
        std::pair nearer{gap_between(boxes_[node.left().index], target), node.left()};
        std::pair further{gap_between(boxes_[node.right().index], target), node.right()};
        if (further.first < nearer.first)
            std::swap(nearer, further);
        for (const auto &[gap, next] : {nearer, further})
            if (gap <= reach)
                descend(next, target, reach, visit);
    }

    std::vector<curve_piece> pieces_;
    std::vector<QEBSurLimits> boxes_;
};

} // namespace sketch_solver
