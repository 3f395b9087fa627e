/*
 * Keeps the one handler that the process has for failed assertions, and falls back to the standard
 * error stream when there is none.
 */
#include "host/errors.h"

#include <cstdio>

namespace {

QEBFatalErrorHandler fatal_error_handler = nullptr;

} // namespace

QEBError::~QEBError() = default;

QEBFatalErrorHandler QEBSetFatalErrorHandler(QEBFatalErrorHandler handler) {
    return std::exchange(fatal_error_handler, handler);
}

void QEBFatalError(const char *message, const char *source_file, int line) {
    // Only the default replaces null texts with empty ones; a handler gets them as they came.
    if (fatal_error_handler)
        fatal_error_handler(message, source_file, line);
    else
        std::fprintf(stderr, "%s:%d: %s\n", source_file ? source_file : "", line, message ? message : "");
}
