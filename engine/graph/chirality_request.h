#pragma once

#include "engine/graph/node.h"

namespace sketch_solver {

class d_node;
class equal_distance_d_node;
class g_node;

/// Whether `dimension` has another solution to ask for; `first` and `second` as for `change_chirality`.
bool has_chirality(const d_node &dimension, const g_node *first, const g_node *second);

/// The application's wish that a dimension take its other solution. It waits on a list of the partition,
/// which owns it and must drop it before the dimension is erased, until the next evaluation applies it.
class chirality_request : public node {
public:
    /// `end`, when it is a circle, asks for the other side of that circle; it may be null.
    chirality_request(d_node &changed, g_node *end, node_list &requests);

    /// Whether the last solve left the dimension with another solution to take.
    virtual bool can_apply() const;
    virtual void apply();
    /// Whether the other side has no other place, or none at all. To be asked while the geometry stands as
    /// solved.
    virtual bool stays_in_place() const;

    d_node &changed_dimension() const { return dimension; }

protected:
    d_node &dimension;

private:
    /// The circle whose other side is asked for; null if it is only the other solution.
    g_node *circle() const;
    bool turns_at_circle(const d_node &acting) const;

    g_node *geometry_;
};

/// For an EQUAL_DISTANCE, whose chirality lies in the shared distance of one of its pairs.
class equal_distance_chirality_request final : public chirality_request {
public:
    equal_distance_chirality_request(equal_distance_d_node &equality, g_node *first, g_node *second,
                                     node_list &requests);

    bool can_apply() const override;
    void apply() override;
    bool stays_in_place() const override { return false; }

private:
    d_node *shared_distance() const;

    // The application's own nodes: the copies of a fixed line may be gone by the time of `apply`.
    g_node *first_;
    g_node *second_;
};

} // namespace sketch_solver
