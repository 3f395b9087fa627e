#pragma once

#include "host/export.h"

#include <stdexcept>
#include <utility>

/// What the host layer throws when it cannot do what it is asked. It never leaves an operation of the model.
class SKETCH_SOLVER_EXPORT QEBError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
    ~QEBError() override;
};

/// Raises a `QEBError` unless `condition` holds.
inline void host_require(bool condition, const char *complaint) {
    if (!condition)
        throw QEBError(complaint);
}

/// Runs `body`; false when a `QEBError` ended it. Every other exception passes on.
template <class Body>
[[nodiscard]] bool in_host_context(Body &&body) {
    try {
        std::forward<Body>(body)();
        return true;
    } catch (const QEBError &) {
        return false;
    }
}

using QEBFatalErrorHandler = void (*)(const char *message, const char *source_file, int line);

/// Replaces the handler, for the whole process, and answers the old one. Null stands for the default, which
/// writes a line to the standard error stream.
SKETCH_SOLVER_EXPORT QEBFatalErrorHandler QEBSetFatalErrorHandler(QEBFatalErrorHandler handler);

/// Tells the handler of something that should have held. When this returns, the caller carries on.
SKETCH_SOLVER_EXPORT void QEBFatalError(const char *message, const char *source_file, int line);

/// Reports a condition that does not hold, in every kind of build.
#define QEB_ASSERT(condition)                                                                                \
    ((condition) ? void() : QEBFatalError("AssertionFailed:" #condition, __FILE__, __LINE__))
