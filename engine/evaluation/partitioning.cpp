/*
 * Keeps the graph cut into partitions that can be handled one at a time. repartition() empties the
 * queued ones into the main graph, where a component_dealer numbers the connected components,
 * packs them into groups and moves each group to a partition. A free-standing line may be needed
 * by several groups, so it gets a split copy for each further one; take_geometry() folds versions
 * together again when partitions are united. A partition is reset before its contents move or
 * others are added.
 */
#include "engine/evaluation/partitioning.h"

#include "engine/base/abort_check.h"
#include "engine/base/evaluation_switches.h"
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/component_collector.h"
#include "engine/evaluation/node_graph.h"
#include "engine/evaluation/usable_input.h"
#include "engine/graph/chirality_request.h"
#include "engine/graph/d_node.h"
#include "engine/graph/g_node_list.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/splitting/split_copy_node.h"
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>

namespace sketch_solver {
namespace {

void reset_in_frame(node_graph &partition) {
    const partition_frame frame(partition);
    partition.reset_state();
}

/// Hands all that `source` holds to `target`, which must be reset, and deletes it.
void dissolve(dimension_system_impl &instance, node_graph &source, node_graph &target) {
    // The reset leaves the resolved and unresolved lists empty, as absorb() asserts. The inner
    // block ends the frame of the target before the source is deleted.
    reset_in_frame(source);
    {
        const partition_frame frame(target);
        source.absorb(target);
    }
    instance.delete_partition(&source);
}

bool is_usable(const component_collector &component) {
    const auto can_be_used = [](const auto *input) { return sketch_solver::is_usable(*input); };
    return std::ranges::all_of(component.geometries(), can_be_used) &&
           std::ranges::all_of(component.boundary_lines(), can_be_used) &&
           std::ranges::all_of(component.connections(), can_be_used);
}

/// Deals the connected components of the main graph out to partitions. Meanwhile the `number` of a node is
/// the group that it goes to, counted from 1; each group becomes one partition.
class component_dealer {
public:
    explicit component_dealer(dimension_system_impl &instance)
        : instance_(instance), main_(*instance.main_graph) {
        // The newest partition is filled up first.
        if (node *newest = main_.previous(); newest != &main_) {
            newest_ = static_cast<node_graph *>(newest);
            std::vector<g_node *> present;
            newest_->list_geometries(present);
            // The newest partition counts as group 1, already filled with what it holds. If it has
            // no usable input it is declared full, so the next component opens group 2 and is not
            // held back by it.
            group_ = 1;
            group_size_ = static_cast<int>(present.size());
            if (group_size_ < switches.group_size_limit && !newest_->has_usable_input())
                group_size_ = switches.group_size_limit;
        }
    }

    // The order matters. Copies without references go first, so they do not become components. The
    // relations among fixed geometry must exist before collecting, which follows them. The first
    // round leaves free-standing lines waiting; what is still unmarked after lines have been
    // attached is collected by the second round, which crosses them.
    void deal() {
        erase_unused_copies();
        relate_fixed_geometry();
        collect_components(component_collector::STOP_AT_FREE_STANDING_LINES);
        attach_lines_to_their_components();
        collect_components(component_collector::CROSS_FREE_STANDING_LINES);
        assign_equations_without_terms();
        // distribute_groups() deals out only the application's own connections. These relations go
        // before split_line() walks the dimensions of a line, so that no copy is made for their
        // sake.
        main_.internal_d_list.remove_all();

        for (g_node *geometry : main_.unknown_list.members<g_node>())
            if (is_free_standing_line(*geometry))
                split_line(*geometry);
        distribute_groups();
    }

private:
    void erase_unused_copies() {
        for (g_node *geometry : main_.unknown_list.members<g_node>())
            if (geometry->representative() != geometry && geometry->has_no_references())
                geometry->erase();
    }

    /// Fixed geometry that happens to be related stays together, since the rules draw conclusions from that.
    void relate_fixed_geometry() {
        relate_coincident_fixed_geometry(main_.unknown_list, main_.internal_d_list);
        relate_fixed_incidences(main_.unknown_list, main_.internal_d_list);
        relate_fixed_directions_and_centres(main_.unknown_list, main_.internal_d_list, false);
    }

    void collect_components(component_collector::line_policy policy) {
        component_collector collector(mark_, policy);
        for (g_node *geometry : main_.unknown_list.members<g_node>()) {
            const bool waits = policy == component_collector::STOP_AT_FREE_STANDING_LINES &&
                               is_free_standing_line(*geometry);
            if (waits || mark_.is_on(*geometry))
                continue;
            collector.collect(*geometry);
            assign_group(collector);
        }
    }

    // Opens a new group when the component does not fit into the current one; earlier groups are
    // not topped up. If the limit were 50 with 30 taken, a component of 15 would bring the group
    // to 45, and the next of 10 would make 55 and so start another group. An unusable one would
    // count 51, which fits nowhere and leaves no room after it. A component above the limit still
    // stays whole.
    void assign_group(const component_collector &component) {
        // What cannot be solved must not keep others from being solved, so it takes up a whole group.
        const int size = is_usable(component) ? component.size() : switches.group_size_limit + 1;
        if (group_ == 0 || group_size_ + size > switches.group_size_limit) {
            ++group_;
            group_size_ = 0;
        }
        // A group is shared from its second component on. Its number may be entered several times,
        // which does no harm, as it only sets a flag later.
        if (group_size_ > 0)
            shared_groups_.push_back(group_);
        group_size_ += size;
        fills_newest_ = fills_newest_ || (newest_ && group_ == 1);
        for (g_node *geometry : component.geometries())
            geometry->number = group_;
        for (connector *connection : component.connections())
            connection->number = group_;
    }

    /// No geometry leads to them, and any partition will do.
    void assign_equations_without_terms() {
        for (node *equation : main_.application_e_list.members()) {
            if (mark_.is_on(*equation))
                continue;
            equation->number = group_ = std::max(group_, 1);
            fills_newest_ = fills_newest_ || (newest_ && group_ == 1);
        }
    }

    /// A line whose dimensions have all been collected is no component of its own: it goes with the last of
    /// them.
    void attach_lines_to_their_components() {
        for (g_node *line : main_.unknown_list.members<g_node>()) {
            if (mark_.is_on(*line) || line->references.connections.empty())
                continue;
            auto connections = line->references.connections.entries();
            if (!std::ranges::all_of(connections, [this](connector *each) { return mark_.is_on(*each); }))
                continue;
            mark_.set(*line);
            for (const connector *connection : connections)
                line->number = std::max(line->number, connection->number);
        }
    }

    /// Gives every other group that has a dimension on the line a copy of it.
    void split_line(g_node &line) {
        // A line with dimensions in groups 2, 2 and 5 has got number 5 from
        // attach_lines_to_their_components(). Both dimensions of group 2 then move to a single
        // copy, while that of group 5 stays on the line itself. The loop runs over a snapshot,
        // because moving dimensions changes the line's own collection.
        std::unordered_map<int, g_node *> copy_for_group;
        for (connector *connection : line.references.connections.snapshot()) {
            if (connection->number == line.number)
                continue;
            g_node *&copy = copy_for_group[connection->number];
            if (!copy)
                copy = &make_copy(line, connection->number);
            d_node &dimension = *connection->as_d_node();
            dimension.move_end(line, *copy);
            line.remove_reference(dimension);
            copy->add_reference(dimension);
            dimension.refresh_after_change(&line, copy);
        }
    }

    g_node &make_copy(g_node &line, int group) {
        // Copies are made from the representative, so that splitting a copy does not form a chain
        // and each version is listed with the one original.
        g_node &original = *line.representative();
        g_node &copy = *new split_copy_node(original, main_.unknown_list);
        original.add_split_copy(copy);
        copy.move_to_list(&main_.unknown_list, &line);
        copy.fix_state = FIX_FIXED;
        copy.shape->take_values_from(*line.shape);
        copy.number = group;
        return copy;
    }

    void distribute_groups() {
        std::vector<node_graph *> partitions;
        for (int group = 1; group <= group_; ++group)
            partitions.push_back(group == 1 && newest_ ? newest_ : instance_.new_partition());
        for (const int group : shared_groups_)
            partitions[static_cast<std::size_t>(group - 1)]->is_shared = true;
        // The newest partition is reset only if something is added to it, so it keeps its state
        // when all components went elsewhere.
        if (fills_newest_)
            reset_in_frame(*newest_);

        // Takes the number and the mark away while looking up the partition, so it may be called
        // just once for each node: a second call would find number 0, which is out of range.
        const auto partition_of = [&](node &member) -> node_graph & {
            assert(member.number >= 1 && member.number <= group_);
            mark_.clear(member);
            return *partitions[static_cast<std::size_t>(std::exchange(member.number, 0) - 1)];
        };
        for (node *dimension : main_.application_d_list.members())
            dimension->append_to(partition_of(*dimension).application_d_list);
        for (node *radius : main_.application_r_list.members())
            radius->append_to(partition_of(*radius).application_r_list);
        for (node *equation : main_.application_e_list.members())
            equation->append_to(partition_of(*equation).application_e_list);
        // The dimensions have to be dealt out by now, as a request follows the owner that its
        // dimension has after the move.
        for (chirality_request *request : main_.chirality_requests.members<chirality_request>())
            request->append_to(request->changed_dimension().owner_node()->chirality_requests);
        for (g_node *geometry : main_.unknown_list.members<g_node>()) {
            if (node_list *members = geometry->member_list()) {
                members->clear_numbers();
                clear_marks(*members, mark_);
            }
            // Only a partition that was there before can hold another version of a line.
            if (node_graph &partition = partition_of(*geometry); &partition == newest_)
                partition.take_geometry(*geometry);
            else
                geometry->append_to(partition.unknown_list);
        }
    }

    dimension_system_impl &instance_;
    node_graph &main_;
    node_graph *newest_ = nullptr;
    bool fills_newest_ = false;
    int group_ = 0;
    int group_size_ = 0;
    std::vector<int> shared_groups_;
    visit_mark mark_;
};

} // namespace

bool repartition(dimension_system_impl &instance) {
    if (instance.partitioned && !switches.partitioning)
        instance.merge_all_partitions();
    instance.partitioned = switches.partitioning;
    if (!instance.needs_repartition())
        return false;

    node_graph &main = *instance.main_graph;
    const partition_frame frame(main);
    main.reset_state();
    const std::vector<node_graph *> waiting = std::exchange(instance.pending_partitions, {});
    for (node_graph *queued : std::views::reverse(waiting)) {
        queued->queued = false;
        dissolve(instance, *queued, main);
    }
    // Nothing is dealt out yet, but as long as the main graph holds something needs_repartition()
    // answers true, and the next call goes on from here.
    if (check_abort())
        return true;

    // Fixed geometry is compared where the application has it, not where a past drag says that it went.
    const evaluation_mode_scope unmoved(MODE_DRAWN);
    component_dealer(instance).deal();
    return true;
}

bool dimension_system_impl::needs_repartition() const {
    return partitioned && (!pending_partitions.empty() || !main_graph->is_empty());
}

void dimension_system_impl::queue_partition(node_graph *partition) {
    // The main graph needs no entry, since repartition() gathers into it anyway. The flag keeps a
    // partition from being entered twice, which would have it dissolved and deleted twice.
    if (partition == main_graph || partition->queued)
        return;
    partition->queued = true;
    pending_partitions.push_back(partition);
}

node_graph *dimension_system_impl::new_partition() {
    if (!partitioned)
        return main_graph;
    auto *partition = new node_graph(*this);
    // Placed directly before the main graph in the list, where component_dealer looks for the
    // newest partition with main_.previous().
    partition->move_to_list(&partitions, main_graph);
    return partition;
}

node_graph *dimension_system_impl::merge_partitions(node_graph *first, node_graph *second, node_graph *third,
                                                    node_graph *fourth) {
    small_array<node_graph *, 4> distinct;
    for (node_graph *partition : {first, second, third, fourth})
        if (partition && !distinct.contains(partition))
            distinct.push_back(partition);
    if (distinct.size() == 1)
        return distinct.front();

    // Moving the smaller into the larger keeps a long series of merges from moving the same nodes again and
    // again.
    const auto size_of = [](const node_graph *partition) {
        return partition->unknown_list.count() + partition->resolved_list.count() +
               partition->unresolved_list.count();
    };
    // The main graph is the target however small it is, because it must not be dissolved.
    // Otherwise, with sizes 40, 12 and 5, the first stays and the other two move into it.
    node_graph *target =
        distinct.contains(main_graph) ? main_graph : *std::ranges::max_element(distinct, {}, size_of);
    reset_in_frame(*target);
    for (node_graph *partition : distinct)
        if (partition != target)
            dissolve(*this, *partition, *target);
    queue_partition(target);
    return target;
}

void dimension_system_impl::unite_with_copies(std::span<g_node *const> geometries) {
    // The queue has to be empty, because all that the merges enter is dropped at the end, and an
    // earlier entry would be lost with it.
    assert(pending_partitions.empty());
    // Each merge brings the last copy together with another version, and take_geometry() erases
    // one of the two, which is what ends the loop. The partitions are looked up anew each time, as
    // a merge deletes one of them.
    for (const g_node *geometry : geometries)
        while (!geometry->split_copies.empty())
            merge_partitions(&partition_of(*geometry), &partition_of(*geometry->split_copies.back()));
    for (node_graph *united : std::exchange(pending_partitions, {}))
        united->queued = united->is_shared = false;
}

node_graph *dimension_system_impl::merge_all_partitions() {
    // The queue is emptied first, since the loop below deletes the partitions that it points to.
    for (node_graph *queued : std::exchange(pending_partitions, {}))
        queued->queued = false;
    if (partitions.count() > 1)
        reset_in_frame(*main_graph);
    for (node_graph *partition : partitions.members<node_graph>())
        if (partition != main_graph)
            dissolve(*this, *partition, *main_graph);
    return main_graph;
}

void node_graph::absorb(node_graph &target) {
    assert(&target != this && resolved_list.empty() && unresolved_list.empty());
    application_d_list.append_all_to(target.application_d_list);
    application_r_list.append_all_to(target.application_r_list);
    application_e_list.append_all_to(target.application_e_list);
    chirality_requests.append_all_to(target.chirality_requests);
    for (g_node *geometry : unknown_list.members<g_node>())
        target.take_geometry(*geometry);
}

void node_graph::take_geometry(g_node &geometry) {
    g_node &original = *geometry.representative();
    // Looked up before the append, after which this partition would hold two versions and the
    // answer could be `geometry` itself.
    g_node *present = original.split_copies.empty() ? nullptr : original.version_in(this);
    geometry.append_to(unknown_list);
    if (!present)
        return;
    // The original survives whenever it is one of the two; between two copies the one already
    // present does. Links are handed over before the other is erased, so that its dimensions keep
    // an end.
    g_node &kept = &geometry == &original ? geometry : *present;
    g_node &folded = &geometry == &original ? *present : geometry;

    folded.hand_over_links(kept);
    folded.erase();
}

} // namespace sketch_solver
