// Drags every sketch file about at random, and judges each step by a model that shares nothing with the
// engine. A failure prints a sketch file that repeats it.

#include "tests/dragging/sketch_files.h"
#include "tests/support/frameworks.h"
#include "tests/support/measures.h"
#include "tests/support/mechanism.h"
#include "tests/support/random_linkage.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_sets.h"
#include "tests/support/sketch_words.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <limits>
#include <sstream>

namespace sketch_solver::test {
namespace {

constexpr int steps_per_drag = 10;
constexpr int longest_way = 120;
/// A direction can only be handed back through a rotation, which may miss it by so much.
constexpr double last_bits = 2.0 * std::numeric_limits<double>::epsilon();
/// The model is dense, so larger sketches are only checked for their dimensions.
constexpr std::size_t most_modelled_geometries = 30;

int drags_per_sketch() {
    const char *const asked = std::getenv("DRAGS_PER_SKETCH");
    return asked ? std::atoi(asked) : 10;
}

/// Every repetition (--gtest_repeat) throws other numbers.
dice dice_for(const std::string &name) {
    static std::map<std::string, unsigned> uses;
    unsigned seed = uses[testing::UnitTest::GetInstance()->current_test_info()->name() + name]++;
    for (const char letter : name)
        seed = 31 * seed + static_cast<unsigned char>(letter);
    return dice(seed);
}

std::vector<figure> figures_of(sketch &drawing) {
    return {drawing.geometries().begin(), drawing.geometries().end()};
}

double size_of(sketch &drawing) {
    double size = 0.0;
    const geometry *first = nullptr;
    for (const geometry &g : drawing.geometries()) {
        if (g.erased || !g.is_finite())
            continue;
        first = first ? first : &g;
        size = std::max({size, (g.position - first->position).length(), 2.0 * g.radius});
    }
    return size > 1e3 * drawing.tolerance() ? size : 1e6 * drawing.tolerance();
}

/// What the mouse has done since the drag began.
struct mouse_motion {
    vector2 shift;
    double turn = 0.0;
    double growth = 0.0;
};

/// One drag of one geometry. Its steps answer what is wrong, in words.
class judged_drag {
public:
    judged_drag(sketch &drawing, geometry &pulled, drag_type type, solve_mode mode)
        : drawing_(drawing), pulled_(pulled), type_(type), mode_(mode), start_(pulled),
          size_(size_of(drawing)), initial_(figures_of(drawing)),
          is_loose_(drawing.status(pulled) == G_UNDER_DEFINED) {
        script_.precision(17);
        script_ << sketch_text(drawing) << "evaluate\n";
        for (const dimension &d : drawing.dimensions()) {
            if (d.erased)
                continue;
            if (!drawing.variable_of(d) && violation(d) <= drawing.tolerance())
                held_.push_back(&d);
            const d_status_code status = drawing.status(d);
            is_modelled_ =
                is_modelled_ && d.type != GRX_EQUAL_PARAMETER &&
                (status == D_SOLVED || status == D_BETWEEN_FIXED || status == D_BETWEEN_SET_MEMBERS);
        }
        // The model knows no equations, and a pattern has no place that could follow the pull.
        is_modelled_ = is_modelled_ && !drawing.has_variables() && !is_pattern(pulled) &&
                       drawing.geometries().size() <= most_modelled_geometries &&
                       drawing.status(pulled) != G_FROZEN;
    }

    std::string script() const { return script_.str(); }

    /// Takes the last step back and makes it again, or takes back the whole drag.
    std::string undo(undo_mode mode) {
        const std::vector<figure> reached = figures_of(drawing_);
        std::string fault = undo_to(mode, mode == GRX_UNDO_TO_INITIAL ? initial_ : previous_);
        if (fault.empty() && mode == GRX_UNDO_TO_PREVIOUS)
            fault = undo_to(mode, reached);
        return fault;
    }

    /// `reach` is a fraction of the sketch's size. Unless the mouse `stays`, the next step starts where this
    /// one did.
    std::string step(dice &random, double reach, bool stays) {
        mouse_motion mouse = mouse_;
        mouse.shift += random.within(reach * size_);
        if (type_ == GRX_DT_GENERAL)
            mouse.turn += std::min(reach, 1.0) * random.between(-1.0, 1.0);
        mouse.growth += size_ * random.between(-reach, reach);
        const figure target = target_of(mouse);

        mechanism model(drawing_, {&pulled_, target, aims()}, size_);
        previous_ = figures_of(drawing_);
        send(mouse, target);
        const bool succeeded = drawing_.last_drag_result() == GRX_DRAG_SUCCEEDED;
        if (succeeded && stays)
            mouse_ = mouse;

        if (std::string fault = broken_dimension(); !fault.empty() || !is_modelled_ || !model.is_valid())
            return fault;
        if (!succeeded)
            return previous_ != figures_of(drawing_) ? "a failed step has moved geometry"
                   : model.can_follow(is_loose_)     ? "needless failure"
                                                     : "";
        if (std::string fault = shortfall(target); !fault.empty())
            return fault;
        return jump(model);
    }

private:
    figure target_of(const mouse_motion &mouse) const {
        figure target = start_;
        target.position += mouse.shift;
        target.direction = std::cos(mouse.turn) * start_.direction +
                           std::sin(mouse.turn) * vector2{-start_.direction.y, start_.direction.x};
        target.radius += mouse.growth;
        return target;
    }

    std::vector<aim> aims() const {
        if (type_ == GRX_DT_RADIUS)
            return {aim::radius};
        return pulled_.kind == GRX_LINE ? std::vector{aim::direction, aim::offset}
                                        : std::vector{aim::position};
    }

    void send(const mouse_motion &mouse, const figure &target) {
        drawing_.drag(pulled_, motion(mouse.shift, mouse.turn, start_.position), type_, mode_, target.radius);
        if (type_ == GRX_DT_RADIUS)
            script_ << "drag-radius " << word_for(mode_words, mode_) << ' ' << pulled_.name << ' '
                    << target.radius << '\n';
        else
            script_ << (type_ == GRX_DT_TRANSLATION ? "drag-shift " : "drag ") << word_for(mode_words, mode_)
                    << ' ' << pulled_.name << ' ' << mouse.shift.x << ' ' << mouse.shift.y << ' '
                    << mouse.turn / degree << '\n';
    }

    std::string undo_to(undo_mode mode, const std::vector<figure> &expected) {
        drawing_.undo(mode);
        script_ << (mode == GRX_UNDO_TO_INITIAL ? "undo initial\n" : "undo previous\n");
        auto wanted = expected.begin();
        for (const geometry &g : drawing_.geometries()) {
            figure found = g;
            if ((found.direction - wanted->direction).length() <= last_bits * found.direction.length())
                found.direction = wanted->direction;
            // Of a free-form curve or a set the engine knows no numbers that it could hand back, only the way
            // back.
            const bool is_back =
                g.control_points.empty() && !is_set(g)
                    ? found == *wanted
                    : difference(found, *wanted) < 1e-11 * size_ + (is_set(g) ? g.rounding : 0.0);
            if (g.is_finite() && !is_back)
                return "inexact undo: " + g.name;
            ++wanted;
        }
        return drawing_.untold_status();
    }

    std::string broken_dimension() const {
        for (const dimension *d : held_)
            if (!(violation(*d) <= drawing_.tolerance()))
                return "broken: " + d->name;
        return drawing_.breach_after_solve() + drawing_.untold_status();
    }

    /// No small motion of the sketch may bring the geometry nearer. Of a line the direction counts first.
    std::string shortfall(const figure &target) const {
        std::vector<aim> kept;
        for (const aim wanted : aims()) {
            mechanism model(drawing_, {&pulled_, target, {wanted}, kept}, size_);
            const double missed = model.miss();
            if (model.is_valid() && missed > 1e-5 * size_)
                model.follow(2);
            // Conditions that depend on each other seem to leave freedoms that are none.
            if (missed - model.miss() > 1e-4 * size_ && !model.has_dependent_conditions())
                return "shortfall";
            kept.push_back(wanted);
        }
        return {};
    }

    /// Where the model gets to the same place by a smooth way, all that this place determines must agree.
    std::string jump(mechanism &model) const {
        if (previous_ == figures_of(drawing_))
            return {};
        const std::vector<const geometry *> determined_before = model.determined_geometries();
        model.follow(longest_way);
        const bool same_place =
            type_ == GRX_DT_RADIUS ? std::abs(model.place_of(pulled_).radius - pulled_.radius) < 1e-5 * size_
            : pulled_.kind == GRX_LINE
                ? difference(model.place_of(pulled_), pulled_) < 1e-5 * size_
                : (model.place_of(pulled_).position - pulled_.position).length() < 1e-5 * size_;
        if (!model.way_was_smooth() || !same_place)
            return {};
        for (const geometry *g : model.determined_geometries())
            if (std::ranges::count(determined_before, g) > 0 &&
                difference(model.place_of(*g), *g) > 1e-2 * size_)
                return "jump: " + g->name;
        return {};
    }

    sketch &drawing_;
    geometry &pulled_;
    drag_type type_;
    solve_mode mode_;
    figure start_;
    double size_;
    std::vector<figure> initial_;
    std::vector<figure> previous_;
    mouse_motion mouse_;
    std::vector<const dimension *> held_;
    bool is_loose_;
    bool is_modelled_ = true;
    std::ostringstream script_;
};

drag_type random_type(const geometry &pulled, dice &random) {
    if (pulled.kind == GRX_CIRCLE && random.one_in(3))
        return GRX_DT_RADIUS;
    return pulled.kind == GRX_POINT || random.one_in(3) ? GRX_DT_TRANSLATION : GRX_DT_GENERAL;
}

/// Empty when all is well.
std::string drag_once(sketch &drawing, geometry &pulled, dice &random) {
    constexpr std::array modes{GRX_STANDARD_SOLVE, GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE,
                               GRX_RELAXATION_SOLVE, GRX_WEIGHTED_STANDARD_SOLVE};
    constexpr double out_of_reach = 20.0;
    constexpr std::array reaches{0.003, 0.003, 0.03, 0.03, 0.1, 0.5, out_of_reach};

    const drag_type type = random_type(pulled, random);
    judged_drag drag(drawing, pulled, type, random.pick(modes));
    std::string fault;
    for (int step = 0; step < steps_per_drag && fault.empty(); ++step) {
        const double reach = random.pick(reaches);
        fault = drag.step(random, reach, reach != out_of_reach);
        if (fault.empty() && random.one_in(10))
            fault = drag.undo(GRX_UNDO_TO_PREVIOUS);
    }
    if (fault.empty())
        fault = drag.undo(GRX_UNDO_TO_INITIAL);
    return fault.empty() ? fault : fault + '\n' + drag.script();
}

void drag_about(sketch &drawing, const std::string &name, dice &random, int drags = drags_per_sketch()) {
    std::vector<geometry *> movable;
    for (geometry &g : drawing.geometries())
        if (!g.erased && !g.fixed_at && g.is_finite())
            movable.push_back(&g);

    for (int drag = 0; drag < drags && !movable.empty(); ++drag) {
        drawing.engine().evaluate();
        const std::string fault = drag_once(drawing, *random.pick(movable), random);
        ASSERT_TRUE(fault.empty()) << "# " << name << ": " << fault << "# end";
    }
}

/// Every so many-th sketch file is one test, so that the tests can run side by side.
constexpr int parts_of_sketch_files = 8;
class drags_of_sketch_files : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(part, drags_of_sketch_files, testing::Range(0, parts_of_sketch_files));

/// Drags each sketch file of the part as its statements leave it, after `prepare(drawing, random)`.
template <class Prepare>
void drag_sketch_files(int part, bool cached, Prepare prepare) {
    const std::vector<std::filesystem::path> files = sketch_files();
    for (std::size_t index = static_cast<std::size_t>(part); index < files.size();
         index += parts_of_sketch_files) {
        const std::filesystem::path &file = files[index];
        std::istringstream text = read_sketch(file, cached);
        sketch_runner runner(text);
        const std::string name = file.lexically_relative("tests/sketches").generic_string();
        if (const std::optional<sketch_failure> failure = runner.run()) {
            // With the cache on, the file's own test reports it.
            EXPECT_TRUE(cached) << name << " fails without the cache: " << failure->reason;
            continue;
        }
        dice random = dice_for(name);
        prepare(runner.drawing(), random);
        drag_about(runner.drawing(), name, random);
    }
}

void erase_a_dimension(sketch &drawing, dice &random) {
    if (!drawing.dimensions().empty())
        drawing.erase(random.pick(drawing.dimensions()));
}

TEST_P(drags_of_sketch_files, as_they_are) {
    drag_sketch_files(GetParam(), true, [](sketch &, dice &) {});
}

// Most files are well defined and cannot move at all.
TEST_P(drags_of_sketch_files, less_one_dimension_and_without_the_cache) {
    drag_sketch_files(GetParam(), false, erase_a_dimension);
}

TEST(random_drags, of_frameworks_with_few_freedoms) {
    for (int number = 0; number < 24; ++number) {
        const std::string name = "framework_" + std::to_string(number) + ".sketch";
        dice random = dice_for(name);
        sketch drawing;
        const auto seed = static_cast<unsigned>(random.below(1000000));
        framework({.seed = seed, .with_curves = number % 2 == 1, .anchored = number % 8 > 1})
            .draw(drawing, 0.0);
        for (int erased = 0; erased <= number % 3; ++erased)
            erase_a_dimension(drawing, random);
        drag_about(drawing, name, random, 3);
    }
}

TEST(random_drags, of_linkages) {
    const char *const asked = std::getenv("LINKAGE_SEEDS");
    const int linkages = asked ? std::atoi(asked) : 40;
    for (int number = 0; number < linkages; ++number) {
        const std::string name = "linkage_" + std::to_string(number) + ".sketch";
        dice random = dice_for(name);
        sketch drawing;
        draw_linkage(drawing,
                     {.bodies = 1 + number % 4,
                      .scalable_odds = number % 3 == 0 ? std::size_t{2} : 0,
                      .freedoms = 1 + number % 2,
                      .slip = 0.0},
                     random);
        drag_about(drawing, name, random, 3);
    }
}

} // namespace
} // namespace sketch_solver::test
