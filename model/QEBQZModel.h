#pragma once

#include "model/QEBQZTolerance.h"
#include "model/QEBQZWorkSet.h"

#include <array>

class QEBGeoFactory;
class QEBPlane;
class QEBQZEditor;

/// One sketch: the top work set, with its absolute axis and its plane in space. It lives from
/// `QEBQZOpenModel` to `QEBQZCloseModel`.
class SKETCH_SOLVER_EXPORT QEBQZModel : public QEBQZWorkSet {
public:
    explicit QEBQZModel(const QEBQZObjectH &work_set);
    ~QEBQZModel() override;

    const QEBQZType &Type() const override;
    QEBQZModelH GetModel() const override;

    /// The versions that the sketch was made with; they keep older sketches behaving as they did.
    int GetSketchVersion() const;
    void SetSketchVersion(int version);
    int GetGRXVersion() const;
    void SetGRXVersion(int version);

    /// A `QEBQZAxis`; null once the model is closed.
    const QEBQZElementH &GetAbsoluteAxis() const;
    void SetAbsoluteAxis(const QEBQZElementH &axis);

    /// The editor that is open on the model, or null. Not owned.
    QEBQZEditor *GetEditor() const;
    void SetEditor(QEBQZEditor *editor);

    /// The origin and the two directions of the sketch plane in space.
    HRESULT GetPlaneData(double origin[3], double u[3], double v[3]) const;
    /// Calls for no new solve. E_FAIL when the host's plane refuses the data, which are stored all the same.
    HRESULT SetPlaneData(const double origin[3], const double u[3], const double v[3]);

    /// The model's container of host geometry and the sketch plane in it; both are made on first use, belong
    /// to the model and are null once it is closed. A new container takes the resolution of the document of
    /// the model's interface, or else of `host`.
    QEBGeoFactory *GetGeoFactory(QEBPlane *&plane, QEBBaseUnknown *host = nullptr);

    void InitTolerance(QEBBaseUnknown *host);
    double GetTolAngle() const;
    double GetTolResolutionGen2() const;

    /// 0 holds back the notices to the host, for every model; anything else ends one such hold. When the
    /// last hold on this model ends, the host is told once, about the model, and finds the events pending on
    /// the elements.
    void SetClientSynchrone(int release);

    // One of each for the whole process, null at first.

    /// How an editor learns of elements. The editor is null for a model that has none.
    static void (*CreateCallback)(QEBQZEditor *, const QEBQZElementH &);
    static void (*EraseCallback)(QEBQZEditor *, const QEBQZElementH &);
    /// The host's: an element with an interface has changed. Null while notices are held back.
    static void (*InterfaceCallback)(const QEBQZElementH &);
    /// The host's: the constraint factory has made a new constraint.
    static void (*DeduceConstraintCallback)(const QEBQZElementH &);

protected:
    void Erase() override;

private:
    SKETCH_SOLVER_INTERNAL void _EndHold();
    SKETCH_SOLVER_INTERNAL void _CloseGeoFactory();

    /// Where `InterfaceCallback` waits while notices are held back.
    static void (*InterfaceCallback_Backup)(const QEBQZElementH &);

    QEBQZElementH _absolute_axis;
    std::array<double, 3> _origin{0.0, 0.0, 0.0};
    std::array<double, 3> _u{1.0, 0.0, 0.0};
    std::array<double, 3> _v{0.0, 1.0, 0.0};
    QEBQZEditor *_editor = nullptr;
    QEBGeoFactory *_factory = nullptr;
    QEBPlane *_plane = nullptr;
    int _holds = 0;
    int _engine_version = 0;
    int _sketch_version = 0;
    QEBQZTolerance _tolerance;
};

/// A new model that holds its absolute axis. It must be closed: a model and its elements keep each other in
/// memory. `host` may be null.
///
/// The two versions are those with which the sketch was first made. The host stores them with it, so that an
/// old sketch behaves as it did; a new sketch takes 1500 for both.
/// `sketch_version` is that of the model.
///     below 806   the sketch is solved more finely, in a smaller space
///     below 1300  angles are compared more coarsely
///     below 1400  a constraint that the engine has given up on reads "not solved" in place of "not
///                 consistent", and so does not make a solve answer S_FALSE
///
/// `engine_version` is that of the solver.
///     below 1200  help points are not read again for each solve
///     below 1300  an over-defined sketch, too, is tried again in relaxation mode
SKETCH_SOLVER_EXPORT QEBQZModelH QEBQZOpenModel(int sketch_version, int engine_version, QEBBaseUnknown *host);

/// Erases the model with all its elements, frees its host geometry and makes `model` null.
SKETCH_SOLVER_EXPORT void QEBQZCloseModel(QEBQZModelH &model);
