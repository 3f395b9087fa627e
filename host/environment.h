#pragma once

#include "host/status_codes.h"

/// The text of an environment variable, null when it is not set. It is not the caller's to free.
const char *QEBGetEnv(const char *name);

/// S_OK when the variable is set, else S_FALSE. `value`, if given, receives what `QEBGetEnv` answers.
HRESULT QEBGetEnvValue(const char *name, const char **value);
