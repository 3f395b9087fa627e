#include "model/environment_settings.h"

#include "host/environment.h"

namespace sketch_solver {

namespace {

bool is_set(const char *name) { return QEBGetEnvValue(name, nullptr) == S_OK; }

// Reads the settings at load, unless another static initialiser has asked for them already.
[[maybe_unused]] const environment_settings &settings_at_load = environment();

} // namespace

environment_settings environment_settings::read() {
    return {.resolution = QEBGetEnv("GRX_RESOLUTION"),
            .debug = is_set("GRX_DEBUG"),
            .check_relimitations = is_set("HUW_CHECK_RELIM"),
            .no_vrx_olc = !is_set("HUW_NO_VRX_OLC")};
}

const environment_settings &environment() {
    static const environment_settings settings = environment_settings::read();
    return settings;
}

} // namespace sketch_solver
