#pragma once

namespace sketch_solver {

class g_node;
class graph_contents;
class node_list;

/// The root of every object of the constraint graph. A node is a member of at most one intrusive,
/// circular `node_list`, which owns it: it is made with `new` and ends with `remove`.
class node {
public:
    /// Joins `list` as `link (before)` does; without a list the node starts detached.
    explicit node(node_list *list = nullptr, node *before = nullptr);
    node(const node &) = delete;
    node &operator=(const node &) = delete;
    virtual ~node() = default;

    /// Unlinks and deletes the node. Overrides take apart what hangs on the node and end in this one.
    virtual void remove();

    /// Decides the order of two members that `compare_to` leaves undecided: the larger key goes ahead.
    virtual int sort_key() const { return 0; }
    /// 1 to stand ahead of `other`, -1 to stand behind it, 0 to leave it to the sort keys.
    virtual int compare_to(const node & /*other*/) const { return 0; }
    /// Runs on every member of a list that is about to be sorted.
    virtual void before_sort() {}

    /// The list that holds the node. A detached node remembers the last list that held it.
    node_list *owner() const { return owner_; }
    /// The neighbours in the ring: the last member's `next` is the first. Null while detached.
    node *next() const { return next_; }
    node *previous() const { return previous_; }
    bool is_linked() const { return next_ != nullptr; }
    /// The partition that holds the node, directly or through sets; null when there is none.
    graph_contents *top_owner() const;
    /// Tells the two holders of lists apart: a set is a geometry node, a partition is not.
    virtual bool is_g_node() const { return false; }

    void move_to_front();
    void move_to_back();
    /// Moves the node to the front of `list`, or just ahead of `before`, a member of that list (ahead of
    /// the first member is the end of the ring). Without `before`, a member of `list` stays where it is.
    /// A null list detaches the node, and the caller then owns it.
    void move_to_list(node_list *list, node *before = nullptr);
    /// Moves the node to the back of `list`.
    void append_to(node_list &list);

    /// One bit for each live `visit_mark` that has seen the node.
    unsigned marks = 0;
    /// Free for a walk to use as a level, stamp or index; 0 while no walk does.
    int number = 0;

private:
    void link(node *before);
    void unlink();

    node_list *owner_;
    node *next_ = nullptr;
    node *previous_ = nullptr;
};

/// Consecutive members of a list, seen as `T *`. The loop body may move or remove the member that it is
/// given and may add members at either end; it must leave the members still to come where they are.
template <class T>
class member_range {
public:
    struct sentinel {};

    class iterator {
    public:
        iterator(node *first, int count)
            : member_(first), following_(count > 1 ? first->next() : nullptr), remaining_(count) {}

        T *operator*() const { return static_cast<T *>(member_); }
        bool operator==(sentinel) const { return remaining_ == 0; }
        iterator &operator++() {
            member_ = following_;
            following_ = --remaining_ > 1 ? member_->next() : nullptr;
            return *this;
        }

    private:
        node *member_;
        node *following_;
        int remaining_;
    };

    member_range(node *first, int count) : first_(first), count_(count) {}

    iterator begin() const { return {first_, count_}; }
    sentinel end() const { return {}; }
    int size() const { return count_; }
    bool empty() const { return count_ == 0; }
    /// The first member; null when there is none.
    T *front() const { return count_ > 0 ? static_cast<T *>(first_) : nullptr; }

private:
    node *first_;
    int count_;
};

/// The head of a ring of nodes. Linking, unlinking, moving and counting take constant time and never
/// allocate. Whoever holds a list empties it before the list dies, since only the holder knows in which
/// order the members can be taken apart.
class node_list {
public:
    /// `holder` is the partition or the set whose list this is, if any.
    explicit node_list(node *holder = nullptr) : holder_(holder) {}
    node_list(const node_list &) = delete;
    node_list &operator=(const node_list &) = delete;

    node *holder() const { return holder_; }

    node *first() const { return first_; }
    node *last() const { return first_ ? first_->previous() : nullptr; }
    int count() const { return count_; }
    bool empty() const { return count_ == 0; }
    /// The member that follows `member`; null behind the last.
    node *after(const node &member) const { return member.next() == first_ ? nullptr : member.next(); }
    /// The members in order, as the class that they are known to have.
    template <class T = node>
    member_range<T> members() const {
        return {first_, count_};
    }

    /// Moves every member to the end of `other`, keeping their order.
    void append_all_to(node_list &other);
    /// Moves every member to the front of `other`, where they arrive in reverse order.
    void move_all_to(node_list &other);
    /// Calls `remove` on the first member until none is left.
    void remove_all();

    void clear_numbers();
    /// What must hold before a walk that uses `node::number`.
    bool has_no_numbers() const;
    /// Numbers the members `start` + 1, `start` + 2, ... and answers the last number given.
    int number_members(int start);

    /// Orders the members by `node_compare`, or by their keys alone (see `set_sort_keys_only`).
    void sort();
    /// Brings the members with positive numbers to the front in ascending order (of equal numbers only the
    /// first) and clears all numbers. Without a positive number nothing changes.
    void sort_by_number();
    /// Puts the members in a random order, the same in every run of a program.
    void shuffle();

private:
    friend class node;

    node *holder_;
    node *first_ = nullptr;
    int count_ = 0;
};

/// Whether `a` stands ahead of `b`: by `compare_to`, then by descending sort key.
bool node_compare(const node &a, const node &b);

/// Makes every sort of the process ignore `compare_to`, so that order no longer depends on geometry.
void set_sort_keys_only(bool keys_only);

} // namespace sketch_solver
