// Runs random sessions through the sketch runner, which holds the engine to its promises. A session that
// fails is printed as a sketch file for sketch_check.

#include "tests/sketch_fuzz/random_session.h"
#include "tests/support/seeded_run.h"
#include "tests/support/sketch_runner.h"

#include <sstream>

namespace {

using namespace sketch_solver::test;

std::optional<sketch_failure> run(const sketch_lines &lines) {
    std::istringstream text(begin_run(lines));
    return sketch_runner(text).run_and_close();
}

/// The words of a reason without its names and numbers.
std::string kind_of(const sketch_failure &failure) {
    std::istringstream words(failure.reason);
    std::string kind;
    for (std::string word; words >> word;)
        if (word.find_first_of("0123456789") == std::string::npos)
            kind += word;
    return kind;
}

bool passes(unsigned seed, sketch_lines lines) {
    std::optional<sketch_failure> failure = run(lines);
    if (!failure)
        return true;
    lines.resize(static_cast<std::size_t>(failure->line));
    shrink(lines, [&failure](const sketch_lines &shorter) {
        const std::optional<sketch_failure> found = run(shorter);
        const bool fails_alike = found && kind_of(*found) == kind_of(*failure);
        if (fails_alike)
            failure = found;
        return fails_alike;
    });
    print_failure(seed, failure->reason, lines);
    return false;
}

} // namespace

int main(int argc, char **argv) {
    return run_seeds({"sketch_fuzz", "sessions", random_session, passes}, argc, argv);
}
