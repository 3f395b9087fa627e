/*
 * Turns the words of a sketch statement into vectors and figures, and numbers back into text. The
 * kind of figure decides which arguments are read, and the order of the reads is the order in
 * which a statement has to give them. Malformed Bezier chains and reported breaches leave as a
 * sketch_error.
 */
#include "tests/support/sketch_arguments.h"

#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_splines.h"
#include "tests/support/sketch_words.h"
#include "tests/support/track.h"

#include <cstdio>
#include <cstdlib>

namespace sketch_solver::test {

std::string text_of(const std::vector<double> &numbers, int digits) {
    std::string text;
    for (const double number : numbers) {
        // At 17 digits a number needs at most 25 characters: space, sign, digits, point and an
        // exponent such as e-308.
        char buffer[40];
        std::snprintf(buffer, sizeof buffer, " %.*g", digits, number + 0.0); // The sum has no negative zero.
        text += buffer;
    }
    return text;
}

double unit_of(const dimension &d) { return d.type == GRX_ANGLE ? degree : 1.0; }

vector2 take_vector(statement &next) {
    const double x = next.number();
    return {x, next.number()};
}

static figure take_bezier_chain(statement &next) {
    const auto at_number = [&next] {
        const std::string word = next.peek();
        char *end = nullptr;
        // strtod leaves `end` at the start when it reads no number, so a word like "closed" ends
        // the list.
        std::strtod(word.c_str(), &end);
        return end != word.c_str();
    };
    std::vector<vector2> control_points;
    while (at_number())
        control_points.push_back(take_vector(next));
    const bool closed = next.take("closed");
    // Neighbouring pieces share an end point: two open pieces take 7 points, remainder 1, and two
    // closed ones take 6. The lower bound also refuses an empty closed chain, whose remainder
    // would pass.
    if (control_points.size() < 3 || control_points.size() % 3 != (closed ? 0 : 1))
        throw sketch_error("a bezier takes three control points for each piece, and one more unless closed");
    return bezier_chain(std::move(control_points), closed);
}

figure take_figure(statement &next, geometry_type_code kind) {
    if (kind == GRX_PARAMETRIC)
        return take_bezier_chain(next);
    // An offset is given by its distance alone, so it returns before a position is read.
    if (figure offset{kind}; is_offset(offset)) {
        offset.offset = next.number();
        return offset;
    }
    if (kind == GRX_SPLINE)
        return take_spline(next);
    figure read{kind, take_vector(next)};
    if (kind == GRX_LINE || kind == GRX_ELLIPSE)
        read.direction = take_vector(next);
    if (kind == GRX_CIRCLE || kind == GRX_ELLIPSE)
        read.radius = next.number();
    if (kind == GRX_ELLIPSE)
        read.minor_radius = next.number();
    return read;
}

void throw_if_any(const std::string &breach) {
    if (!breach.empty())
        throw sketch_error(breach);
}

bool describes_dimension(const statement &next) {
    return next.keyword == "help" || next.keyword == "along" || next.keyword == "across";
}

} // namespace sketch_solver::test
