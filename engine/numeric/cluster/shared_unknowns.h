#pragma once

// Geometries that must be identical, parallel, concentric or of one radius need no equation for that: they
// are put so once and then follow the same unknowns. All of these need the records prepared and the columns
// not yet numbered.

namespace sketch_solver {

class numeric_cluster;

/// Makes every further copy of one geometry an alias of the first and moves it there. Constraints that then
/// say the same become aliases too.
void identify_duplicates(numeric_cluster &cluster);

/// Lets each component follow that of the first earlier record, referred ones before members, that the labels
/// and the cluster's own constraints tie it to. A member is moved so that the relation holds exactly.
void share_components(numeric_cluster &cluster);

/// Moves the aliases after the geometries that they stand for.
void sync_aliases(numeric_cluster &cluster);

} // namespace sketch_solver
