#pragma once

#include "model/QEBQZElement.h"

class QEBQZConstraintManager;

/// Elements that are solved together, in the order of their creation.
class SKETCH_SOLVER_EXPORT QEBQZWorkSet : public QEBQZElement {
public:
    explicit QEBQZWorkSet(const QEBQZObjectH &parent_work_set);
    ~QEBQZWorkSet() override;

    const QEBQZType &Type() const override;

    /// The manager of the editor that is open on this work set, or null. Not owned.
    QEBQZConstraintManager *GetConstraintManager() const;
    void SetConstraintManager(QEBQZConstraintManager *manager);

protected:
    /// Erases the members first, from the newest to the oldest, whatever their protection.
    void Erase() override;

private:
    friend class QEBQZElement;
    friend class QEBQZWorkSetIterator;

    void Append(const QEBQZElementH &element);
    void Remove(const QEBQZElementH &element);

    /// The work set holds a reference to each.
    sketch_solver::object_chain<QEBQZElement> _members;
    QEBQZConstraintManager *_manager = nullptr;
};

/// Walks the members of a work set, those created meanwhile included:
/// `for (QEBQZWorkSetIterator members(work_set); members();)`. Erasing the current member ends the walk.
///
/// It also meets the unbounded supports of lines and arcs. Nothing ties those, so they read under-defined
/// whatever their curves read.
class SKETCH_SOLVER_EXPORT QEBQZWorkSetIterator {
public:
    explicit QEBQZWorkSetIterator(const QEBQZWorkSetH &work_set);
    QEBQZWorkSetIterator(const QEBQZWorkSetIterator &other);
    QEBQZWorkSetIterator &operator=(const QEBQZWorkSetIterator &other);
    virtual ~QEBQZWorkSetIterator();

    /// Steps to the next member; 0, and no step, when there is none.
    virtual int operator()();
    /// Null before the first step.
    QEBQZElementH key() const;
    /// Steps on until `test` accepts a member; 0 when none is left.
    int FindNext(int (*test)(const QEBQZElementH &));

    /// The next step goes to the first member again.
    void reset();
    void reset(const QEBQZWorkSetH &work_set);

private:
    QEBQZWorkSetH _work_set;
    QEBQZElementH _current;
};
