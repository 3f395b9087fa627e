/*
 * Journals a spline drawn through two named points and checks both forms in which t.jou shows it:
 * the call with its arguments, and the numbered records of a snapshot. The journal is opened after
 * the points exist but before the spline is added, and the sketch is closed before the file is
 * read. The file is then read twice, by lines for the call and as one text for the records.
 */
#include "tests/journal/journal_fixture.h"

#include "tests/support/sketch_splines.h"

namespace sketch_solver::test {
namespace {

using spline_journal = journal_fixture;

TEST_F(spline_journal, shows_the_record_in_calls_and_the_conditions_in_snapshots) {
    sketch drawing;
    geometry &a = name(drawing.point({0, 0}), "A"), &b = name(drawing.point({4, 2}), "B");
    drawing.engine().journal_by_name("t.jou", ~0, 0);
    drawing.add_spline(uniform_spline(1, {}), {.points = {&a, &b}, .passes_through = true});
    drawing.engine().evaluate();
    drawing.close();

    std::string calls;
    for (const std::string &line : journal_lines("t.jou"))
        calls += line + '\n';
    EXPECT_NE(calls.find("GRX_BS_RIGIDITY_FLEXIBLE GRX_BS_PERIODICITY_NON_PER 1 2 [ %a %b ] [ 0"),
              std::string::npos)
        << calls;

    const std::string text = contents("t.jou");
    std::size_t at = 0;
    // Each search starts at the last match, so the texts must come in this order; the assertion
    // stops the test before npos could become a start. Spline 8 refers back to geometry 5 and to
    // its two coincidences, 6 and 7.
    for (const char *expected : {"CLASS SPLINE_GEOMETRY 5", "KNOT_VECTOR", "CLASS SPLINE_COINCIDENT 6",
                                 "GEOMETRY_TAG", "CLASS SPLINE_COINCIDENT 7", "CLASS BOUNDED_SPLINE 8",
                                 "FPARAMETRIC TAG 5", "SPLINE_CONSTRAINTS 6 7"})
        ASSERT_NE(at = text.find(expected, at), std::string::npos) << expected << " in " << text;
}

} // namespace
} // namespace sketch_solver::test
