/*
 * Tables that pair the words of sketch files with engine codes, and two searches that work on any
 * of them. Reading goes from word to code through `find_word`, which may fail, and writing from
 * code to word through `word_for`, which may not. Since both go through the same rows, a word
 * added to a table is known in both directions.
 */
#pragma once

// The words of the sketch format that stand for codes of the engine.

#include "engine/base/operation_codes.h"
#include "engine/base/type_codes.h"

#include <algorithm>
#include <array>
#include <numbers>
#include <string_view>

namespace sketch_solver::test {

/// Sketch files give angles in degrees.
inline constexpr double degree = std::numbers::pi / 180.0;

template <class Code>
struct coded_word {
    std::string_view word;
    Code code;
};

// `geometry_count` says how many geometries belong to a dimension of this type.
struct dimension_word {
    std::string_view word;
    dimension_type_code code;
    int geometry_count;
};

// Two codes share the word `offset`. `find_word` stops at the first row and gives
// GRX_OFFSET_OF_CURVE, while `word_for` finds the word for either code.
inline constexpr std::array<coded_word<geometry_type_code>, 8> geometry_words{
    {{"point", GRX_POINT},
     {"line", GRX_LINE},
     {"circle", GRX_CIRCLE},
     {"ellipse", GRX_ELLIPSE},
     {"bezier", GRX_PARAMETRIC},
     {"spline", GRX_SPLINE},
     {"offset", GRX_OFFSET_OF_CURVE},
     {"offset", GRX_OFFSET_OF_ELLIPSE}}};

inline constexpr std::array<coded_word<solve_mode>, 4> mode_words{
    {{"standard", GRX_STANDARD_SOLVE},
     {"minimum_move", GRX_MINIMUM_MOVE_SOLVE},
     {"relaxation", GRX_RELAXATION_SOLVE},
     {"weighted", GRX_WEIGHTED_STANDARD_SOLVE}}};

// The array size must match the number of rows: a larger one would compile and leave entries with
// an empty word at the end. GRX_EQUAL_PARAMETER is absent, and `dimension_text` writes it
// separately.
inline constexpr std::array<dimension_word, 18> dimension_words{{
    {"distance", GRX_DISTANCE, 2},
    {"angle", GRX_ANGLE, 2},
    {"parallel", GRX_PARALLEL, 2},
    {"perpendicular", GRX_PERPENDICULAR, 2},
    {"coincident", GRX_COINCIDENT, 2},
    {"concentric", GRX_CONCENTRIC, 2},
    {"tangent", GRX_TANGENT, 2},
    {"normal", GRX_NORMAL, 2},
    {"dependence", GRX_DEPENDENCE, 2},
    {"identical", GRX_IDENTICAL, 2},
    {"equal_radius", GRX_EQUAL_RADIUS, 2},
    {"radius", GRX_RADIUS, 1},
    {"major_radius", GRX_MAJOR_RADIUS, 1},
    {"minor_radius", GRX_MINOR_RADIUS, 1},
    {"symmetric", GRX_SYMMETRIC, 3},
    {"patterned", GRX_PATTERNED, 3},
    {"midpoint", GRX_MIDPOINT, 3},
    {"equal_distance", GRX_EQUAL_DISTANCE, 4},
}};

/// Null when the table has no such word.
template <class Entry, std::size_t Count>
const Entry *find_word(const std::array<Entry, Count> &table, std::string_view word) {
    const auto found = std::ranges::find(table, word, &Entry::word);
    // The result points into the table itself, which must live at least as long.
    return found == table.end() ? nullptr : &*found;
}

/// The table must have the code.
template <class Entry, std::size_t Count>
std::string_view word_for(const std::array<Entry, Count> &table, decltype(Entry::code) code) {
    return std::ranges::find(table, code, &Entry::code)->word;
}

} // namespace sketch_solver::test
