#pragma once

// Every operation and every callback is a record of two lines in the journal: the call, and after the work
// the same again with what the outputs now hold and with the answer.
//
//     return journalled(context, this, "GRX_status_g", g).run([&] { ... });
//
// An argument is written by its type; the types below mark outputs. With the journal off, a record costs its
// sequence number and one test.

#include "engine/base/journal_line.h"
#include "engine/base/resolution_context.h"

#include <algorithm>
#include <memory>
#include <tuple>
#include <type_traits>

namespace sketch_solver {

/// Of the last record of the process, written or not.
extern long long journal_sequence_number;

/// One record, open from its first line to the end of its scope.
class journal_call {
public:
    /// Takes the next sequence number. `object` is the instance; a callback has none.
    journal_call(const std::shared_ptr<journal_writer> &writer, const void *object, const char *label);
    journal_call(const journal_call &) = delete;
    journal_call &operator=(const journal_call &) = delete;
    ~journal_call();

    /// A line up to its opening parenthesis.
    journal_line begin() const;
    void write(const journal_line &line) const;

private:
    /// Weak, because a callback may stop the journal while records are open.
    std::weak_ptr<journal_writer> writer_;
    const void *object_;
    const char *label_;
    long long sequence_number_;
};

/// The answer of a call that has none.
struct no_answer {};

/// How an argument appears in the second line. Outputs overload this.
template <class Argument, class Answer>
void write_returned(journal_line &line, const Argument &argument, const Answer &) {
    line << argument;
}

/// Whether a call with this answer has filled its outputs.
struct on_every_answer {
    bool operator()(const auto &) const { return true; }
};

/// A place that the call fills: first its address, then, if `is_filled (answer)`, what it holds.
template <class Value, class IsFilled = on_every_answer>
struct output_item {
    const Value *place;
    IsFilled is_filled{};
};

template <class Value, class IsFilled = on_every_answer>
output_item<Value, IsFilled> output(const Value *place, IsFilled is_filled = {}) {
    return {place, is_filled};
}

template <class Value, class IsFilled>
journal_line &operator<<(journal_line &line, const output_item<Value, IsFilled> &item) {
    return line << static_cast<const void *>(item.place);
}

template <class Value, class IsFilled, class Answer>
void write_returned(journal_line &line, const output_item<Value, IsFilled> &item, const Answer &answer) {
    if (!item.place || !item.is_filled(answer))
        line << item;
    else if constexpr (std::is_same_v<Value, vector2>)
        line << item.place;
    else if constexpr (std::is_same_v<Value, frustum_functions>)
        line.write_item("&").no_separator() << item.place;
    else
        line.write_item("&").no_separator() << *item.place;
}

/// Any other output: first its address, then, unless that is null, what `write (line, answer)` appends.
template <class Write>
struct custom_output {
    const void *place;
    Write write;
};

template <class Write>
custom_output(const void *, Write) -> custom_output<Write>;

template <class Write>
journal_line &operator<<(journal_line &line, const custom_output<Write> &item) {
    return line << item.place;
}

template <class Write, class Answer>
void write_returned(journal_line &line, const custom_output<Write> &item, const Answer &answer) {
    if (item.place)
        item.write(line, answer);
    else
        line << item;
}

/// Room for `size` elements, of which the call fills as many as it answers.
template <class Element>
auto list_output(const Element *elements, int size) {
    return custom_output{elements, [=](journal_line &line, int found) {
                             line << array_of(elements, std::max(0, std::min(size, found)));
                         }};
}

/// The one place of an enquiry that answers whether it has found something.
template <class Value>
auto found_output(const Value *place) {
    return output(place, [](int found) { return found > 0; });
}

/// A call that is about to be made. It holds its arguments as they were given, whatever the work does to
/// them.
template <class... Arguments>
class journalled {
public:
    journalled(const resolution_context &context, const void *object, const char *label,
               Arguments... arguments)
        : context_(context), object_(object), label_(label), arguments_(arguments...) {}

    /// Runs `work` between the two lines and passes its answer on, which is written as a `Shown` if that is
    /// given. After an exception there is no second line.
    template <class Shown = void, class Work>
    auto run(Work &&work) const {
        if (context_.journal) [[unlikely]]
            return run_recorded<Shown>(work);
        ++journal_sequence_number;
        return work();
    }

private:
    template <class Shown, class Work>
    auto run_recorded(Work &work) const {
        const journal_call record(context_.journal, object_, label_);
        journal_line call = record.begin();
        std::apply([&](const auto &...argument) { (void)(call << ... << argument); }, arguments_);
        record.write(call.write_item(")"));

        using Answer = decltype(work());
        if constexpr (std::is_void_v<Answer>) {
            work();
            record.write(second_line(record, no_answer()).write_item(")"));
        } else {
            const Answer answer = work();
            using Item = std::conditional_t<std::is_void_v<Shown>, Answer, Shown>;
            record.write(second_line(record, answer).write_item(") :") << Item(answer));
            return answer;
        }
    }

    template <class Answer>
    journal_line second_line(const journal_call &record, const Answer &answer) const {
        journal_line line = record.begin();
        std::apply([&](const auto &...argument) { (write_returned(line, argument, answer), ...); },
                   arguments_);
        return line;
    }

    const resolution_context &context_;
    const void *object_;
    const char *label_;
    std::tuple<Arguments...> arguments_;
};

} // namespace sketch_solver
