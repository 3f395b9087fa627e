/*
 * Finds cycles of four contacts between rigid groups, each made of two curves and two geometries
 * that both curves meet. The contacts are listed from both sides and indexed by group. From each
 * group the search then takes two steps through groups of lower rank, and any two ways that end in
 * the same group close a diamond. The results are a snapshot: a caller that changes the graph has
 * to ask is_open before it uses the next one.
 */
#include "engine/rules/identity/line_diamond_search.h"

#include <algorithm>
#include <numeric>

namespace sketch_solver {

namespace {

/// The contacts between rigid groups. A diamond is a cycle of four. Each is looked for from its corner with
/// the most contacts and through lesser ones only, so no crowded geometry is gone through for each neighbour.
class line_diamond_search {
public:
    line_diamond_search(const graph_contents &graph, diamond_shape shape) : is_curve_(shape.curves) {
        // A curve with a single contact cannot be a corner of a cycle, so its contact is not
        // listed.
        for (g_node *curve : distinct_geometries(graph, shape.curves))
            if (const neighbours met(*curve, shape.contact_type, shape.met_geometry); met.size() >= 2)
                for (const auto [other, link] : met)
                    if (other.rigid_label > 0) {
                        const int group = link.owner_node()->rigid_label;
                        contacts_.push_back({group, other.rigid_label, &link});
                        contacts_.push_back({other.rigid_label, group, link.partner_end()});
                    }
        index_by_group();
    }

    std::vector<diamond> run() {
        for (int group = 0; group + 1 < std::ssize(first_contact_); ++group)
            if (degree(group) >= 2)
                search_from(group);
        // Moves the result out, so a search object is good for one run.
        return std::move(found_);
    }

private:
    /// As seen from one of the two groups.
    struct contact {
        int group, far_group;
        link_end *end;
    };
    /// Two contacts in a row, by the link ends at the geometry between them.
    struct path {
        int far_group;
        link_end *back, *onwards;
    };

    void index_by_group() {
        if (contacts_.empty())
            return;
        std::ranges::stable_sort(contacts_, {}, &contact::group);
        // One entry more than there are groups, so that a group's contacts end where those of the
        // next begin. Contacts of groups 1, 1 and 3 are counted as 0, 0, 2, 0, 1 and summed to 0,
        // 0, 2, 2, 3: group 1 has two contacts from index 0, group 2 none, group 3 one from index
        // 2.
        first_contact_.assign(static_cast<std::size_t>(contacts_.back().group) + 2, 0);
        for (const contact &met : contacts_)
            ++first_contact_[met.group + 1];
        std::partial_sum(first_contact_.begin(), first_contact_.end(), first_contact_.begin());
    }

    int degree(int group) const { return first_contact_[group + 1] - first_contact_[group]; }
    std::span<const contact> contacts_of(int group) const {
        return std::span(contacts_).subspan(first_contact_[group], degree(group));
    }
    // The group number breaks ties, so any two groups have a clear order and each cycle is found
    // from its highest corner alone.
    bool is_lesser(int group, int than) const {
        return std::pair(degree(group), group) < std::pair(degree(than), than);
    }

    void search_from(int start) {
        paths_.clear();
        for (const contact &out : contacts_of(start))
            if (is_lesser(out.far_group, start))
                for (const contact &onwards : contacts_of(out.far_group))
                    if (is_lesser(onwards.far_group, start))
                        paths_.push_back({onwards.far_group, out.end->partner_end(), onwards.end});
        if (paths_.size() < 2)
            return;
        // Brings the paths with the same end together, so that partners are found among the next
        // entries.
        std::ranges::stable_sort(paths_, {}, &path::far_group);

        // Each path is joined to at most four that follow it. Ten paths to one group give 30
        // diamonds instead of 45, and since neighbours in the list are always joined, they still
        // form one chain.
        constexpr std::size_t most_partners = 4;
        for (std::size_t i = 0; i < paths_.size(); ++i)
            for (std::size_t j = i + 1;
                 j < paths_.size() && j <= i + most_partners && paths_[j].far_group == paths_[i].far_group;
                 ++j)
                add(paths_[i], paths_[j]);
    }

    void add(const path &one, const path &other) {
        const auto across = [](const link_end *end) { return end->partner_end(); };
        // `back` and `onwards` are ends at the middle geometry. If that is a curve, the start and
        // the far group are P and Q, and the ends on their side are taken. Otherwise the middles
        // are P and Q, and the ends fit as they are.
        if ((one.back->owner_node()->*is_curve_)())
            found_.push_back(
                {across(one.back), across(other.back), across(one.onwards), across(other.onwards)});
        else
            found_.push_back({one.back, one.onwards, other.back, other.onwards});
    }

    kind_test is_curve_;
    std::vector<contact> contacts_;
    std::vector<int> first_contact_;
    std::vector<path> paths_;
    std::vector<diamond> found_;
};

} // namespace

bool diamond::is_open() const {
    // The corners are compared as well as the links, since a merge elsewhere can unite two of them
    // and leave these four links enabled.
    return p_x->is_enabled() && p_y->is_enabled() && q_x->is_enabled() && q_y->is_enabled() &&
           !x().same_set(y()) && !p().same_set(q());
}

std::vector<diamond> find_diamonds(const graph_contents &graph, diamond_shape shape) {
    return line_diamond_search(graph, shape).run();
}

bool link_between_fixed_or_in_set(const link_end &link) {
    return (link.owner_node()->is_plainly_fixed() && link.far_node()->is_plainly_fixed()) ||
           link.dimension()->ends_in_one_set();
}

} // namespace sketch_solver
