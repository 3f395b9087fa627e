// The families of figures. A new one is a function that draws with a `pen`, and an entry in `random_figure`.

#include "tests/sketch_judge/figures.h"

#include "tests/support/jacobian.h"
#include "tests/support/measures.h"
#include "tests/support/sketch_patterns.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

namespace sketch_solver::test {

namespace {

// Draws random figures by giving exact coordinates first and then recording relations that already
// hold at those coordinates. The three functions at the end each start from an empty figure, put a
// `pen` on it and hand that to a family picked by the dice. Families add geometries and relations
// through the pen, whose `mirror_all` and `pattern_all` work on what is drawn so far, so they come
// after the shapes they repeat. The choices come from one `figure_dice` in the order of the calls,
// so adding, removing or moving a draw changes what a seed gives.
constexpr double pi = std::numbers::pi;
constexpr vector2 origin{0.0, 0.0}, east{1.0, 0.0}, north{0.0, 1.0};

vector2 polar(double length, double angle) { return {length * std::cos(angle), length * std::sin(angle)}; }
vector2 at(int x, int y) { return {static_cast<double>(x), static_cast<double>(y)}; }

/// Draws into a figure. What is there already is mostly used again; sometimes it gets a twin, as the ends of
/// two segments and the arcs of one circle are twins in real sketches.
class pen {
public:
    // The twin chance is drawn once for the whole figure. Two of its four values are zero, so
    // about half the figures have no twins at all.
    pen(exact_figure &drawn, figure_dice &source)
        : random(source), drawn_(drawn), twin_chance_(source.one_of({0.0, 0.0, 0.1, 0.4})) {}

    // Pointers returned here are kept in relations and maps while more is appended, so the
    // container of geometries must not move its elements when it grows.
    geometry *add(const figure &wanted) {
        geometry *same = nullptr;
        // The search runs to the end, so among several twins the latest is the one used again.
        for (geometry &g : drawn_.geometries)
            if (g.kind == wanted.kind && difference(g, wanted) < 1e-9)
                same = &g;
        if (same && !random.chance(twin_chance_))
            return same;
        geometry &added = drawn_.geometries.emplace_back();
        // Only the `figure` part is assigned; the other members of the new geometry keep their
        // defaults.
        static_cast<figure &>(added) = wanted;
        // Twin points are always tied together. Twin curves are tied in 30% of cases and otherwise
        // lie on each other with no relation to say so.
        if (same && (wanted.kind == GRX_POINT || random.chance(0.3)))
            relate(GRX_COINCIDENT, {same, &added});
        return &added;
    }

    geometry *point(vector2 position) { return add({GRX_POINT, position}); }
    // The direction is scaled to length one here, so callers may pass one of any length but zero.
    geometry *line(vector2 through, vector2 along) { return add({GRX_LINE, through, unit_vector(along)}); }
    geometry *circle(vector2 centre, double radius) { return add({GRX_CIRCLE, centre, east, radius}); }

    /// A circle, mostly with its centre point.
    geometry *hole(vector2 centre, double radius) {
        geometry *drawn = circle(centre, radius);
        if (random.chance(0.7))
            relate(GRX_CONCENTRIC, {point(centre), drawn});
        return drawn;
    }

    // A segment is a line through the middle of its ends plus a point put on it at each end. The
    // ends must differ, or the line has no direction. The line is returned, not the points.
    geometry *segment(vector2 from, vector2 to) {
        geometry *drawn = line(0.5 * (from + to), to - from);
        put_on(drawn, from);
        put_on(drawn, to);
        return drawn;
    }

    // Each corner is asked for twice, by the side that ends there and the side that starts there,
    // and this is where `add` shares a point or makes a twin. The modulo closes the loop.
    void outline(const std::vector<vector2> &corners) {
        for (std::size_t i = 0; i < corners.size(); ++i)
            segment(corners[i], corners[(i + 1) % corners.size()]);
    }

    // Nothing here checks that the position lies on the curve; the caller has to see to it. The
    // new or reused point is returned, so that it can be related further.
    geometry *put_on(geometry *curve, vector2 position) {
        geometry *drawn = point(position);
        relate(GRX_COINCIDENT, {drawn, curve});
        return drawn;
    }

    /// A tangency, sometimes with a point where the two touch.
    void touch(geometry *a, geometry *b, vector2 contact, double point_chance) {
        // The contact has to lie on both curves, as the optional point is made coincident with `a`
        // and then with `b`.
        relate(GRX_TANGENT, {a, b});
        if (random.chance(point_chance))
            relate(GRX_COINCIDENT, {put_on(a, contact), b});
    }

    void relate(dimension_type_code type, std::vector<geometry *> ends) {
        drawn_.drawn_with.push_back(relation(type, std::move(ends)));
    }

    /// Gives all that is drawn so far its image.
    void mirror_all(const figure &about) {
        // Counted before the axis is added, so a newly drawn axis does not get an image of itself.
        const std::size_t count = drawn_.geometries.size();
        // A copy, because the loops below append to the same list and only the relations from
        // before the mirroring should be repeated.
        const std::vector<dimension> relations = drawn_.drawn_with;
        geometry *axis = add(about);
        std::vector<std::pair<geometry *, geometry *>> images;
        const double point_share = random.one_of({0.0, 0.5, 1.0}),
                     curve_share = random.one_of({0.0, 0.5, 1.0});
        for (std::size_t i = 0; i < count; ++i) {
            geometry *original = &drawn_.geometries[i];
            // A pattern stands in for its own image. For a geometry on the axis `add` can hand
            // back the original, or make a twin of it.
            geometry *image = is_pattern(*original) ? original : add(mirrored(*original, about));
            images.emplace_back(original, image);
            // What lies on the axis gets no symmetry relation, whether its image is the original
            // itself or a twin in the same place.
            if (image != original && difference(*original, *image) > 1e-9 &&
                random.chance(original->kind == GRX_POINT ? point_share : curve_share))
                relate(GRX_SYMMETRIC, {original, image, axis});
        }
        for (dimension copy : relations) {
            // The result of the search is used unchecked. That holds because `images` has an entry
            // for each geometry drawn before, patterns included, and the copied relations refer to
            // nothing newer.
            for (geometry *&end : copy.ends)
                end = std::ranges::find(images, end, &std::pair<geometry *, geometry *>::first)->second;
            // A row runs along the axis, or across it.
            if (copy.type == GRX_PATTERNED &&
                std::abs(dot(copy.ends[2]->defining->direction, about.direction)) < 0.5)
                copy.multiplier = -copy.multiplier;
            drawn_.drawn_with.push_back(std::move(copy));
        }
    }

    /// Repeats all that is drawn so far along a line or about a point, `count` times in all.
    void pattern_all(const figure &defining, double step, int count, bool closes) {
        // Collected before the defining line or point is added, so a newly drawn one is not
        // repeated. Earlier patterns are left out, as their instances are repeated but the pattern
        // is shared.
        std::vector<geometry *> originals;
        for (geometry &g : drawn_.geometries)
            if (!is_pattern(g))
                originals.push_back(&g);
        const std::vector<dimension> relations = drawn_.drawn_with;
        geometry &pattern = add_pattern(*add(defining), step);

        // A chain ties each copy to the one before by one step; otherwise each is tied to the
        // original by its own number of steps. With three instances that is 0-1 and 1-2 by one
        // step each, or 0-1 by one and 0-2 by two.
        const bool is_chain = random.chance(0.5);
        const double point_share = random.one_of({0.0, 0.7, 1.0, 1.0}),
                     copied_share = random.one_of({0.0, 0.7, 1.0, 1.0});
        // `copies[i]` leads from an original to its i-th instance, and `copies[0]` leads from each
        // original to itself.
        std::vector<std::map<geometry *, geometry *>> copies(static_cast<std::size_t>(count));
        for (geometry *original : originals) {
            // Curves always get pattern relations, points only by their share. The copies are
            // drawn either way.
            const bool is_patterned = original->kind != GRX_POINT || random.chance(point_share);
            copies[0][original] = original;
            for (int i = 1; i < count; ++i) {
                // A row shifts by whole steps along the line that the pattern refers to, so the
                // copies agree with it even where `add` handed back an earlier line. A ring turns
                // by whole steps about the defining point.
                geometry *image = copies[i][original] =
                    add(defining.kind == GRX_LINE
                            ? moved_figure(*original, i * step * pattern.defining->direction)
                            : moved_figure(*original, {}, i * step, defining.position));
                if (is_patterned)
                    relate_instances(copies[is_chain ? i - 1 : 0][original], image, pattern,
                                     is_chain ? 1 : i);
            }
            // When the steps make a full turn, one more step from the last copy leads back to the
            // original. With four instances a quarter turn apart, that is from the third copy to
            // the start.
            if (closes && is_patterned && random.chance(0.8))
                relate_instances(copies.back()[original], original, pattern, 1);
        }
        for (int i = 1; i < count; ++i)
            for (dimension copy : relations) {
                // The relations were taken before the copies were made, so each end is a pattern
                // or a key of the map. For any other end the lookup would quietly add a null
                // pointer.
                for (geometry *&end : copy.ends)
                    end = is_pattern(*end) ? end : copies[i][end];
                if (random.chance(copied_share))
                    drawn_.drawn_with.push_back(std::move(copy));
            }
    }

    /// Whole numbers make many things equal by chance, other numbers only what the family makes so.
    double length(int low, int high) {
        // On the lattice `high` is the upper limit; off it up to 4/11 is added, so `length(2, 4)`
        // can reach about 4.36. Families that rely on room between parts have to allow for that.
        const int whole = random.between(low, high);
        return is_on_lattice_ ? whole : whole + random.between(0, 4) / 11.0;
    }

    // Declared before the private members because `is_on_lattice_` is initialised from it, and
    // members are initialised in the order of their declaration.
    figure_dice &random;

private:
    // Appends directly rather than through `add`, so a pattern is never merged with an earlier
    // one.
    geometry &add_pattern(geometry &defining, double step) {
        geometry &added = drawn_.geometries.emplace_back();
        added.kind = defining.kind == GRX_LINE ? GRX_LINEAR_PATTERN : GRX_CIRCULAR_PATTERN;
        added.defining = &defining;
        // The radius of a pattern holds its step. For a ring the angle is multiplied by the lever.
        added.radius = defining.kind == GRX_LINE ? step : step * sketch_equations::lever;
        return added;
    }

    void relate_instances(geometry *first, geometry *second, geometry &pattern, int steps) {
        relate(GRX_PATTERNED, {first, second, &pattern});
        // The last relation is the one that `relate` has just appended, so nothing may be added
        // between these two lines.
        drawn_.drawn_with.back().multiplier = steps;
    }

    exact_figure &drawn_;
    double twin_chance_;
    bool is_on_lattice_ = random.chance(0.5);
};

// Positions along a row, starting at zero. Gaps mostly repeat one pitch, so equal distances are
// common but not certain: a pitch of 3 may give 0, 3, 6, 10.
std::vector<double> stations(pen &draw, int count) {
    const double pitch = draw.length(2, 4);
    std::vector<double> all{0.0};
    while (std::ssize(all) < count)
        all.push_back(all.back() + (draw.random.chance(0.6) ? pitch : draw.length(2, 4)));
    return all;
}

void grid(pen &draw) {
    // One grid in three is oblique. The slanted direction has length one, so `y` is still a true
    // distance along it.
    const vector2 up = draw.random.one_of({north, north, vector2{0.6, 0.8}});
    const std::vector<double> columns = stations(draw, draw.random.between(2, 4));
    const std::vector<double> rows = stations(draw, draw.random.between(2, 3));
    const double line_share = draw.random.one_of({0.5, 1.0, 1.0});
    for (const double x : columns)
        for (const double y : rows) {
            const vector2 crossing = x * east + y * up;
            if (draw.random.chance(0.15))
                continue;
            draw.point(crossing);
            for (const vector2 along : {east, up})
                if (draw.random.chance(line_share))
                    draw.put_on(draw.line(crossing, along), crossing);
        }
}

void rectangle(pen &draw) {
    const double w = draw.length(2, 4);
    const double h = draw.random.chance(0.3) ? w : draw.length(2, 4);
    const double shear = draw.random.one_of({0.0, 0.0, 0.0, 1.0});
    // Even when sheared, corners `i` and `i + 2` are opposite each other about the origin, which
    // is why both diagonals have their middle there.
    const std::vector<vector2> corners{{-w - shear, -h}, {w - shear, -h}, {w + shear, h}, {shear - w, h}};
    draw.outline(corners);
    if (draw.random.chance(0.6))
        for (const int i : {0, 1}) {
            geometry *centre = draw.put_on(draw.segment(corners[i], corners[i + 2]), origin);
            if (draw.random.chance(0.5))
                draw.relate(GRX_MIDPOINT, {draw.point(corners[i]), draw.point(corners[i + 2]), centre});
        }
    for (const vector2 along : {east, north})
        if (draw.random.chance(0.4))
            draw.line(origin, along);
    // The radius `h` touches the top and bottom sides; the other goes through the first corner.
    // For w = 4 and h = 3 without shear these are 3 and 5, and the latter meets all four corners.
    // No relation records this.
    if (draw.random.chance(0.3))
        draw.hole(origin, draw.random.one_of({h, corners[0].length()}));
}

void row_of_holes(pen &draw) {
    const double radius = draw.length(1, 2), bore = draw.random.one_of({0.0, 0.0, 1.0});
    const bool touch = draw.random.chance(0.3);
    const std::vector<double> places = stations(draw, draw.random.between(2, 4));
    // A second row is drawn only above a pair of holes, which keeps the figure small.
    const int rows = places.size() == 2 ? draw.random.between(1, 2) : 1;
    for (int row = 0; row < rows; ++row) {
        const double y = row * (touch ? 2.0 * radius : 7.0);
        for (std::size_t i = 0; i < places.size(); ++i) {
            // Touching holes are exactly two radii apart, and then only the number of places
            // counts, not their values.
            const vector2 centre{touch ? 2.0 * radius * static_cast<double>(i) : 2.0 * places[i], y};
            draw.hole(centre, radius);
            if (bore > 0.0)
                draw.hole(centre, radius + bore);
            // The line touches the hole on its left or right, or goes through its centre.
            if (draw.random.chance(0.25))
                draw.line(centre + draw.random.one_of({-radius, 0.0, radius}) * east, north);
            if (draw.random.chance(0.25))
                draw.point(centre + radius * draw.random.one_of({north, -1.0 * north, east, {0.6, 0.8}}));
        }
        for (const double offset : {-radius, 0.0, radius, radius + bore})
            if (draw.random.chance(0.6))
                draw.line({3.0, y + offset}, east);
    }
}

void slot(pen &draw) {
    const double length = draw.length(5, 8), left = draw.length(1, 2);
    const double right = draw.random.chance(0.7) ? left : left + 1.0;
    geometry *first = draw.hole(origin, left), *second = draw.hole(length * east, right);
    // The x part of the normal shared by both circles at a flank. For radii 1 and 2 at distance 5
    // it is -0.2; the flank then runs along (4.8, 0.98), which is square to the normal (-0.2,
    // 0.98). The radii differ by at most 1 and the length is at least 5, so the square root below
    // stays real.
    const double slope = (left - right) / length, end_chance = draw.random.one_of({0.0, 0.5, 1.0});
    for (const double side : {-1.0, 1.0}) {
        const vector2 outwards{slope, side * std::sqrt(1.0 - slope * slope)};
        const vector2 from = left * outwards, to = length * east + right * outwards;
        geometry *flank = draw.line(0.5 * (from + to), to - from);
        draw.touch(flank, first, from, end_chance);
        draw.touch(flank, second, to, end_chance);
    }
    if (draw.random.chance(0.5))
        draw.segment(origin, length * east);
    if (draw.random.chance(0.3))
        draw.line(draw.random.one_of({0.0, 0.5, 1.0}) * length * east, north);
}

void rounded_plate(pen &draw) {
    const double w = draw.length(3, 5), h = draw.length(3, 4), end_chance = draw.random.one_of({0.0, 1.0});
    for (const vector2 corner : {at(1, 1), at(-1, 1), at(-1, -1), at(1, -1)}) {
        // `w` and `h` are half the width and height. Each side is asked for by two corners, so it
        // is shared or gets a twin.
        geometry *side = draw.line({corner.x * w, 0.0}, north), *top = draw.line({0.0, corner.y * h}, east);
        if (draw.random.chance(0.3))
            continue;
        const double radius = draw.random.chance(0.8) ? 1.0 : 2.0;
        // The centre lies one radius in from both sides. For w = 4, h = 3 and radius 1 the first
        // corner has it at (3, 2), touching at (4, 2) and (3, 3).
        const vector2 centre{corner.x * (w - radius), corner.y * (h - radius)};
        geometry *fillet = draw.hole(centre, radius);
        draw.touch(side, fillet, {corner.x * w, centre.y}, end_chance);
        draw.touch(top, fillet, {centre.x, corner.y * h}, end_chance);
    }
}

void mirrored_outline(pen &draw) {
    const bool twice = draw.random.chance(0.25);
    vector2 corner{draw.length(0, 3), 1.0};
    for (int left = twice ? 1 : draw.random.between(1, 3); left > 0; --left) {
        // The height grows by at least 1, so no segment has zero length. A vertical step is not
        // chosen on purpose from x = 0, where the segment would lie on the mirror axis and be its
        // own image.
        const vector2 next{draw.random.chance(0.4) && corner.x > 0.0 ? corner.x : draw.length(1, 5),
                           corner.y + draw.length(1, 3)};
        draw.segment(corner, next);
        if (draw.random.chance(0.3))
            draw.put_on(draw.line({0.0, next.y}, east), next);
        corner = next;
    }
    if (draw.random.chance(0.4))
        draw.hole(draw.random.one_of({corner, corner + east, vector2{0.0, corner.y}}), draw.length(1, 2));
    draw.mirror_all({GRX_LINE, origin, north});
    if (twice)
        draw.mirror_all({GRX_LINE, origin, east});
}

void ring(pen &draw) {
    const int count = draw.random.between(3, 6);
    const double pitch_radius = draw.length(4, 5);
    // The last choice makes neighbouring balls touch, since corners are 2 R sin(pi / count) apart.
    // For R = 4 and six balls the radius is 2 and the distance 4.
    const double ball = draw.random.one_of({0.0, 0.0, 1.0, pitch_radius * std::sin(pi / count)});
    geometry *pitch = draw.hole(origin, pitch_radius);
    const double side_share = draw.random.one_of({0.0, 1.0}), spoke_share = draw.random.one_of({0.0, 0.5});
    for (int i = 0; i < count; ++i) {
        const vector2 corner = polar(pitch_radius, 2.0 * pi * i / count);
        draw.put_on(pitch, corner);
        if (ball > 0.0)
            draw.relate(GRX_CONCENTRIC, {draw.circle(corner, ball), draw.point(corner)});
        else if (draw.random.chance(side_share))
            draw.segment(corner, polar(pitch_radius, 2.0 * pi * (i + 1) / count));
        if (draw.random.chance(spoke_share))
            draw.segment(origin, corner);
    }
    // With balls, the circles that touch them from inside and outside; without, the circle that
    // touches the sides of the polygon at their middles.
    const std::vector<double> races = ball > 0.0 ? std::vector{pitch_radius - ball, pitch_radius + ball}
                                                 : std::vector{pitch_radius * std::cos(pi / count)};
    for (const double radius : races)
        if (radius > 0.9 && draw.random.chance(0.6))
            draw.relate(GRX_CONCENTRIC, {draw.circle(origin, radius), pitch});
}

void polygon_with_midpoints(pen &draw) {
    // Corners are built from doubled lengths so that on the lattice the middles of the sides are
    // whole numbers too.
    std::vector<vector2> corners{origin, 2.0 * draw.length(3, 5) * east};
    corners.push_back(2.0 * vector2{draw.length(2, 5), draw.length(2, 4)});
    if (draw.random.chance(0.5))
        corners.push_back({2.0 * draw.length(0, 1), corners[2].y + draw.random.one_of({0.0, 2.0})});
    std::vector<vector2> middles;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const vector2 from = corners[i], to = corners[(i + 1) % corners.size()];
        geometry *side = draw.segment(from, to);
        if (draw.random.chance(0.25))
            continue;
        middles.push_back(0.5 * (from + to));
        draw.relate(GRX_MIDPOINT, {draw.point(from), draw.point(to), draw.put_on(side, middles.back())});
        // In a triangle, `i + 2` is the corner opposite side `i`, so this segment is a median and
        // the mean of the corners lies on it.
        if (corners.size() == 3 && draw.random.chance(0.5))
            draw.put_on(draw.segment(middles.back(), corners[(i + 2) % 3]),
                        (1.0 / 3.0) * (corners[0] + corners[1] + corners[2]));
    }
    for (std::size_t i = 0; i < middles.size(); ++i)
        for (std::size_t j = 0; j < i; ++j)
            if (draw.random.chance(0.3))
                draw.segment(middles[i], middles[j]);
}

/// Twelve points of a circle of radius 5 have whole coordinates.
void chords(pen &draw) {
    std::vector<vector2> places{at(5, 0), at(-5, 0), at(0, 5), at(0, -5), at(3, 4), at(-3, 4)};
    places.insert(places.end(), {at(3, -4), at(-3, -4), at(4, 3), at(-4, -3)});
    draw.random.shuffle(places);
    // Shuffling and cutting gives two to five different places, so no chord has zero length.
    places.resize(static_cast<std::size_t>(draw.random.between(2, 5)));
    for (std::size_t i = 0; i < places.size(); ++i) {
        // The circle is asked for again at each place, so the points may end up spread over
        // several twins of it.
        geometry *rim = i == 0 ? draw.hole(origin, 5.0) : draw.circle(origin, 5.0);
        draw.put_on(rim, places[i]);
        if (draw.random.chance(0.25))
            draw.touch(draw.line(places[i], places[i].perpendicular()), rim, places[i], 1.0);
        if (draw.random.chance(0.25))
            draw.segment(origin, places[i]);
        // The hole touches the rim at the place: from inside for a ratio below 1, from outside
        // above it. A ratio of 0.6 puts the centre 3 from the origin with radius 2, and 1.4 puts
        // it at 7 with radius 2.
        if (const double ratio = draw.random.one_of({0.5, 0.6, 1.4, 2.0}); draw.random.chance(0.2))
            draw.touch(draw.hole(ratio * places[i], 5.0 * std::abs(ratio - 1.0)), rim, places[i], 0.7);
        for (std::size_t j = 0; j < i; ++j)
            if (draw.random.chance(0.35))
                draw.segment(places[j], places[i]);
    }
    if (draw.random.chance(0.3)) {
        // Both centres are equally far from the two places, so the circle goes through both. For
        // (3, 4) and (-3, 4) the sum is (0, 8), with radius 5 again.
        const vector2 centre = draw.random.one_of({1.0, -0.5}) * (places[0] + places[1]);
        draw.hole(centre, (centre - places[0]).length());
    }
}

/// A polygon and a second one: shifted, turned by half a turn, or mirrored in one of its sides.
void congruent_polygons(pen &draw) {
    std::vector<vector2> corners{origin, draw.length(3, 4) * east};
    corners.push_back({draw.random.one_of({corners[1].x, 1.0, 0.5 * corners[1].x}), draw.length(2, 4)});
    if (draw.random.chance(0.3))
        corners.push_back({-1.0, draw.length(1, 2)});
    draw.outline(corners);
    const vector2 shift = draw.random.one_of({at(7, 0), at(6, 2), at(0, 6)});
    const int way = draw.random.between(0, 3);
    std::vector<vector2> copy;
    // The first side starts at the origin and runs east, so way 0 mirrors in it and way 1 turns
    // about its middle, swapping its ends. The other two ways shift.
    for (const vector2 corner : corners)
        copy.push_back(way == 0   ? vector2{corner.x, -corner.y}
                       : way == 1 ? corners[1] - corner
                                  : corner + shift);
    draw.outline(copy);
    for (std::size_t i = 0; i < corners.size(); ++i)
        if (const std::size_t next = (i + 1) % corners.size(); draw.random.chance(0.8) && (way > 1 || i > 0))
            draw.relate(GRX_EQUAL_DISTANCE, {draw.point(corners[i]), draw.point(corners[next]),
                                             draw.point(copy[i]), draw.point(copy[next])});
}

/// A rounded corner or two, with a wall of one thickness.
void wall(pen &draw) {
    const double radius = draw.length(1, 2), thickness = draw.length(1, 2);
    const double end_chance = draw.random.one_of({0.0, 0.0, 1.0});
    // Starting at 0 draws both corners, starting at 1 only the eastern one. Radius and thickness
    // are shared, so the upper walls of both corners line up.
    for (int corner = draw.random.between(0, 1); corner < 2; ++corner) {
        const vector2 centre = 6.0 * corner * east, outwards = corner == 0 ? -east : east;
        geometry *inner = draw.hole(centre, radius), *outer = draw.circle(centre, radius + thickness);
        draw.relate(GRX_CONCENTRIC, {inner, outer});
        for (const vector2 side : {north, outwards})
            for (geometry *arc : {inner, outer}) {
                const vector2 contact = centre + arc->radius * side;
                draw.touch(draw.line(contact, side.perpendicular()), arc, contact, end_chance);
            }
    }
}

/// No plan: things on a small lattice touch, line up and have equal lengths in ways that nobody thought of.
void lattice(pen &draw) {
    const auto place = [&draw] {
        // A statement of its own, because the order in which arguments are evaluated is not fixed
        // and the dice must be thrown in the same order everywhere.
        const int x = draw.random.between(-2, 2);
        return 2.0 * at(x, draw.random.between(-1, 1));
    };
    const int points = draw.random.between(0, 7), lines = draw.random.between(1, 5);
    for (int i = 0; i < points; ++i)
        draw.point(place());
    for (int i = 0; i < lines; ++i) {
        const vector2 through = place();
        draw.line(through, draw.random.one_of({east, east, north, north, at(1, 1), at(1, -1)}));
    }
    // With fewer than three points at least two holes are drawn, so the figure does not get too
    // bare.
    for (int left = draw.random.between(points < 3 ? 2 : 0, 4); left > 0; --left) {
        const vector2 centre = place();
        draw.hole(centre, draw.random.one_of({2.0, 2.0, 2.0, 4.0}));
    }
}

/// What is patterned: at most 3 wide and high, east of the origin.
void small_figure(pen &draw) {
    const vector2 base{draw.length(4, 5), draw.random.one_of({0.0, 1.0})};
    switch (draw.random.between(0, 5)) {
    case 0:
        draw.hole(base, 1.0);
        if (draw.random.chance(0.3))
            draw.hole(base, 1.6);
        break;
    case 1:
        draw.segment(base, base + draw.random.one_of({north, east, at(1, 2)}));
        break;
    case 2:
        draw.outline({base, base + at(2, 1), base + at(0, 2)});
        break;
    case 3: {
        geometry *rim = draw.hole(base, 1.0);
        const vector2 outwards = draw.random.one_of({north, east, {0.6, 0.8}});
        draw.touch(draw.line(base + outwards, outwards.perpendicular()), rim, base + outwards, 0.7);
        break;
    }
    case 4: {
        const vector2 along = draw.random.one_of({north, east, {0.6, 0.8}});
        const double end_chance = draw.random.one_of({0.0, 1.0});
        geometry *first = draw.hole(base, 0.75), *second = draw.hole(base + 2.0 * along, 0.75);
        for (const double side : {-0.75, 0.75}) {
            // The flanks are offset by the radius to either side, so they touch both circles
            // straight beside their centres.
            const vector2 from = base + side * along.perpendicular();
            geometry *flank = draw.line(from, along);
            draw.touch(flank, first, from, end_chance);
            draw.touch(flank, second, from + 2.0 * along, end_chance);
        }
        break;
    }
    default:
        draw.segment(origin, base);
    }
}

void patterned_row(pen &draw) {
    small_figure(draw);
    draw.pattern_all({GRX_LINE, at(0, -2), east}, draw.length(4, 5), draw.random.between(2, 3), false);
    if (draw.random.chance(0.4))
        draw.line(draw.random.one_of({origin, north}), east);
}

void mirrored_row(pen &draw) {
    const double step = draw.length(3, 4);
    const int count = draw.random.between(2, 4);
    const bool runs_across = draw.random.chance(0.6);
    // A row across the axis is centred on it and becomes its own image: three holes with step 3
    // are at -3, 0 and 3. A row along the axis stands at x = 2 and gets a second row at -2.
    draw.hole({runs_across ? -0.5 * (count - 1) * step : 2.0, 2.0}, 1.0);
    draw.pattern_all({GRX_LINE, origin, runs_across ? east : north}, step, count, false);
    draw.mirror_all({GRX_LINE, origin, north});
}

void patterned_grid(pen &draw) {
    draw.hole(at(2, 2), 1.0);
    draw.pattern_all({GRX_LINE, origin, east}, draw.length(3, 4), draw.random.between(2, 3), false);
    // Repeats the first row with its defining line and a share of its relations. The first pattern
    // itself is not copied, so both rows refer to it.
    draw.pattern_all({GRX_LINE, origin, north}, draw.length(3, 5), 2, false);
}

void patterned_ring(pen &draw) {
    small_figure(draw);
    const int count = draw.random.between(2, 4);
    const bool closes = draw.random.chance(0.6);
    // Open rings have at most four instances of at most 60 degrees each, so they span half a turn
    // at most and never reach the original again.
    const double step = closes ? 2.0 * pi / count : draw.random.one_of({0.9, pi / 3.0, pi / 4.0});
    draw.pattern_all({GRX_POINT, origin}, draw.random.chance(0.3) ? -step : step, count, closes);
    if (draw.random.chance(0.4))
        draw.hole(origin, draw.random.one_of({4.0, 5.0}));
}

/// Images of images, most of them in axes that are images themselves.
void kaleidoscope(pen &draw) {
    const vector2 base{draw.length(1, 3), draw.length(1, 3)};
    if (draw.random.chance(0.5))
        draw.hole(base, 1.0);
    else
        draw.segment(base, base + draw.random.one_of({north, east, at(1, 2), at(2, -1)}));
    const std::vector<std::pair<vector2, vector2>> axes{{origin, north},
                                                        {origin, east},
                                                        {at(3, 0), north},
                                                        {at(0, 4), east},
                                                        {origin, at(1, 1)},
                                                        {origin, at(1, -1)},
                                                        {origin, polar(1.0, pi / 3.0)}};
    for (int left = draw.random.between(1, 3); left > 0; --left) {
        const auto [through, along] = draw.random.one_of(axes);
        // Earlier axes are part of the drawing by now and are mirrored as well. The same axis may
        // be picked twice, and then the images fall on what is there already.
        draw.mirror_all({GRX_LINE, through, unit_vector(along)});
    }
}

/// An image may lie right beside its original, where a slight shift of one turns the axis far round.
bool has_near_neighbours(const exact_figure &drawn) {
    constexpr double same = 1e-9, near = 0.9;
    const auto are_near = [](const figure &a, const figure &b) {
        if (a.kind != b.kind || is_pattern(a))
            return false;
        const vector2 way = b.position - a.position;
        const bool are_parallel = std::abs(cross(a.direction, b.direction)) < same;
        // Points and circles are compared by position and parallel lines by their distance;
        // crossing lines count as 0 apart. Twins are below `same` and so are accepted. A centre at
        // x = 3 + 1/11 mirrored in x = 3 is only 0.18 from its image and is refused.
        const double apart = a.kind != GRX_LINE ? way.length()
                             : are_parallel     ? std::abs(cross(a.direction, way))
                                                : 0.0;
        return apart > same && apart < near;
    };
    return std::ranges::any_of(drawn.geometries, [&](const figure &a) {
        return std::ranges::any_of(drawn.geometries, [&](const figure &b) { return are_near(a, b); });
    });
}

} // namespace

dimension relation(dimension_type_code type, std::vector<geometry *> ends, double value) {
    dimension made;
    made.type = type;
    made.ends = std::move(ends);
    made.value = value;
    return made;
}

exact_figure random_patterned_figure(figure_dice &random) {
    exact_figure drawn;
    pen draw(drawn, random);
    // Repeated entries are weights: a ring is drawn in three cases out of seven.
    random.one_of({patterned_row, patterned_row, mirrored_row, patterned_grid, patterned_ring, patterned_ring,
                   patterned_ring})(draw);
    return drawn;
}

exact_figure random_mirrored_figure(figure_dice &random) {
    exact_figure drawn;
    do {
        // The pen only adds, so the figure is emptied before each attempt. The dice run on, so a
        // new attempt differs from the last while the seed still decides the result.
        drawn = {};
        pen draw(drawn, random);
        kaleidoscope(draw);
    } while (has_near_neighbours(drawn));
    return drawn;
}

exact_figure random_figure(figure_dice &random) {
    exact_figure drawn;
    pen draw(drawn, random);
    random.one_of({grid, grid, rectangle, row_of_holes, row_of_holes, slot, rounded_plate, mirrored_outline,
                   ring, polygon_with_midpoints, chords, congruent_polygons, wall, lattice, lattice})(draw);
    return drawn;
}

} // namespace sketch_solver::test
