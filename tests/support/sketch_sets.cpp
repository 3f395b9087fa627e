/*
 * Keeps the figure of each set member in the coordinates of its set's frame, so that a test can
 * tell whether the engine carried the member along. `move_to_set` ends in `note_place_in_set`,
 * which stores the figure as drawn, the figure in the frame, and the frame itself.
 * `departure_from_set` later puts the stored figure back with the present frame and measures the
 * difference. `placed_in` undoes the mapping of `note_place_in_set`, so the two have to change
 * together.
 */
#include "tests/support/sketch_sets.h"

#include "tests/support/measures.h"
#include "tests/support/sketch.h"

#include <algorithm>

namespace sketch_solver::test {
namespace {

template <class Turn, class Map>
figure mapped(figure shape, Turn turn, Map map, double scale) {
    shape.position = map(shape.position);
    // A direction gets neither the shift of the origin nor the scale; the radii below get the
    // scale alone.
    shape.direction = turn(shape.direction);
    for (vector2 &control : shape.control_points)
        control = map(control);
    shape.radius *= scale;
    shape.minor_radius *= scale;
    return shape;
}

} // namespace

void note_place_in_set(geometry &member) {
    if (!member.set)
        return;
    const geometry &frame = *member.set;
    member.when_noted = member;
    member.set_when_noted = frame;
    member.rounding = rounding_of(frame.position);
    // Many turns leave the axis a little longer or shorter, and far from the frame that is a length.
    const vector2 axis = frame.direction / frame.direction.length_squared();
    // With a frame direction of (0, 2) the axis is (0, 0.5), and the vector (0, 2) becomes (1, 0).
    // `placed_in` multiplies by the undivided direction and gets (0, 2) back.
    const auto turn = [axis](vector2 v) { return vector2{dot(axis, v), cross(axis, v)}; };
    member.in_set = mapped(
        member, turn, [&](vector2 point) { return turn(point - frame.position) / frame.radius; },
        1.0 / frame.radius);
}

figure placed_in(const figure &frame, const figure &in_set) {
    const auto turn = [&](vector2 v) {
        return v.x * frame.direction - v.y * frame.direction.perpendicular();
    };
    return mapped(
        in_set, turn, [&](vector2 point) { return frame.position + frame.radius * turn(point); },
        frame.radius);
}

figure place_with_set(const geometry &member, const figure &frame) {
    return frame == member.set_when_noted ? member.when_noted : placed_in(frame, member.in_set);
}

double departure_from_set(const geometry &member) {
    if (member.erased || !member.set || member.set->erased)
        return 0.0;
    const figure place = place_with_set(member, *member.set);
    // A set may slide along a fixed line; every other line is carried as an application draws it.
    const double shifted =
        member.kind == GRX_LINE && !member.fixed_at ? (member.position - place.position).length() : 0.0;
    return std::max(std::max(difference(member, place), shifted) - member.rounding, 0.0);
}

geometry &sketch::add_set(geometry_type_code kind, const std::vector<geometry *> &members, std::string name) {
    geometry &set = add(empty_set(kind), std::move(name));
    for (geometry *member : members)
        move_to_set(*member, &set);
    return set;
}

bool sketch::move_to_set(geometry &member, geometry *set) {
    // The engine decides first: after a refusal the member lists and the noted figure stay as they
    // were.
    if (!engine_->move_to_set(member.handle, set ? set->handle : nullptr))
        return false;
    if (member.set)
        std::erase(member.set->members, &member);
    if (set)
        set->members.push_back(&member);
    member.set = set;
    member.undo_may_shift_in_set |= member.was_moved || (set && set->was_moved);
    // Has to follow the assignment of `member.set`, from which it reads the frame.
    note_place_in_set(member);
    return true;
}

} // namespace sketch_solver::test
