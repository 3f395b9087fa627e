#pragma once

#include "host/export.h"
#include "model/QEBQZType.h"

#include <concepts>
#include <new>

/// What has happened to an element.
enum class QEBQZEventType : int {
    None = 0,
    DiagnosticChanged = 1,
    Modified = 2,
    DiagnosticAndModified = 3, ///< Only ever pending: both happened while notices were held back.
    Created = 4,
    Erased = 8,
};

enum erasure_state : int { ALIVE = 0, IN_ERASURE = 1, ERASED = 2 };

/// A counted object, reached through handles. *Erasing* takes it out of its sketch, once; it is *deleted*
/// with its last reference. In between its members can still be called. All of this is for one thread.
class SKETCH_SOLVER_EXPORT QEBQZObject {
public:
    QEBQZObject(const QEBQZObject &) = delete;
    QEBQZObject &operator=(const QEBQZObject &) = delete;
    virtual ~QEBQZObject();

    virtual const QEBQZType &Type() const = 0;
    /// 1 for an object of exactly this class.
    int IsA(const QEBQZType &type) const;
    /// 1 for an object of this class or of one derived from it.
    int IsKindOf(const QEBQZType &type) const;

    /// Both answer the new count; at 0 the object is gone.
    int AddRef();
    int Release();

    /// Neither erased nor being erased.
    bool IsAlive() const { return _state == ALIVE; }

protected:
    /// The object starts with one reference, for the handle that creates it.
    QEBQZObject();

    /// The work of erasing; only `QEBQZObjectH::Erase` starts it.
    virtual void Erase() = 0;
    virtual void Notify(QEBQZEventType event);
    virtual void ModifyAfter();
    void ModifyBefore();

private:
    friend class QEBQZObjectH;

    int _references = 1;
    erasure_state _state = ALIVE;
};

/// Holds one reference to an object, or is null. Handles are equal when they hold the same object.
class SKETCH_SOLVER_EXPORT QEBQZObjectH {
public:
    QEBQZObjectH();
    QEBQZObjectH(const QEBQZObjectH &other);
    /// A handle that was moved from is null.
    QEBQZObjectH(QEBQZObjectH &&other) noexcept;
    QEBQZObjectH &operator=(const QEBQZObjectH &other);
    QEBQZObjectH &operator=(QEBQZObjectH &&other) noexcept;
    ~QEBQZObjectH();

    bool operator==(const QEBQZObjectH &other) const;
    bool operator!=(const QEBQZObjectH &other) const;
    /// Raises a `QEBError` for a null handle, which has no member that could answer with a status.
    QEBQZObject *operator->() const;

    int IsNull() const;
    /// 1 also for a null handle; still 0 while the erasure runs.
    int Erased() const;
    int InErasure() const;

    /// Erases the object if it is alive. The handle goes on holding it.
    void Erase() const;

protected:
    explicit QEBQZObjectH(const QEBQZObject *object);
    /// Takes over the first reference of a new object, and announces its creation.
    void _InternalCreation(QEBQZObject *object);

    QEBQZObject *_object = nullptr;
};

/// Stands for "no object" wherever a handle is expected.
extern SKETCH_SOLVER_EXPORT const QEBQZObjectH NULL_handler;

/// A handle that knows the class of its object. Any handle converts to it, unchecked: ask `IsKindOf` first.
template <class Object>
class QEBQZHandle : public QEBQZObjectH {
public:
    QEBQZHandle() = default;
    QEBQZHandle(const QEBQZObjectH &other) : QEBQZObjectH(other) {}
    QEBQZHandle(const Object *object) : QEBQZObjectH(object) {}

    Object *operator->() const {
        return static_cast<Object *>(_object ? _object : QEBQZObjectH::operator->());
    }
    /// The object, null for a null handle. No reference is added.
    Object *Get() const { return static_cast<Object *>(_object); }

    /// Lets go of the old object and holds a new one, made in `work_set` (a link: for that owner). The handle
    /// is null when there is no memory.
    template <std::constructible_from<const QEBQZObjectH &> Concrete = Object>
    void Create(const QEBQZObjectH &work_set) {
        _InternalCreation(new (std::nothrow) Concrete(work_set));
    }
};
