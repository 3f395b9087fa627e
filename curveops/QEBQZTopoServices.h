#pragma once

#include "host/configuration.h"
#include "host/nurbs_forms.h"
#include "host/status_codes.h"
#include "host/topology.h"

/// How an offset gets round the outside of a corner.
enum offset_corner : int {
    CORNER_TANGENT = 1, ///< By an arc about the corner.
    CORNER_SHARP = 2,   ///< Along the two tangents, until they meet.
};

/// Of `GetNearestDomain`: two pairs of domains are equally near.
inline constexpr HRESULT E_NEAREST_NOT_UNIQUE = static_cast<HRESULT>(0x80040201U);

/// The host's topological operators, behind status codes: no error of the host leaves these services.
///
/// Unless said otherwise they answer E_INVALIDARG for an object that is null or unusable, and E_FAIL when
/// the host cannot do what is asked; they then leave nothing behind in the factory. What they create is the
/// caller's to remove. Topological data may be null where nothing else is said; `version` is a sketch
/// version.
class SKETCH_SOLVER_EXPORT QEBQZTopoServices {
public:
    /// The caller releases the configuration, and deletes the data and the journal.
    static HRESULT GetDummyConfiguration(QEBSoftwareConfiguration *&configuration);
    static HRESULT GetDummyTopData(QEBSoftwareConfiguration *&configuration, QEBTopData *&data,
                                   QEBVRXJournalList **journal = nullptr);

    // ==== Bodies ====
    // The new domain is added to `*body`, which is created if it is null.

    static HRESULT CreateVertex(QEBGeoFactory *factory, QEBTopData *data, QEBPoint *point, QEBBody **body,
                                QEBBodyFreezeMode freeze = QEBBodyFreezeOn, QEBVertex **vertex = nullptr);
    /// The wire has copies of the curves. They must follow each other within the factory's resolution.
    /// `domain_mode` chooses when a host finishes its domains; ours are finished at once.
    static HRESULT CreateWire(QEBGeoFactory *factory, QEBTopData *data, QEBCurve *curve, QEBCrvLimits limits,
                              short orientation, int closed, QEBBody **body,
                              QEBBodyFreezeMode freeze = QEBBodyFreezeOn, QEBWire **wire = nullptr,
                              int domain_mode = 1);
    static HRESULT CreateWire(QEBGeoFactory *factory, QEBTopData *data, long count, QEBCurve *const *curves,
                              const QEBCrvLimits *limits, const short *orientations, int closed,
                              QEBBody **body, QEBBodyFreezeMode freeze = QEBBodyFreezeOn,
                              QEBWire **wire = nullptr, int domain_mode = 1);
    /// Always a new body. Without a factory, in that of the surface.
    static HRESULT CreateSkin(QEBGeoFactory *factory, QEBTopData *data, QEBSurface *surface, QEBBody **body);

    // ==== Between wires, curves and forms ====

    /// Appends each edge and its curve, which stay the wire's. S_FALSE for a wire on another surface.
    static HRESULT GetPCurves(QEBWire *wire, QEBSurface *surface, QEBListPtrQEBGeometry &edges,
                              QEBRawCollint &edge_orientations, QEBListPtrQEBGeometry &curves,
                              QEBRawCollint &curve_orientations);
    /// Appends new copies of those curves. `data` must be given.
    static HRESULT GetPCurves(int version, QEBGeoFactory *factory, QEBTopData *data, QEBWire *wire,
                              QEBSurface *surface, QEBListPtrQEBGeometry &curves,
                              QEBRawCollint &orientations);
    /// One form over the lists of `GetPCurves`, with a parameter from 0; backwards for a negative
    /// `orientation`. In `fit_mode` 3 it closes whatever gaps the curves leave. The caller deletes it.
    static HRESULT CreateNurbsMultiForm(QEBGeoFactory *factory, QEBSurface *surface, int orientation,
                                        int fit_mode, const QEBListPtrQEBGeometry &edges,
                                        const QEBRawCollint &edge_orientations,
                                        const QEBListPtrQEBGeometry &curves,
                                        const QEBRawCollint &curve_orientations, QEBFrFNurbsMultiForm **form);
    /// Replaces the lists by one new curve for each smooth part of `form`.
    static HRESULT CreatePCurves(int version, const QEBFrFNurbsMultiForm &form, QEBGeoFactory *factory,
                                 QEBSurface *surface, QEBListPtrQEBGeometry &curves,
                                 QEBRawCollint &orientations);

    /// Both write nothing for a null argument.
    static void GetEndPoints(QEBPCurve *curve, double start[2], double end[2]);
    static void GetEndPoints(QEBWire *wire, QEBSurface *surface, double start[2], double end[2]);

    // ==== Measures ====

    /// The least distance, and two new points between which it lies. `direction` has no effect.
    static HRESULT EvalDistance(QEBGeoFactory *factory, QEBBody *first, QEBBody *second,
                                const QEBMathDirection *direction, double &distance, QEBPoint *&on_first,
                                QEBPoint *&on_second);
    /// A new body with a vertex for each point where the two meet and an edge for each stretch that they
    /// share. The tolerance is by default the factory's resolution.
    static HRESULT EvalIntersection(QEBGeoFactory *factory, QEBBody *first, QEBBody *second, QEBBody **common,
                                    const double *tolerance = nullptr);
    /// Which domain of `first` is nearest to `second`, and where; every output may be null. From version 1400
    /// on a tie answers E_NEAREST_NOT_UNIQUE and the index 0. E_FAIL for a null input, `data` included.
    static HRESULT GetNearestDomain(int version, QEBGeoFactory *factory, QEBTopData *data, QEBBody *first,
                                    QEBBody *second, int *index, QEBCell **first_cell, QEBCell **second_cell,
                                    double *distance, QEBMathPoint *on_first, QEBMathPoint *on_second);

    /// The parallels of the wires of a body within the skin `support`, to their right for a positive
    /// distance; `corner` is an `offset_corner`. `data` must be given. E_FAIL for a parallel that is deeper
    /// than a radius of curvature, loses an edge, or comes nearer to its wire than the distance.
    static HRESULT Offset(QEBGeoFactory *factory, QEBTopData *data, QEBBody *wires, QEBBody *support,
                          int corner, double distance, QEBBody **offset);
};
