// What hangs together, and solving it.

#include "solver/drawing_fit.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace sketch_solver {

/// At first each unknown is one.
void drawing_fit::form_groups() {
    // Slack decides what becomes an unknown, so whatever sets it to zero, hold and bind, has to
    // run before. Groups live in a deque, which keeps their addresses while more are appended.
    for (std::size_t i = 0; i < coordinates_.size(); ++i)
        if (coordinates_[i].slack > 0) {
            places_.loosen(static_cast<int>(i), 1);
            coordinates_[i].own_group = &groups_.emplace_back();
            groups_.back().unknowns.push_back(static_cast<int>(i));
        }
    // A body goes into the group of each of its unknowns, so a free point starts out listed in two
    // groups, one for x and one for y.
    for (body &own : bodies_)
        join_groups(own);
}

// Does nothing until form_groups has run, as no coordinate has a group before. Later it matters
// for bodies that add brings in without slack but that share the coordinates of a loose point.
void drawing_fit::join_groups(body &added) {
    for (const int unknown : unknowns_of(std::array{&added}))
        if (group *own = coordinates_[unknown].own_group)
            own->bodies.push_back(&added);
}

/// What is merged goes to the largest, so that all merging costs little.
auto drawing_fit::join(const std::vector<int> &unknowns) -> group & {
    const auto group_of = [&](int unknown) { return coordinates_[unknown].own_group; };
    // Needs at least one unknown, and a group for each; count leaves early when there are none.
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
        // Repointing all unknowns of the other group lets the loop skip those that come later.
        // With 3 and 4 in one group and 9 in a larger one, 3 brings 4 along. The emptied group
        // stays in the deque, and update passes over it as it has no relations.
        for (const int moved : other.unknowns)
            coordinates_[moved].own_group = &joined;
        append(joined.unknowns, other.unknowns);
        append(joined.bodies, other.bodies);
        append(joined.relations, other.relations);
        joined.added += std::exchange(other.added, 0);
        joined.given_faults += std::exchange(other.given_faults, 0);
    }
    return joined;
}

/// With equations that are made for the present places.
void drawing_fit::solve_anew(const group &own, double firmness_of_radii, bool with_dimensions) {
    // Frees the unknowns of what earlier equations left on them, before the relations are fixed
    // again one by one.
    for (const int unknown : own.unknowns)
        places_.loosen(unknown, coordinates_[unknown].is_radius ? firmness_of_radii : 1);

    std::vector<equation> all;
    for (const relation &given : own.relations) {
        if (!with_dimensions && given.is_dimension())
            continue;
        std::array<equation, 3> made = equations_of(given);
        // Equations that count found to be implied stay out, and so do those that no unknown
        // changes. The sort below also relies on this, since it reads the first term of each.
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
    // Merged groups have their unknowns out of order. Sorting comes before the query, because each
    // answer is matched to its unknown by position.
    std::ranges::sort(own.unknowns);
    const std::vector<double> moved = places_.likeliest(own.unknowns);
    double farthest = 0;
    for (std::size_t i = 0; i < moved.size(); ++i) {
        coordinate &followed = coordinates_[own.unknowns[i]];
        // The answer is in slacks from the drawn place, not from the present one: drawn at 10 with
        // a slack of 0.5, an answer of 0.4 gives 10.2.
        const double before = std::exchange(followed.present, followed.drawn + followed.slack * moved[i]);
        farthest = std::max(farthest, std::abs(followed.present - before));
    }
    for (body *shown : own.bodies)
        shown->shape = present_shape(*shown);
    return farthest;
}

void drawing_fit::solve(group &own) {
    // Moving first matters, as the new equations are linear about the present places. They are not
    // followed again here.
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

auto drawing_fit::update() -> std::vector<relation> {
    std::vector<relation> refused;
    for (group &own : groups_) {
        if (own.relations.empty() || own.is_proven)
            continue;
        if (!is_sound(own))
            std::ranges::move(take_back(own), std::back_inserter(refused));
        // These places and marks are what a later take_back returns to: relations proven here then
        // count as given, and only newer ones can be refused.
        keep_places(own);
        for (relation &sound : own.relations)
            sound.is_proven = true;
        own.is_proven = true;
    }
    refused_.insert(refused_.end(), refused.begin(), refused.end());
    return refused;
}

// After a failure the bodies are left where the attempt took them, so the caller has to return
// them to their proven places.
bool drawing_fit::is_sound(group &own) {
    constexpr double closely = 1e-3;
    follow_places(own);
    // Where all but holds already, further steps would change nothing.
    if (faults_of(own, closely) > own.given_faults)
        settle(own, 1);
    if (faults_of(own, loosely) > own.given_faults)
        return false;
    solve(own);
    return true;
}

std::size_t drawing_fit::faults_of(const group &own, double share) const {
    // A body that is listed twice counts twice. The number in given_faults is made in the same way
    // and added up when groups merge, so the two can be compared.
    const auto is_broken = [&](const relation &given) { return !holds(given, share); };
    const auto is_lost = [&](const body *shown) { return !keeps_its_place(*shown); };
    return std::ranges::count_if(own.relations, is_broken) + std::ranges::count_if(own.bodies, is_lost);
}

bool drawing_fit::holds(const relation &given, double share) const {
    return std::ranges::all_of(present_gaps(given),
                               [&](double gap) { return std::abs(gap) <= share * tolerance_; });
}

// Needs a known body, which all in a group are. A drawn chord of 8 must still reach 2 along its
// old direction, so one that is turned round fails; points and whole circles have a chord of zero
// and pass. A radius of 10 may shrink to 2.5.
bool drawing_fit::keeps_its_place(const body &own) const {
    constexpr double most_slacks = 4, least_share = 0.25;
    const auto drawn = [&](int i) { return vector2{coordinates_[i].drawn, coordinates_[i + 1].drawn}; };
    const auto is_near = [&](int i) {
        return (present_point(i) - drawn(i)).length() <=
               most_slacks * std::max(tolerance_, coordinates_[i].slack);
    };
    const auto [begin, end] = own.limits;
    const vector2 chord = drawn(end) - drawn(begin);
    return is_near(begin) && is_near(end) &&
           dot(present_point(end) - present_point(begin), chord) >= least_share * dot(chord, chord) &&
           (own.radius < 0 ||
            coordinates_[own.radius].present >= least_share * coordinates_[own.radius].drawn);
}

void drawing_fit::keep_places(const group &own) {
    for (const int unknown : own.unknowns)
        coordinates_[unknown].proven = coordinates_[unknown].present;
}

// Shapes and equations still show the failed attempt until the group is solved again.
void drawing_fit::return_to_proven_places(const group &own) {
    for (const int unknown : own.unknowns)
        coordinates_[unknown].present = coordinates_[unknown].proven;
}

auto drawing_fit::take_back(group &own) -> std::vector<relation> {
    return_to_proven_places(own);
    std::vector<relation> all = std::exchange(own.relations, {});
    const auto found = std::ranges::stable_partition(all, &relation::is_proven);
    own.relations.assign(all.begin(), found.begin());
    // The proven relations settle alone first. Faults that remain then belong to the drawing, and
    // are not blamed on what was found.
    settle(own, 1);
    own.given_faults = faults_of(own, loosely);
    keep_places(own);

    int tries = 24;
    std::vector<relation> refused = add_sound(own, found, tries);
    // The last attempt may have failed and left its equations behind, so the group is solved once
    // more with what was kept.
    settle(own, 1);
    solve(own);
    return refused;
}

auto drawing_fit::add_sound(group &own, std::span<const relation> added, int &tries)
    -> std::vector<relation> {
    if (added.empty())
        return {};
    const std::size_t before = own.relations.size();
    // The count below tests what is new against these equations, so they must hold just the
    // relations kept so far.
    solve_anew(own, 1);
    for (const relation &wanted : added)
        count(wanted);
    if (is_sound(own)) {
        keep_places(own);
        return {};
    }
    own.relations.resize(before);
    return_to_proven_places(own);
    // One bad relation among 8 costs at most three tries, for the failures of 8, 4 and 2; a single
    // one is refused without a charge. When the tries run out, a failing block is refused whole.
    if (added.size() == 1 || --tries <= 0)
        return {added.begin(), added.end()};
    const std::size_t half = added.size() / 2;
    // What the first half adds stays in the group while the second is tried, so earlier relations
    // take precedence.
    std::vector<relation> refused = add_sound(own, added.first(half), tries);
    std::ranges::move(add_sound(own, added.subspan(half), tries), std::back_inserter(refused));
    return refused;
}

void drawing_fit::settle(group &own, double firmness_of_radii) {
    // The first step goes along tangents, and the others mend what it misses.
    constexpr int most_steps = 4;
    constexpr double settled = 1e-7; // of the tolerance
    for (int step = 0; step < most_steps; ++step) {
        // The equations left at the end belong to the places before the last step. Callers that go
        // on to judge new relations call solve afterwards.
        solve_anew(own, firmness_of_radii);
        if (follow_places(own) <= settled * tolerance_)
            break;
    }
}

} // namespace sketch_solver
