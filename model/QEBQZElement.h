#pragma once

#include "host/sketch_interfaces.h"
#include "host/status_codes.h"
#include "model/QEBQZHandles.h"
#include "model/object_chain.h"

namespace sketch_solver {
class dimension_system;
}

enum protection_bits : char {
    PROTECTION_FIXED = 1, ///< The solver does not move it, its diagnostic stays, links do not notify it.
    PROTECTION_KEPT = 2,  ///< It outlives the links that refer to it.
};

/// In place of an engine node: the next `UpdateNode` is to make one. The engine has no node of this value.
inline void *const NODE_WANTED = reinterpret_cast<void *>(1);

/// Whatever lives in a sketch: geometry, constraints and work sets.
///
/// Its work set and its links keep an element in memory until it is erased, and it keeps them.
class SKETCH_SOLVER_EXPORT QEBQZElement : public QEBQZObject {
public:
    ~QEBQZElement() override;

    /// Null for an element without a work set. After the model is closed: the erased model.
    virtual QEBQZModelH GetModel() const;
    QEBQZElementH GetWorkSet() const;

    // The engine's node for this element. The defaults are those of an element that never gets one.

    virtual void SetNode(void *node);
    virtual void RemoveNode(sketch_solver::dimension_system *engine);
    /// Makes the node if it is wanted, and answers it. An element that the engine refuses goes on wanting
    /// one.
    virtual void *UpdateNode(sketch_solver::dimension_system *engine);
    virtual void UpdateDiagnostic(sketch_solver::dimension_system *engine);
    /// Null, `NODE_WANTED` or the node.
    void *GetNode() const;
    bool WantsNode() const { return _node == NODE_WANTED; }
    bool HasNode() const { return _node && !WantsNode(); }

    /// A mask of `protection_bits`.
    char GetProtection() const;
    void SetProtection(char protection);
    /// 1 unless every bit of `mask` is set in the protection.
    int Autorization(char mask) const;

    QEB2DCstDiag GetDiagnostic() const;
    /// A fixed element keeps the diagnostic that it has.
    void SetDiagnostic(QEB2DCstDiag diagnostic);

    // The host's side

    /// The host's object for this element; no reference is held. Only elements that have one are reported
    /// through `QEBQZModel::InterfaceCallback`.
    QEBBaseUnknown *GetInterface() const;
    void PutInterface(QEBBaseUnknown *object);
    /// What has happened and is not reported yet; during a report, what is being reported.
    QEBQZEventType GetEvent() const;
    void ResetEvent();
    /// Two marks for the host's own walks through a sketch.
    int GetZTrav() const;
    void SetZTrav(int on);
    int GetZTrav1() const;
    void SetZTrav1(int on);

    // Changes

    /// Orders modifications, across all models. On a work set, 0 says that it must be solved again.
    unsigned long GetTimeStamp() const;
    /// Makes the stamp the newest of all.
    void SetUpToDate();
    /// Sets the stamp to 0, here and in every enclosing work set.
    void MarkForRebuild();
    /// Reports the element as modified, and all that its links refer to.
    void PropagateModify();

    /// Lets a search between two elements start from the one with fewer links.
    int NumberOfLinks() const { return _links.size(); }

protected:
    /// Joins the end of `work_set`. If that is not a work set which is alive, the element has none.
    explicit QEBQZElement(const QEBQZObjectH &work_set);

    /// Erases the links, and with them what they refer to; leaves the engine and the work set.
    void Erase() override;
    /// Adds `event` to what is pending, and reports that unless notices are held back.
    void Notify(QEBQZEventType event) override;
    /// Ends every setter: a new stamp, the work set wants a solve, notices go out.
    void ModifyAfter() override;

    QEB2DCstDiag _diagnostic = QEB2DCstDiag::NotSolved;

private:
    friend class QEBQZConstraintManager;
    friend class QEBQZLink;
    friend class QEBQZLinkIterator;
    friend class QEBQZSetDependence;
    friend class QEBQZWorkSet;
    friend class QEBQZWorkSetIterator;

    /// Who is told when an element that links to this one has changed.
    virtual QEBQZElementH _Addressee() const { return this; }

    /// A stamp older than that of whatever is modified from now on, and newer than all others.
    SKETCH_SOLVER_INTERNAL static unsigned long _NextStamp();

    void AddLink(const QEBQZLinkH &link);
    void RemoveLink(const QEBQZLinkH &link);

    QEBQZElementH _work_set;
    sketch_solver::chain_place<QEBQZElement> _place_in_work_set;
    /// The links that this element owns, oldest first; it holds a reference to each.
    sketch_solver::object_chain<QEBQZLink> _links;
    /// The links of all owners that refer to this element.
    sketch_solver::object_chain<QEBQZLink> _referrers;
    void *_node = nullptr;
    QEBBaseUnknown *_interface = nullptr;
    unsigned long _stamp = 0;
    QEBQZEventType _event = QEBQZEventType::None;
    char _protection = 0;
    bool _traversed = false;
    bool _traversed1 = false;
};

/// For the library's own operations that answer a reference to an element handle and have no element.
extern const QEBQZElementH NULL_element;
