// Drawn a little aside, geometry that rests on curves must come back to where it fits; and small changes of a
// value, and small drags, must move it little.

#include "tests/support/contact_drawing.h"
#include "tests/support/measures.h"
#include "tests/support/sketch_runner.h"
#include "tests/support/sketch_words.h"

#include <gtest/gtest.h>

#include <sstream>

namespace sketch_solver::test {
namespace {

constexpr double roughness = 0.002;
/// Some contacts are bound to be nearly dependent, and magnify what disturbs them.
constexpr double no_jump = 0.6;

class trial : public contact_drawing {
public:
    trial(unsigned seed, contact_setting setting) : contact_drawing(seed, setting, roughness) {
        text.precision(17);
        text << sketch_text(drawing);
    }

    /// In words; empty when all is well.
    std::string fault() {
        text << "evaluate\n";
        drawing.engine().evaluate();
        std::string found = fault_since(intended(), "solving");
        for (int step = 0; step < 3 && found.empty() && !valued().empty(); ++step)
            found = change_a_value();
        // Near a dead centre of its mechanism, the first geometry may well refuse to be moved.
        const double looseness = looseness_of_first();
        const bool at_dead_centre = looseness > 1e-6 && looseness < 0.05;
        vector2 shift;
        for (int step = 0; step < 3 && found.empty() && !at_dead_centre; ++step)
            found = drag_by(shift += random.within(roughness));
        return found;
    }

    std::ostringstream text;

private:
    std::string fault_since(const std::vector<figure> &before, const std::string &doing) {
        if (!drawing.is_solved())
            return "not solved after " + doing;
        const std::vector<figure> now = present();
        for (std::size_t i = 0; i < now.size(); ++i)
            if (!(difference(now[i], before[i]) < no_jump))
                return "jump in " + doing;
        return drawing.breach_after_solve();
    }

    std::string change_a_value() {
        const std::vector<figure> before = present();
        dimension &changed = *random.pick(valued());
        drawing.set_value(changed, changed.value + 0.1 * random.between(-roughness, roughness));
        text << "value " << changed.name << ' ' << changed.value / (changed.type == GRX_ANGLE ? degree : 1.0)
             << "\nre-evaluate\n";
        drawing.engine().re_evaluate();
        return fault_since(before, "changing a value");
    }

    std::string drag_by(vector2 shift) {
        const std::vector<figure> before = present();
        const bool shifts = first().kind == GRX_POINT || is_shifted_;
        text << (shifts ? "drag-shift S0 " : "drag S0 ") << shift.x << ' ' << shift.y << '\n';
        drawing.drag(first(), motion(shift), shifts ? GRX_DT_TRANSLATION : GRX_DT_GENERAL);
        return fault_since(before, "dragging");
    }

    bool is_shifted_ = random.one_in(2);
};

class random_contacts : public testing::TestWithParam<contact_setting> {};

TEST_P(random_contacts, hold_and_move_without_a_jump) {
    for (unsigned seed = 1; seed <= 120; ++seed) {
        trial contacts(seed, GetParam());
        const std::string fault = contacts.fault();
        EXPECT_TRUE(fault.empty()) << "# seed " << seed << ": " << fault << '\n' << contacts.text.str();
    }
}

INSTANTIATE_TEST_SUITE_P(, random_contacts,
                         testing::Values(contact_setting::alone, contact_setting::in_set,
                                         contact_setting::with_mirror_image, contact_setting::in_pattern,
                                         contact_setting::in_cluster));

} // namespace
} // namespace sketch_solver::test
