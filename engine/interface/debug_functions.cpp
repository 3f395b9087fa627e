/*
 * Lets a debugger or a test switch parts of the evaluation, look into the graph and put its lists
 * into a chosen order. The switches are writes to state of the whole process, while the list
 * functions start from one node, climb to its partition and from there visit every partition of
 * the instance. To impose an order, number the lists, change some of the numbers and then sort;
 * sorting and shuffling drop the plans before they touch a list. Other functions report what the
 * last plan or drag has left behind.
 */
#include "engine/interface/debug_functions.h"

#include "engine/base/evaluation_switches.h"
#include "engine/base/warning_stream.h"
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/interface/dimension_system.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/interface/journal/journal_files.h"
#include "engine/nodes/patterns/pattern_node.h"

#include <iostream>
#include <sstream>

namespace sketch_solver {

namespace {

// The topmost owner of a node is taken for its partition without a check, so `member` must already
// belong to a graph.
node_graph &partition_holding(const node &member) { return static_cast<node_graph &>(*member.top_owner()); }

link_end &end_at(const connector &connection, const g_node &geometry) {
    link_end &first = *connection.first_end;
    // The first end answers when it lies on `geometry`, and also when it has no partner. Otherwise
    // the partner answers, without a test that it lies there, so `geometry` must be one that the
    // connection joins. Where both ends lie on the same geometry, the first is the one found.
    return first.owner_node() == &geometry || !first.partner_end() ? first : *first.partner_end();
}

const char *name_of(drag_plan plan) {
    switch (plan) {
    case drag_plan::carried:
        return "carried";
    case drag_plan::least_change:
        return "least_change";
    case drag_plan::held:
        return "held";
    case drag_plan::held_nearby:
        return "held_nearby";
    case drag_plan::held_as_one_system:
        return "held_as_one_system";
    case drag_plan::pulled:
        return "pulled";
    case drag_plan::pulled_gently:
        return "pulled_gently";
    }
    // Reached only by a value that no case above names.
    return "";
}

const char *name_of(drag_ending ending) {
    switch (ending) {
    case drag_ending::reached:
        return "reached";
    case drag_ending::missed:
        return "missed";
    case drag_ending::thrown:
        return "thrown";
    case drag_ending::spoilt:
        return "spoilt";
    case drag_ending::impossible:
        return "impossible";
    case drag_ending::aborted:
        return "aborted";
    }
    return "";
}

template <class Operation>
void for_each_partition(const node &any, Operation operation) {
    // `any` merely leads to the instance, so any node of it serves equally well.
    dimension_system_impl &instance = partition_holding(any).instance();
    const instance_scope scope(instance.context);
    for (node_graph *partition : instance.partitions.members<node_graph>()) {
        const partition_frame frame(*partition);
        operation(*partition);
    }
}

std::array<node_list *, 4> main_lists(node_graph &partition) {
    return {&partition.unknown_list, &partition.application_d_list, &partition.application_r_list,
            &partition.application_e_list};
}

/// Every list whose order an evaluation can notice.
template <class Operation>
void for_each_list(const node &any, Operation operation) {
    for_each_partition(any, [&](node_graph &partition) {
        // First the lists of the partition itself, then those that hang on each geometry of
        // `unknown_list`. Members are visited only where the geometry has such a list.
        for (node_list *list : main_lists(partition))
            operation(*list);
        for_each_node(partition.unknown_list, [&](g_node &geometry) {
            operation(geometry.links);
            operation(geometry.radius_links);
            if (node_list *members = geometry.member_list())
                operation(*members);
        });
    });
}

/// This also enables every link end, so that no order can put a disabled one ahead.
void drop_plans(const node &any) {
    dimension_system_impl &instance = partition_holding(any).instance();
    const instance_scope scope(instance.context);
    instance.reset(RESET_FORCE);
}

void set_level_bypass(std::size_t which, bool on) {
    static std::array<bool, 2> requests{};
    requests[which] = on;
    // The two requests share one switch, which goes off only when neither is left: after 1 on, 2
    // on and 1 off it is still on.
    switches.level_bypass = requests[0] || requests[1];
}

} // namespace

dimension_system_impl &debug_instance(dimension_system &instance) { return *instance.impl_; }

g_node *debug_node(dimension_system &instance, g_node *handle) {
    return debug_instance(instance).context.handles.node_of(handle);
}

d_node *debug_node(dimension_system &instance, d_node *handle) {
    return debug_instance(instance).context.handles.node_of(handle);
}

void debug_check_results_on() { switches.result_check = true; }
void debug_set_level_bypass_1(bool on) { set_level_bypass(0, on); }
void debug_set_level_bypass_2(bool on) { set_level_bypass(1, on); }
void debug_set_weighted_record(bool on) { switches.weighted_record = on; }
void debug_partitioning_on() { switches.partitioning = true; }
void debug_partitioning_off() { switches.partitioning = false; }
int debug_set_group_size(int limit) { return std::exchange(switches.group_size_limit, limit); }
void debug_set_list_sort(bool on) { switches.list_sort = on; }
void debug_set_shape_reset(bool on) { set_sort_keys_only(on); }
void debug_warnings_to_stdout(bool on) { set_warning_stream(on ? std::cout : std::cerr); }
void debug_reset_journal() { forget_journal_files(); }

void debug_set_number(node &member, int number) { member.number = number; }
int debug_number(const node &member) { return member.number; }

void debug_set_link_number(connector &connection, const g_node &geometry, int number) {
    end_at(connection, geometry).number = number;
}
int debug_link_number(const connector &connection, const g_node &geometry) {
    return end_at(connection, geometry).number;
}

void debug_set_first_link_number(connector &connection, int number) { connection.first_end->number = number; }
int debug_first_link_number(const connector &connection) { return connection.first_end->number; }

void debug_number_lists(const node &any) {
    for_each_list(any, [](node_list &list) { list.number_members(0); });
}

void debug_sort_lists_by_number(const node &any) {
    drop_plans(any);
    for_each_list(any, [](node_list &list) { list.sort_by_number(); });
}

void debug_clear_numbers(const node &any) {
    for_each_list(any, [](node_list &list) { list.clear_numbers(); });
}

void debug_shuffle_lists(const node &any) {
    drop_plans(any);
    // Only the four main lists are shuffled. Links, radius links and members keep their order,
    // unlike in a sort by number.
    for_each_partition(any, [](node_graph &partition) {
        for (node_list *list : main_lists(partition))
            list->shuffle();
    });
}

bool debug_all_unevaluated(const node &any) {
    bool all = true;
    for_each_partition(any,
                       [&all](const node_graph &partition) { all = all && partition.kind() == KIND_NONE; });
    return all;
}

std::vector<void *> debug_list_application_geometries(const node &any) {
    std::vector<void *> applications;
    // Looks at one partition and not at the whole instance, and leaves out temporary and auxiliary
    // geometry.
    partition_holding(any).for_each_geometry([&](const g_node &geometry) {
        if (!geometry.is_temporary() && !geometry.is_auxiliary_node())
            applications.push_back(geometry.application_geometry());
    });
    return applications;
}

double debug_shape_product(g_node &geometry) {
    const pattern_node *pattern = geometry.as_pattern();
    return pattern ? pattern->known_step() : 0.0;
}

const char *debug_placer(const g_node &geometry) {
    // Tested first, so that a held member of a set answers "set" and not null.
    if (geometry.containing_set())
        return "set";
    if (geometry.is_held())
        return nullptr;
    // Climbs from the innermost group outwards, since the cluster may stand further up: a geometry
    // in a group of another kind, which itself lies in a solved cluster, answers "cluster".
    // "construction" remains when no group on the way up is a cluster.
    for (const g_node *group = geometry.group; group; group = group->group)
        if (const group_kind kind = group->group_query();
            kind == GROUP_SOLVED_CLUSTER || kind == GROUP_PARTIAL_CLUSTER)
            return "cluster";
    return "construction";
}

std::string debug_drag_plans(const g_node &dragged) {
    std::ostringstream plans;
    for (const drag_attempt &attempt : partition_holding(dragged).drag_attempts()) {
        // The stream position is 0 before the first attempt, so a comma goes only between
        // attempts. A `held` plan that misses by 0.5, followed by a `pulled` one that arrives,
        // reads "held missed by 0.5, pulled reached".
        plans << (plans.tellp() > 0 ? ", " : "") << name_of(attempt.plan) << ' ' << name_of(attempt.ending);
        if (attempt.ending == drag_ending::missed)
            plans << " by " << attempt.miss;
    }
    return plans.str();
}

} // namespace sketch_solver
