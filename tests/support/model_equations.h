#pragma once

// A model in the tests' own terms, to be measured with formulas that know nothing of the library.

#include "model/QEBQZModel.h"
#include "tests/support/jacobian.h"

#include <string>

namespace sketch_solver::testing_host {

std::vector<QEBQZElementH> members_of(const QEBQZWorkSetH &work_set,
                                      const QEBQZType &kind = QEBQZElement_Type);
bool is_kind(const QEBQZObjectH &object, const QEBQZType &type);
test::figure figure_of(const QEBQZElementH &geometry);
/// By how much a driving constraint is missed; NaN when that cannot be measured.
double miss_of(const QEBQZConstraintH &constraint);
/// All that takes part in the solve, an element a line.
std::string describe(const QEBQZModelH &model);

/// What takes part in the solve of a model, as it stands at the construction.
class model_equations {
public:
    explicit model_equations(const QEBQZModelH &model);
    model_equations(const model_equations &) = delete;

    /// Empty when a constraint has no formula, or is not met.
    std::optional<test::sketch_equations> solved_system() const;
    /// The solution nearest to the drawing when the geometry with this index is held at `place`.
    std::optional<test::configuration> solution_with(std::size_t index, const test::figure &place) const;
    /// Where the same geometries stand now.
    test::configuration present() const;

    /// The geometries, in the order of a configuration.
    const std::vector<QEBQZElementH> &elements() const { return elements_; }
    bool is_fixed(std::size_t index) const { return geometries_[index].fixed_at.has_value(); }

private:
    test::geometry *geometry_of(const QEBQZElementH &element);
    void add(const QEBQZConstraintH &constraint);

    std::vector<QEBQZElementH> elements_;
    std::deque<test::geometry> geometries_;
    std::deque<test::dimension> dimensions_;
    bool is_complete_ = true;
};

} // namespace sketch_solver::testing_host
