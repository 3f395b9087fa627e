#pragma once

// What the journals of all instances of the process have in common.

#include "engine/base/journal_writer.h"

namespace sketch_solver {

enum class journal_method { unset, by_name, by_pointer, toggle };

/// Whether the process may use `method`: the first one that is asked for shuts out the others.
bool choose_journal_method(journal_method method);

/// The writer of the file that the instances share, which is closed when the last of them lets go. While it
/// is open the name is not looked at. A file that this process has written before is continued. Null when the
/// file cannot be opened.
std::shared_ptr<journal_writer> open_shared_journal(const char *file_name);

/// Forgets the method, the shared file and the names. Instances that journal go on doing so.
void forget_journal_files();

} // namespace sketch_solver
