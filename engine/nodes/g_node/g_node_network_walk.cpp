// The walk that a `node_functor` steers.

#include "engine/graph/node_functor.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/link_walk.h"

namespace sketch_solver {

namespace {

/// A depth-first walk on a stack of its own. Each entered node has a frame, which remembers what it offers
/// next.
class network_walk {
public:
    explicit network_walk(node_functor &functor) : walker(functor) {}

    void run(g_node &start, link_end *incoming) {
        // The start is put to the walker like any other node. If it is refused, no frame is pushed
        // and the loop does not run.
        arrive({&start, incoming});
        while (!frames.empty()) {
            // This reference holds only until arrive() pushes a frame, which may move the others.
            // The offer is therefore finished first and handed over by value.
            frame &top = frames.back();
            if (top.next == offer::none) {
                leave();
                continue;
            }
            // An arrival without geometry means that nothing was accepted this time. The same
            // frame is then asked again, until its next offer is none.
            if (const arrival accepted = make_next_offer(top); accepted.geometry)
                arrive(accepted);
        }
    }

private:
    /// In the order in which a node makes them.
    enum class offer {
        link,
        link_value,
        offset,
        offset_base,
        owned_node,
        image_source,
        proxy_target,
        group,
        set,
        radius_link,
        term_link,
        term_node,
        computed_target,
        placed_member,
        set_member,
        // Those of a value node.
        shared_first_end,
        shared_second_end,
        none,
    };

    struct arrival {
        g_node *geometry = nullptr;
        link_end *incoming = nullptr;
    };

    // While a node that it offered is being walked, the frame waits below on the stack and later
    // resumes exactly where it stopped.
    struct frame {
        arrival at;
        offer next;
        // Used for one list after another: links, radius links, term links and then links again
        // for a geometry node, or the value links of a value node. Each switch to a new list must
        // load it afresh.
        link_cursor cursor;
        link_end *current = nullptr; ///< the end that an offer in two parts is about
        std::size_t offset_index = 0;
        int owned_index = 0;
        std::size_t member_index = 0;
        std::size_t term_index = 0;
        node *next_member = nullptr; ///< of a set
    };

    // A geometry node that is refused still gets its leave_node() at once, and an accepted one
    // gets it when its frame is popped, so each arrival is matched by one. Value nodes are left
    // without that call.
    void arrive(arrival at) {
        g_node &geometry = *at.geometry;
        if (value_node *shared = geometry.as_value_node()) {
            // The order of the tests matters: enter() is asked even without an incoming link, but
            // a value node reached that way gets no frame, since enter_value_node() needs the
            // link.
            if (walker.enter(geometry) && at.incoming && walker.enter_value_node(*at.incoming))
                frames.push_back({at, offer::shared_first_end, {shared->value_links, link_scope::all}});
        } else if (walker.enter(geometry) && walker.visit_node(geometry)) {
            // What shares an attached radius is an image or the source of one, and is offered as that.
            frames.push_back({at, offer::link, {geometry.links, link_scope::all}});
        } else {
            walker.leave_node(geometry, at.incoming);
        }
    }

    void leave() {
        // Copied, because popping the frame destroys the original.
        const arrival at = frames.back().at;
        frames.pop_back();
        if (!at.geometry->is_any_value_node())
            walker.leave_node(*at.geometry, at.incoming);
    }

    /// Answers where the walker wants to go; no geometry when it declines or there was nothing to offer.
    arrival make_next_offer(frame &top) {
        g_node &geometry = *top.at.geometry;
        switch (top.next) {
        case offer::link:
            return offer_link(top);
        case offer::link_value:
            // The state goes back to links before the value is offered, so that after the value's
            // own walk the frame takes the next link.
            top.next = offer::link;
            return offer_value_of(*top.current->connection());
        case offer::offset:
            // Only ellipse-like nodes get to this offer; for others offer_link() goes straight to
            // the owned nodes.
            if (top.offset_index < geometry.offsets.size()) {
                g_node *offset = geometry.offsets[top.offset_index++];
                return offer_related(offset, &node_functor::enter_offset, offset);
            }
            top.next = offer::offset_base;
            return {};
        case offer::offset_base:
            top.next = offer::owned_node;
            // The walker gets no separate question here; whether the base is entered is settled in
            // arrive().
            return {geometry.is_offset() ? geometry.offset_base() : nullptr};
        case offer::owned_node:
            // The index rises even when the walker declines, and a null answer marks the end of
            // the owned nodes.
            if (g_node *owned = geometry.owned_node(top.owned_index++))
                return {walker.enter_owned_node(*owned) ? owned : nullptr};
            top.next = offer::image_source;
            return {};
        case offer::image_source:
            top.next = offer::proxy_target;
            return offer_related(geometry.companion_node(), &node_functor::enter_image_source, &geometry);
        case offer::proxy_target:
            top.next = offer::group;
            return offer_related(geometry.proxy_target(), &node_functor::enter_proxy_target, &geometry);
        case offer::group:
            top.next = offer::set;
            return offer_related(geometry.group, &node_functor::enter_group, &geometry);
        case offer::set:
            top.next = offer::radius_link;
            // The cursor is loaded one offer early, which is harmless because the offer of the set
            // does not use it.
            top.cursor = {geometry.radius_links, link_scope::all};
            return offer_related(geometry.containing_set(), &node_functor::enter_set,
                                 geometry.containing_set());
        case offer::radius_link:
            return offer_radius_link(top);
        case offer::term_link:
            return offer_term_link(top);
        case offer::term_node:
            return offer_term_node(top);
        case offer::computed_target:
            return offer_computed_target(top);
        case offer::placed_member:
            if (const auto ends = geometry.member_links(); top.member_index < ends.size())
                return {ends[top.member_index++]->owner_node()};
            top.next = offer::set_member;
            // For anything but a set this stays null, and the next offer then ends the frame.
            top.next_member = geometry.is_set_node() ? geometry.member_list()->first() : nullptr;
            return {};
        case offer::set_member:
            return offer_set_member(top);
        case offer::shared_first_end:
            return offer_shared_connection(top);
        case offer::shared_second_end:
            top.next = offer::shared_first_end;
            return {top.current->dimension()->second_end_node()};
        case offer::none:
            break;
        }
        return {};
    }

    arrival offer_link(frame &top) {
        link_end *end = top.cursor.take();
        if (!end)
            top.next = top.at.geometry->is_ellipse_like() ? offer::offset : offer::owned_node;
        // The link by which the walk came is skipped altogether, so its value is not offered from
        // this side either.
        if (!end || end == top.at.incoming)
            return {};
        top.current = end;
        // Set before the walker is asked, so the value of the connection is offered even if the
        // walker will not cross to the far node.
        top.next = offer::link_value;
        // The partner end becomes the incoming link of the far node, which lets that node
        // recognise and skip it.
        return walker.cross_link(*end) ? arrival{end->far_node(), end->partner_end()} : arrival{};
    }

    arrival offer_value_of(connector &connection) {
        // A value end takes precedence; the value node is looked up only when there is none.
        if (link_end *end = connection.value_end)
            return walker.enter_value_holder(*end) ? arrival{end->owner_node(), end} : arrival{};
        // A value node asks the walker itself.
        const d_node *dimension = connection.as_d_node();
        link_end *end = dimension ? dimension->value_node_link() : nullptr;
        return end ? arrival{end->owner_node(), end} : arrival{};
    }

    // The question may be about another node than the one offered: offsets and sets are shown
    // themselves, while for image sources, proxy targets and groups the walker is shown the node
    // it would come from. Without a related node it is not asked.
    arrival offer_related(g_node *related, bool (node_functor::*question)(g_node &), g_node *shown) {
        return {related && (walker.*question)(*shown) ? related : nullptr};
    }

    arrival offer_radius_link(frame &top) {
        if (const link_end *end = top.cursor.take()) {
            // Each connection in the radius links must be an r_node, as the result is used
            // unchecked.
            walker.note_radius_link(*end->connection()->as_r_node());
            return offer_value_of(*end->connection());
        }
        top.next = offer::term_link;
        top.cursor = {top.at.geometry->term_links, link_scope::all};
        return {};
    }

    arrival offer_term_link(frame &top) {
        // Declined links are passed over here in one go. An equation must also pass enter() and
        // visit_e_node(), while a dimension tied to a variable needs only the first question.
        while (link_end *end = top.cursor.take()) {
            connector &connection = *end->connection();
            if (walker.cross_term_link(*end) &&
                (!connection.as_e_node() || (walker.enter(connection) && walker.visit_e_node(connection)))) {
                top.current = end;
                top.term_index = 0;
                top.next = offer::term_node;
                // Nothing is entered yet. The frame now offers the nodes of this term link one by
                // one, then comes back for the next link.
                return {};
            }
        }
        top.next = offer::computed_target;
        top.cursor = {top.at.geometry->links, link_scope::all};
        return {};
    }

    /// The unknowns of an equation, or the geometry of the dimension to which a variable is tied.
    static arrival offer_term_node(frame &top) {
        const std::size_t index = top.term_index++;
        if (const e_node *equation = top.current->connection()->as_e_node()) {
            // The node being walked is among these terms too; it is left to enter() to deal with
            // meeting it again.
            if (index < equation->terms().size())
                return {equation->terms()[index]->owner_node()};
        } else if (index < 2) {
            // Index 0 gives the first end and index 1 its partner. A dimension with no partner end
            // falls through to the next term link.
            const link_end *first = top.at.geometry->as_v_node()->acting_dimension()->first_end;
            if (const link_end *end = index == 0 ? first : first->partner_end())
                return {end->owner_node()};
        }
        top.next = offer::term_link;
        return {};
    }

    arrival offer_computed_target(frame &top) {
        while (link_end *end = top.cursor.take())
            if (end->connection()->computes_value())
                return {walker.computed_target(*end)};
        // Reached once the links have been gone through a second time, now only for connections
        // that compute a value.
        top.next = offer::placed_member;
        return {};
    }

    static arrival offer_set_member(frame &top) {
        node *member = top.next_member;
        // The successor is read before the member is walked, so the frame does not need the
        // member's place in the list afterwards.
        if (member)
            top.next_member = member->owner()->after(*member);
        else
            top.next = offer::none;
        // After the last member this is null, which counts as no offer; the frame is left on the
        // next round.
        return {static_cast<g_node *>(member)};
    }

    arrival offer_shared_connection(frame &top) {
        top.current = top.cursor.take();
        if (!top.current)
            top.next = offer::none;
        // A declined connection offers neither of its ends, and the state stays as it is, so the
        // next one is taken.
        if (!top.current || !walker.cross_value_node_link(*top.current))
            return {};
        top.next = offer::shared_second_end;
        return {top.current->dimension()->first_end_node()};
    }

    node_functor &walker;
    small_array<frame, 16> frames;
};

} // namespace

// Each call has a stack of its own, but the walker belongs to the caller and carries its state
// from one call to the next until end_network_walk().
void g_node::visit(node_functor &walker, link_end *incoming) { network_walk(walker).run(*this, incoming); }

void g_node::end_network_walk(node_functor &walker) { walker.clear_marks(); }

} // namespace sketch_solver
