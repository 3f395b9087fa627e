/*
 * Splits the lines of a sketch file into words and hands them out from left to right. The
 * constructor consumes `refused`, the label and the keyword, so a reader of arguments begins right
 * behind the keyword. All taking goes through one position that only moves forward.
 */
#include "tests/support/sketch_statement.h"

#include <cmath>
#include <cstdlib>
#include <limits>
#include <sstream>

namespace sketch_solver::test {

statement::statement(int line_number, const std::string &text) : line(line_number) {
    std::string code = text.substr(0, text.find('#'));
    // Sets the first colon apart, so that `d1:distance` and `d1 : distance` give the same three
    // words.
    if (const std::size_t colon = code.find(':'); colon != std::string::npos)
        code.replace(colon, 1, " : ");
    std::istringstream stream(code);
    for (std::string next; stream >> next;)
        words_.push_back(next);

    expects_refusal = take("refused");
    if (next_ + 1 < words_.size() && words_[next_ + 1] == ":") {
        label = word();
        take(":");
        expects_refusal = expects_refusal || take("refused");
    }
    // A line such as `d1:` has nothing left for a keyword. Its last word, here the colon, takes
    // that place, because `read_statements` would silently drop a line with an empty keyword.
    if (!words_.empty())
        keyword = has_more() ? word() : words_.back();
}

bool statement::take(const std::string &expected) {
    const bool matches = has_more() && words_[next_] == expected;
    next_ += matches ? 1 : 0;
    return matches;
}

std::string statement::word() {
    if (!has_more())
        throw sketch_error(keyword + " needs more arguments");
    return words_[next_++];
}

double statement::number() {
    const std::string text = word();
    char *end = nullptr;
    const double value = std::strtod(text.c_str(), &end);
    // The whole word must be used up: `3x` is refused although `strtod` reads a 3 from it.
    if (end != text.c_str() + text.size())
        throw sketch_error(text + " is not a number");
    return value;
}

int statement::integer() {
    const double value = number();
    // A value that is not a number fails the first comparison, since it is unequal even to itself,
    // and an infinite one fails the second. The cast below therefore gets only values that fit.
    if (value != std::trunc(value) || std::abs(value) > std::numeric_limits<int>::max())
        throw sketch_error(words_[next_ - 1] + " is not a whole number");
    return static_cast<int>(value);
}

void statement::expect_end() const {
    if (has_more())
        throw sketch_error(keyword + " has no use for " + peek());
}

std::vector<statement> read_statements(std::istream &text) {
    std::vector<statement> statements;
    int line_number = 0;
    for (std::string line; std::getline(text, line);)
        if (statement read(++line_number, line); !read.keyword.empty())
            statements.push_back(std::move(read));
    return statements;
}

} // namespace sketch_solver::test
