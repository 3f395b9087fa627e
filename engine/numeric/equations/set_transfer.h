#pragma once

#include "engine/base/small_array.h"

namespace sketch_solver {

struct geometry_vars;

/// By how much a component of a member changes with one component of its set, both as they are.
struct transfer_entry {
    int member_component;
    int set_component;
    double rate;
};

/// The entries that are not zero by their nature, those of the scale included.
small_array<transfer_entry, 12> transfer_to_set(const geometry_vars &member, const geometry_vars &set);

/// The second derivative of a component of a member by two components of its set.
struct transfer_curvature {
    int member_component;
    int first_set_component;
    int second_set_component;
    double rate;
};

/// Members move along arcs as their set turns. Mixed derivatives are listed once.
small_array<transfer_curvature, 4> transfer_curvatures(const geometry_vars &member, const geometry_vars &set);

} // namespace sketch_solver
