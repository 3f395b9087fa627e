#pragma once

// What proves that the lines of a diamond differ, or that its points do.

#include "engine/base/callback_codes.h"
#include "engine/rules/identity/line_diamond_search.h"
#include "engine/rules/identity/line_measures.h"

#include <optional>

namespace sketch_solver {

/// Connections that take part in a proof.
using evidence_list = ptr_stack<d_node>;

struct diamond_analysis {
    /// None when the diamond is to be left alone; GRX_ZD_DEFAULT when both answers are open.
    std::optional<zero_diamond_choice> verdict;
    /// Neither the lines nor the points can be one.
    bool is_contradictory = false;
};

class diamond_evidence {
public:
    explicit diamond_evidence(const graph_contents &graph) : graph_(graph) {}

    /// `contradiction` receives the connections that prove one.
    diamond_analysis analyse_zero_diamond(const diamond &lines, evidence_list &contradiction);

    /// Whether something keeps the points, or their mirror images, from coinciding.
    bool points_held_apart(g_node &first, g_node &second, evidence_list *proof = nullptr);

    /// Added up when it is first asked for: most partitions have no diamond.
    line_measures &measures();

private:
    enum diamond_verdict : int { NOT_KNOWN, THEY_ARE_ONE, THEY_DIFFER, LEAVE_ALONE };

    diamond_verdict judge_lines(const diamond &lines);
    diamond_verdict judge_points(const diamond &lines);
    bool lines_held_apart_from(g_node &first, g_node &second);
    bool directly_held_apart(g_node &first, g_node &second, evidence_list *proof);
    bool lie_on_offset_lines(g_node &first, g_node &second, evidence_list *proof);

    const graph_contents &graph_;
    std::optional<line_measures> measures_;
};

} // namespace sketch_solver
