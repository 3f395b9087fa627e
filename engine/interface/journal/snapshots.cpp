/*
 * Copies transmit files into the journal around a solve. The sketch is written to a temporary
 * file, read back and put between marker lines. A snapshot_pair fixes its number at the start, so
 * both halves of a solve carry the same one.
 */
#include "engine/interface/journal/snapshots.h"

#include "engine/base/journal_writer.h"
#include "engine/evaluation/node_graph.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/interface/journal/xmit_writer.h"

#include <array>
#include <fstream>
#include <sstream>

namespace sketch_solver {

namespace {

constexpr const char *temporary_file_name = "grx_temp.xmt";

struct snapshot_series {
    const char *name;
    int count = 0; ///< in this process
};

// The names stand in the order of snapshot_occasion, whose value is the index; a new occasion
// needs an entry in the same place.
snapshot_series &series_of(snapshot_occasion occasion) {
    static std::array<snapshot_series, 5> all{
        {{"eval"}, {"re_eval"}, {"move_eval"}, {"dyn_eval"}, {"journal"}}};
    return all[static_cast<std::size_t>(occasion)];
}

// With marker "start_eval" and number 3 the text is headed by "#XMIT START start_eval_3".
void write_transmit_to_journal(dimension_system_impl &instance, const std::string &marker, int number) {
    if (!instance.context.journal ||
        !write_transmit_file(instance, temporary_file_name, instance.journal_samples, xmit_source::engine))
        return;
    std::ostringstream copy;
    // Inserting a stream buffer that yields no characters sets the fail bit, so an empty file ends
    // here just like one that cannot be opened.
    if (!(copy << std::ifstream(temporary_file_name).rdbuf()))
        return;
    // Without a final newline the end marker would be joined to the last line of the file.
    std::string text = std::move(copy).str();
    if (!text.ends_with('\n'))
        text += '\n';
    // Sampling a curve calls the application, which may have stopped the journal.
    if (const std::shared_ptr<journal_writer> &journal = instance.context.journal)
        journal->write_verbatim("\n#XMIT START " + marker + '_' + std::to_string(number) + '\n' + text +
                                "#XMIT END\n\n");
}

bool has_unsolved_partition(const dimension_system_impl &instance) {
    for (const node_graph *partition : instance.partitions.members<node_graph>())
        if (partition->state() != STATE_EVALUATED && !partition->is_empty())
            return true;
    return false;
}

bool wants_snapshots(const dimension_system_impl &instance, snapshot_occasion occasion) {
    if (!instance.context.journal || !(instance.journal_flags & JOURNAL_SNAPSHOTS))
        return false;
    // Repeated solves are recorded just when some non-empty partition is still unsolved, unless
    // the flags ask for all of them.
    const bool is_repeated =
        occasion == snapshot_occasion::re_evaluate || occasion == snapshot_occasion::drag;
    return !is_repeated || (instance.journal_flags & JOURNAL_SNAPSHOTS_ALWAYS) ||
           has_unsolved_partition(instance);
}

} // namespace

void write_start_snapshot(dimension_system_impl &instance, snapshot_occasion occasion) {
    snapshot_series &series = series_of(occasion);
    // The count rises even if nothing gets written, so numbers in the journal can have gaps.
    write_transmit_to_journal(instance, std::string("start_") + series.name, ++series.count);
}

snapshot_pair::snapshot_pair(dimension_system_impl &instance, snapshot_occasion occasion)
    : instance_(instance), occasion_(occasion) {
    if (!wants_snapshots(instance, occasion))
        return;
    // Must equal what write_start_snapshot counts up to next: after 4 snapshots both give 5. It is
    // kept because other solves may raise the count before the end is written.
    number_ = series_of(occasion).count + 1;
    write_start_snapshot(instance, occasion);
}

void snapshot_pair::write_end() const {
    if (number_ != 0)
        write_transmit_to_journal(instance_, std::string("end_") + series_of(occasion_).name, number_);
}

} // namespace sketch_solver
