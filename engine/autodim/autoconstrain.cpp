/*
 * Runs the requested constraint types in a fixed order, with up to two passes for each. A pass
 * solves the session, searches for candidates of one type and hands them to the acceptance step,
 * so later types see what earlier ones have added. One session serves the whole run, and an abort
 * in any stage ends it without the final report.
 */
#include "engine/autodim/autoconstrain.h"

#include "engine/autodim/autoconstrain_acceptance.h"
#include "engine/autodim/constraint_candidates.h"
#include "engine/base/abort_check.h"
#include "engine/interface/dimension_system_impl.h"

namespace sketch_solver {

namespace {

/// What makes geometries one comes first, so that the later types have fewer to look at.
constexpr std::pair<autoconstrain_types, dimension_type_code> types_in_order[] = {
    {AUTOCONSTRAIN_IDENTICAL, GRX_IDENTICAL},   {AUTOCONSTRAIN_SYMMETRIC, GRX_SYMMETRIC},
    {AUTOCONSTRAIN_COINCIDENT, GRX_COINCIDENT}, {AUTOCONSTRAIN_CONCENTRIC, GRX_CONCENTRIC},
    {AUTOCONSTRAIN_PARALLEL, GRX_PARALLEL},     {AUTOCONSTRAIN_PERPENDICULAR, GRX_PERPENDICULAR},
    {AUTOCONSTRAIN_TANGENT, GRX_TANGENT},       {AUTOCONSTRAIN_EQUAL_RADIUS, GRX_EQUAL_RADIUS},
    {AUTOCONSTRAIN_NORMAL, GRX_NORMAL},         {AUTOCONSTRAIN_EQUAL_DISTANCE, GRX_EQUAL_DISTANCE}};

/// What the application has taken in the first pass may let the second find more.
constexpr int passes = 2;

// Symmetry needs axes and equal distance needs pairs to work on; without them the type is skipped
// although its bit is set.
bool is_asked_for(const autoconstrain_request &request, autoconstrain_types bit) {
    return (request.types & bit) && !(bit == AUTOCONSTRAIN_SYMMETRIC && request.axes.empty()) &&
           !(bit == AUTOCONSTRAIN_EQUAL_DISTANCE && request.pairs.empty());
}

/// False after an abort.
bool autoconstrain_stage(proposal_session &session, const autoconstrain_request &request,
                         dimension_type_code type) {
    // Both the search and the acceptance need a solved session.
    if (!session.solve())
        return false;
    const constraint_candidates found = find_constraint_candidates(session, request, type);
    return accept_constraint_candidates(session, type, found);
}

} // namespace

void autoconstrain(dimension_system_impl &instance, const autoconstrain_request &request) {
    instance.last_evaluation_type = GRX_NOT_EVAL;
    if (check_abort(true))
        return;
    // Created by the first type that is asked for, so a request without a usable type makes no
    // session and has nothing to report.
    std::optional<proposal_session> session;
    for (const auto &[bit, type] : types_in_order)
        for (int pass = 0; pass < passes && is_asked_for(request, bit); ++pass)
            if (!autoconstrain_stage(session ? *session : session.emplace(instance, KIND_AUTOCONSTRAIN),
                                     request, type))
                return;
    // Reached only when no stage was aborted; this last solve comes before the statuses are
    // reported.
    if (session && session->solve())
        session->report_statuses();
}

} // namespace sketch_solver
