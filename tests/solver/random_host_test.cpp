// A host that does anything at any time, also from inside its callbacks. The sanitizers watch the memory, and
// whatever is reported solved is measured with formulas that know nothing of the library. The same formulas
// tell what is loose, how far a slight error has to move the drawing, and whether a drag can reach its
// target.
//
// RANDOM_HOST_SEEDS="first count" runs other sessions, and names each before it starts.

#include "tests/model/curve_zoo.h"

#include "solver/QEBQZDistance.h"
#include "solver/QEBQZLength.h"
#include "tests/support/neighbourhood.h"
#include "tests/support/random_construction.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <sstream>
#include <vector>

namespace sketch_solver::testing_host {
namespace {

/// Ten times the resolution of a sketch.
constexpr double tolerance = 1e-3;
// With draws_exactly_ set, any_number() rounds up to a multiple of this: 7.3 becomes 10.
constexpr double grid_step = 5.0;

// Plays one random session against the library. act() picks a deed by weight, the deeds take their
// arguments from a pool of handles that may be null, erased or of the wrong kind, and keep() puts
// new elements back into that pool. Solving deeds go through checked(), which measures the result
// unless a callback has interfered. examine() goes further and compares diagnostics and small
// moves with separate equations. All choices come from one seeded source, so adding, dropping or
// reordering a draw changes the session that a seed stands for.
class random_host {
public:
    explicit random_host(unsigned seed) : dice_(seed) {
        // The callbacks are static functions and find their host through this pointer, so it is
        // set before they are installed. Only one host may live at a time.
        running_ = this;
        meddles_ = dice_.one_in(2);
        draws_ellipses_ = dice_.one_in(3);
        is_reckless_ = dice_.one_in(3);
        // Taken from the seed and not from the dice, so exactly every fourth session draws the
        // further curves.
        draws_curves_ = seed % 4 == 0;
        draws_exactly_ = dice_.one_in(2);
        QEBQZModel::InterfaceCallback = interrupt;
        QEBQZModel::DeduceConstraintCallback = interrupt;
        for (QEBQZModelH &model : models_)
            model = QEBQZOpenModel(1500, 1500, nullptr);
    }

    ~random_host() {
        for (QEBQZModelH &model : models_)
            QEBQZCloseModel(model);
        // A callback may have opened another.
        meddles_ = false;
        for (QEBQZModelH &model : models_)
            QEBQZCloseModel(model);
        // A work set and its members hold each other, and no model erases one that was made outside it.
        for (const QEBQZWorkSetH &work_set : work_sets_) {
            // create() may have put a protection on the work set, which is taken off before the
            // erasure.
            work_set->SetProtection(0);
            work_set.Erase();
        }
        // The hooks are shared by all models and would outlive this host. The create and erase
        // hooks are cleared too, because intercept() has put functions there that lead back to it.
        QEBQZModel::InterfaceCallback = QEBQZModel::DeduceConstraintCallback = nullptr;
        QEBQZModel::CreateCallback = QEBQZModel::EraseCallback = nullptr;
    }

    void act() {
        struct deed {
            int weight;
            void (random_host::*work)();
        };
        static constexpr deed deeds[] = {
            {16, &random_host::draw},  {34, &random_host::constrain}, {4, &random_host::erase},
            {5, &random_host::edit},   {4, &random_host::redraw},     {4, &random_host::juggle_handles},
            {12, &random_host::solve}, {6, &random_host::modify},     {5, &random_host::drag},
            {2, &random_host::move},   {2, &random_host::exclude},    {2, &random_host::juggle_editors},
            {1, &random_host::reopen}, {3, &random_host::enquire},    {6, &random_host::examine},
        };
        // The bound is the sum of the weights above and has to change with them. A lot of 50 loses
        // 16 to draw and 34 to constrain, stands at 0, and falls below it at erase; so 50 to 53
        // erase.
        int lot = static_cast<int>(dice_.below(106));
        for (const deed &candidate : deeds)
            if ((lot -= candidate.weight) < 0)
                return (this->*candidate.work)();
    }

    // Summed over all sessions of the process; the test reads them at the end to see that enough
    // was judged.
    static inline long measured_constraints = 0, judged_sketches = 0, judged_drags = 0;

private:
    // Callbacks

    static void interrupt(const QEBQZElementH &element) {
        random_host &host = *running_;
        // A callback may act, and so may one that this act sets off, but a third level is refused,
        // which bounds the recursion. The dice come last, so a session that does not meddle spends
        // no draw here.
        if (!host.meddles_ || host.depth_ >= 2 || !host.dice_.one_in(6))
            return;
        ++host.depth_;
        // Never counted down, so that checked() and drag() can compare it before and after an
        // operation.
        ++host.interruptions_;
        // A quarter of the interruptions erase the very element being announced, three in sixteen
        // erase some other one, and the remaining nine in sixteen perform a whole deed.
        if (host.dice_.one_in(4))
            element.Erase();
        else if (host.dice_.one_in(4))
            host.erase();
        else
            host.act();
        --host.depth_;
    }

    /// Stands between the model and the editor's two hooks.
    template <auto &Hook>
    static void intercept() {
        // Each hook has its own instance of this template, and with it its own saved function.
        static void (*editors_own)(QEBQZEditor *, const QEBQZElementH &);
        constexpr auto interceptor = +[](QEBQZEditor *editor, const QEBQZElementH &element) {
            // The editor hears of the element first, since the interruption may erase it.
            editors_own(editor, element);
            interrupt(element);
        };
        // Without this test a second call would save the interceptor as the editor's own function,
        // and it would then call itself without end.
        if (Hook != interceptor)
            editors_own = std::exchange(Hook, interceptor);
    }

    /// Runs an operation of the editor; now and then so that notices come from inside the engine.
    template <class Operation>
    HRESULT run(const QEBQZModelH held, Operation operation) {
        // The model is taken by value: a callback may put another into models_ meanwhile, and the
        // setting has to be restored on the one it was changed on. Nested operations run plainly,
        // so an inner one cannot restore the setting too early.
        if (!meddles_ || depth_ > 0 || held.IsNull() || !dice_.one_in(4))
            return operation();
        held->SetClientSynchrone(0);
        QEBQZModel::InterfaceCallback = interrupt;
        const HRESULT status = operation();
        held->SetClientSynchrone(1);
        return status;
    }

    // Choices

    std::size_t any_model() { return dice_.one_in(12) ? 1 : 0; }
    int any_flag() { return dice_.one_in(2); }
    // Mode 0 comes up in three cases of four: two thirds directly, and a quarter of the remaining
    // third.
    QEB2DSolvingMode any_mode() { return QEB2DSolvingMode(dice_.one_in(3) ? dice_.below(4) : 0); }

    double any_number(double low, double high) {
        constexpr std::array wild{0.0, -3.0, 1e8, 1e300, std::numeric_limits<double>::quiet_NaN(), HUGE_VAL};
        // Only reckless sessions get zeros, negative, huge or infinite values and NaN; examine()
        // therefore leaves those sessions alone.
        if (is_reckless_ && dice_.one_in(30))
            return dice_.pick(wild);
        const double number = dice_.between(low, high);
        // Rounding up keeps a positive range away from zero, but may pass its upper end: 8.2 from
        // the range 1 to 9 becomes 10.
        return draws_exactly_ ? grid_step * std::ceil(number / grid_step) : number;
    }
    QEBQZMathPoint any_place() { return {any_number(-20, 20), any_number(-20, 20)}; }

    /// Mostly a living element of this kind; otherwise whatever lies at hand, null and erased handles too.
    QEBQZElementH &any(const QEBQZType &kind = QEBQZElement_Type) {
        // One call in fifteen does not look at all, and 200 misses end the search, so callers that
        // need the kind must check it themselves. The result refers to the slot in handles_, not
        // to a copy, and a later keep() may change what it names.
        for (int tries = dice_.one_in(15) ? 0 : 200; tries > 0; --tries)
            if (QEBQZElementH &found = dice_.pick(handles_); is_kind(found, kind) && !found.Erased())
                return found;
        return dice_.pick(handles_);
    }
    QEBListValQEBQZGeometryH some_geometries() {
        QEBListValQEBQZGeometryH list;
        // Mostly a single entry. One time in three it is none to three, and the same geometry may
        // be listed twice.
        for (std::size_t count = dice_.one_in(3) ? dice_.below(4) : 1; count > 0; --count)
            list.Append(any(QEBQZGeometry_Type));
        return list;
    }

    void keep(const QEBQZElementH &element) {
        if (element.IsNull())
            return;
        // Marks the element as one the host knows; solve() gives up only constraints that carry
        // this mark.
        element->PutInterface(&host_object_);
        // Empty slots are filled first. Once all are taken a random handle is overwritten, and its
        // element lives on in its model without the host holding it here.
        const auto unused = std::ranges::find(handles_, NULL_handler);
        (unused != handles_.end() ? *unused : dice_.pick(handles_)) = element;
    }

    QEBQZEditor &editor(std::size_t index) {
        // Made on first use and bound to the model that the slot holds at that moment, which is
        // why reopen() discards it. The hooks are wrapped after the editor exists, so that
        // intercept() saves what is installed by then.
        if (!editors_[index]) {
            editors_[index].emplace(models_[index]);
            intercept<QEBQZModel::CreateCallback>();
            intercept<QEBQZModel::EraseCallback>();
        }
        return *editors_[index];
    }

    // Deeds

    template <class Kind>
    QEBQZHandle<Kind> create() {
        QEBQZHandle<Kind> made;
        // Now and then the new element is given any handle at all where a model belongs.
        made.Create(dice_.one_in(40) ? any() : QEBQZElementH(models_[any_model()]));
        keep(made);
        // One element in 25 becomes fixed and four in 25 are kept; the others get no protection
        // here.
        if (dice_.one_in(5))
            made->SetProtection(dice_.one_in(5) ? PROTECTION_FIXED : PROTECTION_KEPT);
        return made;
    }

    void draw() {
        if (draws_curves_ && dice_.one_in(3))
            return draw_curve();
        // Out of 21 lots, 9 are points, 7 lines, 4 circles and one a work set. Ellipses add 5 more
        // lots where the session draws them.
        const std::size_t lot = dice_.below(draws_ellipses_ ? 26 : 21);
        if (lot < 9)
            place(create<QEBQZCartesianPoint>());
        else if (lot < 16)
            place(create<QEBQZLineBd>());
        else if (lot < 20)
            place(create<QEBQZCircleBd>());
        else if (lot < 21)
            work_sets_.push_back(create<QEBQZWorkSet>());
        else
            place(create<QEBQZEllipseBd>());
    }

    void place(const QEBQZElementH geometry) {
        // Kinds that are not listed here, and null, are left as they are; shape() deals with the
        // further curves.
        if (is_kind(geometry, QEBQZCartesianPoint_Type))
            QEBQZCartesianPointH(geometry)->PutPoint(any_place());
        else if (is_kind(geometry, QEBQZLineBd_Type))
            QEBQZLineBdH(geometry)->SetEndPoints(any_place(), any_place());
        else if (is_kind(geometry, QEBQZCircleBd_Type))
            QEBQZCircleBdH(geometry)->Create(any_place(), any_number(1, 9));
        else if (is_kind(geometry, QEBQZEllipseBd_Type))
            QEBQZEllipseBdH(geometry)->Create(any_place(), any_number(5, 9), any_number(1, 5), any_place());
    }

    /// Null where nothing of the kind is at hand.
    QEBQZElementH parent(const QEBQZType &kind) {
        // A copy, so that the answer stays the same when its slot is refilled. The kind is checked
        // again because any() may return something else.
        const QEBQZElementH found = any(kind);
        return is_kind(found, kind) ? found : NULL_element;
    }
    QEBQZCartesianPointH any_point() { return parent(QEBQZCartesianPoint_Type); }
    QEBQZCurveBdH any_curve() { return parent(QEBQZCurveBd_Type); }

    void draw_curve() {
        using maker = QEBQZElementH (*)(random_host &);
        // Instances of one template, so that each kind is an entry of the same pointer type and
        // can be picked by lot.
        static constexpr maker makers[] = {
            made<QEBQZHyperbolaBd>,   made<QEBQZParabolaBd>,   made<QEBQZPolylineBd>,
            made<QEBQZDatumCurveBd>,  made<QEBQZCCVBd>,        made<QEBQZArcBd>,
            made<QEBQZOffsetCurveBd>, made<QEBQZConicCurveBd>, made<QEBQZConnectBd>,
            made<QEBQZSplineBd>,      made<QEBQZSpline2Bd>,    made<QEBQZExternalCurve>};
        const QEBQZElementH curve = dice_.pick(makers)(*this);
        // shape() appends just one point to a spline, so splines go through it three times; the
        // other curves are defined by a single call.
        for (int times = is_kind(curve, QEBQZSplineBd_Type) || is_kind(curve, QEBQZSpline2Bd_Type) ? 3 : 1;
             times > 0; --times)
            shape(curve);
    }
    template <class Kind>
    static QEBQZElementH made(random_host &host) {
        return host.create<Kind>();
    }

    /// Gives one of the further curves its definition, or another.
    void shape(const QEBQZElementH curve) {
        const auto is = [&](const QEBQZType &type) { return !curve.IsNull() && curve->IsA(type); };
        // All that some branch may need is drawn before the branches, although each uses only a
        // part. Points and curves may come out null, so a definition can be incomplete.
        const QEBQZCartesianPointH p = any_point(), q = any_point(), r = any_point();
        const QEBQZCurveBdH first = any_curve(), second = any_curve(), none;
        const QEBQZMathPoint place = any_place(), way = any_place();
        const double size = any_number(1, 5);
        const int order = static_cast<int>(dice_.below(3));
        // The ellipse ends at parameter 4 in half of the cases and makes a full turn in the
        // others.
        QEBPEllipse oval({dice_.between(-9, 9), 0}, 1, 8, 3, 0, any_flag() ? 4 : QEB2PI);
        if (is(QEBQZHyperbolaBd_Type)) {
            QEBQZHyperbolaBdH(curve)->Create(place, size, 2, -1, 1, way);
        } else if (is(QEBQZParabolaBd_Type)) {
            QEBQZParabolaBdH(curve)->Create(place, size, -2, 2, way);
        } else if (is(QEBQZPolylineBd_Type)) {
            // Three corners as x and y in turn; the third lies on the x axis at the drawn size.
            const double corners[] = {place.GetX(), place.GetY(), way.GetX(), way.GetY(), size, 0};
            QEBQZPolylineBdH(curve)->SetPolylineData(3, corners, order == 0);
        } else if (is(QEBQZDatumCurveBd_Type)) {
            QEBQZDatumCurveBdH(curve)->Create(&oval);
        } else if (is(QEBQZCCVBd_Type)) {
            copy_chain(curve, first);
        } else if (is(QEBQZArcBd_Type)) {
            QEBQZArcBdH(curve)->Create(first, p, q);
        } else if (is(QEBQZOffsetCurveBd_Type)) {
            // The size runs from 1 to 5, so the offset runs from -1 to 3 and can lie on either
            // side of the curve. The last argument is 2 for order 1, else 1.
            QEBQZOffsetCurveBdH(curve)->Create(first, size - 2, 1 + order % 2);
        } else if (is(QEBQZConicCurveBd_Type)) {
            // Two times in three a third point is offered as well. The last value lies between 1/6
            // and 5/6, unless the size is a wild one.
            QEBQZConicCurveBdH(curve)->Create(p, first, q, second, {}, {}, {}, {}, {},
                                              order ? r : QEBQZCartesianPointH(), size / 6);
        } else if (is(QEBQZConnectBd_Type)) {
            QEBQZConnectBdH(curve)->Create(1500, p, first, q, second, order, 1, 1, -1, size, 1);
        } else if (is(QEBQZSplineBd_Type)) {
            QEBQZSplineBdH(curve)->Append(p, order ? QEBQZElementH() : parent(QEBQZLineBd_Type), 1, nullptr);
        } else if (is(QEBQZSpline2Bd_Type)) {
            QEBQZSpline2BdH(curve)->Append(p, order ? first : none, {},
                                           order ? POINT_MEETS_CURVE : POINT_ON_TANGENT_LINE, nullptr, &size,
                                           &order, nullptr);
        } else if (is(QEBQZExternalCurve_Type)) {
            // The host holds the first reference to the new curve and releases it after handing
            // the curve over.
            auto *owned = new owned_curve(oval);
            QEBQZExternalCurveH(curve)->Create(owned);
            owned->Release();
        }
    }

    /// A body must not outlive its model, so no callback may close that meanwhile.
    void copy_chain(const QEBQZCCVBdH &composite, const QEBQZCurveBdH &source) {
        QEBPlane *plane = nullptr;
        QEBBody *body = nullptr;
        // The tests run from left to right, so the model is asked for its plane, and the curve for
        // its body, only after both are known to be alive.
        if (meddles_ || source.Erased() || source->GetModel().Erased() ||
            !source->GetModel()->GetGeoFactory(plane) || source->GetResultBody(plane, body, 1) != S_OK)
            return;
        composite->Create(dynamic_cast<QEBWire *>(body->GetDomain(1)), plane);
        // The body was made for this call alone and is removed once the composite has been created
        // from it.
        plane->GetFactory()->Remove(body);
    }

    void redraw() {
        const QEBQZElementH geometry = any(QEBQZGeometry_Type);
        // Both shape() and place() may be called on the same geometry, as each passes over the
        // kinds it does not know.
        if (draws_curves_)
            shape(geometry);
        if (is_reckless_ && is_kind(geometry, QEBQZGeometry_Type) && dice_.one_in(4))
            geometry->SetProtection(static_cast<char>(dice_.below(4)));
        else
            place(geometry);
    }

    void constrain() {
        const QEBQZType *const point = &QEBQZCartesianPoint_Type, *const line = &QEBQZLineBd_Type,
                               *const round = &QEBQZEllipseBd_Type, *const curve = &QEBQZCurveBd_Type,
                               *const geometry = &QEBQZGeometry_Type;
        // Every row is equally likely, so the four rows for Distance make up a sixth of the
        // constraints asked for. The kinds are only a wish: any() may supply others, and the
        // factory has to cope with them.
        const struct {
            QEB2DCstType type;
            const QEBQZType *first, *second = nullptr, *third = nullptr;
        } forms[] = {
            {Distance, geometry, geometry},
            {Distance, point, point},
            {Distance, point, point, line},
            {Distance, round, geometry, line},
            {Angle, line, curve},
            {Parallelism, line, curve},
            {Perpendicularity, curve, line},
            {Concentricity, round, geometry},
            {Coincidence, geometry, geometry},
            {Tangency, curve, round},
            {Symmetry, point, point, line},
            {Symmetry, curve, curve, line},
            {EquidistantPoint, line, line, point},
            {MidPoint, line, point},
            {RelimitBegin, curve, point},
            {RelimitEnd, curve, point},
            {Length, line},
            {Length, line, line},
            {Radius, round},
            {MajorRadius, round},
            {MinorRadius, round},
            {Reference, geometry},
            {Dependence, curve, point},
            {Horizontal, geometry, geometry, geometry},
        };
        const auto &form = dice_.pick(forms);
        const QEBQZElementH none;
        // These are references into handles_. In a session that meddles, a callback may refill the
        // slots while the factory is still at work on them.
        const QEBQZElementH &first = any(*form.first);
        const QEBQZElementH &second = form.second ? any(*form.second) : none;
        const QEBQZElementH &third = form.third ? any(*form.third) : none;
        double value = any_number(0.5, 15), help = any_number(0, QEB2PI);
        // The value is left out one time in three, and the help parameter two times in three, each
        // without regard to the other.
        double *const given = dice_.one_in(3) ? nullptr : &value, *const param =
                                                                      dice_.one_in(3) ? &help : nullptr;
        // The model is chosen apart from the elements, which may belong to the other one. A
        // refusal that returns null is ignored by keep().
        keep(QEBQZConstraintFactory::Create(models_[any_model()], first, second, third, form.type, given,
                                            param));
    }

    // This can strike a model as well, since reopen() keeps models among the handles.
    void erase() { any().Erase(); }

    void edit() {
        const QEBQZConstraintH constraint = any(QEBQZConstraint_Type);
        // any() does not promise the kind, so the handle is tested before anything is called on
        // it.
        if (!is_kind(constraint, QEBQZConstraint_Type))
            return;
        switch (dice_.below(5)) {
        case 0:
            return constraint->SetCstMode(dice_.one_in(2) ? Measured : Driving);
        case 1:
            if (is_kind(constraint, QEBQZLength_Type))
                QEBQZHandle<QEBQZLength>(constraint)->SetDirection(any(QEBQZLineBd_Type));
            else if (is_kind(constraint, QEBQZDistance_Type))
                QEBQZHandle<QEBQZDistance>(constraint)->SetDirection(any(QEBQZLineBd_Type));
            return;
        case 2: {
            const QEBQZElementH curve = any(QEBQZCurveBd_Type), point = any(QEBQZCartesianPoint_Type);
            return keep(
                QEBQZConstraintFactory::Relimit(curve, point, any_flag() ? RelimitBegin : RelimitEnd));
        }
        case 3: {
            // Half of the time the side is one the constraint really has; otherwise it may be
            // unrelated or no geometry at all.
            const QEBQZGeometryH side = any_flag() ? constraint->GetElem1() : any();
            editor(any_model()).SwapChirality(constraint, side);
            return;
        }
        default:
            // Constraints of every kind get here, also those that take no value.
            constraint->SetValue(any_number(0.5, 15));
        }
    }

    void juggle_handles() {
        // Both may be the same slot, so assigning and moving a handle to itself occur too.
        QEBQZElementH &source = dice_.pick(handles_), &target = dice_.pick(handles_);
        const std::vector<QEBQZElementH> members = members_of(models_[any_model()]);
        switch (dice_.below(5)) {
        case 0:
            target = source;
            break;
        case 1:
            target = std::move(source);
            break;
        case 2:
            // The slot that held the constraint now holds its first element, or null if it held
            // anything else.
            target =
                is_kind(target, QEBQZConstraint_Type) ? QEBQZConstraintH(target)->GetElem1() : NULL_element;
            break;
        default:
            // Also what the host has not made itself: the axis, supports, end points.
            if (!members.empty())
                if (const QEBQZElementH &member = dice_.pick(members);
                    !is_kind(member, QEBQZEquidistantPoint_Type))
                    keep(member);
        }
    }

    void juggle_editors() {
        // Half of the calls drop an editor, a quarter drop the spare one, and a quarter copy an
        // editor into the spare. That copy is not reset by reopen(), so it can outlive both its
        // original and the model.
        const std::size_t index = any_model();
        if (dice_.one_in(2))
            editors_[index].reset();
        else if (dice_.one_in(2))
            spare_editor_.reset();
        else
            spare_editor_ = editor(index);
    }

    void reopen() {
        const std::size_t index = dice_.below(models_.size());
        // One call only closes. A new model is opened when a later call finds the slot null, and
        // the deeds in between have to manage without one.
        if (!models_[index].IsNull())
            return QEBQZCloseModel(models_[index]);
        // Opened into a local handle, since a callback may fill the slot meanwhile. After the swap
        // the local one holds whatever was there, and that is closed.
        QEBQZModelH opened = QEBQZOpenModel(1500, dice_.one_in(2) ? 1500 : 1100, nullptr);
        std::swap(opened, models_[index]);
        QEBQZCloseModel(opened);
        // The old editor is bound to the former model; the next call of editor() makes one for the
        // new model.
        editors_[index].reset();
        keep(models_[index]);
    }

    void exclude() {
        QEBQZElementH &element = any();
        QEBQZEditor &chosen = editor(any_model());
        // The element need not belong to the model of the chosen editor, nor be alive.
        dice_.one_in(2) ? chosen.Remove(element) : chosen.Add(element);
    }

    void enquire() {
        // Nothing is expected of the answers. The questions only have to survive arguments that
        // are null, erased or of the wrong kind.
        const QEBQZElementH first = any(), second = any(), third = any();
        QEBRawCollint offers;
        QEBQZConstraintAnalysis::Analyse(first, offers);
        QEBQZConstraintAnalysis::Analyse(first, second, offers);
        QEBQZConstraintAnalysis::Analyse(first, second, third, offers);
        QEBListValQEBQZElementH found;
        QEBQZConstraintAnalysis::Find(first, second, found);
        QEBQZCartesianPointH start, end;
        QEBQZConstraintAnalysis::GetLimits(first, start, end);
        for (const QEB2DCstType type : {Distance, Angle, Length, Radius})
            QEBQZConstraintAnalysis::Measure(type, first, second);
        if (is_kind(third, QEBQZConstraint_Type))
            QEBQZConstraintH(third)->GetValue();
        int freedoms = 0;
        // One variable receives all three numbers, as none of them is read.
        editor(any_model()).GetConstraintBalance(freedoms, freedoms, freedoms);
    }

    /// Runs a solve, and holds it to its answer. E_FAIL when a callback has changed the sketch meanwhile.
    template <class Operation>
    HRESULT checked(std::size_t index, const char *name, Operation operation) {
        // Held here because callbacks may replace models_[index] while the operation runs; the
        // result is judged on the model that was started with.
        const QEBQZModelH model = models_[index];
        const int interruptions_before = interruptions_;
        const HRESULT status = run(model, [&] { return operation(editor(index)); });
        // A solve begun inside a callback is not judged either, since the outer operation is still
        // unfinished.
        if (interruptions_ != interruptions_before || depth_ > 0)
            return E_FAIL;
        // An erased model has to give a failure. S_OK has its constraints measured, and any other
        // status passes to the caller without a check.
        if (model.Erased())
            EXPECT_TRUE(FAILED(status));
        else if (status == S_OK)
            expect_constraints_hold(model, name);
        return status;
    }

    void expect_constraints_hold(const QEBQZModelH &model, const char *after) {
        for (const QEBQZConstraintH constraint : members_of(model, QEBQZConstraint_Type)) {
            // What the host has taken out of the solver, and what lies between fixed geometry, need not hold.
            if (constraint->GetCstMode() != Driving || !constraint->GetNode() ||
                constraint->GetDiagnostic() == NotChanged)
                continue;
            // Nor does a curve that its parents do not define hold up the rest.
            if (constraint->GetCstType() == Dependence && !QEBQZGeometryH(constraint->GetElem1())->IsSolved())
                continue;
            ++measured_constraints;
            // The miss comes from the test's own formulas. With a tolerance of 0.001, a miss of
            // 0.0005 passes and one of 0.002 fails. The condition is written as a negation, so a
            // miss that is NaN does not fail it.
            const double miss = miss_of(constraint);
            ASSERT_TRUE(constraint->GetDiagnostic() == WellDefined && !(miss > tolerance))
                << after << " succeeded, yet a " << static_cast<char *>(constraint->Type()) << " reads "
                << static_cast<int>(constraint->GetDiagnostic()) << " and is missed by " << miss << "\n"
                << describe(model);
        }
    }

    HRESULT solve_model(std::size_t index) {
        // Three solves in four name no geometry. The arguments are drawn before the solve starts,
        // ahead of any draw made by a callback.
        const QEBListValQEBQZGeometryH listed =
            dice_.one_in(4) ? some_geometries() : QEBListValQEBQZGeometryH();
        const int again = any_flag();
        const QEB2DSolvingMode mode = any_mode();
        return checked(index, again ? "Evaluate again" : "Evaluate",
                       [&](QEBQZEditor &chosen) { return chosen.Evaluate(listed, again, mode); });
    }

    /// Like a designer, the host gives up a constraint that has failed.
    void solve() {
        const std::size_t index = any_model();
        // Only S_FALSE leads to giving something up; success, failure and an interrupted solve
        // leave the sketch alone.
        if (solve_model(index) != S_FALSE)
            return;
        std::vector<QEBQZElementH> failed = members_of(models_[index], QEBQZConstraint_Type);
        std::erase_if(failed, [](const QEBQZElementH &constraint) {
            return constraint->GetDiagnostic() != OverDefined && constraint->GetDiagnostic() != NotConsistent;
        });
        // Constraints that never went through keep() are spared, as the host does not know them.
        // Of the rest only the last is erased, and a later solve shows whether that was enough.
        std::erase_if(failed, [](const QEBQZElementH &constraint) { return !constraint->GetInterface(); });
        if (!failed.empty())
            failed.back().Erase();
    }

    void modify() {
        // The constraint may belong to the other model or be no dimension at all, which Modify()
        // has to withstand.
        const QEBQZConstraintH constraint = any(any_flag() ? QEBQZDimension_Type : QEBQZDimension2_Type);
        const double value = any_number(0.5, 40);
        const int again = any_flag();
        checked(any_model(), again ? "Modify again" : "Modify",
                [&](QEBQZEditor &chosen) { return chosen.Modify(constraint, &value, again, any_mode()); });
    }

    void drag() {
        const std::size_t index = any_model();
        // Says whether the steps below can be judged. It starts from a solved sketch and, once
        // false, stays false for the rest of the drag.
        bool holds = solve_model(index) == S_OK;
        // Parents that a drag parts may define their curve again, of which only the next solve tells.
        holds = holds && std::ranges::none_of(members_of(models_[index], QEBQZConstraint_Type),
                                              [](const QEBQZElementH &tie) { return tie->WantsNode(); });
        // Counted after the solve, so only interruptions during the drag itself spoil the
        // judgement.
        const int interruptions_before = interruptions_;
        const QEBListValQEBQZGeometryH group = some_geometries();
        // Geometry that takes no part, such as the support of a curve, is moved whatever hangs on it.
        holds = holds && std::ranges::all_of(group, [](const QEBQZElementH &member) {
                    return member.Erased() || member->HasNode();
                });
        // After a refusal an older group is dragged, which knows nothing of the constraints made since.
        holds = editor(index).SetGroup(group, any_flag()) == S_OK && holds;
        const QEBQZMathVector way = 0.1 * any_place();
        const double radius = any_number(1, 9), *const resized = dice_.one_in(3) ? &radius : nullptr;
        const QEB2DSolvingMode mode = any_mode();
        const bool turns = dice_.one_in(4);
        for (int step = 1; step <= 3; ++step) {
            // The motion grows with the step instead of being repeated: a way of (1, 0) asks for
            // 1, 2 and 3, and a turn for 0.1, 0.2 and 0.3.
            QEBQZMathTransformation motion =
                turns ? QEBQZMathTransformation(way, 0.1 * step) : QEBQZMathTransformation(step * way);
            const auto one_step = [&](QEBQZEditor &chosen) {
                return chosen.Transform(motion, mode, resized);
            };
            // Once a step has failed or been interrupted, the remaining ones still run, but
            // without being measured.
            holds = holds && interruptions_ == interruptions_before;
            if (holds)
                holds = checked(index, "A drag", one_step) == S_OK;
            else
                run(models_[index], [&] { return one_step(editor(index)); });
        }
        // Otherwise the group stays, and what it holds may be erased before the next step.
        if (!dice_.one_in(4))
            editor(index).ResetGroup();
    }

    void move() {
        const std::size_t index = any_model();
        const QEBListValQEBQZGeometryH moved = some_geometries();
        std::vector<QEBQZMathTransformation> motions;
        std::vector<double> radii;
        // Each moved geometry gets a motion and a radius at its own index. The arrays are complete
        // before their addresses are passed on, since growing them could move them.
        for (int i = 0; i < moved.Size(); ++i) {
            motions.emplace_back(0.2 * any_place());
            radii.push_back(any_number(1, 9));
        }
        const double *const major = any_flag() ? radii.data() : nullptr;
        const int again = any_flag();
        const QEB2DSolvingMode mode = any_mode();
        run(models_[index],
            [&] { return editor(index).Transform(moved, motions.data(), major, nullptr, mode, again); });
    }

    // Judging a solved sketch by equations of our own

    /// Far above the resolution, and far below the size of any detail.
    static constexpr double slight = 0.01;

    void examine() {
        const std::size_t index = any_model();
        const QEBQZModelH model = models_[index];
        // The equations judge only a quiet session with ordinary numbers.
        if (meddles_ || is_reckless_ || model.Erased())
            return;
        // A drag leaves the diagnostics as they were, and an unchanged sketch is not solved again.
        model->MarkForRebuild();
        if (solve_model(index) != S_OK)
            return;
        const model_equations stated(model);
        const std::optional<test::sketch_equations> system = stated.solved_system();
        // Without a system there is nothing to compare with, and the draw of a geometry below
        // needs at least one to choose from.
        if (!system || stated.elements().empty())
            return;
        const test::neighbourhood around(*system, system->drawn());
        // The judgement rests on how the equations behave close to the drawn positions, so
        // sketches that are not regular there are passed over.
        if (!around.is_regular())
            return;
        ++judged_sketches;
        SCOPED_TRACE(describe(model));
        expect_definedness(stated, around);

        const std::size_t chosen = dice_.below(stated.elements().size());
        // Diagnostics have been judged by now. The small moves need a geometry that is free to be
        // moved and constraints that are independent of each other.
        if (stated.is_fixed(chosen) || !around.is_independent())
            return;
        if (dice_.one_in(2))
            expect_drag_to_arrive(editor(index), stated, chosen);
        else
            expect_to_stay_near(editor(index), stated, chosen);
    }

    static void expect_definedness(const model_equations &stated, const test::neighbourhood &around) {
        for (std::size_t i = 0; i < stated.elements().size(); ++i) {
            if (stated.is_fixed(i))
                continue;
            // Only plain contradictions fail: well defined yet loose, or under-defined yet
            // determined. Other diagnostics, and geometry that the neighbourhood cannot decide
            // about, pass.
            const QEB2DCstDiag read = stated.elements()[i]->GetDiagnostic();
            EXPECT_FALSE(read == WellDefined && around.is_loose(i)) << "geometry " << i << " can move";
            EXPECT_FALSE(read == UnderDefined && around.is_determined(i))
                << "geometry " << i << " cannot move";
        }
    }

    void expect_drag_to_arrive(QEBQZEditor &dragging, const model_equations &stated, std::size_t chosen) {
        const QEBQZElementH element = stated.elements()[chosen];
        const test::configuration before = stated.present();
        const vector2 shift = dice_.within(slight);
        // The target starts as the present figure, so whatever is not changed below keeps its
        // value.
        test::figure target = before[chosen];
        target.position = target.position + shift;
        // A circle with no constraint to other geometry takes no radius.
        const bool resizes = target.kind == GRX_CIRCLE &&
                             std::ranges::any_of(members_of(element->GetModel(), QEBQZConstraint2_Type),
                                                 [&](const QEBQZConstraintH constraint) {
                                                     return constraint->GetElem1() == element ||
                                                            constraint->GetElem2() == element;
                                                 });
        target.radius += resizes ? slight : 0.0;
        // The test's equations are solved first with the chosen geometry at its target. The drag
        // is judged only if they have a solution that moves nothing by more than 0.1, ten times
        // the slight shift.
        const std::optional<test::configuration> reached = stated.solution_with(chosen, target);
        if (target.kind == GRX_ELLIPSE || !reached || test::largest_move(before, *reached) > 10 * slight)
            return;
        // A reference holds against a drag even when the host has taken it out of the solver.
        if (dragging.SetGroup({element}, 0) != S_OK)
            return;

        ++judged_drags;
        QEBQZMathTransformation motion(QEBQZMathVector(shift.x, shift.y));
        const QEB2DSolvingMode mode = QEB2DSolvingMode(dice_.below(3));
        SCOPED_TRACE("geometry " + std::to_string(chosen) + " is dragged in mode " +
                     std::to_string(static_cast<int>(mode)) + " by " + std::to_string(shift.x) + ' ' +
                     std::to_string(shift.y));
        // The radius is passed only where the target has a new one, so the figure compared below
        // is the one that was asked for.
        EXPECT_EQ(dragging.Transform(motion, mode, resizes ? &target.radius : nullptr), S_OK);
        EXPECT_LT(test::displacement(target, figure_of(element)), tolerance);
        dragging.ResetGroup();
    }

    void expect_to_stay_near(QEBQZEditor &solving, const model_equations &stated, std::size_t chosen) {
        const QEBQZElementH element = stated.elements()[chosen];
        // Only points are redrawn here; for other kinds nothing is tested.
        if (!is_kind(element, QEBQZCartesianPoint_Type))
            return;
        const test::configuration before = stated.present();
        const vector2 place = before[chosen].position + dice_.within(slight);
        // This breaks the constraints on the point by at most a slight amount, which the solve has
        // to repair.
        QEBQZCartesianPointH(element)->PutPoint({place.x, place.y});
        const QEB2DSolvingMode mode = QEB2DSolvingMode(dice_.below(3));
        EXPECT_EQ(solving.Evaluate({}, 0, mode), S_OK) << "geometry " << chosen << " is slightly off";
        // present() reads the drawing anew. A largest move of 1 or more would mean that the solver
        // went to a distant solution although one lay close by.
        EXPECT_LT(test::largest_move(before, stated.present()), 100 * slight)
            << "geometry " << chosen << " was redrawn at " << place.x << ' ' << place.y
            << " and solved in mode " << static_cast<int>(mode);
    }

    static inline random_host *running_ = nullptr;

    test::dice dice_;
    /// Acts from inside its callbacks; draws ellipses; gives wild numbers and changes protections.
    bool meddles_ = false, draws_ellipses_ = false, is_reckless_ = false;
    /// Also the curves that have no closed forms.
    bool draws_curves_ = false;
    /// On a grid, with values that are as round.
    bool draws_exactly_ = false;
    // The first is the number of callbacks now acting inside each other, the second the number
    // that have acted so far.
    int depth_ = 0, interruptions_ = 0;

    // Declared before the handles and therefore destroyed after them, because the elements they
    // hold have been given its address.
    QEBBaseUnknown host_object_;
    std::array<QEBQZElementH, 48> handles_;
    // Kept apart from handles_, whose slots are reused, so that the destructor still reaches every
    // work set that was drawn.
    std::vector<QEBQZWorkSetH> work_sets_;
    // The second model is chosen once in twelve times, often enough to mix elements of two models
    // while most of the work goes into one sketch.
    std::array<QEBQZModelH, 2> models_;
    std::array<std::optional<QEBQZEditor>, 2> editors_;
    std::optional<QEBQZEditor> spare_editor_;
};

TEST(any_host, gets_no_crash_no_leak_and_no_false_success) {
    unsigned first = 1, count = 200;
    const char *const asked = std::getenv("RANDOM_HOST_SEEDS");
    // A first number without a count leaves the count at 200, so "7" runs the seeds 7 to 206.
    if (asked)
        std::istringstream(asked) >> first >> count;

    // The first failing session ends the run, so the seed in the trace is the one to repeat.
    for (unsigned seed = first; seed < first + count && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        if (asked)
            std::fprintf(stderr, "seed %u\n", seed);
        // The host is destroyed before the next seed begins, which clears the shared hooks before
        // they are set again.
        random_host host(seed);
        for (int deeds = 0; deeds < 120 && !HasFailure(); ++deeds)
            host.act();
    }
    // Sessions that solve nothing would pass without proof. The default 200 have to measure more
    // than 4000 constraints; sessions asked for by seed may be too few for such a floor.
    EXPECT_TRUE(asked || random_host::measured_constraints > 20 * static_cast<long>(count))
        << "too little was solved to tell: " << random_host::measured_constraints;
    EXPECT_TRUE(asked || (random_host::judged_sketches > 100 && random_host::judged_drags > 20))
        << "too little was judged to tell: " << random_host::judged_sketches << " sketches, "
        << random_host::judged_drags << " drags";
}

} // namespace
} // namespace sketch_solver::testing_host
