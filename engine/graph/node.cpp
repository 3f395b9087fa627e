#include "engine/graph/node.h"

#include "engine/base/small_array.h"
#include "engine/graph/sort_digest.h"

#include <algorithm>
#include <cassert>
#include <random>
#include <span>
#include <vector>

namespace sketch_solver {

namespace {

/// Most lists that get sorted are the few links of one geometry.
constexpr int short_list = 16;
/// The members of longer ones no longer stay in the cache while they are compared.
constexpr int cached_list = 1000;
using member_array = small_array<node *, short_list>;

bool sort_keys_only = false;

bool node_sort_compare(const node *a, const node *b) {
    return sort_keys_only ? a->sort_key() > b->sort_key() : node_compare(*a, *b);
}

member_array members_of(const node_list &list) {
    member_array members;
    members.reserve(list.count());
    for (node *member : list.members())
        members.push_back(member);
    return members;
}

/// Stable, and unlike `std::stable_sort` it does not allocate.
void insertion_sort(member_array &members) {
    for (int sorted = 1; sorted < members.size(); ++sorted)
        for (int i = sorted; i > 0 && node_sort_compare(members[i], members[i - 1]); --i)
            std::swap(members[i], members[i - 1]);
}

struct digested_node {
    sort_digest digest;
    node *member;
};

bool digests_compare(const digested_node &a, const digested_node &b) {
    const int order = compare_digests(a.digest, b.digest);
    return order != 0 ? order == 1 : node_sort_compare(a.member, b.member);
}

/// Finishes one half before it goes on to the other, so that only few passes outgrow the cache.
void sort_by_halves(std::span<digested_node> entries) {
    if (std::ssize(entries) <= cached_list) {
        std::ranges::stable_sort(entries, digests_compare);
        return;
    }
    const std::size_t half = entries.size() / 2;
    sort_by_halves(entries.first(half));
    sort_by_halves(entries.subspan(half));
    std::inplace_merge(entries.begin(), entries.begin() + static_cast<std::ptrdiff_t>(half), entries.end(),
                       digests_compare);
}

void sort_with_digests(member_array &members) {
    std::vector<digested_node> entries;
    entries.reserve(static_cast<std::size_t>(members.size()));
    for (node *member : members)
        entries.push_back({sort_keys_only ? sort_digest{} : digest_of(*member), member});
    sort_by_halves(entries);
    std::ranges::transform(entries, members.begin(), &digested_node::member);
}

} // namespace

node::node(node_list *list, node *before) : owner_(list) {
    if (list || before)
        link(before);
}

void node::remove() {
    unlink();
    delete this;
}

void node::link(node *before) {
    assert(!is_linked());
    if (before)
        owner_ = before->owner_;
    node *successor = before ? before : owner_->first_;
    if (successor) {
        next_ = successor;
        previous_ = successor->previous_;
        previous_->next_ = this;
        successor->previous_ = this;
    } else {
        next_ = previous_ = this;
    }
    if (!before)
        owner_->first_ = this;
    ++owner_->count_;
}

void node::unlink() {
    if (!is_linked())
        return;
    if (owner_->first_ == this)
        owner_->first_ = next_ == this ? nullptr : next_;
    previous_->next_ = next_;
    next_->previous_ = previous_;
    next_ = previous_ = nullptr;
    --owner_->count_;
}

void node::move_to_front() {
    unlink();
    link(nullptr);
}

void node::move_to_back() { append_to(*owner_); }

void node::move_to_list(node_list *list, node *before) {
    if (before == this || (is_linked() && list == owner_ && !before))
        return;
    unlink();
    if (list) {
        owner_ = list;
        link(before);
    }
}

void node::append_to(node_list &list) {
    unlink();
    owner_ = &list;
    link(list.first_);
}

void node_list::append_all_to(node_list &other) {
    if (&other == this)
        return;
    while (first_)
        first_->append_to(other);
}

void node_list::move_all_to(node_list &other) {
    if (&other == this)
        return;
    while (first_)
        first_->move_to_list(&other);
}

void node_list::remove_all() {
    while (first_)
        first_->remove();
}

void node_list::clear_numbers() {
    for (node *member : members())
        member->number = 0;
}

bool node_list::has_no_numbers() const {
    for (const node *member : members())
        if (member->number != 0)
            return false;
    return true;
}

int node_list::number_members(int start) {
    for (node *member : members())
        member->number = ++start;
    return start;
}

void node_list::sort() {
    member_array sorted = members_of(*this);
    for (node *member : sorted)
        member->before_sort();
    if (sorted.size() <= short_list)
        insertion_sort(sorted);
    else if (sorted.size() <= cached_list)
        std::ranges::stable_sort(sorted, node_sort_compare);
    else
        sort_with_digests(sorted);
    for (node *member : sorted)
        member->move_to_back();
}

void node_list::sort_by_number() {
    member_array numbered;
    for (node *member : members())
        if (member->number > 0)
            numbered.push_back(member);
    if (numbered.empty())
        return;

    std::ranges::stable_sort(numbered, {}, &node::number);
    for (int i = numbered.size() - 1; i >= 0; --i)
        if (i == 0 || numbered[i - 1]->number != numbered[i]->number)
            numbered[i]->move_to_front();
    clear_numbers();
}

void node_list::shuffle() {
    // A generator of our own leaves the host's `rand` sequence alone.
    static std::minstd_rand generator;
    member_array shuffled = members_of(*this);
    std::shuffle(shuffled.begin(), shuffled.end(), generator);
    for (node *member : shuffled)
        member->move_to_back();
}

bool node_compare(const node &a, const node &b) {
    const int order = a.compare_to(b);
    return order != 0 ? order == 1 : a.sort_key() > b.sort_key();
}

void set_sort_keys_only(bool keys_only) { sort_keys_only = keys_only; }

} // namespace sketch_solver
