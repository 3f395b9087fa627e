#pragma once

#include "model/QEBQZGeometry.h"
#include "model/QEBQZMathBox.h"
#include "solver/elastic_places.h"
#include "solver/simple_shapes.h"

#include <deque>
#include <span>
#include <unordered_map>

class QEBQZConstraint;

namespace sketch_solver {

/// Finds relations that a drawing can take together.
///
/// All geometry lies where it is drawn, give or take what the tolerances allow. Each relation that is taken
/// leaves less of that, and the next has to make do with the rest. So nothing comes to lie far from where it
/// was drawn, and no relation is taken that the others contradict or imply.
class drawing_fit {
public:
    /// A geometry as it lies with the relations so far.
    struct body {
        QEBQZElementH element;
        simple_shape shape;
        /// Which coordinates tell its shape: where those of its points begin, and its radius. A line shares
        /// the points that limit it.
        int a = -1, b = -1, radius = -1;
        /// Where the coordinates of its end points begin. A whole circle has its centre there.
        std::array<int, 2> limits{-1, -1};
        bool may_move = false;
        /// Lines with the same one no longer turn against each other. Those that stay have none.
        const body *direction = nullptr;
        /// It only moves together with the other members of its set.
        bool is_in_set = false;
        /// It coincides with an earlier one of its kind, whose relations say all.
        bool is_repeated = false;
        /// Where it is drawn.
        QEBQZMathBox extent{};
        /// Neither direction nor centre relates it to others, only a contact.
        bool is_free_form = false;
        /// A point inside the curves that depend on it, like a control point of a spline.
        bool only_shapes_curves = false;

        /// Other kinds of geometry take part in nothing here.
        bool is_known() const { return a >= 0; }
        bool is_curve() const { return shape.kind != simple_shape::form::point; }
    };

    struct relation {
        QEB2DCstType type;
        std::array<body *, 3> ends;
        std::array<double, 3> value{}; ///< of a dimension
        /// Which of its equations the earlier relations do not imply.
        std::array<bool, 3> is_new{true, true, true};
        bool is_proven = false; ///< The drawing had it before, or it holds with all that it had.

        bool is_dimension() const;
        bool says_the_same_as(const relation &other) const;
    };

    /// Only `movable` moves, with the points that limit it, but none of `references`. The constraints that it
    /// has count already, but for those that are `undecided`.
    drawing_fit(const QEBListValQEBQZGeometryH &movable, const QEBListValQEBQZGeometryH &references,
                double tolerance, double angular_tolerance,
                const std::vector<QEBQZConstraintH> &undecided = {});

    body &body_of(const QEBQZElementH &element) { return add(element, 0); }
    /// Quickly tells most pairs apart between which `relate` finds nothing.
    bool may_relate(body &first, body &second) const;
    /// Takes the strongest relation that is nearly drawn and can be taken. That may join one of two curves to
    /// the end of the other.
    std::optional<relation> relate(body &first, body &second);
    std::optional<relation> relate(body &first, body &second, body &third);
    /// Whether the relation says something new that can hold with all the others. From then on it counts.
    bool take(const relation &wanted);
    /// Has the bodies follow all relations. Each may have fitted in where the others had left the drawing,
    /// but together they can turn a curve round or let it vanish. Answers those that are taken back for that.
    std::vector<relation> update();
    /// Moves the geometry as little as it takes for all relations to hold.
    void redraw();
    /// A change by more slacks than this would take the drawing too far.
    static constexpr double farthest = 2;
    /// Whether a solve has taken anything farther from there than the tolerances can explain.
    bool is_thrown(double slacks = farthest) const;
    bool is_thrown(const body &own, double slacks = farthest) const;

private:
    /// What can vary by less than this part of the tolerance is given by the relations so far. The rest comes
    /// from the curvature that linear equations miss.
    static constexpr double least_freedom = 0.03;
    static constexpr double loosely = 0.1; ///< Ends that slide far settle slowly.
    /// Where a relation holds exactly already, only rounding is left.
    static constexpr double least_exact_freedom = 1e-4;
    static constexpr double exactly = 1e-6;

    using gap_array = std::array<double, 3>;
    /// What relations tie together, also through others. It is solved by itself.
    struct group {
        std::vector<int> unknowns;
        std::vector<body *> bodies; ///< whose shapes these tell, some more than once
        std::vector<relation> relations;
        std::size_t added = 0; ///< so many relations since it was solved
        bool is_redrawn = false, is_proven = false;
        std::size_t given_faults = 0; ///< that it has without any relation that has been found
    };
    struct coordinate {
        double drawn;
        double slack; ///< what the tolerances let it change
        double present;
        int set = -1; ///< the middle of the set that it goes along with
        bool is_radius = false;
        group *own_group = nullptr; ///< of an unknown; what has no slack is none
        double proven = drawn;      ///< where it lay when all relations were last known to hold
    };
    /// It shifts, and turns about its middle. The turn comes behind the coordinates of that.
    struct rigid_set {
        std::vector<body *> members;
        int middle;
        simple_shape shown; ///< from the middle on along its direction, as the members lie
    };
    /// `terms` + `gap` = 0, where a coordinate counts in parts of its slack.
    struct equation {
        elastic_places::terms terms;
        double gap = 0;
    };

    body &add(const QEBQZElementH &element, double slack);
    int add_point(vector2 place, double slack);
    static std::array<int, 5> coordinates_of(const body &own);
    /// In ascending order, each once.
    std::vector<int> unknowns_of(std::span<const body *const> bodies) const;
    void loosen_ends(const body &line);
    void hold(body &held);
    void add_members();
    void bind(rigid_set &set);
    vector2 present_point(int first) const;
    simple_shape present_shape(const body &own) const;
    simple_shape present_frame(const rigid_set &set) const;

    /// Nothing for one that only holds what it joins.
    std::optional<relation> existing_relation(const QEBQZConstraint &constraint);
    /// How far a relation is from holding.
    std::optional<gap_array> drawn_gaps(const relation &given) const;
    gap_array present_gaps(const relation &given) const;
    std::array<equation, 3> equations_of(const relation &given);
    void count(relation given);
    void form_groups();
    /// Its shape follows them from then on.
    void join_groups(body &added);
    group &join(const std::vector<int> &unknowns);
    /// Solves those groups that the relation joins and that have grown by more than this part since they were
    /// solved. Answers whether there were any.
    bool solve_groups_of(const relation &given, double least_change);
    void solve_anew(const group &own, double firmness_of_radii, bool with_dimensions = true);
    /// Answers how far anything has moved.
    double follow_places(group &own);
    void solve(group &own);
    void settle(group &own, double firmness_of_radii);
    /// Solves it, and answers whether it has no more faults than without what has been found.
    bool is_sound(group &own);
    /// To this part of the tolerance.
    bool holds(const relation &given, double share) const;
    /// How many relations do not hold, and how many curves do not lie about where they are drawn.
    std::size_t faults_of(const group &own, double share) const;
    bool keeps_its_place(const body &own) const;
    void keep_places(const group &own);
    void return_to_proven_places(const group &own);
    /// Takes back what has been found and cannot hold, and answers it.
    std::vector<relation> take_back(group &own);
    /// Adds all that can hold, as far as so many tries tell. Answers the others.
    std::vector<relation> add_sound(group &own, std::span<const relation> added, int &tries);

    enum class verdict { fits, implied, impossible };
    verdict judge(const relation &wanted);
    bool repeats_size(const relation &concentricity);
    /// As far as they are drawn: a line is not thought of beyond its ends.
    bool are_apart(const body &first, const body &second) const;
    bool is_nearly_drawn(const relation &given) const;
    /// What would lie near by chance is drawn so to the last digit.
    bool is_meant_to_meet(const relation &given) const;
    std::vector<std::pair<body *, body *>> contacts(body &first, body &second);
    body *joint_of(body &first, body &second);
    /// From now on no relation of direction is sought between the two.
    void turn_together(const body &first, const body &second);

    const double tolerance_;
    const double angular_tolerance_;
    std::deque<body> bodies_;
    std::unordered_map<const QEBQZObject *, body *> body_of_;
    std::vector<coordinate> coordinates_;
    std::vector<rigid_set> sets_;
    std::deque<group> groups_;
    std::vector<relation> refused_; ///< once they had been taken
    elastic_places places_;
};

} // namespace sketch_solver
