/*
 * Reads environment variables through the C library and treats a null name as unset.
 */
#include "host/environment.h"

#include <cstdlib>

const char *QEBGetEnv(const char *name) { return name ? std::getenv(name) : nullptr; }

HRESULT QEBGetEnvValue(const char *name, const char **value) {
    const char *text = QEBGetEnv(name);
    if (value)
        *value = text;
    return text ? S_OK : S_FALSE;
}
