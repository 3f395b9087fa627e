#pragma once

#include "model/QEBQZElement.h"

/// Makes one element, the *reference*, depend on another, the *owner*: when the owner is modified the
/// reference is told, and when the link or its owner is erased so is the reference, unless it is kept.
/// Every element of a constraint owns a link to that constraint.
class SKETCH_SOLVER_EXPORT QEBQZLink : public QEBQZObject {
public:
    /// Joins the end of the links of `owner`. If that is not an element which is alive, the link has none.
    explicit QEBQZLink(const QEBQZObjectH &owner);
    ~QEBQZLink() override;

    const QEBQZType &Type() const override;

    const QEBQZElementH &GetOwner() const;
    const QEBQZElementH &GetReference() const;
    void SetReference(const QEBQZElementH &reference);

    static void AddLink(const QEBQZElementH &owner, const QEBQZElementH &reference);
    /// The first link of `owner` to `reference`, or null. Its cost does not grow with the owner's links.
    static QEBQZLinkH FindLink(const QEBQZElementH &owner, const QEBQZElementH &reference);
    /// Erases that link, and so the reference unless it is kept.
    static void RemoveLink(const QEBQZElementH &owner, const QEBQZElementH &reference);

protected:
    void Erase() override;
    /// Tells the reference that the owner was modified; for a member of a set, tells the set.
    void Synchronize() const;

private:
    friend class QEBQZElement;
    friend class QEBQZLinkIterator;

    SKETCH_SOLVER_INTERNAL void _LeaveReference();

    // From its creation to its erasure a link with an owner stands in the owner's chain of links, and in the
    // reference's chain of referrers.
    QEBQZElementH _owner;
    QEBQZElementH _reference;
    sketch_solver::chain_place<QEBQZLink> _place_at_owner;
    sketch_solver::chain_place<QEBQZLink> _place_at_reference;
};

/// Walks the links of an element, oldest first: `for (QEBQZLinkIterator links(element); links();)`.
/// Erasing the current link ends the walk.
class SKETCH_SOLVER_EXPORT QEBQZLinkIterator {
public:
    explicit QEBQZLinkIterator(const QEBQZElementH &element);
    QEBQZLinkIterator(const QEBQZLinkIterator &other);
    QEBQZLinkIterator &operator=(const QEBQZLinkIterator &other);
    ~QEBQZLinkIterator();

    /// Steps to the next link; 0, and no step, when there is none.
    int operator()();
    /// Both are null before the first step, and good until the next.
    const QEBQZLinkH &key() const;
    const QEBQZElementH &GetReference() const;

private:
    QEBQZElementH _element;
    QEBQZLinkH _current;
};
