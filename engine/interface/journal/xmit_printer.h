#pragma once

#include "engine/base/journal_writer.h"
#include "engine/base/vector2.h"

namespace sketch_solver {

/// The lines of a transmit file. Each is flushed at once, so that a crash shows how far the writing came.
class xmit_printer {
public:
    /// Nothing may be printed unless `is_open`.
    explicit xmit_printer(const char *file_name) : file_(std::fopen(file_name, "w")) {}
    bool is_open() const { return file_ != nullptr; }

    void line(std::string_view text);
    void separator() { line("#"); }

    void field(std::string_view name, int value);
    void field(std::string_view name, double value);
    void field(std::string_view name, vector2 value);
    void text_field(std::string_view name, std::string_view text);
    void pointer_field(std::string_view name, const void *pointer);

    /// A list runs over as many lines as it needs; each further line starts with a blank.
    void begin_list(std::string_view label);
    void item(int value) { text_item(std::to_string(value)); }
    void item(double value) { text_item(text_of(value)); }
    void text_item(std::string_view text);
    /// Ends its line, so that a list of vectors needs no `end_list`.
    void item(vector2 value);
    /// Has the next number start a line.
    void break_list() { column_ = list_width; }
    void end_list() { line(""); }

    static std::string text_of(double value) { return number_text(value, 16); }

private:
    static constexpr std::size_t list_width = 80;

    void print(std::string_view text);

    owned_file file_;
    std::size_t column_ = 0;
};

} // namespace sketch_solver
