// What hangs together, and solving it.

#include "solver/drawing_fit.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace sketch_solver {

/// At first each unknown is one.
void drawing_fit::form_groups() {
    for (std::size_t i = 0; i < coordinates_.size(); ++i)
        if (coordinates_[i].slack > 0) {
            places_.loosen(static_cast<int>(i), 1);
            coordinates_[i].own_group = &groups_.emplace_back();
            groups_.back().unknowns.push_back(static_cast<int>(i));
        }
    for (body &own : bodies_)
        join_groups(own);
}

void drawing_fit::join_groups(body &added) {
    for (const int unknown : unknowns_of(std::array{&added}))
        if (group *own = coordinates_[unknown].own_group)
            own->bodies.push_back(&added);
}

/// What is merged goes to the largest, so that all merging costs little.
auto drawing_fit::join(const std::vector<int> &unknowns) -> group & {
    const auto group_of = [&](int unknown) { return coordinates_[unknown].own_group; };
    group &joined = *group_of(
        *std::ranges::max_element(unknowns, {}, [&](int i) { return group_of(i)->unknowns.size(); }));
    const auto append = [](auto &all, auto &more) {
        all.insert(all.end(), more.begin(), more.end());
        more.clear();
    };
    for (const int unknown : unknowns) {
        group &other = *group_of(unknown);
        if (&other == &joined)
            continue;
        for (const int moved : other.unknowns)
            coordinates_[moved].own_group = &joined;
        append(joined.unknowns, other.unknowns);
        append(joined.bodies, other.bodies);
        append(joined.relations, other.relations);
        joined.added += std::exchange(other.added, 0);
    }
    return joined;
}

/// With equations that are made for the present places.
void drawing_fit::solve_anew(const group &own, double firmness_of_radii, bool with_dimensions) {
    for (const int unknown : own.unknowns)
        places_.loosen(unknown, coordinates_[unknown].is_radius ? firmness_of_radii : 1);

    std::vector<equation> all;
    for (const relation &given : own.relations) {
        if (!with_dimensions && given.is_dimension())
            continue;
        std::array<equation, 3> made = equations_of(given);
        for (int k = 0; k < 3; ++k)
            if (given.is_new[k] && !made[k].terms.empty())
                all.push_back(std::move(made[k]));
    }
    // In this order they fill the system the least.
    std::ranges::stable_sort(all, {}, [](const equation &made) { return made.terms.front().first; });
    for (equation &made : all)
        places_.fix(std::move(made.terms), -made.gap);
}

double drawing_fit::follow_places(group &own) {
    std::ranges::sort(own.unknowns);
    const std::vector<double> moved = places_.likeliest(own.unknowns);
    double farthest = 0;
    for (std::size_t i = 0; i < moved.size(); ++i) {
        coordinate &followed = coordinates_[own.unknowns[i]];
        const double before = std::exchange(followed.present, followed.drawn + followed.slack * moved[i]);
        farthest = std::max(farthest, std::abs(followed.present - before));
    }
    for (body *shown : own.bodies)
        shown->shape = present_shape(*shown);
    return farthest;
}

void drawing_fit::solve(group &own) {
    follow_places(own);
    solve_anew(own, 1);
    own.added = 0;
}

bool drawing_fit::solve_groups_of(const relation &given, double least_change) {
    bool has_solved = false;
    for (const int unknown : unknowns_of(given.ends))
        if (group &own = *coordinates_[unknown].own_group;
            static_cast<double>(own.added) > least_change * static_cast<double>(own.relations.size())) {
            solve(own);
            has_solved = true;
        }
    return has_solved;
}

void drawing_fit::update() {
    for (group &own : groups_)
        if (own.added > 0)
            solve(own);
}

void drawing_fit::settle(group &own, double firmness_of_radii) {
    // The first step goes along tangents, and the others mend what it misses.
    constexpr int most_steps = 4;
    constexpr double settled = 1e-7; // of the tolerance
    for (int step = 0; step < most_steps; ++step) {
        solve_anew(own, firmness_of_radii);
        if (follow_places(own) <= settled * tolerance_)
            break;
    }
}

} // namespace sketch_solver
