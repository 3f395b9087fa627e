/*
 * Holds what the journals of one process share: the chosen method, the open writer and the names
 * already created.
 */
#include "engine/interface/journal/journal_files.h"

#include <set>

namespace sketch_solver {

namespace {

struct journal_files {
    journal_method method = journal_method::unset;
    // Weak, so that the instances own the writer and its file can close when the last lets go.
    std::weak_ptr<journal_writer> shared_writer;
    std::set<std::string> created_names;
};

journal_files &files() {
    static journal_files of_process;
    return of_process;
}

bool is_empty(std::FILE *file) { return std::fseek(file, 0, SEEK_END) == 0 && std::ftell(file) == 0; }

} // namespace

bool choose_journal_method(journal_method method) {
    if (files().method == journal_method::unset)
        files().method = method;
    return files().method == method;
}

std::shared_ptr<journal_writer> open_shared_journal(const char *file_name) {
    if (std::shared_ptr<journal_writer> open = files().shared_writer.lock())
        return open;

    // A name new to this process is opened with "w", which empties a file left by an earlier run.
    const bool continues = files().created_names.contains(file_name);
    owned_file file(std::fopen(file_name, continues ? "a" : "w"));
    if (!file)
        return nullptr;
    // Noted after the file has opened, so a name that failed is still treated as new next time.
    files().created_names.insert(file_name);

    // A file that is to be continued may have been deleted meanwhile.
    const bool needs_header = !continues || is_empty(file.get());
    auto writer = std::make_shared<journal_writer>(std::move(file));
    if (needs_header)
        writer->write_header();
    files().shared_writer = writer;
    return writer;
}

void forget_journal_files() { files() = {}; }

} // namespace sketch_solver
