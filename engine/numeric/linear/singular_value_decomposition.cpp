#include "engine/numeric/linear/singular_value_decomposition.h"

#include "engine/base/resolution_context.h"
#include "engine/numeric/linear/dense_matrix.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// A singular value that needs more sweeps than this is taken not to converge.
constexpr int max_sweeps = 29;

double with_sign_of(double magnitude, double sign) { return sign >= 0.0 ? magnitude : -magnitude; }

/// A Householder reflection x -> x + factor (v . x) v. The vector v is kept by the caller.
struct reflection {
    double image = 0.0;  ///< the only element that is left of the vector it was made for
    double factor = 0.0; ///< 0 if there was nothing to reflect
};

/// Turns `vector` into the v of the reflection that leaves only its first element.
reflection make_reflection(double *vector, int count) {
    double scale = 0.0;
    for (int i = 0; i < count; ++i)
        scale += std::abs(vector[i]);
    if (scale == 0.0)
        return {};
    for (int i = 0; i < count; ++i)
        vector[i] /= scale;
    const double squares = dot_product(vector, vector, count);
    const double leading = vector[0];
    const double image = -with_sign_of(std::sqrt(squares), leading);
    vector[0] = leading - image;
    return {image * scale, 1.0 / (leading * image - squares)};
}

/// Reflects the last `count` elements of every row from `first_row` on.
void reflect_rows(dense_matrix &matrix, int first_row, const double *vector, int count, double factor) {
    if (factor == 0.0)
        return;
    for (int i = first_row; i < matrix.rows(); ++i) {
        double *tail = matrix.row(i) + (matrix.columns() - count);
        if (const double projection = dot_product(tail, vector, count); projection != 0.0)
            add_multiple(tail, factor * projection, vector, count);
    }
}

/// Turns two singular vectors in their plane, if the factor is being computed.
void rotate_rows(dense_matrix *vectors, int first_row, int second_row, double cosine, double sine) {
    if (!vectors)
        return;
    double *first = vectors->row(first_row);
    double *second = vectors->row(second_row);
    for (int i = 0, count = vectors->columns(); i < count; ++i) {
        const double from_first = first[i];
        const double from_second = second[i];
        first[i] = from_first * cosine + from_second * sine;
        second[i] = from_second * cosine - from_first * sine;
    }
}

/// The Golub-Reinsch algorithm. Matrix and factors are held transposed, so that every inner loop runs
/// along a row of storage.
class decomposition {
public:
    decomposition(const dense_matrix &matrix, dense_vector &singular_values, dense_matrix *left_vectors,
                  dense_matrix *right_vectors)
        : height(matrix.rows()), width(matrix.columns()), columns(matrix.transposed()),
          diagonal(singular_values), superdiagonal(width), left_factors(width), right_factors(width),
          left(left_vectors), right(right_vectors) {
        diagonal.resize(width);
        diagonal.zero();
    }

    bool run() {
        reduce_to_bidiagonal();
        if (right)
            accumulate_right_reflections();
        if (left)
            accumulate_left_reflections();
        for (int i = 0; i < width; ++i)
            norm = std::max(norm, std::abs(diagonal[i]) + std::abs(superdiagonal[i]));
        for (int last = width - 1; last >= 0; --last)
            if (!isolate_singular_value(last))
                return false;
        return std::all_of(diagonal.begin(), diagonal.end(),
                           [](double value) { return std::isfinite(value); });
    }

private:
    /// Each reflection's vector stays in the place of the elements that it has cleared.
    void reduce_to_bidiagonal() {
        dense_vector row(width);
        dense_vector projections(height);
        for (int step = 0; step < std::min(height, width); ++step) {
            clear_below_diagonal(step);
            if (step + 1 < width)
                clear_right_of_superdiagonal(step, row, projections);
        }
    }

    void clear_below_diagonal(int step) {
        double *vector = columns.row(step) + step;
        const reflection made = make_reflection(vector, height - step);
        diagonal[step] = made.image;
        left_factors[step] = made.factor;
        reflect_rows(columns, step + 1, vector, height - step, made.factor);
    }

    void clear_right_of_superdiagonal(int step, dense_vector &row, dense_vector &projections) {
        const int next = step + 1;
        for (int j = next; j < width; ++j)
            row[j] = columns(j, step);
        const reflection made = make_reflection(&row[next], width - next);
        superdiagonal[next] = made.image;
        right_factors[step] = made.factor;

        projections.zero();
        for (int j = next; j < width; ++j) {
            columns(j, step) = row[j];
            if (row[j] != 0.0)
                add_multiple(projections.data(), row[j], columns.row(j) + next, height - next);
        }
        for (int j = next; j < width; ++j)
            if (row[j] != 0.0)
                add_multiple(columns.row(j) + next, made.factor * row[j], projections.data(), height - next);
    }

    // Applied from the last to the first, a reflection meets only the block that the later ones filled.
    void accumulate_right_reflections() {
        right->reshape(width, width);
        right->set_identity();
        dense_vector vector(width);
        for (int step = std::min(height, width - 1) - 1; step >= 0; --step) {
            const int next = step + 1;
            for (int j = next; j < width; ++j)
                vector[j] = columns(j, step);
            reflect_rows(*right, next, &vector[next], width - next, right_factors[step]);
        }
    }

    void accumulate_left_reflections() {
        left->reshape(width, height);
        left->set_identity();
        for (int step = std::min(height, width) - 1; step >= 0; --step)
            reflect_rows(*left, step, columns.row(step) + step, height - step, left_factors[step]);
    }

    bool is_negligible(double value) const { return value == 0.0 || std::abs(value) < epsilon * norm; }

    /// Sweeps until the diagonal element `last` stands alone.
    bool isolate_singular_value(int last) {
        for (int sweeps = 0;; ++sweeps) {
            const int first = split_off_block(last);
            if (first == last)
                break;
            if (sweeps == max_sweeps)
                return false;
            sweep(first, last);
        }
        if (diagonal[last] < 0.0) {
            diagonal[last] = -diagonal[last];
            for (int i = 0; right && i < width; ++i)
                (*right)(last, i) = -(*right)(last, i);
        }
        return true;
    }

    /// Answers where the block that ends at `last` begins.
    int split_off_block(int last) {
        int first = last;
        for (; first > 0 && !is_negligible(superdiagonal[first]); --first) {
            if (is_negligible(diagonal[first - 1])) {
                cancel_superdiagonal(first, last);
                break;
            }
        }
        return first;
    }

    /// Beside a vanishing diagonal element the superdiagonal one can be rotated out of the matrix.
    void cancel_superdiagonal(int first, int last) {
        double cosine = 0.0;
        double sine = 1.0;
        for (int i = first; i <= last; ++i) {
            const double bulge = sine * superdiagonal[i];
            superdiagonal[i] *= cosine;
            if (is_negligible(bulge))
                break;
            const double length = hypot_safe(bulge, diagonal[i]);
            cosine = diagonal[i] / length;
            sine = -bulge / length;
            diagonal[i] = length;
            rotate_rows(left, first - 1, i, cosine, sine);
        }
    }

    /// The first diagonal element, shifted by the eigenvalue of the trailing 2 x 2 block.
    double shifted_start(int first, int last) const {
        const double start = diagonal[first];
        const double before = diagonal[last - 1];
        const double end = diagonal[last];
        const double above_before = superdiagonal[last - 1];
        const double above_end = superdiagonal[last];
        const double slope =
            ((before - end) * (before + end) + (above_before - above_end) * (above_before + above_end)) /
            (2.0 * above_end * before);
        const double root = slope + with_sign_of(hypot_safe(slope, 1.0), slope);
        return ((start - end) * (start + end) + above_end * (before / root - above_end)) / start;
    }

    /// One implicit QR step: rotations from the right and from the left chase a bulge down the block.
    void sweep(int first, int last) {
        double leading = shifted_start(first, last);
        double pivot = diagonal[first];
        double cosine = 1.0;
        double sine = 1.0;
        for (int i = first; i < last; ++i) {
            const int next = i + 1;
            double bulge = sine * superdiagonal[next];
            double above = cosine * superdiagonal[next];
            double below = diagonal[next];

            superdiagonal[i] = aim_rotation(leading, bulge, cosine, sine);
            leading = pivot * cosine + above * sine;
            above = above * cosine - pivot * sine;
            bulge = below * sine;
            below *= cosine;
            rotate_rows(right, i, next, cosine, sine);

            diagonal[i] = aim_rotation(leading, bulge, cosine, sine);
            leading = cosine * above + sine * below;
            pivot = cosine * below - sine * above;
            rotate_rows(left, i, next, cosine, sine);
        }
        superdiagonal[first] = 0.0;
        superdiagonal[last] = leading;
        diagonal[last] = pivot;
    }

    /// Sets the rotation that turns (x, y) onto the x axis and answers the length. For the zero vector any
    /// rotation will do, and the previous one stays.
    static double aim_rotation(double x, double y, double &cosine, double &sine) {
        const double length = hypot_safe(x, y);
        if (length != 0.0) {
            cosine = x / length;
            sine = y / length;
        }
        return length;
    }

    const int height;
    const int width;
    dense_matrix columns; ///< row j is column j of the matrix
    dense_vector &diagonal;
    dense_vector superdiagonal; ///< element i stands above diagonal element i; element 0 is always 0
    dense_vector left_factors;
    dense_vector right_factors;
    dense_matrix *left;
    dense_matrix *right;
    double norm = 0.0;
};

} // namespace

bool svd_decompose(const dense_matrix &matrix, dense_vector &singular_values, dense_matrix *left_vectors,
                   dense_matrix *right_vectors) {
    return decomposition(matrix, singular_values, left_vectors, right_vectors).run();
}

void svd_back_substitute(const dense_matrix &left_vectors, const dense_vector &singular_values,
                         const dense_matrix &right_vectors, const dense_vector &right_hand_side,
                         dense_vector &solution) {
    const int count = singular_values.length();
    assert(right_hand_side.length() >= left_vectors.columns() && solution.length() >= count);
    std::fill_n(solution.begin(), count, 0.0);
    for (int j = 0; j < count; ++j) {
        if (singular_values[j] == 0.0)
            continue;
        const double share = dot_product(left_vectors.row(j), right_hand_side.data(), left_vectors.columns());
        add_multiple(solution.data(), -share / singular_values[j], right_vectors.row(j), count);
    }
}

double hypot_safe(double x, double y) {
    const double larger = std::max(std::abs(x), std::abs(y));
    if (larger == 0.0)
        return 0.0;
    const double ratio = std::min(std::abs(x), std::abs(y)) / larger;
    return larger * std::sqrt(1.0 + ratio * ratio);
}

} // namespace sketch_solver
