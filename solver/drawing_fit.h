#pragma once

#include "engine/base/vector2.h"
#include "model/QEBQZGeometry.h"
#include "solver/elastic_places.h"
#include "solver/element_queries.h"

#include <unordered_map>
#include <unordered_set>

namespace sketch_solver {

/// Judges which relations a drawing can take together.
///
/// All geometry lies where it is drawn, give or take what the tolerances allow. Each relation that is
/// admitted leaves less of that, and the next has to make do with the rest. So nothing comes to lie far from
/// where it was drawn, and no relation is admitted that the others contradict or imply.
class drawing_fit {
public:
    enum class form { none, point, line, circle };
    /// A point, the ends of a line, or a centre and a radius.
    struct shape {
        form kind = form::none;
        vector2 a, b;
        double radius = 0;
        const QEBQZObject *element = nullptr;
    };
    /// Other kinds of geometry have no form, and their relations are admitted without being judged.
    static shape shape_of(const QEBQZElementH &element);

    /// Only `geometries` move. The constraints that they have count already.
    drawing_fit(const QEBListValQEBQZGeometryH &geometries, double tolerance, double angular_tolerance);

    /// Quickly tells pairs apart between which nothing can be admitted.
    bool may_relate(const shape &first, const shape &second);
    /// Whether the relation says something new that can hold with all the others. From then on it counts.
    bool admit(QEB2DCstType type, const QEBQZElementH &first, const QEBQZElementH &second,
               const QEBQZElementH &third = {});
    /// Moves the geometry as little as it takes for all that counts to hold.
    void redraw();

private:
    /// Its coordinates are those of the point or centre and the radius. Of a line they tell how far the ends
    /// move sideways.
    struct body {
        QEBQZGeometryH geometry;
        shape drawn;
        double slack = 0; ///< what the tolerances let a coordinate change
        int column = -1;

        int coordinates() const { return drawn.kind == form::circle ? 3 : 2; }
        void shift(shape &place, int coordinate, double by) const;
    };
    struct relation {
        QEB2DCstType type;
        std::array<QEBQZElementH, 3> ends;
    };
    /// One equation of a relation: `terms` + `gap` = 0.
    struct row {
        elastic_places::equation terms;
        double gap = 0;
    };
    enum class verdict { fits, implied, contradicted, too_far };

    static std::vector<double> gaps(QEB2DCstType type, const std::array<shape, 3> &shapes);

    void number_coordinates(const QEBListValQEBQZGeometryH &geometries);
    elastic_places as_drawn(double stiffness_of_radii) const;
    void count_existing(const QEBQZConstraint &constraint);
    void count(const relation &given);

    const body *body_of(const QEBQZElementH &element) const;
    shape place_of(const QEBQZElementH &element) const;
    std::vector<row> rows_of(const relation &given) const;
    elastic_places with_all_relations(double stiffness_of_radii) const;
    verdict judge(const std::vector<row> &rows);
    /// Has the equations follow the places, which have moved since they were made.
    void update();

    bool is_drawn_related(const shape &first, const shape &second);
    const QEBQZObject *direction_leader(const QEBQZObject *line);

    const double tolerance_;
    const double angular_tolerance_;
    std::unordered_map<const QEBQZObject *, body> bodies_;
    std::vector<relation> relations_;
    std::size_t next_update_ = 0; ///< beyond so many relations
    std::size_t redrawn_ = 0;     ///< with so many relations
    std::vector<double> moved_;   ///< each coordinate, in parts of its slack
    elastic_places places_;
    /// Lines with one leader no longer turn against each other. Null leads all that stays.
    std::unordered_map<const QEBQZObject *, const QEBQZObject *> leaders_;
    /// What coincides with an earlier one of its kind, whose relations say all.
    std::unordered_set<const QEBQZObject *> repeated_;
};

} // namespace sketch_solver
