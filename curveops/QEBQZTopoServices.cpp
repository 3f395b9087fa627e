// Making bodies, measuring and offsetting them.

#include "curveops/QEBQZTopoServices.h"

#include "host/topology_operators.h"
#include "model/QEBQZTolerance.h"
#include "model/host_curves.h"

#include <new>

using namespace sketch_solver;

namespace {

/// From this sketch version on, domains that are equally near are reported as such.
constexpr int ambiguity_version = 1400;

/// Adds what `make` answers to `body`, or else to a new body on `plane`.
template <class Make>
HRESULT add_domain(QEBGeoFactory &factory, QEBPlane *plane, QEBBody *&body, QEBBodyFreezeMode freeze,
                   Make make) {
    return host_status([&] {
        // The domain is made before the body is touched. If `make` fails, a null `body` stays null
        // and no empty body is left in the factory.
        std::unique_ptr<QEBDomain> domain = make();
        if (body) {
            host_require(body->GetSurface() == plane, "the body lies in another plane");
        } else {
            body = factory.CreateBody(plane);
            // The mode matters only for a body created here; one that the caller passes in keeps
            // its state.
            if (freeze != QEBBodyFreezeOff)
                body->Freeze();
        }
        body->AddDomain(std::move(domain));
    });
}

// Domains are numbered from 1, so the count is also the index of the last one. The cast is
// unchecked: call this only right after a domain of that very type has been added.
template <class Domain>
Domain *newest_domain(const QEBBody &body) {
    return static_cast<Domain *>(body.GetDomain(body.GetNumberOfDomains()));
}

/// Visits the pairs of domains from the last to the first, those of `first` changing fastest.
template <class Visit>
void for_each_domain_pair(const QEBBody &first, const QEBBody &second, Visit visit) {
    // With two domains in `first` and three in `second` the order is (2,3), (1,3), (2,2), (1,2),
    // (2,1), (1,1). Callers that keep the first of equally good pairs depend on it, so changing it
    // changes their answers.
    for (int j = second.GetNumberOfDomains(); j > 0; --j)
        for (int i = first.GetNumberOfDomains(); i > 0; --i)
            visit(i, *first.GetDomain(i), *second.GetDomain(j));
}

// Lets callers pass null for an output that they do not want.
template <class Value>
void store(Value *output, const Value &value) {
    if (output)
        *output = value;
}

} // namespace

HRESULT QEBQZTopoServices::GetDummyConfiguration(QEBSoftwareConfiguration *&configuration) {
    configuration = new (std::nothrow) QEBSoftwareConfiguration;
    return configuration ? S_OK : E_FAIL;
}

HRESULT QEBQZTopoServices::GetDummyTopData(QEBSoftwareConfiguration *&configuration, QEBTopData *&data,
                                           QEBVRXJournalList **journal) {
    if (const HRESULT status = GetDummyConfiguration(configuration); FAILED(status))
        return status;
    // The list exists only if a journal is asked for. It stays owned here until the data has been
    // made, so that it is deleted if that fails.
    std::unique_ptr<QEBVRXJournalList> list(journal ? new (std::nothrow) QEBVRXJournalList(configuration)
                                                    : nullptr);
    data = new (std::nothrow) QEBTopData(configuration, list.get());
    if (!data) {
        // The caller's pointer is cleared as the configuration is released, so that a failure
        // leaves no dangling pointer behind.
        std::exchange(configuration, nullptr)->Release();
        return E_FAIL;
    }
    store(journal, list.release());
    return S_OK;
}

// ==== Bodies ====

HRESULT QEBQZTopoServices::CreateVertex(QEBGeoFactory *factory, QEBTopData *, QEBPoint *point, QEBBody **body,
                                        QEBBodyFreezeMode freeze, QEBVertex **vertex) {
    if (!factory || !is_usable(point) || !body)
        return E_INVALIDARG;
    const HRESULT status = add_domain(*factory, point->GetSurface(), *body, freeze,
                                      [&] { return std::make_unique<QEBVertexDomain>(point->GetParam()); });
    // Only after success is `*body` sure to exist and to have the new vertex as its last domain.
    if (SUCCEEDED(status))
        store(vertex, newest_domain<QEBVertexDomain>(**body)->GetVertex());
    return status;
}

HRESULT QEBQZTopoServices::CreateWire(QEBGeoFactory *factory, QEBTopData *data, QEBCurve *curve,
                                      QEBCrvLimits limits, short orientation, int closed, QEBBody **body,
                                      QEBBodyFreezeMode freeze, QEBWire **wire, int domain_mode) {
    // Passes the addresses of its own parameters as arrays of one element; they need to live only
    // as long as this call.
    return CreateWire(factory, data, 1, &curve, &limits, &orientation, closed, body, freeze, wire,
                      domain_mode);
}

HRESULT QEBQZTopoServices::CreateWire(QEBGeoFactory *factory, QEBTopData *, long count,
                                      QEBCurve *const *curves, const QEBCrvLimits *limits,
                                      const short *orientations, int closed, QEBBody **body,
                                      QEBBodyFreezeMode freeze, QEBWire **wire, int) {
    // The order of the tests matters: the curves are looked at only once the count is known to be
    // positive and the array to be there.
    if (!factory || count <= 0 || !curves || !limits || !orientations || !body ||
        !std::all_of(curves, curves + count, is_usable))
        return E_INVALIDARG;
    // The first curve decides the plane of the wire, and with it the plane that an existing body
    // must lie in.
    const HRESULT status = add_domain(*factory, curves[0]->GetSurface(), *body, freeze, [&] {
        std::vector<std::unique_ptr<QEBEdge>> edges;
        for (long i = 0; i < count; ++i) {
            host_require(in_one_plane(*curves[0], *curves[i]), "the curves lie in different planes");
            edges.push_back(std::make_unique<QEBEdge>(QEBCurveRange{curves[i], limits[i]}, orientations[i]));
        }
        return std::make_unique<QEBWire>(std::move(edges), closed ? QEBWire::Closed : QEBWire::Open,
                                         factory->GetResolution());
    });
    if (SUCCEEDED(status))
        store(wire, newest_domain<QEBWire>(**body));
    return status;
}

HRESULT QEBQZTopoServices::CreateSkin(QEBGeoFactory *factory, QEBTopData *, QEBSurface *surface,
                                      QEBBody **body) {
    if (!is_usable(surface) || !body)
        return E_INVALIDARG;
    *body = nullptr;
    // `*body` has just been set to null, so `add_domain` creates a new body here and never extends
    // the caller's.
    return add_domain(factory ? *factory : *surface->GetFactory(), surface, *body, QEBBodyFreezeOn,
                      [] { return std::make_unique<QEBSkin>(); });
}

// ==== Measures ====

HRESULT QEBQZTopoServices::EvalDistance(QEBGeoFactory *factory, QEBBody *first, QEBBody *second,
                                        const QEBMathDirection *, double &distance, QEBPoint *&on_first,
                                        QEBPoint *&on_second) {
    if (!factory || !is_usable(first) || !is_usable(second))
        return E_INVALIDARG;
    return host_status([&] {
        std::optional<domain_distance> least;
        for_each_domain_pair(*first, *second, [&](int, const QEBDomain &one, const QEBDomain &other) {
            // The strict comparison keeps the pair visited first when several are equally near.
            if (const domain_distance found = distance_between(one, other);
                !least || found.distance < least->distance)
                least = found;
        });
        host_require(least.has_value(), "a body is empty");
        // The first point is held by a temporary until the second one exists. If creating the
        // second fails, the first is removed and no output has been written.
        QEBTemporary<QEBPoint> start(factory->CreatePointOnSurface(first->GetSurface(), least->first.point));
        on_second = factory->CreatePointOnSurface(first->GetSurface(), least->second.point);
        on_first = start.release();
        distance = least->distance;
    });
}

HRESULT QEBQZTopoServices::EvalIntersection(QEBGeoFactory *factory, QEBBody *first, QEBBody *second,
                                            QEBBody **common, const double *tolerance) {
    // Written as a negated `>=` so that a tolerance that is not a number is refused along with the
    // negative ones.
    if (!factory || !is_usable(first) || !is_usable(second) || !common || (tolerance && !(*tolerance >= 0.0)))
        return E_INVALIDARG;
    *common = nullptr;
    // `QEBEpsg` is the floor, so a tolerance of 0 is accepted but works as `QEBEpsg`.
    const double gap = std::max(tolerance ? *tolerance : factory->GetResolution(), QEBEpsg);
    return host_status([&] {
        // The result stays temporary until all pairs are done, so a failure halfway removes it.
        // Bodies that do not meet give a body without domains, and that counts as success.
        QEBTemporary<QEBBody> result(factory->CreateBody(first->GetSurface()));
        for_each_domain_pair(*first, *second, [&](int, const QEBDomain &one, const QEBDomain &other) {
            for (std::unique_ptr<QEBDomain> &domain : intersection_of(one, other, gap))
                result->AddDomain(std::move(domain));
        });
        *common = result.release();
    });
}

HRESULT QEBQZTopoServices::GetNearestDomain(int version, QEBGeoFactory *factory, QEBTopData *data,
                                            QEBBody *first, QEBBody *second, int *index, QEBCell **first_cell,
                                            QEBCell **second_cell, double *distance, QEBMathPoint *on_first,
                                            QEBMathPoint *on_second) {
    // Written before the inputs are checked, so the index is 0 on that failure too.
    store(index, 0);
    if (!factory || !data || !is_usable(first) || !is_usable(second))
        return E_FAIL;
    // This status stays if there is no pair to visit, so an empty body answers E_FAIL.
    HRESULT status = E_FAIL;
    int nearest = 0;
    double least = QEBdoubleMax;
    for_each_domain_pair(*first, *second, [&](int candidate, const QEBDomain &one, const QEBDomain &other) {
        domain_distance found;
        if (!in_host_context([&] { found = distance_between(one, other); })) {
            status = E_FAIL;
        } else if (version >= ambiguity_version &&
                   std::abs(found.distance - least) < QEBQZTolerance::GetResolution()) {
            // A tie is not final. For distances 5, 5 and 3 in the order of the visits, the status
            // goes from S_OK to E_NEAREST_NOT_UNIQUE and back to S_OK, and the pair at 3 is
            // reported. Before version 1400 a pair at an equal distance is passed over and the
            // first one stays.
            status = E_NEAREST_NOT_UNIQUE;
        } else if (found.distance < least) {
            status = S_OK;
            nearest = candidate;
            least = found.distance;
            // The points found are parameters in the plane, while the outputs are points in space,
            // hence the evaluation.
            const QEBMathPlane &plane = first->GetSurface()->GetMathPlane();
            store(first_cell, found.first.cell);
            store(second_cell, found.second.cell);
            store(on_first, plane.EvalPoint(found.first.point));
            store(on_second, plane.EvalPoint(found.second.point));
        }
    });
    // After a tie the index is 0, yet the distance, cells and points are still those of the pair
    // found first. If nothing could be measured, the distance is `QEBdoubleMax`.
    store(index, status == S_OK ? nearest : 0);
    store(distance, least);
    return status;
}

HRESULT QEBQZTopoServices::Offset(QEBGeoFactory *factory, QEBTopData *data, QEBBody *wires, QEBBody *support,
                                  int corner, double distance, QEBBody **offset) {
    if (!factory || !data || !is_usable(wires) || !is_usable(support) || !offset)
        return E_INVALIDARG;
    *offset = nullptr;
    // An unknown corner is refused here, so the choice below can take whatever is not sharp to be
    // tangent.
    if (!data->GetSoftwareConfiguration() || (corner != CORNER_TANGENT && corner != CORNER_SHARP) ||
        !std::isfinite(distance))
        return E_INVALIDARG;
    const parallel_corners corners =
        corner == CORNER_SHARP ? parallel_corners::sharp : parallel_corners::round;
    return host_status([&] {
        // Failures from here on go through `host_status`, unlike the E_INVALIDARG answers above.
        host_require(wires->GetNumberOfDomains() > 0 && in_one_plane(*wires, *support),
                     "no wire lies on the support");
        QEBTemporary<QEBBody> result(factory->CreateBody(wires->GetSurface()));
        for (int index = 1; index <= wires->GetNumberOfDomains(); ++index) {
            const auto *wire = dynamic_cast<const QEBWire *>(wires->GetDomain(index));
            host_require(wire, "only wires have parallels");
            // A single wire without a parallel fails the whole call: the temporary body goes, with
            // the parallels made so far, and `*offset` stays null.
            result->AddDomain(
                parallel_of(*wire, distance, corners, factory->GetResolution(), data->IsDraft()));
        }
        *offset = result.release();
    });
}
