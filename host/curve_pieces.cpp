/*
 * Turns curve ranges into short, nearly straight pieces and answers distance questions about them
 * from their chords. A range is first clipped to the arcs it covers; each arc is then halved until
 * the tangents at the ends of a piece nearly agree. Each piece carries a bulge, a bound on how far
 * it strays from its chord, and the distance bounds and boxes rest on that. The tree gathers the
 * pieces of several ranges, and its boxes can be filled only once all pieces are there.
 */
#include "host/curve_pieces.h"

namespace sketch_solver {
namespace {

/// The tangent of the largest angle between the two ends of a piece.
constexpr double GREATEST_TURN = 0.2;
/// Ends the halving at a cusp, where the turn never becomes small.
constexpr int MOST_HALVINGS = 40;
/// Ends it on an arc whose tangents are nothing but rounding.
constexpr std::size_t MOST_PIECES_PER_ARC = 100'000;

struct piece_end {
    double t;
    QEBSurParam point;
    QEBMathVector2D velocity;
};

/// Cuts one arc.
class arc_cutter {
public:
    // The limit counts from what the vector already holds, so pieces of earlier arcs do not use it
    // up.
    arc_cutter(const arc_part &part, std::vector<curve_piece> &pieces)
        : part_(part), pieces_(pieces), most_pieces_(pieces.size() + MOST_PIECES_PER_ARC) {}

    piece_end end_at(double t) const {
        const QEBCrvEvaluation at = part_.curve->EvalOnArc(part_.arc, t);
        host_require(at.point.IsFinite() && at.first.IsFinite(), "a curve is not finite");
        return {t, at.point, at.first};
    }

    void halve_until_straight(const piece_end &from, const piece_end &to, int halvings_left) {
        const double turn = checked_finite(std::abs(from.velocity.Cross(to.velocity)));
        // With ends more than a right angle apart the dot product is negative and the test fails.
        // A half circle run at even speed is thus halved to 16 pieces of 11.25 degrees, whose
        // tangent is 0.199.
        if (halvings_left == 0 || turn <= GREATEST_TURN * from.velocity.Dot(to.velocity))
            return append(from, to);
        const piece_end middle = end_at(std::midpoint(from.t, to.t));
        // The left half goes first, which keeps the pieces in rising order of parameter.
        halve_until_straight(from, middle, halvings_left - 1);
        halve_until_straight(middle, to, halvings_left - 1);
    }

private:
    void append(const piece_end &from, const piece_end &to) {
        host_require(pieces_.size() < most_pieces_, "a curve is not smooth");
        // Between its end tangents the piece stays twice as near to the chord as this; an end without a
        // tangent gives no such assurance.
        const QEBMathVector2D chord = to.point - from.point;
        const auto aside = [&](QEBMathVector2D velocity) {
            const double speed = velocity.Norm();
            return speed > 0.0 ? std::abs(chord.Cross(velocity)) / speed : chord.Norm();
        };
        // The bulge is the mean of what the two ends give: a chord of length 1 that meets its end
        // tangents at sines 0.1 and 0.06 gets 0.08.
        pieces_.push_back({part_.curve, part_.arc, from.t, to.t, from.point, to.point, from.velocity,
                           to.velocity, (aside(from.velocity) + aside(to.velocity)) / 2});
    }

    const arc_part &part_;
    std::vector<curve_piece> &pieces_;
    std::size_t most_pieces_;
};

/// Where on the chord, from 0 to 1, the foot of `point` lies.
double ratio_on_chord(const curve_piece &piece, QEBSurParam point) {
    const QEBMathVector2D chord = piece.end - piece.start;
    const double square = chord.Dot(chord);
    // A chord without length has no direction, and the division would give NaN; the start then
    // serves as the foot.
    return square > 0.0 ? std::clamp((point - piece.start).Dot(chord) / square, 0.0, 1.0) : 0.0;
}

double distance_to_chord(const curve_piece &piece, QEBSurParam point) {
    return (point - piece.start - (piece.end - piece.start) * ratio_on_chord(piece, point)).Norm();
}

bool chord_separates(const curve_piece &piece, const curve_piece &other) {
    const QEBMathVector2D chord = piece.end - piece.start;
    // Strictly on opposite sides: an end that lies on the chord's line gives 0 and does not count.
    return chord.Cross(other.start - piece.start) * chord.Cross(other.end - piece.start) < 0.0;
}

} // namespace

double gap_between(const QEBSurLimits &first, const QEBSurLimits &second) {
    // Along an axis where the boxes overlap the gap is 0. Gaps of 3 in u and 4 in v make 5.
    return QEBMathVector2D{std::max({first.low.u - second.high.u, second.low.u - first.high.u, 0.0}),
                           std::max({first.low.v - second.high.v, second.low.v - first.high.v, 0.0})}
        .Norm();
}

std::vector<arc_part> arcs_of(const QEBCurveRange &range) {
    const QEBPCurve &curve = *range.curve;
    auto [low, high] = range.limits;
    checked_finite(high - low);
    if (curve.GetPeriod() > 0.0)
        high = std::min(high, low + curve.GetPeriod());

    const int first = curve.GetArcAfter(low);
    // Keeps at least one arc even for a range without length, so the result is never empty.
    const int last = std::max(first, curve.GetArcBefore(high));
    std::vector<arc_part> parts;
    parts.reserve(static_cast<std::size_t>(last - first + 1));
    for (int arc = first; arc <= last; ++arc) {
        const QEBCrvLimits own = curve.GetArcLimits(arc);
        // The outer parts take the range's own limits, so a range that goes past the ends of an
        // open curve extends its first or last arc.
        parts.push_back({&curve, arc, {arc == first ? low : own.low, arc == last ? high : own.high}});
    }
    return parts;
}

void append_pieces(const arc_part &part, std::vector<curve_piece> &pieces) {
    arc_cutter cutter(part, pieces);
    // The halving compares end tangents only, and a full turn between them would pass for
    // straight. Hence the curve's own count of steps comes first.
    const int steps = std::max(1, part.curve->GetLeastPieces(part.arc));
    piece_end from = cutter.end_at(part.limits.low);
    for (int step = 1; step <= steps; ++step) {
        const piece_end to =
            cutter.end_at(std::lerp(part.limits.low, part.limits.high, double(step) / steps));
        cutter.halve_until_straight(from, to, MOST_HALVINGS);
        from = to;
    }
}

std::vector<curve_piece> pieces_of(const QEBCurveRange &range) {
    std::vector<curve_piece> pieces;
    for (const arc_part &part : arcs_of(range))
        append_pieces(part, pieces);
    return pieces;
}

double curve_piece::foot_of(QEBSurParam point) const {
    // Where an end is the foot, rounding decides on which side of it the slope of the distance has its zero.
    const auto is_positive = [](QEBMathVector2D way, QEBMathVector2D velocity) {
        constexpr double rounding = 1e-12;
        return way.Dot(velocity) > rounding * way.Norm() * velocity.Norm();
    };
    // The foot lies inside only if the distance falls at the start and rises towards the end.
    // Otherwise the nearer end is the answer, the low one on a tie.
    if (!is_positive(point - start, start_velocity) || !is_positive(end - point, end_velocity))
        return (end - point).Norm() < (start - point).Norm() ? high : low;

    // Newton's method on the slope of the distance, kept inside a bracket.
    constexpr int most_steps = 60;
    constexpr double settled = 1e-9;
    double below = low, above = high;
    double t = std::lerp(low, high, ratio_on_chord(*this, point));
    for (int step = 0; step < most_steps; ++step) {
        const QEBCrvEvaluation here = at(t);
        // Half the derivative of the squared distance. While it is negative the foot lies further
        // on, so `t` becomes the lower bound.
        const double slope = (here.point - point).Dot(here.first);
        (slope < 0.0 ? below : above) = t;
        // The divisor can be zero or negative far from the foot. A step that leaves the bracket or
        // is NaN fails the test below and is replaced by bisection.
        const double next = t - slope / (here.first.Dot(here.first) + (here.point - point).Dot(here.second));
        if (!(below <= next && next <= above))
            t = std::midpoint(below, above);
        else if (std::abs(next - std::exchange(t, next)) <= settled * (high - low))
            break;
    }
    return t;
}

double curve_piece::least_distance_to(QEBSurParam point) const {
    // A bound from below, negative when the point is closer to the chord than the bulge.
    return distance_to_chord(*this, point) - bulge;
}

double curve_piece::least_distance_to(const curve_piece &other) const {
    if (chord_separates(*this, other) && chord_separates(other, *this))
        return 0.0;
    // Chords that do not cross are nearest at an end of one of them, so four distances suffice.
    return std::min({distance_to_chord(*this, other.start), distance_to_chord(*this, other.end),
                     distance_to_chord(other, start), distance_to_chord(other, end)}) -
           bulge - other.bulge;
}

piece_tree::piece_tree(std::span<const QEBCurveRange> ranges) {
    host_require(!ranges.empty(), "there is no curve");
    for (std::size_t range = 0; range < ranges.size(); ++range) {
        const std::size_t first = pieces_.size();
        for (const arc_part &part : arcs_of(ranges[range]))
            append_pieces(part, pieces_);
        for (curve_piece &piece : std::span(pieces_).subspan(first))
            piece.range = range;
    }
    // A binary tree with n leaves has 2n - 1 nodes, so 5 pieces need 9 boxes. The size must be
    // final before `enclose`, which holds references into the vector.
    boxes_.resize(2 * pieces_.size() - 1);
    enclose(root());
}

QEBSurLimits piece_tree::box_of(const curve_piece &piece) {
    const auto [left, right] = std::minmax(piece.start.u, piece.end.u);
    const auto [bottom, top] = std::minmax(piece.start.v, piece.end.v);
    return {{left - piece.bulge, bottom - piece.bulge}, {right + piece.bulge, top + piece.bulge}};
}

const QEBSurLimits &piece_tree::enclose(branch node) {
    if (node.is_leaf())
        return boxes_[node.index] = box_of(pieces_[node.first]);
    // Both children are boxed before their parent, whose box is the union of theirs.
    const QEBSurLimits &left = enclose(node.left()), &right = enclose(node.right());
    return boxes_[node.index] = {{std::min(left.low.u, right.low.u), std::min(left.low.v, right.low.v)},
                                 {std::max(left.high.u, right.high.u), std::max(left.high.v, right.high.v)}};
}

} // namespace sketch_solver
