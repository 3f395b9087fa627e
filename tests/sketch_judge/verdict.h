#pragma once

#include <string>
#include <vector>

namespace sketch_solver::test {

enum outcome : int {
    READS_SOLVED,
    READS_OVER_DEFINED, ///< It does state something twice, and no rule has seen through it.
    READS_UNSOLVED,     ///< For another reason that the engine may have: a double root, loose neighbours.
    NOT_JUDGED,         ///< It cannot be read, or our own equations have no solution near the drawing.
    OUTCOME_COUNT,
};

struct verdict {
    outcome result = NOT_JUDGED;
    /// Empty when the engine has kept its promises; else one word for the kind of breach, and a sentence.
    std::string breach, details;
    /// The statements after the drawing that have led to the breach.
    std::vector<std::string> actions;
};

/// Solves the sketch that the lines draw, and judges the engine by equations of our own.
verdict judge(const std::vector<std::string> &drawing_lines);

} // namespace sketch_solver::test
