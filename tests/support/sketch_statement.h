#pragma once

#include <iosfwd>
#include <stdexcept>
#include <string>
#include <vector>

namespace sketch_solver::test {

/// A statement that cannot be read, or whose expectation is not met.
struct sketch_error : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// One line of a sketch file. Its arguments are taken from the left; taking one that is missing or of the
/// wrong form throws a `sketch_error`.
class statement {
public:
    statement(int line_number, const std::string &text);

    int line;
    /// Starts with the word `refused`.
    bool expects_refusal = false;
    /// The name before the colon, if any.
    std::string label;
    /// Empty for a line without a statement.
    std::string keyword;

    bool has_more() const { return next_ < words_.size(); }
    /// Empty behind the last argument.
    std::string peek() const { return has_more() ? words_[next_] : std::string(); }
    /// Takes the next argument if it is `expected`.
    bool take(const std::string &expected);
    std::string word();
    double number();
    int integer();
    void expect_end() const;

private:
    std::vector<std::string> words_;
    std::size_t next_ = 0;
};

/// Without blank lines and comments.
std::vector<statement> read_statements(std::istream &text);

} // namespace sketch_solver::test
