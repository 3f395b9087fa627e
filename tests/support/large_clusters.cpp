/*
 * Builds points and lines whose lengths and angles are measured from the places just drawn, so
 * that the sketches start out solved. `add_points` does its work first and fixes the first point;
 * lines, relations and lengths then refer to its points. The grids share the class `grid`, whose
 * steps are chained, the edges before the ties between them. Only pointers to the sketch's
 * geometries are kept here, so these must stay where they are while more are added.
 */
#include "tests/support/large_clusters.h"

#include "tests/support/measures.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace sketch_solver::test {
namespace {

using geometries = std::vector<geometry *>;

void add_length(sketch &drawing, geometry &from, geometry &to) {
    drawing.distance(from, to, (from.position - to.position).length());
}

geometry &add_edge(sketch &drawing, geometry &from, geometry &to) {
    geometry &edge = drawing.line(from.position, unit_vector(to.position - from.position));
    drawing.add(GRX_COINCIDENT, {&from, &edge});
    drawing.add(GRX_COINCIDENT, {&to, &edge});
    return edge;
}

// `count` must be at least 1, as the first point is fixed without asking whether there is one.
template <class Place>
geometries add_points(sketch &drawing, int count, Place place_of) {
    geometries points;
    for (int i = 0; i < count; ++i)
        points.push_back(&drawing.point(place_of(i)));
    drawing.fix(*points.front());
    return points;
}

// Neighbours lie sqrt(1 + 2.25), about 1.8, apart and every second point 2, so any three in a row
// form a proper triangle.
vector2 zigzag(int i) { return {1.0 * i, 1.5 * (i % 2)}; }

/// Edge i leads from corner i to the next.
geometries add_closed_edges(sketch &drawing, const geometries &corners) {
    geometries edges;
    for (std::size_t i = 0; i < corners.size(); ++i)
        edges.push_back(&add_edge(drawing, *corners[i], *corners[(i + 1) % corners.size()]));
    return edges;
}

/// The corners of a cogwheel.
geometries add_teeth(sketch &drawing, int sides) {
    return add_points(drawing, sides, [sides](int i) {
        const double angle = 2.0 * std::numbers::pi * i / sides;
        // The radius grows with `sides`, so that neighbours on the inner radius stay about 2 pi *
        // 0.2, or 1.26, apart around the circle.
        return (0.2 * sides + i % 2) * vector2{std::cos(angle), std::sin(angle)};
    });
}

void add_angle(sketch &drawing, geometry &first, geometry &second) {
    dimension angle;
    angle.type = GRX_ANGLE;
    angle.ends = {&first, &second};
    angle.value = measure(angle);
    drawing.add(angle);
}

// Numbers its corners row by row from the fixed one: corner i has i + 1 beside it and i + `side`
// in the next row.
class grid {
public:
    /// Only the corners: one for every `geometries_per_corner`.
    grid(sketch &target, int count, double geometries_per_corner, double shear = 0.0)
        : drawing(target), side(static_cast<int>(std::lround(std::sqrt(count / geometries_per_corner)))) {
        // With `count` 300 and 3 geometries per corner, `side` is sqrt(100) = 10: 100 corners and,
        // after add_edges, 180 lines. A `side` rounded down to 0 would leave no corner to fix.
        corners = add_points(drawing, side * side, [&](int i) {
            const int row = i / side, column = i % side;
            return vector2{3.0 * column + shear * row, 2.0 * row};
        });
    }

    grid &add_rectangles() {
        for (int i = 0; i + side < side * side; ++i) {
            if (i % side + 1 == side)
                continue;
            const geometries edges = add_closed_edges(
                drawing, {corners[i], corners[i + 1], corners[i + side + 1], corners[i + side]});
            // Three right angles imply the fourth, which is left out.
            for (int first = 0; first < 3; ++first)
                drawing.add(GRX_PERPENDICULAR, {edges[first], edges[first + 1]});
        }
        return *this;
    }

    grid &add_edges() {
        for (int i = 0; i < side * side; ++i) {
            // Each corner gets an entry even where no edge leaves it, so that `across` and `up`
            // share the numbering of `corners`.
            across.push_back(i % side + 1 < side ? &add_edge(drawing, *corners[i], *corners[i + 1])
                                                 : nullptr);
            up.push_back(i / side + 1 < side ? &add_edge(drawing, *corners[i], *corners[i + side]) : nullptr);
        }
        return *this;
    }

    /// Ties the edges of every cell, numbered around it, to those `turn` further on.
    grid &tie_edges(dimension_type_code type, int turn) {
        for (int i = 0; i < side * side; ++i) {
            // Where both edges leave the corner, the two that close the cell, from i + 1 and from
            // i + `side`, exist as well.
            if (!across[i] || !up[i])
                continue;
            const std::array edges{across[i], up[i + 1], across[i + side], up[i]};
            // A `turn` of 1 ties four pairs, 0-1, 1-2, 2-3 and 3-0; a `turn` of 2 ties only 0-2
            // and 1-3, as going on would repeat them.
            for (int first = 0; first < 4 / turn; ++first)
                drawing.add(type, {edges[first], edges[(first + turn) % 4]});
        }
        return *this;
    }

    grid &add_sizes() {
        for (int i = 0; i + 1 < side; ++i) {
            add_length(drawing, *corners[i], *corners[i + 1]);
            add_length(drawing, *corners[i * side], *corners[(i + 1) * side]);
        }
        return *this;
    }

    geometry &far_corner() const { return *corners.back(); }

private:
    sketch &drawing;
    const int side; ///< in corners
    geometries corners;
    // The edges that leave each corner; null at the rim
    geometries across;
    geometries up;
};

} // namespace

geometry &draw_pinned_truss(sketch &drawing, int count) {
    const geometries points = add_points(drawing, count, zigzag);
    // Each point after the second gets two distances, in all 2 * `count` - 3 for 2 * `count` - 2
    // free coordinates, which leaves just the turn.
    for (int i = 1; i < count; ++i)
        for (int before = std::max(i - 2, 0); before < i; ++before)
            add_length(drawing, *points[before], *points[i]);
    return *points.back();
}

geometry &draw_loose_chain(sketch &drawing, int count) {
    const geometries points = add_points(drawing, count, zigzag);
    for (int i = 1; i < count; ++i)
        add_length(drawing, *points[i - 1], *points[i]);
    return *points.back();
}

geometry &draw_hinged_outline(sketch &drawing, int count) {
    const int sides = count / 2;
    const geometries corners = add_teeth(drawing, sides);
    add_closed_edges(drawing, corners);
    for (int i = 0; i < sides; ++i)
        add_length(drawing, *corners[i], *corners[(i + 1) % sides]);
    return *corners[sides / 2];
}

geometry &draw_rigid_outline(sketch &drawing, int count) {
    const int sides = count / 3;
    const geometries starts = add_teeth(drawing, sides);
    geometry *last_edge = nullptr;
    for (int i = 0; i < sides; ++i) {
        geometry &next_start = *starts[(i + 1) % sides];
        geometry &end = drawing.point(next_start.position);
        geometry &edge = add_edge(drawing, *starts[i], end);
        drawing.add(GRX_COINCIDENT, {&end, &next_start});
        add_length(drawing, *starts[i], end);
        // Corner 0 has no edge before it yet, and two more are passed over at thirds of the way
        // round: 0, 4 and 8 of 12. The chains between them are rigid and close to a triangle.
        if (last_edge && i != sides / 3 && i != 2 * sides / 3)
            add_angle(drawing, *last_edge, edge);
        last_edge = &edge;
    }
    return *starts[sides / 2];
}

geometry &draw_stepped_outline(sketch &drawing, int count) {
    // Even for any `count`, since level and upright sides have to alternate all the way round: 19
    // gives 8 sides.
    const int sides = count / 4 * 2;
    const geometries corners = add_points(drawing, sides, [sides](int i) {
        // The last corner goes back to x = 0, above the first. With 8 sides, corners 6 and 7 are
        // (3, 2.25) and (0, 2.25).
        return vector2{i + 1 < sides ? 1.0 * ((i + 1) / 2) : 0.0, 0.75 * (i / 2)};
    });
    const geometries edges = add_closed_edges(drawing, corners);
    for (int i = 0; i < sides; ++i)
        drawing.add(GRX_PERPENDICULAR, {edges[i], edges[(i + 1) % sides]});
    return *corners[sides / 2];
}

geometry &draw_rectangle_grid(sketch &drawing, int count) {
    return grid(drawing, count, 3.0).add_edges().tie_edges(GRX_PERPENDICULAR, 1).far_corner();
}

geometry &draw_dimensioned_grid(sketch &drawing, int count) {
    return grid(drawing, count, 3.0).add_edges().tie_edges(GRX_PERPENDICULAR, 1).add_sizes().far_corner();
}

geometry &draw_tiled_rectangles(sketch &drawing, int count) {
    return grid(drawing, count, 5.0).add_rectangles().add_sizes().far_corner();
}

geometry &draw_parallelogram_grid(sketch &drawing, int count) {
    return grid(drawing, count, 3.0, 0.5).add_edges().tie_edges(GRX_PARALLEL, 2).add_sizes().far_corner();
}

} // namespace sketch_solver::test
