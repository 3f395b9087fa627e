/*
 * Tries candidate constraints as nodes in the session and keeps those that hold. They are first
 * solved together; those that fail go into a heap and are tried again one by one, best first.
 * Types that form classes, and equal distance, keep their nodes until the end, when these are
 * gathered into classes, removed and reported as a whole. Other types are offered to the
 * application at once. The session has to be solved again after nodes change, and a failed solve
 * means an abort.
 */
#include "engine/autodim/autoconstrain_acceptance.h"

#include "engine/autodim/class_report.h"
#include "engine/nodes/auxiliary/value_node.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>

namespace sketch_solver {

namespace {

using geometry_array = std::vector<g_node *>;

/// One that only repeats another is solved too, but would add nothing.
bool constraint_holds(const connector &made) {
    return made.public_status == D_SOLVED && made.state != REDUNDANT;
}

/// Sorts geometries into classes by a key, in the order in which the keys first come.
class class_collector {
public:
    // Keys 7, 3, 7 lead to classes 0, 1, 0. A new key may move the vector's storage, so the
    // returned reference holds only until the next call.
    geometry_array &operator[](int key) {
        const auto [place, is_new] = places_.try_emplace(key, classes.size());
        return is_new ? classes.emplace_back() : classes[place->second];
    }

    std::vector<geometry_array> classes;

private:
    // Holds indices into `classes`, which stay valid as that vector grows.
    std::map<int, std::size_t> places_;
};

// Made for a single run. The count of problems is taken in the constructor, before there is any
// trial node, and serves as the measure for all later trials.
class acceptance {
public:
    acceptance(proposal_session &session, dimension_type_code type)
        : session_(session), type_(type), problems_(session.problem_count()) {}

    bool run(const constraint_candidates &found) {
        return try_together(found.entries) && try_singly() &&
               (kept_.empty() || report_classes(found.class_leaders));
    }

private:
    bool try_together(const std::vector<candidate> &entries) {
        std::vector<std::pair<const candidate *, connector *>> trials;
        // Nodes are made from the last candidate to the first, and those that hold are accepted in
        // that order too.
        for (const candidate &entry : entries | std::views::reverse)
            trials.emplace_back(&entry, &session_.make_node(entry));
        if (!session_.solve())
            return false;

        // Where the application's own dimensions suffer, it cannot be told which candidate is to blame.
        const bool is_harmless = session_.problem_count(false) <= problems_;
        // All are judged first: what the application adds to one that it takes spoils the solution.
        const auto failed = std::ranges::stable_partition(
            trials, [&](const auto &trial) { return is_harmless && constraint_holds(*trial.second); });
        // If the joint solution did harm, the whole set is in `failed` and gets its second chance.
        // `failed` is a range within `trials`, which must therefore stay unchanged until the loops
        // are done.
        std::vector<connector *> dropped;
        for (const auto &[entry, made] : failed) {
            second_chances_.push(*entry);
            dropped.push_back(made);
        }
        // What the application refuses here is dropped for good and does not enter the heap.
        for (const auto &[entry, made] : std::ranges::subrange(trials.begin(), failed.begin()))
            if (!accept(*made, *entry))
                dropped.push_back(made);
        for (connector *made : dropped)
            session_.remove_node(*made);
        // Brings the solution up to date after the removals.
        return session_.solve();
    }

    bool try_singly() {
        while (!second_chances_.empty() && session_.solve()) {
            const candidate best = second_chances_.pop_candidate();
            // Tested again because constraints taken since the search may have ruled this one out.
            if (!is_possible_constraint(session_, best))
                continue;
            connector &made = session_.make_node(best);
            if (!session_.solve())
                break;
            // The order matters: accept comes last, so the application is asked only about a
            // constraint that holds. With 2 problems at the start, a count of 2 passes and 3
            // removes the node.
            if (!constraint_holds(made) || session_.problem_count() > problems_ || !accept(made, best))
                session_.remove_node(made);
            else if (session_.solve() && session_.is_fully_defined())
                break;
        }
        // Also tells the caller whether the loop ended through an abort.
        return session_.solve();
    }

    /// Whether the node stays: until its class is reported, or because the application takes it.
    bool accept(connector &made, const candidate &entry) {
        if (!forms_classes(type_) && type_ != GRX_EQUAL_DISTANCE)
            return session_.offer(made, entry);
        kept_.push_back(made.as_d_node());
        return true;
    }

    /// The application states a class in its own way, so the nodes go before it hears of them.
    bool report_classes(const geometry_array &leaders) {
        // The classes are gathered first, since they are read from the nodes that are removed
        // next.
        const std::vector<geometry_array> classes =
            type_ == GRX_EQUAL_DISTANCE ? classes_of_pairs() : classes_by_label(leaders);
        for (d_node *made : kept_)
            session_.remove_node(*made);
        // Equal distance needs two pairs, which are four members; other classes need two
        // geometries.
        for (const geometry_array &members : classes)
            if (members.size() >= (type_ == GRX_EQUAL_DISTANCE ? 4u : 2u))
                report_class(session_.instance(), frustum::automatic_class, type_, members);
        return true;
    }

    // Geometries with the same nonzero label form a class, each entered once: nodes A-B and B-C
    // under one label give A, B, C.
    std::vector<geometry_array> classes_by_label(const geometry_array &leaders) const {
        class_collector collector;
        std::set<const g_node *> seen;
        for (const d_node *made : kept_)
            for (g_node *end : {made->end_node_1, made->end_node_2})
                if (end->label(type_) != 0 && seen.insert(end).second)
                    collector[end->label(type_)].push_back(end);
        // Highest priority first; equals keep the order in which they were met.
        for (geometry_array &members : collector.classes)
            std::ranges::stable_sort(members, std::greater(), [&](const g_node *member) {
                return candidate_priority(member, leaders);
            });
        return std::move(collector.classes);
    }

    /// Each class holds its pairs one after the other.
    std::vector<geometry_array> classes_of_pairs() const {
        class_collector collector;
        std::set<std::array<int, 3>> seen;
        // Reversed, because the joint trial kept its nodes from last to first.
        for (const d_node *made : kept_ | std::views::reverse) {
            // Pairs on the same value node are equal. If A-B = C-D and C-D = E-F share one, the
            // class is A, B, C, D, E, F: the smaller sort key goes first in `seen`, so C-D enters
            // once, even if turned round.
            const int value = made->value_node_serial();
            for (const auto &[a, b] : {std::pair(made->end_node_1, made->end_node_2),
                                       std::pair(made->pair_2_first(), made->pair_2_second())})
                if (value != 0 && seen.insert({value, std::min(a->sort_key(), b->sort_key()),
                                               std::max(a->sort_key(), b->sort_key())})
                                      .second)
                    collector[value].insert(collector[value].end(), {a, b});
        }
        return std::move(collector.classes);
    }

    proposal_session &session_;
    const dimension_type_code type_;
    const int problems_; ///< before any candidate
    candidate_heap second_chances_{constraint_candidate_order};
    // Nodes that held and are still in the session until the classes are reported.
    std::vector<d_node *> kept_;
};

} // namespace

bool accept_constraint_candidates(proposal_session &session, dimension_type_code type,
                                  const constraint_candidates &found) {
    return acceptance(session, type).run(found);
}

} // namespace sketch_solver
