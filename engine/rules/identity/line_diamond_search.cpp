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
        for (g_node *curve : distinct_geometries(graph, shape.curves))
            if (const neighbours met(*curve, shape.contact_type, shape.met_geometry); met.size() >= 2)
                for (const auto [other, link] : met)
                    if (other.rigid_label > 0)
                        ends_.insert(ends_.end(), {&link, link.partner_end()});
        index_by_group();
    }

    std::vector<diamond> run() {
        for (int group = 0; group + 1 < std::ssize(first_end_); ++group)
            if (degree(group) >= 2)
                search_from(group);
        return std::move(found_);
    }

private:
    /// Two contacts in a row, by the link ends at the geometry between them.
    struct path {
        int far_group;
        link_end *back, *onwards;
    };

    static int group_of(const link_end *end) { return end->owner_node()->rigid_label; }

    void index_by_group() {
        if (ends_.empty())
            return;
        std::ranges::stable_sort(ends_, {}, group_of);
        first_end_.assign(static_cast<std::size_t>(group_of(ends_.back())) + 2, 0);
        for (const link_end *end : ends_)
            ++first_end_[group_of(end) + 1];
        std::partial_sum(first_end_.begin(), first_end_.end(), first_end_.begin());
    }

    int degree(int group) const { return first_end_[group + 1] - first_end_[group]; }
    std::span<link_end *const> ends_of(int group) const {
        return std::span(ends_).subspan(first_end_[group], degree(group));
    }
    bool is_lesser(int group, int than) const {
        return std::pair(degree(group), group) < std::pair(degree(than), than);
    }

    void search_from(int start) {
        paths_.clear();
        for (const link_end *out : ends_of(start))
            if (const int middle = out->far_node()->rigid_label; is_lesser(middle, start))
                for (link_end *onwards : ends_of(middle))
                    if (const int far = onwards->far_node()->rigid_label; is_lesser(far, start))
                        paths_.push_back({far, out->partner_end(), onwards});
        if (paths_.size() < 2)
            return;
        std::ranges::stable_sort(paths_, {}, &path::far_group);

        constexpr std::size_t most_partners = 4;
        for (std::size_t i = 0; i < paths_.size(); ++i)
            for (std::size_t j = i + 1;
                 j < paths_.size() && j <= i + most_partners && paths_[j].far_group == paths_[i].far_group;
                 ++j)
                add(paths_[i], paths_[j]);
    }

    void add(const path &one, const path &other) {
        const auto across = [](const link_end *end) { return end->partner_end(); };
        if ((one.back->owner_node()->*is_curve_)())
            found_.push_back(
                {across(one.back), across(other.back), across(one.onwards), across(other.onwards)});
        else
            found_.push_back({one.back, one.onwards, other.back, other.onwards});
    }

    kind_test is_curve_;
    std::vector<link_end *> ends_;
    std::vector<int> first_end_;
    std::vector<path> paths_;
    std::vector<diamond> found_;
};

} // namespace

bool diamond::is_open() const {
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
