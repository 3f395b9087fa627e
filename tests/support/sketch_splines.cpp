/*
 * Builds, evaluates, checks and writes down splines for the test drawings. A statement or a figure
 * becomes a `curve_record`, whose arrays are handed to the engine, and `enquired_spline` reads the
 * resulting curve back into the application's copy. `spline_track` evaluates that copy by the
 * definition of B-splines, piece by piece, without asking the engine. `spline_breach` relies on
 * both: it compares the copy with a fresh enquiry, and then the evaluated curve or its control
 * points with the points named in the recipe.
 */
#include "tests/support/sketch_splines.h"

#include "tests/support/sketch_arguments.h"
#include "tests/support/sketch_runner.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace sketch_solver::test {
namespace {

/// Derivative `order` of B-spline function `i`, on the piece that begins at knot `span`, by the recursion
/// that defines it.
double basis_function(const std::vector<double> &knots, int span, int i, int degree, int order, double t) {
    // Function `i` is nonzero only on the pieces from knot `i` to knot `i + degree + 1`, and a
    // polynomial has no derivative beyond its degree. At degree 0 only `i == span` gets past this
    // line. The piece is chosen by `span` and not by `t`, so at a knot the caller decides which
    // side is meant.
    if (i > span || i + degree < span || order > degree)
        return 0.0;
    if (degree == 0)
        return 1.0;
    const auto term = [&](int j, double factor) {
        const double width = knots[j + degree] - knots[j];
        // Repeated knots give a width of zero; the recursion counts such a quotient as 0, which
        // also avoids a division by zero.
        return width > 0.0
                   ? factor / width * basis_function(knots, span, j, degree - 1, std::max(order - 1, 0), t)
                   : 0.0;
    };
    // Each derivative lowers the degree by one and brings the old degree in as a factor. Without a
    // derivative, the two neighbours of lower degree are blended by the distance of `t` from the
    // ends of their supports.
    return order > 0 ? term(i, degree) - term(i + 1, degree)
                     : term(i, t - knots[i]) + term(i + 1, knots[i + degree + 1] - t);
}

/// One piece of a spline as a quotient of polynomials, which are quick enough for dense sampling.
struct spline_piece {
    // Expands numerator and denominator around the first knot of the piece: coefficient k is the
    // k-th derivative there divided by k!. The initialiser of `middle` reads `start`, which must
    // therefore stay declared before it.
    spline_piece(const figure &spline, int span)
        : start(spline.knots[span]), middle(0.5 * (start + spline.knots[span + 1])) {
        double factorial = 1.0;
        // The increment raises `order` first and then multiplies, so `factorial` runs through 1,
        // 1, 2, 6 for the orders 0 to 3.
        for (int order = 0; order <= spline.degree; factorial *= ++order) {
            auto &[place, weight] = coefficients.emplace_back();
            // On this piece just these `degree + 1` control points have any influence.
            for (int i = span - spline.degree; i <= span; ++i) {
                // A spline without weights has 1 everywhere. Its denominator is then constantly 1,
                // and the quotient below leaves the polynomial as it is.
                const double share = basis_function(spline.knots, span, i, spline.degree, order, start) *
                                     (spline.weights.empty() ? 1.0 : spline.weights[i]) / factorial;
                place += share * spline.control_points[i];
                weight += share;
            }
        }
    }

    track_point at(double t) const {
        const double u = t - start;
        track_point sum;
        double weight = 0.0, slope = 0.0, bend = 0.0;
        // Horner's scheme from the highest power down, carrying the first and second derivative
        // along. Each line needs the values of the previous round, so the second derivative is
        // updated before the first, and the first before the value.
        for (auto term = coefficients.rbegin(); term != coefficients.rend(); ++term) {
            sum = {u * sum.point + term->first, u * sum.first + sum.point, u * sum.second + 2.0 * sum.first};
            bend = u * bend + 2.0 * slope;
            slope = u * slope + weight;
            weight = u * weight + term->second;
        }
        const double share = 1.0 / weight;
        // The quotient rule, solved for the derivatives of the curve: C' = (A' - w'C) / w, and in
        // the next line C'' = (A'' - 2w'C' - w''C) / w. Each needs the result before it.
        const vector2 point = share * sum.point, first = share * (sum.first - slope * point);
        return {point, first, share * (sum.second - 2.0 * slope * first - bend * point), t > middle};
    }

    double start, middle;
    std::vector<std::pair<vector2, double>> coefficients;
};

// It is enough that the word begins like a number; `take_vector` then has to read it. Behind the
// last argument `peek` gives an empty word, from which `strtod` takes nothing, and so the answer
// is false.
bool stands_at_number(const statement &next) {
    const std::string word = next.peek();
    char *end = nullptr;
    std::strtod(word.c_str(), &end);
    return end != word.c_str();
}

/// The arrays of a record that gives the curve of `drawn` by its control points.
struct curve_record {
    // `data` points into the vectors of this same record. A copied record would still point into
    // the arrays of the first one, and the record has to live until the engine call that uses it
    // returns.
    explicit curve_record(const figure &drawn) : knots(drawn.knots), weights(drawn.weights) {
        for (const vector2 point : drawn.control_points)
            coordinates.insert(coordinates.end(), {point.x, point.y});
        // The mask tells the engine which fields count. Weights are announced only if there are
        // some, in step with `rationality` below.
        data.data_mask = GRX_BS_PERIODICITY | GRX_BS_RATIONALITY | GRX_BS_DEGREE | GRX_BS_KNOT_VECTOR |
                         GRX_BS_CP_N | GRX_BS_CP_VECTORS | (weights.empty() ? 0 : GRX_BS_CP_WEIGHTS);
        data.periodicity = drawn.closed;
        data.rationality = !weights.empty();
        data.degree = drawn.degree;
        data.knot_vector = knots.data();
        data.cp_n = static_cast<int>(drawn.control_points.size());
        data.cp_vectors = coordinates.data();
        data.cp_weights = weights.data();
    }

    std::vector<double> knots, weights, coordinates;
    spline_data data;
};

} // namespace

figure uniform_spline(int degree, std::vector<vector2> control_points) {
    figure spline{GRX_SPLINE};
    const int count = static_cast<int>(control_points.size());
    // Gives `count + degree + 1` knots. With degree 2 and 4 control points they are 0 0 0 1 2 2 2,
    // so the curve runs from 0 to 2 in two pieces.
    for (int i = 0; i <= count + degree; ++i)
        spline.knots.push_back(std::max(std::min(i, count) - degree, 0));
    if (count > 0) {
        spline.position = control_points.front();
        spline.direction = control_points.back() - control_points.front();
    }
    spline.degree = degree;
    spline.control_points = std::move(control_points);
    return spline;
}

figure take_spline(statement &next) {
    const int degree = next.integer();
    std::vector<vector2> control_points;
    while (stands_at_number(next))
        control_points.push_back(take_vector(next));
    return uniform_spline(degree, std::move(control_points));
}

track spline_track(const figure &spline) {
    const int count = static_cast<int>(spline.control_points.size());
    // Too few control points make no piece at all. A track that stays at one default point spares
    // callers a special case.
    if (spline.degree < 1 || count <= spline.degree)
        return {0.0, 1.0, false, [](double) { return track_point{}; }};
    const double lower = spline.knots[spline.degree], upper = spline.knots[count];
    std::vector<spline_piece> pieces;
    // Repeated knots enclose empty spans, which would add pieces without length.
    for (int span = spline.degree; span < count; ++span)
        if (spline.knots[span] < spline.knots[span + 1])
            pieces.emplace_back(spline, span);
    // The pieces are copied into the function, so the track may outlive the figure that it was
    // made from.
    track path{lower, upper, spline.closed, [=, closed = spline.closed](double t) {
                   // Brings any parameter into the range from `lower` up to but not including
                   // `upper`: over 0 to 4, -1 becomes 3, and 4 becomes 0.
                   if (closed)
                       t -= (upper - lower) * std::floor((t - lower) / (upper - lower));
                   const spline_piece *piece = pieces.data();
                   // At a joint, the end of the piece before it.
                   while (piece != &pieces.back() && piece[1].start < t)
                       ++piece;
                   return piece->at(t);
               }};
    // An inner knot that stands `degree` times leaves the curve merely continuous there, so that
    // it may have a corner. At degree 1 that holds for every inner knot.
    for (int i = spline.degree + 1; i + spline.degree <= count; ++i)
        if (spline.knots[i] == spline.knots[i + spline.degree - 1])
            path.joints.push_back(spline.knots[i]);
    return path;
}

figure enquired_spline(const geometry &held, const dimension_system &engine) {
    // Asks for the sizes first, because the engine writes the arrays of the second enquiry into
    // memory that the caller provides.
    spline_data sizes{.data_mask = GRX_BS_DEGREE | GRX_BS_CP_N | GRX_BS_PERIODICITY | GRX_BS_RATIONALITY};
    engine.enquire_spline(held.handle, &sizes);
    figure spline = uniform_spline(sizes.degree, std::vector<vector2>(sizes.cp_n));
    spline.closed = sizes.periodicity == GRX_BS_PERIODICITY_PER;
    spline.weights.resize(sizes.rationality == GRX_BS_RATIONALITY_RAT ? sizes.cp_n : 0);

    // Serves as a buffer here: the placeholder spline gives each array its length, the mask of the
    // record asks for all of them, and the engine overwrites the contents.
    curve_record record(spline);
    engine.enquire_spline(held.handle, &record.data);
    spline.knots = record.knots;
    spline.weights = record.weights;
    for (int i = 0; i < sizes.cp_n; ++i)
        spline.control_points[i] = {record.coordinates[2 * i], record.coordinates[2 * i + 1]};
    spline.position = spline.control_points.front();
    const track path = spline_track(spline);
    const vector2 chord = spline.control_points.back() - spline.position;
    // A closed curve, or one whose ends coincide, has no useful chord, and so the derivative at
    // its start gives the direction.
    spline.direction = !spline.closed && chord.length() > 1e-15 ? chord : path.at(path.lower).first;
    return spline;
}

void read_spline(geometry &spline, const dimension_system &engine) {
    static_cast<figure &>(spline) = enquired_spline(spline, engine);
}

std::string spline_breach(const geometry &spline, const dimension_system &engine, double tolerance) {
    const figure held = enquired_spline(spline, engine);
    for (std::size_t i = 0; i < held.control_points.size(); ++i)
        if (!((held.control_points[i] - spline.control_points[i]).length() <= tolerance))
            return spline.name + " has changed, and the application was not told";

    const spline_recipe &recipe = spline.recipe;
    std::vector<int> statuses(recipe.points.size());
    spline_data conditions{.data_mask = GRX_BS_INTERP_D_STATUSES, .interp_d_statuses = statuses.data()};
    // Only a spline that passes through its points has interpolation conditions to ask about.
    if (recipe.passes_through)
        engine.enquire_spline(spline.handle, &conditions);
    const g_status_code status = engine.status_g(spline.handle);
    // Control points are held to the recipe's points only while the spline is free to change
    // shape, belongs to no set, and is reported as well defined or under-defined.
    const bool follows = !recipe.passes_through && recipe.rigidity != GRX_BS_RIGIDITY_RIGID && !spline.set &&
                         (status == G_WELL_DEFINED || status == G_UNDER_DEFINED);
    const track path = spline_track(spline);
    for (std::size_t i = 0; i < recipe.points.size(); ++i) {
        if (!follows && statuses[i] != D_SOLVED)
            continue;
        // `add_spline` gives interpolated point i the parameter i, so the curve must be at point 3
        // when the parameter is 3.
        const vector2 place = follows ? spline.control_points[i] : path.at(static_cast<double>(i)).point;
        if (!((place - recipe.points[i]->position).length() <= tolerance))
            return spline.name + " is reported solved and has left " + recipe.points[i]->name;
    }
    return {};
}

std::string spline_statement(const geometry &spline) {
    const spline_recipe &recipe = spline.recipe;
    std::string text = (recipe.passes_through ? "spline_through " : "spline ") + spline.name;
    // Named points supply the shape when the statement is read again, so beside them only the
    // degree is written. Otherwise the numbers of the figure are needed.
    text += text_of(recipe.points.empty() ? spline.numbers() : std::vector<double>(1, spline.degree),
                    exact_digits);
    for (const geometry *point : recipe.points)
        text += ' ' + point->name;
    if (recipe.rigidity != GRX_BS_RIGIDITY_FLEXIBLE)
        text += recipe.rigidity == GRX_BS_RIGIDITY_RIGID ? " rigid" : " scalable";
    return text;
}

std::vector<double> printed_spline_numbers(const figure &spline) {
    std::vector<double> all = spline.numbers();
    // Position 1 is directly behind the degree.
    all.insert(all.begin() + 1, static_cast<double>(spline.control_points.size()));
    all.insert(all.end(), spline.knots.begin(), spline.knots.end());
    return all;
}

geometry &sketch::add_spline(const figure &drawn, const spline_recipe &recipe, std::string name) {
    std::vector<g_node *> handles;
    std::vector<vector2> places;
    for (const geometry *point : recipe.points) {
        handles.push_back(point->handle);
        places.push_back(point->position);
    }
    std::vector<double> parameters(handles.size() + 1);
    // Parameters 0, 1, 2 and so on, in the order of the points; `spline_breach` evaluates the
    // curve at the same values.
    std::iota(parameters.begin(), parameters.end(), 0.0);

    // A recipe with points comes without drawn control points, and the places of the points then
    // stand in for them.
    curve_record record(drawn.control_points.empty() ? uniform_spline(drawn.degree, places) : drawn);
    spline_data &data = record.data;
    data.rigidity = recipe.rigidity;
    // Both fields share one array of handles; the mask below settles which of them the engine is
    // to use.
    data.cp_g_nodes = data.interp_g_nodes = handles.data();
    data.interp_n = static_cast<int>(handles.size());
    data.interp_parameters = parameters.data();
    if (recipe.passes_through)
        data.data_mask = GRX_BS_PERIODICITY | GRX_BS_DEGREE | GRX_BS_INTERP_N | GRX_BS_INTERP_G_NODES |
                         GRX_BS_INTERP_PARAMETERS;
    else if (!handles.empty())
        data.data_mask ^= GRX_BS_CP_VECTORS | GRX_BS_CP_G_NODES;
    data.data_mask |= GRX_BS_RIGIDITY;

    geometry &added = add_spline(data, std::move(name));
    added.recipe = recipe;
    return added;
}

geometry &sketch::add_spline(spline_data &data, std::string name, int *status) {
    // The entry is made before the engine is asked, because its address goes along with the call.
    // If the engine returns no handle the entry stays in the list, marked as erased.
    geometry &added = geometries_.emplace_back();
    added.kind = GRX_SPLINE;
    // The new entry is already counted: the third geometry, left without a name, is called g3.
    added.name = name.empty() ? "g" + std::to_string(geometries_.size()) : std::move(name);
    added.handle = engine_->add_spline_g(&added, &data, status);
    added.erased = !added.handle;
    if (added.handle)
        read_spline(added, *engine_);
    return added;
}

void sketch::redraw_spline(geometry &changed, const figure &drawn) {
    curve_record record(drawn);
    // A spline that hangs on named points passes no curve of its own. In either case the copy is
    // then read back from the engine and not taken from `drawn`.
    engine_->update_spline(changed.handle, changed.recipe.points.empty() ? &record.data : nullptr);
    if (!changed.erased)
        read_spline(changed, *engine_);
}

bool sketch_runner::add_spline(statement &next) {
    const std::string name = next.word();
    const figure drawn = take_spline(next);
    spline_recipe recipe{.passes_through = next.keyword == "spline_through"};
    // Names are taken for as long as they are known to the drawing, and only then come the words
    // `rigid` and `scalable`.
    while (names_.contains(next.peek()))
        recipe.points.push_back(&take_geometry(next));
    // The shape comes either from numbers or from named points, and `spline_through` accepts
    // nothing but names.
    if (!drawn.control_points.empty() && (recipe.passes_through || !recipe.points.empty()))
        throw sketch_error("this spline takes names of points only");
    if (next.take("rigid"))
        recipe.rigidity = GRX_BS_RIGIDITY_RIGID;
    else if (next.take("scalable"))
        recipe.rigidity = GRX_BS_RIGIDITY_SCALABLE;
    return declare_geometry(drawing().add_spline(drawn, recipe, name), next);
}

} // namespace sketch_solver::test
