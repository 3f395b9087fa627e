#pragma once

#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

namespace sketch_solver {

/// The version that the engine's text files name.
inline constexpr const char *engine_version = "433l";
/// The comment by which those files tell when the engine was built.
const char *build_time_comment();

/// As "%.*g" prints it in the C locale, whatever locale the host has chosen.
std::string number_text(double value, int digits);
/// A percent sign and the pointer as "%p" prints it.
std::string pointer_text(const void *pointer);

struct file_closer {
    void operator()(std::FILE *file) const { std::fclose(file); }
};
using owned_file = std::unique_ptr<std::FILE, file_closer>;

/// Writes to one journal file. Everything is flushed at once, so that a crash loses nothing. After a write
/// has failed the writer stays silent: a later line must not continue a broken one.
class journal_writer {
public:
    /// The file stays the caller's.
    explicit journal_writer(std::FILE *file) : file_(file) {}
    explicit journal_writer(owned_file file) : file_(file.get()), owned_(std::move(file)) {}

    void write_header();
    /// Indents `line` for the present depth and cuts it into lines of at most 79 characters, of which all but
    /// the last end in a backslash.
    void write_line(std::string_view line);
    /// Neither indented nor cut.
    void write_verbatim(std::string_view text);

    /// The number of records whose second line is still to come.
    int depth = 0;

private:
    std::FILE *file_;
    owned_file owned_;
    bool has_failed_ = false;
};

void journal_comment(journal_writer &writer, std::string_view text);

} // namespace sketch_solver
