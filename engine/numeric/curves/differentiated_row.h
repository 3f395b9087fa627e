#pragma once

#include "engine/numeric/curves/moving_geometry.h"
#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/derivative_transfer.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

namespace sketch_solver {

/// The geometry of a row with the column of its parameter, if that can move, and the bound for its steps.
row_geometry geometry_of_row(numeric_cluster &cluster, const row_end &end, row_trust trust);

/// Whether `curve` is a spline that follows its control points, or an offset of one. A row that measures it
/// at one parameter changes with the few control points that reach there.
bool follows_control_points(const g_node &curve);
/// Adds these changes to a row of the Jacobian. `slopes` says how the row changes with the point and the
/// derivatives of the spline at `t`.
void add_control_point_slopes(const row_request &request, const g_node &curve, double t,
                              std::span<const vector2> slopes);

namespace row_detail {

inline constexpr std::size_t stride = geometry_vars::max_derivatives;

template <int Order, class Formula, std::size_t... Index>
auto evaluate(const Formula &formula, const row_end *ends, std::index_sequence<Index...>) {
    using number = jet<stride * sizeof...(Index), Order>;
    return number(formula(moving_geometry<number, Order>(ends[Index], stride * Index)...));
}

inline bool is_bent(const row_end &end) { return end.parameter && follows_control_points(*end.node); }

template <class Formula, std::size_t... Index>
void add_slopes_by_bending(const row_request &request, const Formula &formula, const row_end *ends,
                           std::index_sequence<Index...>) {
    using number = jet<bending_variables * sizeof...(Index), 1>;
    using bending_geometry = moving_geometry<number, 0, row_variation::bending>;
    const number row(formula(bending_geometry(ends[Index], bending_variables * Index)...));
    for (std::size_t index = 0; index < sizeof...(Index); ++index) {
        const auto slope = [&row, first = bending_variables * index](std::size_t i) {
            return vector2{row.derivative(first + i), row.derivative(first + i + 1)};
        };
        if (is_bent(ends[index]))
            add_control_point_slopes(request, *ends[index].node, ends[index].parameter->value,
                                     std::array{slope(0), slope(2)});
    }
}

template <class Number, std::size_t... Index>
auto geometries_with_gradient(const row_request &request, const row_end *ends, row_trust trust,
                              const Number &row, std::index_sequence<Index...>) {
    std::array geometries{geometry_of_row(request.cluster, ends[Index], trust)...};
    for (std::size_t end = 0; end < geometries.size(); ++end)
        for (std::size_t i = 0; i < stride; ++i)
            geometries[end].derivative[i] = row.derivative(stride * end + i);
    return geometries;
}

template <class Number>
derivative_block block_of(const Number &row, std::size_t first_end, std::size_t second_end) {
    derivative_block block;
    for (std::size_t i = 0; i < stride; ++i)
        for (std::size_t j = 0; j < stride; ++j)
            block[i][j] = row.second_derivative(stride * first_end + i, stride * second_end + j);
    return block;
}

} // namespace row_detail

/// Answers the request for the row whose residual is `formula` of one `moving_geometry` for each of the ends.
template <std::size_t Count, class Formula>
void differentiate_row(const row_request &request, const row_end (&ends)[Count], const Formula &formula,
                       row_trust trust = row_trust::small_turns) {
    using namespace row_detail;
    constexpr std::make_index_sequence<Count> each;
    if (request.order == 0) {
        request.set_residual(evaluate<0>(formula, ends, each).value);
    } else if (request.order == 1) {
        const auto row = evaluate<1>(formula, ends, each);
        for (const row_geometry &geometry : geometries_with_gradient(request, ends, trust, row, each))
            add_record_row(*request.matrix, request.values, request.row, geometry);
        if (std::ranges::any_of(ends, is_bent))
            add_slopes_by_bending(request, formula, ends, each);
    } else {
        const auto row = evaluate<2>(formula, ends, each);
        const auto geometries = geometries_with_gradient(request, ends, trust, row, each);
        curvature_sum sum{*request.matrix, request.values, request.weight};
        for (std::size_t first = 0; first < Count; ++first) {
            sum.add_record_block(geometries[first], block_of(row, first, first));
            sum.add_arc(geometries[first]);
            for (std::size_t second = first + 1; second < Count; ++second)
                sum.add_record_block(geometries[first], geometries[second], block_of(row, first, second));
        }
    }
}

} // namespace sketch_solver
