#pragma once

#include "engine/numeric/curves/moving_geometry.h"
#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/derivative_transfer.h"

#include <array>
#include <utility>

namespace sketch_solver {

/// The geometry of a row with the column of its parameter, if that can move, and the bound for its steps.
row_geometry geometry_of_row(numeric_cluster &cluster, const row_end &end, row_trust trust);

namespace row_detail {

inline constexpr std::size_t stride = geometry_vars::max_derivatives;

template <int Order, class Formula, std::size_t... Index>
auto evaluate(const Formula &formula, const row_end *ends, std::index_sequence<Index...>) {
    using number = jet<stride * sizeof...(Index), Order>;
    return number(formula(moving_geometry<number, Order>(ends[Index], stride * Index)...));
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
    } else {
        const auto row = evaluate<2>(formula, ends, each);
        const auto geometries = geometries_with_gradient(request, ends, trust, row, each);
        curvature_sum sum{*request.matrix, request.values, request.weight};
        for (std::size_t first = 0; first < Count; ++first) {
            sum.add_record_block(geometries[first], block_of(row, first, first));
            for (std::size_t second = first + 1; second < Count; ++second)
                sum.add_record_block(geometries[first], geometries[second], block_of(row, first, second));
        }
    }
}

} // namespace sketch_solver
