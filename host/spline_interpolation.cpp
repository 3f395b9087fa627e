// A spline is known by the first two derivatives at its nodes. Those that are not imposed make an energy of
// the curve least, which is one banded linear system for both coordinates.

#include "host/curve_constructions.h"

#include "host/errors.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// A quadratic form in the point, the first and the second derivative at the start of an arc and at its end.
using arc_energy = std::array<std::array<double, 6>, 6>;

// The integrals over an arc of duration 1: of the squared second derivative of a cubic, the same of a quintic
// (70 times), and of the squared third derivative of a quintic.
// clang-format off
constexpr arc_energy CUBIC_BENDING{{{ 12,  6, 0, -12,  6, 0},
                                    {  6,  4, 0,  -6,  2, 0},
                                    {  0,  0, 0,   0,  0, 0},
                                    {-12, -6, 0,  12, -6, 0},
                                    {  6,  2, 0,  -6,  4, 0},
                                    {  0,  0, 0,   0,  0, 0}}};
constexpr arc_energy QUINTIC_BENDING{{{ 1200,  600,  30, -1200,  600, -30},
                                      {  600,  384,  22,  -600,  216,  -8},
                                      {   30,   22,   6,   -30,    8,   1},
                                      {-1200, -600, -30,  1200, -600,  30},
                                      {  600,  216,   8,  -600,  384, -22},
                                      {  -30,   -8,   1,    30,  -22,   6}}};
constexpr arc_energy QUINTIC_JERK{{{ 720,  360,  60, -720,  360, -60},
                                   { 360,  192,  36, -360,  168, -24},
                                   {  60,   36,   9,  -60,   24,  -3},
                                   {-720, -360, -60,  720, -360,  60},
                                   { 360,  168,  24, -360,  192, -36},
                                   { -60,  -24,  -3,   60,  -36,   9}}};
// clang-format on

/// `duration` is measured in mean durations. The jerk of a quintic spreads its curvature evenly; the bending
/// keeps it taut, and decides where the jerk alone would leave a freedom.
double energy_entry(spline_degree degree, std::size_t row, std::size_t column, double duration) {
    const double cube = duration * duration * duration;
    if (degree == spline_degree::cubic)
        return CUBIC_BENDING[row][column] / cube;
    return (QUINTIC_JERK[row][column] / (duration * duration) + QUINTIC_BENDING[row][column] / 70) / cube;
}

/// Symmetric and positive definite, with vectors of the plane for unknowns.
class banded_system {
public:
    static constexpr std::size_t BAND = 5;

    explicit banded_system(std::size_t size) : rows_(size), right_(size) {}

    /// Only the upper triangle is kept.
    void add(std::size_t row, std::size_t column, double value) {
        if (column >= row)
            rows_[row][column - row] += value;
    }
    void add_right(std::size_t row, QEBMathVector2D value) { right_[row] = right_[row] + value; }

    std::vector<QEBMathVector2D> solve() && {
        const std::size_t size = rows_.size();
        const auto width = [&](std::size_t row) { return std::min(BAND, size - 1 - row); };
        for (std::size_t row = 0; row < size; ++row) {
            host_require(rows_[row][0] > 0.0, "the points of the spline are spaced too unevenly");
            for (std::size_t i = 1; i <= width(row); ++i) {
                const double factor = rows_[row][i] / rows_[row][0];
                for (std::size_t j = i; j <= width(row); ++j)
                    rows_[row + i][j - i] -= factor * rows_[row][j];
                add_right(row + i, right_[row] * -factor);
            }
        }
        for (std::size_t row = size; row-- > 0;) {
            for (std::size_t i = 1; i <= width(row); ++i)
                add_right(row, right_[row + i] * -rows_[row][i]);
            right_[row] = right_[row] * (1.0 / rows_[row][0]);
        }
        return std::move(right_);
    }

private:
    std::vector<std::array<double, BAND + 1>> rows_;
    std::vector<QEBMathVector2D> right_;
};

std::vector<double> knots_of(std::span<const spline_node> nodes, std::span<const double> parameters) {
    std::vector<double> knots(parameters.begin(), parameters.end());
    if (parameters.empty()) {
        knots.push_back(0.0);
        for (std::size_t i = 1; i < nodes.size(); ++i)
            knots.push_back(knots.back() + (nodes[i].point - nodes[i - 1].point).Norm());
    }
    host_require(knots.size() == nodes.size(), "a spline has one parameter for each point");
    for (std::size_t i = 1; i < knots.size(); ++i)
        host_require(knots[i] - knots[i - 1] > QEBEpsg, "two points of the spline coincide");
    return knots;
}

class interpolation {
public:
    interpolation(std::span<const spline_node> nodes, const spline_options &options)
        : nodes_(nodes.begin(), nodes.end()), degree_(options.degree),
          count_(nodes.size() - (options.is_closed ? 1 : 0)) {
        if (options.is_closed) {
            if (!nodes_.front().first)
                nodes_.front() = {nodes_.front().point, nodes_.back().first, nodes_.back().second};
            nodes_.back() = nodes_.front();
        }
        knots_ = knots_of(nodes_, options.parameters);
        unit_ = (knots_.back() - knots_.front()) / static_cast<double>(knots_.size() - 1);
    }

    std::unique_ptr<QEBPSpline> spline() && {
        const std::vector<QEBMathVector2D> derivatives = least_energy().solve();
        const auto end_at = [&](std::size_t node) -> QEBCrvEvaluation {
            return {nodes_[node].point,
                    derivatives[unknown_of(node, 1)] * (1.0 / unit_),
                    derivatives[unknown_of(node, 2)] * (1.0 / (unit_ * unit_)),
                    {}};
        };
        std::vector<QEBQuinticArc> arcs;
        for (std::size_t arc = 0; arc + 1 < nodes_.size(); ++arc) {
            const double duration = knots_[arc + 1] - knots_[arc];
            QEBCrvEvaluation start = end_at(arc), end = end_at(arc + 1);
            if (degree_ == spline_degree::cubic) {
                const QEBMathVector2D slope = (end.point - start.point) * (3.0 / duration);
                start.second = (slope - start.first * 2.0 - end.first) * (2.0 / duration);
                end.second = (start.first + end.first * 2.0 - slope) * (2.0 / duration);
            }
            arcs.push_back(QEBHermiteArc(start, end, duration));
        }
        return std::make_unique<QEBPSpline>(std::move(knots_), std::move(arcs));
    }

private:
    /// The nodes are taken from both ends in turn, so that neighbours stay within the band even on a closed
    /// curve.
    std::size_t unknown_of(std::size_t node, std::size_t order) const {
        node %= count_;
        const std::size_t place = 2 * node < count_ ? 2 * node : 2 * (count_ - 1 - node) + 1;
        return 2 * place + order - 1;
    }

    /// The point (order 0) or a derivative at a node, by a parameter that counts mean durations.
    std::optional<QEBMathVector2D> imposed(std::size_t node, std::size_t order) const {
        const spline_node &at = nodes_[node];
        if (order == 0)
            return at.point;
        if (order == 1)
            return at.first ? std::optional(*at.first * unit_) : std::nullopt;
        if (degree_ == spline_degree::cubic)
            return QEBMathVector2D{};
        return at.second ? std::optional(*at.second * (unit_ * unit_)) : std::nullopt;
    }

    banded_system least_energy() const {
        banded_system system(2 * count_);
        for (std::size_t arc = 0; arc + 1 < nodes_.size(); ++arc)
            add_arc(arc, system);
        for (std::size_t node = 0; node < count_; ++node) {
            for (const std::size_t order : {1U, 2U}) {
                if (const auto value = imposed(node, order)) {
                    system.add(unknown_of(node, order), unknown_of(node, order), 1.0);
                    system.add_right(unknown_of(node, order), *value);
                }
            }
        }
        return system;
    }

    void add_arc(std::size_t arc, banded_system &system) const {
        const double duration = (knots_[arc + 1] - knots_[arc]) / unit_;
        const double powers[] = {1.0, duration, duration * duration};
        std::array<std::optional<QEBMathVector2D>, 6> known;
        for (std::size_t i = 0; i < known.size(); ++i)
            known[i] = imposed(arc + i / 3, i % 3);
        // Only the chord counts, and far from the origin the points would cancel.
        known[3] = *known[3] - *known[0];
        known[0] = QEBMathVector2D{};

        for (std::size_t row = 0; row < known.size(); ++row) {
            for (std::size_t column = 0; column < known.size() && !known[row]; ++column) {
                const double entry =
                    energy_entry(degree_, row, column, duration) * powers[row % 3] * powers[column % 3];
                const std::size_t equation = unknown_of(arc + row / 3, row % 3);
                if (known[column])
                    system.add_right(equation, *known[column] * -entry);
                else
                    system.add(equation, unknown_of(arc + column / 3, column % 3), entry);
            }
        }
    }

    std::vector<spline_node> nodes_;
    spline_degree degree_;
    /// The nodes that are different.
    std::size_t count_;
    std::vector<double> knots_;
    /// The mean duration of an arc.
    double unit_ = 1.0;
};

} // namespace

std::unique_ptr<QEBPSpline> spline_through(std::span<const spline_node> nodes,
                                           const spline_options &options) {
    host_require(nodes.size() >= (options.is_closed ? 3U : 2U), "a spline has too few points");
    return interpolation(nodes, options).spline();
}

} // namespace sketch_solver
