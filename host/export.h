#pragma once

// SKETCH_SOLVER_EXPORT marks what a shared build of the library offers; everything else in it is hidden.

#if !defined(SKETCH_SOLVER_SHARED)
#define SKETCH_SOLVER_EXPORT
#elif !defined(_WIN32)
#define SKETCH_SOLVER_EXPORT __attribute__((visibility("default")))
#elif defined(SKETCH_SOLVER_BUILDING) && defined(__GNUC__)
#define SKETCH_SOLVER_EXPORT // cmake/write_exports.cmake names the exports
#elif defined(SKETCH_SOLVER_BUILDING)
#define SKETCH_SOLVER_EXPORT __declspec(dllexport)
#else
#define SKETCH_SOLVER_EXPORT __declspec(dllimport)
#endif

// SKETCH_SOLVER_INTERNAL hides a member of an exported class that only the library itself calls.

#if defined(SKETCH_SOLVER_SHARED) && !defined(_WIN32)
#define SKETCH_SOLVER_INTERNAL __attribute__((visibility("hidden")))
#else
#define SKETCH_SOLVER_INTERNAL
#endif
