#pragma once

#include "engine/base/journal_call.h"
#include "engine/base/spline_data.h"

namespace sketch_solver {

struct spline_definition;

/// A spline record as an argument in the journal.
struct spline_record_item {
    /// `present` is the spline that the operation names, if any. It sizes the arrays whose counts the record
    /// does not give.
    spline_record_item(const spline_data *given, const spline_definition *present, bool enquires);

    const spline_data *record;
    bool is_enquiry;
    int degree = -1;
    bool periodic = false;
    int control_point_count = -1;
    int condition_count = -1;
};

journal_line &operator<<(journal_line &line, const spline_record_item &item);
/// With the error mask. `has_fields` is false for an enquiry that has filled none.
void write_spline_data(journal_line &line, const spline_record_item &item, bool has_fields);

template <class Answer>
void write_returned(journal_line &line, const spline_record_item &item, const Answer &) {
    write_spline_data(line, item,
                      !item.is_enquiry || (item.record && item.record->error_mask == 0 && item.degree > 0));
}

} // namespace sketch_solver
