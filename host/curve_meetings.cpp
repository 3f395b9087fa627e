#include "host/curve_meetings.h"

#include "host/curve_pieces.h"

// Two pieces come nearest where they cross, where they run parallel, or at an end of one of them. All these
// places are found for every pair of near pieces; those that belong to one meeting are then put together.

namespace sketch_solver {
namespace {

/// Of chords that cross more steeply, the pieces are nowhere parallel.
constexpr double STEEP_SINE = 0.5;
/// The rounding in the sine of an angle, and the sine below which curves count as touching.
constexpr double SINE_NOISE = 1e-13;
constexpr double TOUCHING_SINE = 1e-9;
/// Curves that run together have one curvature, relative and absolute, as far as fitting allows.
constexpr double CURVATURE_RATIO = 0.1;
constexpr double CURVATURE_NOISE = 1e-4;

/// A place on each of two pieces.
struct piece_places {
    const curve_piece *first;
    const curve_piece *second;
    double s;
    double t;
    QEBCrvEvaluation on_first;
    QEBCrvEvaluation on_second;

    double gap() const { return (on_first.point - on_second.point).Norm(); }
    /// How far the first lies to the left of the second.
    double side() const { return on_second.first.Unit().Cross(on_first.point - on_second.point); }
    double sine() const { return on_first.first.Unit().Cross(on_second.first.Unit()); }
    double cosine() const { return on_first.first.Unit().Dot(on_second.first.Unit()); }
    /// Has the sign of the rate at which the angle between the two changes.
    double turning_apart() const {
        const double second_curvature = signed_curvature(on_second);
        return signed_curvature(on_first) * (1.0 - side() * second_curvature) - cosine() * second_curvature;
    }
    place_pair places() const {
        return {{first->range, s, on_first.point}, {second->range, t, on_second.point}};
    }
};

class piece_pair {
public:
    piece_pair(const curve_piece &first, const curve_piece &second) : first_(first), second_(second) {}

    /// A place on one piece, with its foot on the other.
    piece_places from_first(double s) const {
        const QEBCrvEvaluation here = first_.at(s);
        const double t = second_.foot_of(here.point);
        return {&first_, &second_, s, t, here, second_.at(t)};
    }
    piece_places from_second(double t) const {
        const QEBCrvEvaluation here = second_.at(t);
        const double s = first_.foot_of(here.point);
        return {&first_, &second_, s, t, first_.at(s), here};
    }

    bool is_steep() const {
        const QEBMathVector2D one = first_.end - first_.start, other = second_.end - second_.start;
        return std::abs(one.Cross(other)) > STEEP_SINE * one.Norm() * other.Norm();
    }

    /// Visits all places where the distance of the pieces may have a minimum.
    template <class Visit>
    void for_each_approach(Visit visit) const {
        parameter_cuts cuts(first_);
        if (!is_steep()) {
            // Between the normals at the ends of the second, the first has a foot on it. There the pieces
            // are parallel at most twice, and cross at most once from one such place to the next.
            split_at_normal(cuts, second_.start, second_.start_velocity);
            split_at_normal(cuts, second_.end, second_.end_velocity);
            cuts.split_where_zero([&](double s) { return from_first(s).turning_apart(); }, QEBEpsg);
            cuts.split_where_zero([&](double s) { return from_first(s).sine(); }, SINE_NOISE);
        }
        cuts.split_where_zero([&](double s) { return from_first(s).side(); });
        for (const double s : cuts)
            visit(from_first(s));
        visit(from_second(second_.low));
        visit(from_second(second_.high));
    }

    /// The two ends of what the pieces share, if that is more than a point.
    std::optional<std::pair<piece_places, piece_places>> overlap(double tolerance) const {
        if (is_steep())
            return std::nullopt;
        std::optional<std::pair<piece_places, piece_places>> ends;
        for (const piece_places &end : {from_first(first_.low), from_first(first_.high),
                                        from_second(second_.low), from_second(second_.high)}) {
            if (end.gap() > tolerance)
                continue;
            if (!ends)
                ends.emplace(end, end);
            else if (end.s < ends->first.s)
                ends->first = end;
            else if (end.s > ends->second.s)
                ends->second = end;
        }
        return ends && run_together(ends->first, ends->second, tolerance) ? ends : std::nullopt;
    }

private:
    void split_at_normal(parameter_cuts &cuts, QEBSurParam place, QEBMathVector2D tangent) const {
        cuts.split_where_zero([&](double s) { return (first_.at(s).point - place).Dot(tangent); });
    }

    /// Curves that only touch stay within the tolerance for a while too, but they bend apart.
    bool run_together(const piece_places &from, const piece_places &to, double tolerance) const {
        if ((to.on_first.point - from.on_first.point).Norm() <= 2 * tolerance)
            return false;
        bool bend_alike = false;
        for (const double ratio : {0.25, 0.5, 0.75}) {
            const piece_places between = from_first(std::lerp(from.s, to.s, ratio));
            if (between.gap() > tolerance)
                return false;
            const double allowed =
                CURVATURE_NOISE + CURVATURE_RATIO * std::abs(signed_curvature(between.on_first));
            bend_alike = bend_alike || std::abs(between.turning_apart()) <= allowed;
        }
        return bend_alike;
    }

    const curve_piece &first_;
    const curve_piece &second_;
};

/// What one pair of pieces has in common: a point, or a stretch from `start` to `end`.
struct finding {
    piece_places start;
    piece_places end;
    bool is_stretch;
};

std::vector<finding> findings_of(const piece_tree &first, const piece_tree &second, double tolerance) {
    std::vector<finding> findings;
    first.for_each_near_pair(second, tolerance, [&](const curve_piece &one, const curve_piece &other) {
        const piece_pair pair(one, other);
        if (const auto shared = pair.overlap(tolerance))
            return findings.push_back({shared->first, shared->second, true});
        pair.for_each_approach([&](const piece_places &approach) {
            if (approach.gap() <= tolerance)
                findings.push_back({approach, approach, false});
        });
    });
    std::ranges::stable_sort(findings, {}, [](const finding &found) {
        return std::pair(found.start.first->range, found.start.s);
    });
    return findings;
}

/// Findings between which the curves never part by more than the tolerance.
class contact_zone {
public:
    contact_zone(const finding &found, double tolerance)
        : tolerance_(tolerance), best_(found.start), last_(found.start) {}

    bool reaches(const piece_places &next) const {
        if (next.first->range != last_.first->range)
            return false;
        if (next.s <= last_.s)
            return true;
        // Within a zone every end of a piece is a finding, so neighbours share their pieces.
        const QEBSurParam between = next.first->curve->Eval(std::midpoint(last_.s, next.s)).point;
        const auto is_near = [&](const curve_piece *piece) {
            return (piece->at(piece->foot_of(between)).point - between).Norm() <= tolerance_;
        };
        return is_near(last_.second) || is_near(next.second);
    }

    void add(const finding &found, const QEBCrvLimits &limits) {
        for (const piece_places &place : {found.start, found.end})
            if (place.s <= limits.low || place.s >= limits.high)
                rims_.push_back(place.on_first.point);
        if (found.end.s >= last_.s)
            last_ = found.end;
        if (found.is_stretch)
            add_stretch(found);
        else if (std::pair(rank_of(found.start), found.start.t) < std::pair(rank_of(best_), best_.t))
            best_ = found.start;
    }

    /// Whether this is a mere point that `other` has found as well, across a seam or a joint of two ranges.
    bool repeats(const contact_zone &other) const {
        if (!stretches_.empty() || (other.stretches_.empty() && rank_of(best_) < rank_of(other.best_)))
            return false;
        return std::ranges::any_of(rims_, [&](QEBSurParam rim) {
            return std::ranges::any_of(other.rims_, [&](QEBSurParam its) { return are_one(rim, its); });
        });
    }
    bool has_rim() const { return !rims_.empty(); }

    void append_to(std::vector<curve_meeting> &meetings) const {
        if (stretches_.empty())
            meetings.push_back({best_.places(), std::nullopt});
        for (const finding &stretch : stretches_)
            meetings.push_back({stretch.start.places(), stretch.end.places()});
    }

private:
    /// Less is better: a touch is best told by its point of contact. Gaps of mere rounding are equal.
    std::pair<bool, double> rank_of(const piece_places &place) const {
        return {!(std::abs(place.sine()) <= TOUCHING_SINE), std::max(place.gap(), 1e-6 * tolerance_)};
    }

    bool are_one(QEBSurParam one, QEBSurParam other) const { return (one - other).Norm() <= 2 * tolerance_; }

    void add_stretch(const finding &found) {
        const auto continued = std::ranges::find_if(stretches_, [&](const finding &stretch) {
            // Overlaps too short to count may lie between the two.
            const double jump = std::abs(found.start.t - stretch.end.t) * found.start.on_second.first.Norm();
            return stretch.end.second->range == found.start.second->range && jump <= 8 * tolerance_;
        });
        if (continued == stretches_.end())
            stretches_.push_back(found);
        else
            continued->end = found.end;
    }

    double tolerance_;
    piece_places best_;
    /// The furthest place on the first curve.
    piece_places last_;
    std::vector<finding> stretches_;
    /// The points of the zone that are ends of a range of the first curve.
    std::vector<QEBSurParam> rims_;
};

} // namespace

std::vector<curve_meeting> meetings_of(std::span<const QEBCurveRange> first,
                                       std::span<const QEBCurveRange> second, double tolerance) {
    const piece_tree first_pieces(first), second_pieces(second);
    std::vector<contact_zone> zones;
    for (const finding &found : findings_of(first_pieces, second_pieces, tolerance)) {
        if (zones.empty() || !zones.back().reaches(found.start))
            zones.emplace_back(found, tolerance);
        zones.back().add(found, first[found.start.first->range].limits);
    }

    // From the last to the first, so that of two equals the first stays.
    for (std::size_t i = zones.size(); i-- > 0;) {
        const auto is_repeated = [&](const contact_zone &other) {
            return &other != &zones[i] && zones[i].repeats(other);
        };
        if (zones[i].has_rim() && std::ranges::any_of(zones, is_repeated))
            zones.erase(zones.begin() + static_cast<std::ptrdiff_t>(i));
    }

    std::vector<curve_meeting> meetings;
    for (const contact_zone &zone : zones)
        zone.append_to(meetings);
    return meetings;
}

place_pair nearest_places(std::span<const QEBCurveRange> first, std::span<const QEBCurveRange> second) {
    const piece_tree first_pieces(first), second_pieces(second);
    place_pair nearest;
    double least_gap = QEBdoubleMax;
    const auto consider = [&](const piece_places &approach) {
        if (approach.gap() < least_gap) {
            least_gap = approach.gap();
            nearest = approach.places();
        }
    };
    // The starts of the pieces give a bound cheaply, which spares most pairs the close look.
    for (const curve_piece &one : first_pieces.pieces())
        second_pieces.for_each_near(one.start, least_gap, [&](const curve_piece &other) {
            consider(piece_pair(one, other).from_first(one.low));
        });
    first_pieces.for_each_near_pair(second_pieces, least_gap,
                                    [&](const curve_piece &one, const curve_piece &other) {
                                        piece_pair(one, other).for_each_approach(consider);
                                    });
    return nearest;
}

} // namespace sketch_solver
