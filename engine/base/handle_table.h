#pragma once

#include "engine/base/type_codes.h"

#include <unordered_map>

namespace sketch_solver {

class d_node;
class e_node;
class g_node;
class p_node;
class r_node;
class v_node;

/// Translates between the nodes of one instance and the handles that its application holds.
///
/// A handle has the type of a pointer to its node but is a serial number of the process, not an address.
/// The address of an erased node soon belongs to a new one, and a stale handle would then be accepted.
class handle_table {
public:
    /// The handle of the node, which gets one if it has none; null for null.
    template <class Node>
    Node *issue(Node *node) {
        return static_cast<Node *>(issue(node, type_of(node)));
    }
    /// The node behind a handle; null for one that is null, withdrawn, foreign or of another class.
    template <class Node>
    Node *node_of(Node *handle) const {
        return static_cast<Node *>(node_of(handle, type_of(handle)));
    }
    /// Null for a node that the application does not know.
    void *handle_of(const void *node) const;
    /// Makes the handle of a node invalid for good.
    void withdraw(const void *node);

private:
    struct entry {
        void *node;
        node_type type;
    };

    static node_type type_of(const g_node *) { return GRX_G_NODE; }
    static node_type type_of(const d_node *) { return GRX_D_NODE; }
    static node_type type_of(const r_node *) { return GRX_R_NODE; }
    static node_type type_of(const e_node *) { return GRX_E_NODE; }
    static node_type type_of(const v_node *) { return GRX_V_NODE; }
    static node_type type_of(const p_node *) { return GRX_P_NODE; }

    void *issue(void *node, node_type type);
    void *node_of(const void *handle, node_type type) const;

    std::unordered_map<const void *, entry> nodes_;
    std::unordered_map<const void *, void *> handles_;
};

} // namespace sketch_solver
