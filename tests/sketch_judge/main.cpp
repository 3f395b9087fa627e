// The judge of the reduction rules: figures that are drawn solved, with a random choice of their true
// relations, held against equations of our own. One with a breach is cut down and printed as a sketch file.

#include "tests/sketch_judge/stated_figure.h"
#include "tests/sketch_judge/verdict.h"
#include "tests/support/seeded_run.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <fstream>

namespace {

using namespace sketch_solver::test;

std::array<unsigned long, OUTCOME_COUNT> outcome_counts{};

verdict run(const sketch_lines &lines) {
    begin_run(lines);
    return judge(lines);
}

bool passes(unsigned seed, sketch_lines lines) {
    verdict found = run(lines);
    ++outcome_counts[found.result];
    if (found.breach.empty())
        return true;
    shrink(lines, [&found](const sketch_lines &shorter) {
        verdict again = run(shorter);
        const bool fails_alike = again.breach == found.breach;
        if (fails_alike)
            found = std::move(again);
        return fails_alike;
    });
    lines.insert(lines.end(), found.actions.begin(), found.actions.end());
    print_failure(seed, found.breach + ": " + found.details, lines);
    return false;
}

/// Judges the drawing of a file that this program has printed.
int judge_file(const char *path) {
    std::ifstream file(path);
    if (!file) {
        std::fprintf(stderr, "%s cannot be read\n", path);
        return EXIT_FAILURE;
    }
    sketch_lines lines;
    for (std::string line; std::getline(file, line) && line != "evaluate";)
        lines.push_back(line);
    const verdict found = judge(lines);
    if (found.result == NOT_JUDGED || !found.breach.empty()) {
        std::printf("%s: %s\n", found.breach.empty() ? "not judged" : found.breach.c_str(),
                    found.details.c_str());
        return EXIT_FAILURE;
    }
    std::puts(found.result == READS_SOLVED ? "ok: solved" : "ok: not solved");
    return EXIT_SUCCESS;
}

} // namespace

int main(int argc, char **argv) {
    if (argc == 2 && argv[1][0] != '-')
        return judge_file(argv[1]);
    const int exit_code = run_seeds({"sketch_judge", "figures", stated_figure, passes}, argc, argv);
    if (outcome_counts != decltype(outcome_counts){})
        std::printf(
            "# %lu read solved, %lu over-defined though consistent, %lu otherwise unsolved, %lu not judged\n",
            outcome_counts[READS_SOLVED], outcome_counts[READS_OVER_DEFINED], outcome_counts[READS_UNSOLVED],
            outcome_counts[NOT_JUDGED]);
    return exit_code;
}
