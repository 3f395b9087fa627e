/*
 * Draws `count` copies of a framework of six points, 20 apart, ties them together as `ties` says
 * and answers the exact places of all points. Free points are drawn up to 0.1 off each way, but
 * the distances are taken from the exact places, which therefore satisfy them all. An index means
 * the same point in `points` and in `solution`.
 */
#include "tests/support/many_clusters.h"

#include <array>
#include <cmath>

namespace sketch_solver::test {

std::vector<vector2> draw_many_clusters(sketch &drawing, int count, cluster_ties ties) {
    constexpr std::array<vector2, 6> shape{{{0, 0}, {10, 1}, {12, 9}, {5, 13}, {-2, 8}, {5, 5}}};
    constexpr double pitch = 20.0;
    std::vector<vector2> solution;
    std::vector<geometry *> points;
    const auto add_point = [&](vector2 place, bool is_fixed) {
        const double number = static_cast<double>(points.size());
        const vector2 slip = 0.1 * vector2{std::sin(1.7 * number), std::cos(2.3 * number)};
        solution.push_back(place);
        points.push_back(is_fixed ? &drawing.fix(drawing.point(place)) : &drawing.point(place + slip));
    };
    const auto tie = [&](int first, int second) {
        drawing.distance(*points[first], *points[second], (solution[first] - solution[second]).length());
    };

    // The first two points are what the frameworks may hang on. As seen from each they lie well apart.
    const double reach = ties == cluster_ties::fixed_chain ? pitch : pitch * count;
    add_point({-pitch, -reach}, ties != cluster_ties::free_hub);
    add_point({-pitch, reach}, true);

    for (int number = 0; number < count; ++number) {
        const int own = static_cast<int>(points.size());
        const int before = own - static_cast<int>(shape.size());
        for (const vector2 place : shape)
            add_point(place + vector2{pitch * number, 0.0}, false);
        // Nine distances for 2 * 6 - 3 freedoms make the framework rigid, although no three of its
        // points are all tied to one another.
        for (const int even : {0, 2, 4})
            for (const int odd : {1, 3, 5})
                tie(own + even, own + odd);

        if (ties == cluster_ties::free_hub) {
            tie(0, own);
        } else if (ties == cluster_ties::common_ground ||
                   (ties == cluster_ties::fixed_chain && number == 0)) {
            // A rigid framework has three freedoms left, and these three distances to the first
            // two points take them.
            tie(0, own + 1);
            tie(0, own + 4);
            tie(1, own + 3);
        } else if (ties != cluster_ties::none && number > 0) {
            // Framework 1 has `own` 8 and `before` 2: points 3 and 4 hold point 8, and the
            // distance from 5 to 11 stops the turn about it.
            tie(before + 1, own);
            tie(before + 2, own);
            tie(before + 3, own + 3);
        }
    }
    return solution;
}

} // namespace sketch_solver::test
