#pragma once

// Where a free-form curve runs straight along a line, the two say the same of a point that both hold.

namespace sketch_solver {

class d_node;
class g_node;

/// Whether the free-form `curve` runs parallel to `line` on both sides of the place where `contact` meets it.
bool curve_straight_along_line(const g_node &line, const g_node &curve, const d_node &contact);

/// Whether it is a point that only such a line and curve hold, so that their connections take one freedom.
bool slides_on_straight_stretch(const g_node &geometry);

} // namespace sketch_solver
