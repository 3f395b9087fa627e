/*
 * Writes sketches with offset curves to a text file through debug_xmit and reads the records back
 * as plain text. The first test reduces the file to the words of its offset lines and compares
 * them in order; the second searches the raw text, where the blank that ends a separator line
 * counts. Tags tie the records of an offset to those of its parent.
 */
#include "tests/journal/journal_fixture.h"
#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_splines.h"

namespace sketch_solver::test {
namespace {

using offset_records = journal_fixture;

TEST_F(offset_records, follow_their_parents_and_count_from_them) {
    sketch drawing;
    geometry &ellipse = drawing.add({GRX_ELLIPSE, {0.0, 0.0}, {1.0, 0.0}, 5.0, 3.0});
    geometry &outer = drawing.add(offset_of(ellipse, 2.0));
    drawing.add(offset_of(outer, -0.5));
    ASSERT_TRUE(drawing.engine().debug_xmit("offsets.txt", 0));

    // The names of these records end in a blank, so only their words are compared.
    text_lines found;
    for (const std::string &line : lines_of(contents("offsets.txt"))) {
        std::string words;
        std::istringstream stream(line);
        for (std::string word; stream >> word;)
            words.append(words.empty() ? "" : " ").append(word);
        if (words.starts_with("CLASS OFFSET") || words.starts_with("OFF") || words.starts_with("SIDE"))
            found.push_back(words);
    }
    // Records 3 and 4 of the first offset point to 1 and 2, and 5 and 6 of the second point to 3
    // and 4, so an offset of an offset counts from its direct parent and not from the ellipse. The
    // distance loses its sign: -0.5 is written as OFFSET 0.5 with another SIDE.
    EXPECT_EQ(found, (text_lines{"CLASS OFFSET_G_ELL 3", "OFFPARENT TAG 1", "OFFSET 2", "SIDE 3",
                                 "CLASS OFFSET_P_ELL 4", "OFFPARENT TAG 2", "CLASS OFFSET_G_PARA 5",
                                 "OFFPARENT TAG 3", "OFFSET 0.5", "SIDE 0", "CLASS OFFSET_P_PARA 6",
                                 "OFFPARENT TAG 4"}));
}

TEST_F(offset_records, stand_between_the_two_separators_of_a_spline) {
    sketch drawing;
    geometry &spline =
        drawing.add_spline(uniform_spline(2, {{0, 0}, {5, 4}, {9, 0}}), {GRX_BS_RIGIDITY_RIGID});
    drawing.add(offset_of(spline, 1.0));
    ASSERT_TRUE(drawing.engine().debug_xmit("offsets.txt", 0));
    const std::string written = contents("offsets.txt");
    EXPECT_NE(written.find("# \n# \nCLASS OFFSET_G_PARA"), std::string::npos) << written;
    // An FDEBUG_INT line right after both separators would mean that no offset record had been put
    // between them.
    EXPECT_EQ(written.find("# \n# \nFDEBUG_INT"), std::string::npos) << written;
}

} // namespace
} // namespace sketch_solver::test
