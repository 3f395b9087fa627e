/*
 * Sets and clears one bit in the marks of entered nodes, and answers for the non-angular walk,
 * which crosses a link only if its connection is not angular and is either unretired or the
 * allowed one.
 */
#include "engine/graph/node_functor.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

// `own_mark_` is declared before `bit_`, so it exists when its bit is read.
node_functor::node_functor() : own_mark_(std::in_place), bit_(own_mark_->bit()) {}

node_functor::node_functor(const visit_mark &borrowed) : bit_(borrowed.bit()) {}

node_functor::~node_functor() {
    if (own_mark_)
        clear_marks();
}

void node_functor::clear_marks() {
    for (node *entered : entered_)
        entered->marks &= ~bit_;
    entered_.clear();
}

bool non_angular_link_functor::cross_link(link_end &end) {
    const d_node &connection = *end.dimension();
    return (!connection.is_retired() || &connection == allowed_) && !connection.is_angular_type();
}

bool non_angular_link_functor::enter_image_source(g_node &image) { return image.image_query(); }

bool non_angular_link_functor::enter_owned_node(g_node &owned) { return owned.image_query(); }

} // namespace sketch_solver
