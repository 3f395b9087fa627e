#include "tests/support/sketch_proposals.h"

#include "tests/support/sketch.h"
#include "tests/support/sketch_curves.h"

namespace sketch_solver::test {

namespace {

sketch &caller() { return *static_cast<sketch *>(current_application_pointer()); }

dimension described(dimension_type_code type, std::initializer_list<void *> ends, double value = 0.0) {
    dimension made;
    made.type = type;
    made.value = value;
    for (void *end : ends)
        if (end)
            made.ends.push_back(static_cast<geometry *>(end));
    return made;
}

dimension with_help(dimension made, const vector2 *help_1, const vector2 *help_2, double t1, double t2) {
    const auto note = [&made](const geometry *on, const vector2 *help, double parameter) {
        if (help || takes_help_parameter(*on))
            made.help.push_back({on, help ? *help : vector2(), parameter});
    };
    if (made.ends.size() == 2 && made.type != GRX_ANGLE && made.type != GRX_PARALLEL &&
        made.type != GRX_PERPENDICULAR) {
        note(made.ends[0], help_1, t1);
        note(made.ends[1], help_2, t2);
    }
    return made;
}

void answer(dimension proposed) {
    proposal_policy &policy = caller().proposals;
    proposed.name = "auto" + std::to_string(policy.added.size() + 1);
    if (policy.accepts && !policy.accepts(proposed))
        return;
    if (dimension &added = caller().add(std::move(proposed)); !added.erased)
        policy.added.push_back(&added);
}

void answer_class(dimension_type_code type, int count, g_node **, void **members) {
    if (type == GRX_EQUAL_DISTANCE)
        for (int i = 2; i < count; i += 2)
            answer(described(type, {members[0], members[1], members[i], members[i + 1]}));
    else
        for (int i = 1; i < count; ++i)
            answer(described(type, {members[0], members[i]}));
}

double weigh(dimension_type_code type, void *g1, void *g2) {
    const proposal_policy &policy = caller().proposals;
    return policy.weight ? policy.weight(type, static_cast<geometry *>(g1), static_cast<geometry *>(g2))
                         : 1.0;
}

} // namespace

void serve_proposals(frustum_functions &table) {
    using help = const vector2 *;
    table.autodim_weight = [](dimension_type_code type, double, void *g1, void *g2, help, help, double,
                              double) { return weigh(type, g1, g2); };
    table.autodim_dir_weight = [](distance_direction, double, void *g1, void *g2, help, void *, help, help,
                                  double, double) { return weigh(GRX_DISTANCE, g1, g2); };
    table.automatic_dimension = [](dimension_type_code type, double value, g_node *, g_node *, void *g1,
                                   void *g2, help h1, help h2, double t1, double t2) {
        answer(with_help(described(type, {g1, g2}, value), h1, h2, t1, t2));
    };
    table.automatic_dir_dimension = [](distance_direction kind, double value, g_node *, g_node *, void *g1,
                                       void *g2, const vector2 *direction, g_node *, void *line, help h1,
                                       help h2, double t1, double t2) {
        dimension distance = with_help(described(GRX_DISTANCE, {g1, g2}, value), h1, h2, t1, t2);
        distance.direction_kind = kind;
        distance.direction = direction ? *direction : vector2();
        distance.direction_line = static_cast<geometry *>(line);
        answer(std::move(distance));
    };
    table.automatic_constraint = [](dimension_type_code type, g_node *, g_node *, void *g1, void *g2, help h1,
                                    help h2, double t1, double t2) {
        answer(with_help(described(type, {g1, g2}), h1, h2, t1, t2));
    };
    table.automatic_constraint3 = [](dimension_type_code type, g_node *, g_node *, g_node *, void *g1,
                                     void *g2, void *g3) {
        answer(described(type, {g1, g2, g3}));
    };
    table.deduced_constraint = [](dimension_type_code type, g_node *, g_node *, g_node *, void *g1, void *g2,
                                  void *g3, help h1, help h2, double t1, double t2) {
        answer(with_help(described(type, {g1, g2, g3}), h1, h2, t1, t2));
    };
    table.deduced_constraint4 = [](dimension_type_code type, g_node *, g_node *, g_node *, g_node *, void *g1,
                                   void *g2, void *g3, void *g4) {
        answer(described(type, {g1, g2, g3, g4}));
    };
    table.automatic_class = table.deduced_class = answer_class;
}

} // namespace sketch_solver::test
