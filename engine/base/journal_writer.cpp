#include "engine/base/journal_writer.h"

#include <algorithm>
#include <charconv>

namespace sketch_solver {

namespace {

constexpr std::size_t line_capacity = 80; ///< with the newline

std::string journal_indent(int depth) {
    constexpr int deepest = 5;
    return std::string(static_cast<std::size_t>(4 * (std::clamp(depth, 1, deepest) - 1)), ' ');
}

/// How much of an overlong line goes before the backslash: up to a blank in its second half, if there is one.
std::size_t length_before_cut(std::string_view line) {
    constexpr std::size_t last_place = line_capacity - 3;
    const std::size_t blank = line.rfind(' ', last_place);
    return 1 + (blank != std::string_view::npos && blank >= line_capacity / 2 ? blank : last_place);
}

} // namespace

const char *build_time_comment() { return "# Build Date/Time " __DATE__ " " __TIME__; }

std::string number_text(double value, int digits) {
    char text[40];
    return {text, std::to_chars(text, std::end(text), value, std::chars_format::general, digits).ptr};
}

std::string pointer_text(const void *pointer) {
    char text[40];
    std::snprintf(text, sizeof text, "%%%p", pointer);
    return text;
}

void journal_writer::write_header() {
    write_verbatim("# Journal of the calls between an application and its constraint engine\n");
    write_verbatim(std::string("# GRX2 version ").append(engine_version).append("\n"));
    write_verbatim(std::string(build_time_comment()).append("\n"));
}

void journal_writer::write_line(std::string_view line) {
    const std::string whole = journal_indent(depth).append(line);
    std::string_view rest = whole;
    std::string cut;
    while (rest.size() >= line_capacity) {
        const std::size_t length = length_before_cut(rest);
        cut.append(rest.substr(0, length)).append("\\\n");
        rest.remove_prefix(length);
    }
    write_verbatim(cut.append(rest).append("\n"));
}

void journal_writer::write_verbatim(std::string_view text) {
    has_failed_ = has_failed_ || std::fwrite(text.data(), 1, text.size(), file_) != text.size() ||
                  std::fflush(file_) != 0;
}

void journal_comment(journal_writer &writer, std::string_view text) {
    writer.write_line(std::string("# ").append(text));
}

} // namespace sketch_solver
