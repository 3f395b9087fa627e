/*
 * Names points by serial numbers of the application's geometry, so that a choice between two
 * identities can be recognised again. A point without such a member takes the number of a circle
 * that it is concentric with.
 */
#include "engine/rules/identity/identity_choices.h"

#include "engine/rules/connections/link_searches.h"

namespace sketch_solver {

g_node *application_member(g_node &geometry) {
    // The group as stated is searched first; the wider one counts when that has no member with a
    // serial number.
    for (const bool only_as_stated : {true, false}) {
        ptr_stack<g_node> members;
        collect_identity_group(geometry, members, only_as_stated);
        g_node *oldest = nullptr;
        // Temporary nodes and those with key 0 are passed over; the lowest key wins.
        for (g_node *member : members)
            if (!member->is_temporary() && member->sort_key() != 0 &&
                (!oldest || member->sort_key() < oldest->sort_key()))
                oldest = member;
        if (oldest)
            return oldest;
    }
    return nullptr;
}

namespace {

/// Of the application's geometry at the point, which may be the centre of a circle; 0 if there is none.
int serial_at(g_node &point) {
    if (const g_node *member = application_member(point))
        return member->sort_key();
    const auto circle = find_group_link(point, link_scope::all, CROWDED_LINK_COUNT, [](const link_end &end) {
        return end.type() == GRX_CONCENTRIC && !end.far_node()->is_temporary();
    });
    return circle && *circle ? (*circle)->far_node()->sort_key() : 0;
}

} // namespace

std::array<int, 2> serials_at(g_node &first, g_node &second) {
    std::array<int, 2> serials{serial_at(first), serial_at(second)};
    // Sorted, 12 and 5 give {5, 12} whichever point comes first, so equal pairs compare as equal.
    std::ranges::sort(serials);
    return serials;
}

} // namespace sketch_solver
