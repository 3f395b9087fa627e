/*
 * Turns names, numbers and vectors into the text of one open file, with all output passing through
 * `print`. Fields are whole lines, while list items gather on a line whose width is tracked in
 * `column_`.
 */
#include "engine/interface/journal/xmit_printer.h"

namespace sketch_solver {

void xmit_printer::print(std::string_view text) { std::fwrite(text.data(), 1, text.size(), file_.get()); }

void xmit_printer::line(std::string_view text) {
    print(std::string(text) + " \n");
    std::fflush(file_.get());
}

void xmit_printer::field(std::string_view name, int value) { text_field(name, std::to_string(value)); }

void xmit_printer::field(std::string_view name, double value) { text_field(name, text_of(value)); }

void xmit_printer::field(std::string_view name, vector2 value) {
    text_field(name, text_of(value.x) + ' ' + text_of(value.y));
}

void xmit_printer::text_field(std::string_view name, std::string_view text) {
    line(std::string(name).append(" ").append(text));
}

void xmit_printer::pointer_field(std::string_view name, const void *pointer) {
    text_field(name, pointer_text(pointer));
}

void xmit_printer::begin_list(std::string_view label) {
    print(label);
    column_ = 0;
}

void xmit_printer::text_item(std::string_view text) {
    const std::string item = std::string(" ").append(text);
    // Wraps before an item that would bring the line to 80 characters. The label is not counted,
    // and `break_list` forces this branch by setting the column to the full width.
    if (column_ + item.size() >= list_width) {
        print("\n");
        column_ = 0;
    }
    print(item);
    column_ += item.size();
}

void xmit_printer::item(vector2 value) { print(' ' + text_of(value.x) + ' ' + text_of(value.y) + '\n'); }

} // namespace sketch_solver
