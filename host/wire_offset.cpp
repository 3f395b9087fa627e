// The parallel of a wire: each smooth run is offset and fitted, then its neighbours are trimmed or joined.

#include "host/curve_meetings.h"
#include "host/curve_pieces.h"
#include "host/topology_operators.h"

#include <bit>

namespace sketch_solver {
namespace {

using form = QEBFrFNurbsMultiForm;

/// Nearer to a cusp than this, a parallel is too pointed to be fitted.
constexpr double LEAST_SPEED_RATIO = 1e-3;

/// The parallel at `left` to the left of a curve. Its third derivative is not computed.
QEBCrvEvaluation offset_of(const QEBCrvEvaluation &at, double left) {
    // Moving by `left` along the unit normal scales the tangent by 1 - left * curvature. On a
    // circle of radius 2 run counter-clockwise, whose curvature is 0.5, a `left` of 1 gives 0.5,
    // and so a parallel of radius 1. At zero the parallel has a cusp and below it runs backwards,
    // hence the limit.
    const double square = at.first.Dot(at.first), speed = std::sqrt(square);
    const double curvature = signed_curvature(at);
    const double curvature_rate =
        at.first.Cross(at.third) / (square * speed) - 3 * curvature * at.first.Dot(at.second) / square;
    const double speed_ratio = 1.0 - left * curvature;
    host_require(speed_ratio >= LEAST_SPEED_RATIO, "the offset is deeper than the curvature");
    return {at.point + at.first.Left() * (left / speed),
            at.first * speed_ratio,
            at.second * speed_ratio - at.first * (left * curvature_rate),
            {}};
}

form straight(QEBSurParam from, QEBSurParam to) {
    const QEBPLine line(from, to);
    const auto [low, high] = line.GetLimits();
    return {{low, high}, {QEBHermiteArc(line.Eval(low), line.Eval(high), high - low)}};
}

class wire_offset {
public:
    wire_offset(const QEBWire &wire, double left, parallel_corners corners, double tolerance)
        : wire_(wire), left_(left), corners_(corners), tolerance_(tolerance) {}

    std::unique_ptr<QEBWire> build(bool is_draft) {
        offset_smooth_runs();
        // Every corner is judged on the untrimmed runs.
        std::vector<QEBCrvLimits> kept;
        for (const form &run : runs_)
            kept.push_back(run.GetMaxExtremities());
        std::vector<std::vector<form>> bridges(runs_.size());
        // A closed wire has as many corners as runs, the last leading back to run 0; an open one
        // has one fewer. With 4 runs `i` goes up to 3 or to 2.
        for (std::size_t i = 0; i + (wire_.IsClosed() ? 0 : 1) < runs_.size(); ++i) {
            const std::size_t next = (i + 1) % runs_.size();
            // Runs are parted where the tangent turns, so this passes over the seam of a closed
            // wire that begins in a smooth place, and over the middle of a halved loop.
            if (is_smooth(runs_[i], runs_[next]))
                continue;
            if (is_inside_corner(runs_[i], runs_[next]))
                std::tie(kept[i].high, kept[next].low) = crossing_of(runs_[i], runs_[next]);
            else
                bridges[i] = bridge(runs_[i].EvalEnd(), runs_[next].EvalStart());
        }

        std::vector<std::unique_ptr<QEBEdge>> edges;
        for (std::size_t i = 0; i < runs_.size(); ++i) {
            edges.push_back(std::make_unique<QEBEdge>(QEBCurveRange{&runs_[i].GetCurve(), kept[i]}, 1));
            for (const form &part : bridges[i])
                edges.push_back(std::make_unique<QEBEdge>(range_of(part), 1));
        }
        // Two neighbours may each be off by the tolerance where they meet, so their ends can lie
        // twice that apart.
        auto parallel = std::make_unique<QEBWire>(
            std::move(edges), wire_.IsClosed() ? QEBWire::Closed : QEBWire::Open, 2 * tolerance_);
        if (!is_draft)
            require_distance_kept(*parallel);
        return parallel;
    }

private:
    static QEBCurveRange range_of(const form &whole) {
        return {&whole.GetCurve(), whole.GetMaxExtremities()};
    }

    /// The parallels of the arcs of one edge, in the sense of the wire.
    std::vector<form> offset_arcs(const QEBEdge &edge) const {
        // On an edge that runs against the wire, the left of the wire is the right of the curve.
        const double left = left_ * edge.GetOrientation(), period = edge.GetCurve()->GetPeriod();
        std::vector<form> parallels;
        for (const arc_part &part : arcs_of(edge.GetRange())) {
            const auto function = [&](double t) {
                return offset_of(part.curve->EvalOnArc(part.arc, t), left);
            };
            form &parallel = parallels.emplace_back(form::Fit(function, part.limits, tolerance_));
            // The parallel of a periodic curve gets an angle from 0 as its parameter: a quarter of
            // the period becomes 0 to pi / 2, whatever the period is.
            if (period > 0.0)
                parallel.ChangeParametricSpace({0.0, (part.limits.high - part.limits.low) / period * QEB2PI});
            if (edge.GetOrientation() < 0)
                parallel.Invert();
        }
        // Inverting each arc is not enough: the arcs a, b must also become b, a for the list to
        // follow the wire.
        if (edge.GetOrientation() < 0)
            std::ranges::reverse(parallels);
        return parallels;
    }

    void offset_smooth_runs() {
        std::vector<form> run;
        const auto finish_run = [&] {
            runs_.push_back(form::Concatenate(std::exchange(run, {}), 2 * tolerance_));
        };
        for (int index = 1; index <= wire_.GetNumberOfEdges(); ++index) {
            for (form &parallel : offset_arcs(*wire_.GetEdge(index))) {
                if (!run.empty() && !is_smooth(run.back(), parallel))
                    finish_run();
                run.push_back(std::move(parallel));
            }
        }
        // The last run has no corner after it that would finish it. This is done without a test,
        // so the wire needs at least one edge.
        finish_run();

        // A run cannot be crossed with itself, so a loop with one corner is taken in halves.
        if (wire_.IsClosed() && runs_.size() == 1 && !is_smooth(runs_[0], runs_[0])) {
            // The limits are copied before the splits change them, and both halves use the same
            // midpoint so that they still meet: 0 to 10 becomes 0 to 5 and 5 to 10.
            const auto [low, high] = runs_[0].GetMaxExtremities();
            runs_.push_back(form(runs_[0]));
            runs_[0].ActiveSplit({low, std::midpoint(low, high)});
            runs_[1].ActiveSplit({std::midpoint(low, high), high});
        }
    }

    /// A corner that opens no gap worth closing is none.
    bool is_smooth(const form &before, const form &after) const {
        // At a shared corner the ends of two parallels lie apart by the distance times the
        // difference of the unit tangents. With a distance of 10 and a tolerance of 0.01, a
        // difference of up to 0.0001 counts as smooth.
        const QEBMathVector2D turn = after.EvalStart().first.Unit() - before.EvalEnd().first.Unit();
        return std::abs(left_) * turn.Norm() <= tolerance_ / 10;
    }

    bool is_inside_corner(const form &before, const form &after) const {
        // The sine is positive where the wire turns left. Parallels on the side it turns to
        // overlap and are trimmed; on the other side they leave a gap. A full reversal has a sine
        // near zero and counts as outside.
        const double sine = before.EvalEnd().first.Unit().Cross(after.EvalStart().first.Unit());
        return std::abs(sine) > QEBEpsg && sine * left_ > 0.0;
    }

    /// The parameters of the crossing that is nearest to the corner.
    std::pair<double, double> crossing_of(const form &before, const form &after) const {
        const QEBCurveRange first = range_of(before), second = range_of(after);
        const std::vector<curve_meeting> meetings = meetings_of({&first, 1}, {&second, 1}, tolerance_ * 1e-4);
        // At a square corner of straight edges and a distance of 5, the crossing lies 5 along each
        // run, so an edge of length 3 has none.
        host_require(!meetings.empty(), "an edge vanishes in a corner");
        return {meetings.back().start.first.param, meetings.back().start.second.param};
    }

    /// From the end of one run to the start of the next, round the outside of their corner.
    std::vector<form> bridge(const QEBCrvEvaluation &from, const QEBCrvEvaluation &to) const {
        const QEBMathVector2D leaving = from.first.Unit(), arriving = to.first.Unit();
        const double radius = std::abs(left_);
        const double angle = std::atan2(std::abs(leaving.Cross(arriving)), leaving.Dot(arriving));
        if (corners_ == parallel_corners::sharp) {
            // The tangent of half the turn grows without bound towards a reversal. At a right
            // angle and a distance of 2, the tip lies 2 beyond the end of the run.
            host_require(angle < QEBPI - QEBSqrtEpsg, "the wire turns back on itself");
            const QEBSurParam tip = from.point + leaving * (radius * std::tan(angle / 2));
            return {straight(from.point, tip), straight(tip, to.point)};
        }
        // A zero distance would divide by zero here, but `is_smooth` then holds at every corner
        // and no bridge is asked for.
        const QEBMathVector2D outwards = leaving.Left() * (left_ / radius);
        const QEBSurParam corner = from.point - outwards * radius;
        // The parameter is the length along the arc, so the speed is 1: a radius of 2 and a right
        // angle give 0 to pi. The ray swings from `outwards` towards `leaving`, which suits either
        // side.
        const auto round = [&](double length) -> QEBCrvEvaluation {
            const double cosine = std::cos(length / radius), sine = std::sin(length / radius);
            const QEBMathVector2D ray = outwards * cosine + leaving * sine;
            return {corner + ray * radius, leaving * cosine - outwards * sine, ray * (-1.0 / radius), {}};
        };
        return {form::Fit(round, {0.0, radius * angle}, tolerance_)};
    }

    /// Straight pieces come nearest at an end, unless they cross; curved ones are short.
    void require_distance_kept(const QEBWire &parallel) const {
        const double too_near = std::abs(left_) - tolerance_;
        if (too_near <= tolerance_)
            return;
        const std::vector<QEBCurveRange> source_ranges = wire_.GetRanges(), ranges = parallel.GetRanges();
        const piece_tree source(source_ranges), result(ranges);
        const auto require_ends_clear = [&](const piece_tree &from, const piece_tree &to) {
            const auto require_clear = [&](QEBSurParam point) {
                to.for_each_near(point, too_near, [&](const curve_piece &piece) {
                    host_require((piece.at(piece.foot_of(point)).point - point).Norm() > too_near,
                                 "the offset runs into the wire");
                });
            };
            const QEBSurParam *last_end = nullptr;
            for (const curve_piece &piece : from.pieces()) {
                if (!last_end || (piece.start - *last_end).Norm() > 0.0)
                    require_clear(piece.start);
                require_clear(piece.at(std::midpoint(piece.low, piece.high)).point);
                require_clear(piece.end);
                last_end = &piece.end;
            }
        };
        // Both ways, since the nearest end may belong to either wire. Pieces that cross can have
        // all their ends far away, which leaves them to the last test.
        require_ends_clear(result, source);
        require_ends_clear(source, result);
        host_require(meetings_of(source_ranges, ranges, tolerance_).empty(), "the offset crosses the wire");
    }

    const QEBWire &wire_;
    double left_;
    parallel_corners corners_;
    double tolerance_;
    std::vector<form> runs_;
};

} // namespace

// A positive distance lies to the right of the wire, hence the minus. The builder keeps a
// reference to `wire`, but is gone when this returns.
std::unique_ptr<QEBWire> parallel_of(const QEBWire &wire, double distance, parallel_corners corners,
                                     double tolerance, bool is_draft) {
    return wire_offset(wire, -checked_finite(distance), corners, tolerance).build(is_draft);
}

QEBFrFNurbsMultiForm parallel_of_circle(QEBSurParam centre, QEBMathVector2D ray, double distance,
                                        double tolerance) {
    const double growth = 1.0 + checked_finite(distance / ray.Norm());
    host_require(growth >= LEAST_SPEED_RATIO, "the offset is deeper than the radius");
    const QEBMathVector2D start = ray * growth, quarter = start.Left();
    const auto at = [&](double angle) -> QEBCrvEvaluation {
        const QEBMathVector2D reach = start * std::cos(angle) + quarter * std::sin(angle);
        return {centre + reach, reach.Left(), reach * -1.0, {}};
    };

    // Over the angle w, a quintic arc leaves its circle by w^6 / 46080 of the radius. It is to stay as far
    // within the tolerance as what is fitted.
    constexpr double margin = 1e-4, rounding = 2e-14;
    host_require(rounding * start.Norm() <= tolerance, "the circle is too large to be fitted");
    // Solves the error formula for the widest angle. With a radius of 10 and a tolerance of 0.001
    // that is about 0.278, so 23 arcs are needed and 32 taken. The rounding term keeps the angle
    // above 0.03, and thus the count at 256 or less.
    const double widest = std::pow(46080 * (margin * tolerance / start.Norm() + rounding), 1.0 / 6);
    const unsigned count = std::bit_ceil(static_cast<unsigned>(std::ceil(std::max(8.0, QEB2PI / widest))));
    std::vector<double> knots{0.0};
    std::vector<QEBQuinticArc> arcs;
    QEBCrvEvaluation from = at(0.0);
    for (unsigned i = 1; i <= count; ++i) {
        // Each knot is computed from `i`, so errors do not add up and, the count being a power of
        // two, the last is exactly `QEB2PI`.
        knots.push_back(QEB2PI * i / count);
        const QEBCrvEvaluation to = at(knots.back());
        arcs.push_back(QEBHermiteArc(from, to, QEB2PI / count));
        // Neighbouring arcs share one evaluation, so that the point and both derivatives agree at
        // their knot.
        from = to;
    }
    return {std::move(knots), std::move(arcs)};
}

} // namespace sketch_solver
