#pragma once

namespace sketch_solver {

/// What the environment said when the library was loaded.
struct environment_settings {
    /// GRX_RESOLUTION: the text of a linear resolution for the engine; null when not set.
    const char *resolution = nullptr;
    /// GRX_DEBUG is set.
    bool debug = false;
    /// HUW_CHECK_RELIM is set: a curve end that cannot follow its fixed point is reported as not consistent.
    bool check_relimitations = false;
    /// HUW_NO_VRX_OLC is *not* set. It chooses between two factories of a host that has two; ours has one.
    bool no_vrx_olc = false;

    /// What the environment says now.
    static environment_settings read();
};

const environment_settings &environment();

} // namespace sketch_solver
