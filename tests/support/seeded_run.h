#pragma once

// What the programs that make one sketch file for each seed have in common: their options, the loop over the
// seeds, and printing the file that crashes or hangs.

#include <functional>
#include <string>
#include <vector>

namespace sketch_solver::test {

using sketch_lines = std::vector<std::string>;

struct seeded_program {
    const char *name;
    /// What one seed makes, in the plural.
    const char *things;
    std::function<sketch_lines(unsigned seed)> generate;
    /// Prints what fails.
    std::function<bool(unsigned seed, sketch_lines lines)> passes;
};

/// The whole of `main`.
int run_seeds(const seeded_program &program, int argc, char **argv);

/// To be called before each run of a file, which is printed should the run not come back. Answers its text.
const std::string &begin_run(const sketch_lines &lines);

void print_failure(unsigned seed, const std::string &reason, const sketch_lines &lines);

/// Leaves out lines for as long as the rest still fails.
void shrink(sketch_lines &lines, const std::function<bool(const sketch_lines &)> &still_fails);

} // namespace sketch_solver::test
