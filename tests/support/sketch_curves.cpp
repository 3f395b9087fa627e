/*
 * Answers the engine's questions about piecewise Bezier curves through the functions that
 * serve_parametric_curves puts into the table. Curves and dimensions arrive as void pointers and
 * are cast back unchecked, so they must have been handed over as geometry and dimension. The
 * parameter runs from 0 to the number of pieces, and piece k covers k to k + 1.
 */
#include "tests/support/sketch_curves.h"

#include "tests/support/track.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver::test {

namespace {

geometry &curve_of(void *g) { return *static_cast<geometry *>(g); }

// A null output is one that the caller does not want.
void write_wanted(const track_point &at, vector2 *point, vector2 *first, vector2 *second) {
    for (const auto &[output, value] :
         {std::pair(point, at.point), std::pair(first, at.first), std::pair(second, at.second)})
        if (output)
            *output = value;
}

void evaluate(vector2 *point, vector2 *first, vector2 *second, void *g, double t) {
    geometry &chain = curve_of(g);
    ++chain.evaluator_calls;
    // With three pieces, t = 2.4 is piece 2 at 0.4, and t = 3 is held to piece 2 at 1.0. A t below
    // 0 extends the first piece. Limiting t before the cast keeps a huge one from overflowing the
    // int.
    const int piece = t >= 1.0 ? static_cast<int>(std::min<double>(t, piece_count(chain) - 1)) : 0;
    write_wanted(bezier_piece(chain, piece, t - piece), point, first, second);
}

void evaluate_at_joint(double *t, vector2 *point, vector2 *first, vector2 *second, void *g, int index,
                       discontinuity_side side) {
    const geometry &chain = curve_of(g);
    const int pieces = piece_count(chain);
    // The index counts from one.
    const int joint = static_cast<int>(track_of(chain).joints.at(index - 1));
    if (t)
        *t = joint;
    // The lower side is the end of the piece before: at joint 0 of three closed pieces that is (0
    // + 3 - 1) % 3 = 2.
    write_wanted(side == GRX_DS_UPPER ? bezier_piece(chain, joint, 0.0)
                                      : bezier_piece(chain, (joint + pieces - 1) % pieces, 1.0),
                 point, first, second);
}

} // namespace

bool takes_help_parameter(const figure &f) {
    return f.kind == GRX_OFFSET_OF_CURVE || f.kind == GRX_PARAMETRIC || f.kind == GRX_SPLINE;
}

double help_parameter(const dimension &d, const geometry &curve) {
    // Help is matched by the address of the curve, so a copy of the curve finds none.
    if (const auto given = std::ranges::find(d.help, &curve, &help_point::on); given != d.help.end())
        return given->parameter;
    const track path = track_of(curve);
    return 0.5 * (path.lower + path.upper);
}

void set_help_parameter(dimension &d, const geometry &curve, double parameter) {
    auto given = std::ranges::find(d.help, &curve, &help_point::on);
    // Inserting may move the stored help, so the iterator is replaced by the one that insert
    // returns.
    if (given == d.help.end())
        given = d.help.insert(given, {&curve, {}});
    given->parameter = parameter;
}

void serve_parametric_curves(frustum_functions &table) {
    table.parametric_limits = [](double *upper, double *lower, void *g) -> int {
        *lower = 0.0;
        *upper = piece_count(curve_of(g));
        return !curve_of(g).closed;
    };
    table.parametric_period = [](void *g) -> double { return piece_count(curve_of(g)); };
    table.parametric_direction = [](vector2 *direction, void *g) { *direction = curve_of(g).direction; };
    table.parametric_evaluator = evaluate;
    table.parametric_n_discons = [](void *g) {
        return static_cast<int>(track_of(curve_of(g)).joints.size());
    };
    table.parametric_discon_data = evaluate_at_joint;
    table.dimension_parameter = [](void *d, void *g) {
        return help_parameter(*static_cast<dimension *>(d), curve_of(g));
    };
}

} // namespace sketch_solver::test
