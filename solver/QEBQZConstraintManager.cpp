// The engine instance, and how elements enter and leave it.

#include "solver/QEBQZConstraintManager.h"

#include "model/QEBQZGeometry.h"
#include "model/QEBQZSet.h"
#include "model/environment_settings.h"
#include "model/procedural_parents.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZFrustumConstraint.h"
#include "solver/QEBQZFrustumGeometry.h"
#include "solver/engine_nodes.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <ranges>
#include <unordered_map>
#include <utility>

using namespace sketch_solver;

namespace {

/// Sketches before this version are solved more finely, in a smaller space.
constexpr int large_model_version = 806;
/// Engine versions before this one ask for the older way of solving.
constexpr int current_solving_version = 1200;

std::unique_ptr<dimension_system> make_engine(const QEBQZModel &model, QEBQZConstraintManager *manager) {
    const bool is_large = model.GetSketchVersion() >= large_model_version;
    const double size = is_large ? QEBQZTolerance::GetInfinite() * 0.1 : QEBQZTolerance::GetModelSize();
    double resolution = environment().resolution ? std::atof(environment().resolution) : 0.0;
    if (resolution == 0.0)
        resolution = is_large ? QEBQZTolerance::GetResolution() : QEBQZTolerance::GetSolverResolution();

    auto engine = std::make_unique<dimension_system>(resolution, size, manager);
    for (const option_code option :
         {GRX_OP_CACHE_FRUSTUM_OFF, GRX_OP_ANALYSE_UNSOLVED_ON, GRX_OP_ANALYSE_OVERDEFINED_ON,
          GRX_OP_SOLVE_NON_ALGEBRAIC_ON, GRX_OP_ABORT_OFF, GRX_OP_ALLOW_ZERO_RADIUS_ON})
        engine->set_option(option);
    if (model.GetGRXVersion() < current_solving_version)
        engine->set_option(GRX_OP_SOLVE_LIKE_433C);

    frustum_functions table;
    engine->enquire_frustum_functions(&table);
    QEBQZConstraintManager::FillCallbacks(table);
    engine->register_frustum_functions(&table);
    return engine;
}

/// Fills an entry of the callback table with a function that does nothing but answer `Answer`, if any.
template <auto... Answer, class Result, class... Arguments>
void answer(Result (*&entry)(Arguments...)) {
    entry = [](Arguments...) { return static_cast<Result>((Answer, ...)); };
}

template <class... Entries>
void ignore(Entries &...entries) {
    (answer(entries), ...);
}

/// The model has no patterns, variables or equations, and it reads the statuses after a solve.
void fill_unused_callbacks(frustum_functions &table) {
    ignore(table.g_status, table.new_underdefined_status, table.d_status, table.p_status, table.v_status,
           table.e_status, table.spline_changed, table.update_offset_data, table.variable_new_value,
           table.automatic_dir_dimension, table.automatic_class, table.automatic_constraint,
           table.automatic_constraint3, table.deduced_constraint4);
    answer<0>(table.pattern_multiplier);
    answer<GRX_OFFSET_OUTSIDE>(table.offset_orientation);
    answer<0>(table.offset_distance);
    answer<0>(table.variable_start_value);
    answer<GRX_VDIST_POSITIVE>(table.variable_dist_start_sign);
    answer<GRX_LINEAR_EQUATION>(table.equation_type);
    answer<0>(table.equation_constant_value);
    answer<0>(table.equation_coefficient_value);
    answer<GRX_EQUATION_FAIL>(table.equation_residual);
    answer<GRX_EQUATION_FAIL>(table.equation_derivative_value);
    answer<GRX_EQUATION_FAIL>(table.equation_p_node_derivative_value);
    answer<0>(table.inequality_minimum);
    answer<0>(table.inequality_maximum);
    answer<-1>(table.autodim_dir_weight);
    answer<0>(table.abort);
}

/// A measured distance between two lines has a node too: it keeps them parallel.
bool needs_node(const QEBQZConstraint &constraint) {
    if (constraint.GetCstType() == QEB2DCstType::SetDependence)
        return false;
    return constraint.GetCstMode() == QEB2DCstMode::Driving ||
           (constraint.GetCstType() == QEB2DCstType::Distance && is_bounded_line(constraint.GetElem1()) &&
            is_bounded_line(constraint.GetElem2()));
}

/// Whether its node stands on the points at the ends of its curve.
bool is_over_limits(const QEBQZConstraint &constraint) {
    return constraint.GetCstType() == QEB2DCstType::Length ||
           constraint.GetCstType() == QEB2DCstType::MidPoint;
}

/// The constraints whose nodes stand on the point of `constraint`, if that is a relimitation.
std::vector<QEBQZElementH> constraints_over_limit(const QEBQZConstraint &constraint) {
    std::vector<QEBQZElementH> found;
    if (!is_relimitation(constraint.GetCstType()) || !is_live(constraint.GetElem1()))
        return found;
    for (QEBQZConstraintIterator other(constraint.GetElem1()); other();)
        if (is_over_limits(as<QEBQZConstraint>(other.GetReference())))
            found.push_back(other.GetReference());
    return found;
}

/// Whether it is one of those, and the host has taken out what ties its curve to one of the points. They may
/// then part, and what the engine would hold between the points is not true of the curve.
bool lacks_limit(const QEBQZConstraint &constraint) {
    const auto is_taken_out = [&](QEB2DCstType limit) {
        const QEBQZElementH tie = QEBQZConstraintIterator::Find(constraint.GetElem1(), limit);
        return is_live(tie) && !tie->GetNode();
    };
    return is_over_limits(constraint) &&
           (is_taken_out(QEB2DCstType::RelimitBegin) || is_taken_out(QEB2DCstType::RelimitEnd));
}

/// Sets a flag until it goes out of scope.
class raised_flag {
public:
    explicit raised_flag(bool &flag) : _flag(flag) { _flag = true; }
    raised_flag(const raised_flag &) = delete;
    raised_flag &operator=(const raised_flag &) = delete;
    ~raised_flag() { _flag = false; }

private:
    bool &_flag;
};

} // namespace

QEBQZConstraintManager::QEBQZConstraintManager(const QEBQZModelH &model) {
    if (!is_live(model) || !is_kind_of(model, QEBQZModel_Type))
        return;
    _model = model;
    _engine = make_engine(*model.Get(), this);
    _model->SetConstraintManager(this);
}

QEBQZConstraintManager::~QEBQZConstraintManager() {
    if (_model.IsNull())
        return;
    _model->SetConstraintManager(nullptr);

    std::vector<QEBQZElementH> elements;
    for_each_member(_model, [&](const QEBQZElementH &element) {
        if (element->GetNode())
            elements.push_back(element);
    });
    for (const QEBQZElementH &element : elements)
        element->QEBQZElement::SetNode(nullptr);
    _engine.reset();
    // Only now what a lost node entails, which may be the erasure of another element: a host that hears of it
    // may open the next editor, which must find no dead node and keeps those that it makes.
    for (const QEBQZElementH &element : elements)
        if (!element->GetNode())
            element->SetNode(nullptr);
}

void QEBQZConstraintManager::Attach(QEBQZEditor &editor) {
    _editors.push_back(&editor);
    if (!_model.IsNull())
        _model->SetEditor(&editor);
}

void QEBQZConstraintManager::Detach(QEBQZEditor &editor) {
    std::erase(_editors, &editor);
    if (!_model.IsNull())
        _model->SetEditor(_editors.empty() ? nullptr : _editors.back());
}

bool QEBQZConstraintManager::IsOpen() const { return _engine && is_live(_model); }

bool QEBQZConstraintManager::Holds(const QEBQZObjectH &element) const {
    return is_live(element) && in_same_model(element, _model);
}

// ==== Callbacks ====

QEBQZConstraintManager *QEBQZConstraintManager::Current() {
    return static_cast<QEBQZConstraintManager *>(current_application_pointer());
}

void QEBQZConstraintManager::FillCallbacks(frustum_functions &table) {
    using geometry = QEBQZFrustumGeometry;
    table.g_identify = geometry::g_identify;
    table.point_point = geometry::point_point;
    table.line_point = geometry::line_point;
    table.line_direction = geometry::line_direction;
    table.circle_center = geometry::circle_center;
    table.circle_radius = geometry::circle_radius;
    table.ellipse_center = geometry::ellipse_center;
    table.ellipse_direction = geometry::ellipse_direction;
    table.ellipse_major_radius = geometry::ellipse_major_radius;
    table.ellipse_minor_radius = geometry::ellipse_minor_radius;
    table.transform = geometry::transform;
    table.scale_transform = geometry::scale_transform;
    table.set_radius = geometry::set_radius;
    table.set_major_radius = geometry::set_major_radius;
    table.set_minor_radius = geometry::set_minor_radius;
    table.parametric_limits = geometry::parametric_limits;
    table.parametric_period = geometry::parametric_period;
    table.parametric_direction = geometry::parametric_direction;
    table.parametric_evaluator = geometry::parametric_evaluator;
    table.parametric_n_discons = geometry::parametric_n_discons;
    table.parametric_discon_data = geometry::parametric_discon_data;
    table.parametric_regenerate = geometry::parametric_regenerate;

    using constraint = QEBQZFrustumConstraint;
    table.dimension_type = constraint::dimension_type;
    table.dimension_value = constraint::dimension_value;
    table.directed_distance = constraint::directed_distance;
    table.dimension_point = constraint::dimension_point;
    table.dimension_point_update = constraint::dimension_point_update;
    table.dimension_parameter = constraint::dimension_parameter;
    table.dimension_parameter_update = constraint::dimension_parameter_update;
    table.resolve_zero_diamond = constraint::resolve_zero_diamond;
    table.autodim_weight = constraint::autodim_weight;
    table.automatic_dimension = constraint::automatic_dimension;
    table.deduced_constraint = constraint::deduced_constraint;
    table.deduced_class = constraint::deduced_class;

    table.erased_node = ErasedNode;
    fill_unused_callbacks(table);
}

void QEBQZConstraintManager::ErasedNode(node_type, void *node, void *application) {
    QEBQZConstraintManager *manager = Current();
    QEBQZElement *element = element_of(application);
    if (!manager || !element || element->GetNode() != node)
        return;
    element->SetNode(nullptr);
    // A dimension goes with any geometry that it names, such as the line along which it is measured. It
    // still drives the sketch.
    if (manager->IsOpen())
        manager->MarkFrom(element, ALONE);
}

void QEBQZConstraintManager::Regenerate(QEBQZGeometry &curve) {
    constexpr int rebuild = 1;
    _procedural_curves.note_trial(curve, SUCCEEDED(curve.Regenerate(_engine.get(), rebuild)));
}

// ==== One thing at a time ====

HRESULT QEBQZConstraintManager::Run(const std::function<HRESULT()> &operation) {
    if (_occupied)
        return E_UNEXPECTED;
    UpdateNodes();
    // The engine takes no curve without a shape.
    if (ComputeCurves())
        UpdateNodes();
    if (!IsOpen())
        return E_FAIL;
    CarryParents();

    _refusers.clear();
    // A host that hears notices during the run may redraw geometry meanwhile.
    const bool may_be_redrawn = QEBQZModel::InterfaceCallback != nullptr;
    const unsigned long started_at = QEBQZElement::_NextStamp();
    HRESULT status;
    {
        const raised_flag occupied(_occupied);
        _procedural_curves.note_solved();
        status = operation();
    }
    _left_at = may_be_redrawn ? started_at : QEBQZElement::_NextStamp();
    CatchUp();
    return status;
}

void QEBQZConstraintManager::Change(std::function<void()> change) {
    _waiting_changes.push_back(std::move(change));
    CatchUp();
}

void QEBQZConstraintManager::CatchUp() {
    if (_occupied || _waiting_changes.empty())
        return;
    // A change may send notices, in which the host may destroy the last editor.
    const auto self = shared_from_this();
    const raised_flag occupied(_occupied);
    while (!_waiting_changes.empty()) {
        const std::function<void()> change = std::move(_waiting_changes.front());
        _waiting_changes.pop_front();
        change();
    }
}

// ==== Entering ====

void QEBQZConstraintManager::MarkWanted(QEBQZElement &element) {
    element.SetNode(NODE_WANTED);
    _nodes_ready = false;
    // Whatever the last solve found, it found without this element.
    _model->MarkForRebuild();
}

void QEBQZConstraintManager::MarkFrom(const QEBQZElementH &start, reach extent) {
    std::vector<QEBQZElementH> reached;
    const auto visit = [&](const QEBQZElementH &element) {
        if (!is_live(element) || element->GetNode())
            return;
        const auto *constraint = is_constraint(element) ? &as<QEBQZConstraint>(element) : nullptr;
        if (constraint ? needs_node(*constraint) : is_solved_geometry(element))
            MarkWanted(*element.Get());
        if (extent == ALONE)
            return;

        if (constraint) {
            reached.insert(reached.end(), {constraint->GetElem1(), constraint->GetElem2(),
                                           constraint->GetElem3(), constraint->GetDirection()});
            std::ranges::move(constraints_over_limit(*constraint), std::back_inserter(reached));
        } else if (element->WantsNode() && is_free(element)) {
            for (QEBQZConstraintIterator attached(element); attached();)
                reached.push_back(attached.GetReference());
        }
    };

    visit(start);
    while (!reached.empty()) {
        const QEBQZElementH next = std::move(reached.back());
        reached.pop_back();
        visit(next);
    }
}

void QEBQZConstraintManager::Add(const QEBQZElementH &element, reach extent) {
    // Marking does not touch the engine; it only must not overtake a removal of the same element.
    if (_waiting_changes.empty())
        MarkFrom(element, extent);
    else
        Change([this, element, extent] { MarkFrom(element, extent); });
}

void QEBQZConstraintManager::AddWorkSet(const QEBQZWorkSetH &work_set) {
    for_each_member(work_set, [this](const QEBQZElementH &member) { Add(member, ALONE); });
}

void QEBQZConstraintManager::NoteOutsideDirection(const QEBQZElementH &constraint) {
    const QEBQZElementH &line = as<QEBQZConstraint>(constraint).GetDirection();
    if (is_live(line) && !line->HasNode())
        _outside_directions.push_back({constraint, optional_direction(line)});
}

void QEBQZConstraintManager::RenewOutdatedDirections() {
    for (outside_direction &entry : std::exchange(_outside_directions, {})) {
        if (!is_live(entry.dimension) || !entry.dimension->HasNode())
            continue;
        const QEBQZElementH &line = as<QEBQZConstraint>(entry.dimension).GetDirection();
        if (is_live(line) && !line->HasNode() && optional_direction(line) == entry.as_given)
            _outside_directions.push_back(std::move(entry));
        else
            Renew(entry.dimension);
    }
}

void QEBQZConstraintManager::UpdateNodes() {
    CatchUp();
    RenewOutdatedDirections();
    if (!IsOpen())
        return;
    // Making a node can create elements, and a notice that it sends can erase the one that the walk stands
    // on.
    const unsigned long solved_at = _model->GetTimeStamp();
    while (!_nodes_ready && IsOpen()) {
        _nodes_ready = true;
        std::vector<QEBQZGeometryH> procedural;
        _refused.clear();
        for_each_member(_model, [&](const QEBQZElementH &element) {
            if (!element->IsAlive()) // The host is calling from inside its erasure.
                return;
            UpdateNode(element);
            if (!element->IsAlive()) {
                _nodes_ready = false;
                return;
            }
            if (element->WantsNode())
                _refused.push_back(element);
            if (element->GetNode() && is_bounded_curve(element) && as<QEBQZGeometry>(element).IsProcedural())
                procedural.push_back(element);
        });
        _procedural_curves.replace(procedural);
        // A line may just have entered.
        RenewOutdatedDirections();
    }
    // A host that solves from inside such a notice does so without what enters after it.
    if (IsOpen() && _model->GetTimeStamp() != solved_at)
        _model->MarkForRebuild();
}

void QEBQZConstraintManager::UpdateNode(const QEBQZElementH &element) {
    if (!is_live(element) || !element->WantsNode())
        return;
    if (is_constraint(element) && lacks_limit(as<QEBQZConstraint>(element)))
        return TakeOutForGood(element);
    element->UpdateNode(_engine.get());
    if (element->HasNode() && is_constraint(element))
        NoteOutsideDirection(element);
    else if (element->HasNode() && is_point_or_curve(element))
        JoinOwnSet(element);
}

/// A set gathers its members when its own node is made; this is for those that come later.
void QEBQZConstraintManager::JoinOwnSet(const QEBQZElementH &geometry) {
    if (const QEBQZElementH set = active_set_of(geometry); !set.IsNull())
        MoveNodeToSet(geometry, set);
}

void QEBQZConstraintManager::CarryParents() {
    std::vector<QEBQZGeometryH> parents;
    std::unordered_map<const QEBQZGeometry *, g_node *> set_for;
    // Each before the curves that it is itself computed from.
    for (const QEBQZGeometryH &curve : std::views::reverse(_procedural_curves.in_order())) {
        if (!is_live(curve) || !curve->HasNode())
            continue;
        const auto carried = set_for.find(curve.Get());
        g_node *set = carried != set_for.end() ? carried->second : set_of(*_engine, *curve.Get());
        for (const QEBQZGeometryH &parent : tied_parents(*curve.Get())) {
            if (!parent->HasNode() ||
                !QEBQZConstraintIterator::Find(parent, QEB2DCstType::SetDependence).IsNull())
                continue;
            const auto [entry, is_new] = set_for.try_emplace(parent.Get(), set);
            if (is_new)
                parents.push_back(parent);
            else if (!entry->second)
                entry->second = set;
        }
    }
    for (const QEBQZGeometryH &parent : parents)
        if (g_node *set = set_for.at(parent.Get()); set != set_of(*_engine, *parent.Get())) {
            _engine->move_to_set(node_of<g_node>(*parent.Get()), set);
            _model->MarkForRebuild();
        }
}

void QEBQZConstraintManager::MoveToSet(const QEBQZElementH &geometry, const QEBQZElementH &set) {
    Change([this, geometry, set] { MoveNodeToSet(geometry, set); });
}

void QEBQZConstraintManager::MoveNodeToSet(const QEBQZElementH &geometry, const QEBQZElementH &set) {
    if (!geometry->HasNode() || (!set.IsNull() && !set->HasNode()))
        return;
    _engine->move_to_set(static_cast<g_node *>(geometry->GetNode()),
                         set.IsNull() ? nullptr : static_cast<g_node *>(set->GetNode()));
    _model->MarkForRebuild();
}

// ==== Leaving ====

void QEBQZConstraintManager::TakeOut(const QEBQZElementH &element) {
    if (!element->GetNode())
        return;
    if (element->WantsNode())
        element->SetNode(nullptr);
    else
        element->RemoveNode(_engine.get());
    _model->MarkForRebuild();
}

/// No later solve would correct what it reads, so it reads again as before the first one.
void QEBQZConstraintManager::TakeOutForGood(const QEBQZElementH &element) {
    TakeOut(element);
    if (element->IsAlive())
        element->SetDiagnostic(is_constraint(element) ? QEB2DCstDiag::NotSolved : QEB2DCstDiag::UnderDefined);
}

void QEBQZConstraintManager::RemoveGeometry(const QEBQZElementH &geometry) {
    Change([this, geometry] { TakeOutForGood(geometry); });
}

void QEBQZConstraintManager::RemoveConstraint(const QEBQZElementH &constraint) {
    Change([this, constraint] {
        TakeOutForGood(constraint);
        for (const QEBQZElementH &dependent : constraints_over_limit(as<QEBQZConstraint>(constraint)))
            Renew(dependent);
    });
}

void QEBQZConstraintManager::Renew(const QEBQZElementH &constraint) {
    if (!constraint->HasNode())
        return;
    Change([this, constraint] {
        if (!constraint->HasNode())
            return;
        TakeOut(constraint);
        MarkFrom(constraint, ALONE);
    });
}

void QEBQZConstraintManager::ValueChanged(const QEBQZElementH &dimension) {
    Change([this, dimension] {
        if (!dimension->HasNode())
            return;
        if (dimension->IsKindOf(QEBQZRadius_Type))
            _engine->changed_r(node_of<r_node>(*dimension.Get()), CHANGED_UNTIL_RE_EVALUATE);
        else
            _engine->changed_d(node_of<d_node>(*dimension.Get()), CHANGED_UNTIL_RE_EVALUATE);
        _model->MarkForRebuild();
    });
}

bool QEBQZConstraintManager::IsMovable(const QEBQZElementH &geometry) {
    if (!is_live(geometry) || !takes_motion(as<QEBQZGeometry>(geometry)))
        return false;
    const QEBQZConstraintH reference = QEBQZConstraintIterator::Find(geometry, QEB2DCstType::Reference);
    return reference.IsNull() || reference->GetCstMode() != QEB2DCstMode::Driving;
}

void QEBQZConstraintManager::Reset() {
    if (_engine)
        Change([this] { ResetEngine(); });
}

void QEBQZConstraintManager::ResetEngine() {
    _engine->reset(false);
    _group.brought = _group.travelled;
}
