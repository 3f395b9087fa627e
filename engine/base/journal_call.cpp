/*
 * Numbers a journal record, composes the start of its lines, and counts it in the writer's depth
 * while it is open; a writer that has gone meanwhile is passed over silently.
 */
#include "engine/base/journal_call.h"

#include "engine/base/journal_writer.h"

namespace sketch_solver {

// Incremented before use, so the first record has number 0; journalled::run counts on with the
// journal off.
constinit long long journal_sequence_number = -1;

journal_call::journal_call(const std::shared_ptr<journal_writer> &writer, const void *object,
                           const char *label)
    : writer_(writer), object_(object), label_(label), sequence_number_(++journal_sequence_number) {
    if (writer)
        ++writer->depth;
}

journal_call::~journal_call() {
    if (const std::shared_ptr<journal_writer> writer = writer_.lock())
        --writer->depth;
}

journal_line journal_call::begin() const {
    journal_line line;
    line.write_item(std::to_string(sequence_number_));
    if (object_)
        (line << object_).write_item("->");
    line.write_item(label_).write_item("(");
    return line;
}

void journal_call::write(const journal_line &line) const {
    if (const std::shared_ptr<journal_writer> writer = writer_.lock())
        writer->write_line(line.text());
}

} // namespace sketch_solver
