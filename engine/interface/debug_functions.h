#pragma once

// For a developer at a debugger or in a test. No operation calls these and the library does not export them.
// They take the engine's own nodes, not the application's handles.

#include <string>
#include <vector>

namespace sketch_solver {

class connector;
class d_node;
class dimension_system;
class dimension_system_impl;
class g_node;
class node;

dimension_system_impl &debug_instance(dimension_system &instance);
/// The node behind a handle; null for one that the instance does not know.
g_node *debug_node(dimension_system &instance, g_node *handle);
d_node *debug_node(dimension_system &instance, d_node *handle);

// Switches of the process; `evaluation_switches` says what each does. They act from the next evaluation on.

void debug_check_results_on();
/// Either of the two sends everything to numeric clusters.
void debug_set_level_bypass_1(bool on);
void debug_set_level_bypass_2(bool on);
void debug_set_weighted_record(bool on);
void debug_partitioning_on();
void debug_partitioning_off();
/// Answers the limit that held before.
int debug_set_group_size(int limit);
void debug_set_list_sort(bool on);
/// Lists are sorted by age alone, not by geometry.
void debug_set_shape_reset(bool on);
void debug_warnings_to_stdout(bool on);
/// Lets the process choose its journal method anew, and write afresh the files that it has written.
void debug_reset_journal();

// Numbers, by which the lists can be put into any order. They must be cleared, or sorted by, before the next
// evaluation.

void debug_set_number(node &member, int number);
int debug_number(const node &member);
/// Of the connection's link end at `geometry`.
void debug_set_link_number(connector &connection, const g_node &geometry, int number);
int debug_link_number(const connector &connection, const g_node &geometry);
void debug_set_first_link_number(connector &connection, int number);
int debug_first_link_number(const connector &connection);

// These act on the whole instance that holds `any`.

/// Numbers each list from 1: the geometry that is not planned, its links and members, and the connections.
void debug_number_lists(const node &any);
/// Drops the plans, orders the same lists by their numbers and clears these.
void debug_sort_lists_by_number(const node &any);
void debug_clear_numbers(const node &any);
/// Drops the plans and shuffles the geometry and the connections.
void debug_shuffle_lists(const node &any);
bool debug_all_unevaluated(const node &any);

/// The application pointers of the geometry in the partition that holds `any`.
std::vector<void *> debug_list_application_geometries(const node &any);
/// The step of a pattern, times the sense of a circular one; 0 for other geometry.
double debug_shape_product(g_node &geometry);
/// By what the last plan has a geometry placed: "construction", "cluster" or "set". Null if it is held.
const char *debug_placer(const g_node &geometry);
/// The plans that the last step of a drag went through in the partition that holds `dragged`, each with its
/// outcome.
std::string debug_drag_plans(const g_node &dragged);

} // namespace sketch_solver
