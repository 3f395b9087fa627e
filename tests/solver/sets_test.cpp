// Rigid sets, as a host makes and uses them.

#include "model/QEBQZSection.h"
#include "model/QEBQZSet.h"
#include "tests/solver/host_sketch.h"

namespace sketch_solver::testing_host {
namespace {

/// A lever with a pivot at the origin, whose tip is held at a distance from a fixed point.
class host_set : public host_sketch {
protected:
    // The members are drawn by their initializers before this body runs, so they exist before the
    // set that takes them in.
    host_set() {
        lever.Create(model);
        for (const QEBQZGeometryH &member : std::vector<QEBQZGeometryH>{pivot, tip, hole})
            EXPECT_EQ(lever->AddGeometry(member), S_OK);
        relate(Coincidence, pivot, fixed_point(0, 0));
        // The tip at (30, 0) is already 50 away from (0, 40), a 3-4-5 triangle, so the first solve
        // has nothing to move.
        reach = dimension(Distance, 50, tip, fixed_point(0, 40));
    }

    // Fixes the point by its protection, without a Reference constraint in the model.
    QEBQZCartesianPointH fixed_point(double x, double y) {
        const QEBQZCartesianPointH made = point(x, y);
        made->SetProtection(PROTECTION_FIXED);
        return made;
    }
    /// Turns the lever from the x axis to the direction (0.8, 0.6).
    void turn() {
        // At (0.8, 0.6) the tip, 30 from the pivot, lies at (24, 18), which is 24 across and 22
        // down from (0, 40). The mirror image (-24, 18) has the same distance, so the solver must
        // also choose the side on which the lever already lies.
        ASSERT_EQ(change(reach, std::hypot(24.0, 22.0)), S_OK);
        EXPECT_TRUE(is_at(tip, 24, 18));
    }
    // The model keeps one such element for each member of a set, three for the lever as built.
    std::size_t ties() { return members_of(model, QEBQZSetDependence_Type).size(); }

    QEBQZSetH lever;
    // Pivot, tip and the centre of the hole lie on one line at 0, 30 and 10, so after a turn each
    // is expected at its distance times (0.8, 0.6).
    QEBQZCartesianPointH pivot = point(0, 0), tip = point(30, 0);
    QEBQZCircleBdH hole = circle(10, 0, 2);
    QEBQZConstraintH reach;
};

TEST_F(host_set, moves_as_one_body) {
    ASSERT_EQ(solve(), S_OK);
    turn();
    // No constraint touches the hole, so only the set can have carried it from (10, 0) to (8, 6).
    EXPECT_TRUE(is_near(hole->GetCenter(), {8, 6}));
    EXPECT_EQ(lever->GetDiagnostic(), WellDefined);
    EXPECT_EQ(hole->GetDiagnostic(), WellDefined);
}

TEST_F(host_set, takes_members_while_the_engine_runs) {
    // Drawn before the solve, this point is known to the engine when it joins; the next one is
    // drawn after it. Both ways of joining must work.
    const QEBQZCartesianPointH known = point(20, 0);
    ASSERT_EQ(solve(), S_OK);
    const QEBQZCartesianPointH fresh = point(5, 0);
    lever->AddGeometry(known);
    lever->AddGeometry(fresh);
    turn();
    // 20 and 5 along the direction (0.8, 0.6) give (16, 12) and (4, 3).
    EXPECT_TRUE(is_at(known, 16, 12));
    EXPECT_TRUE(is_at(fresh, 4, 3));
}

TEST_F(host_set, leaves_a_former_member_behind) {
    ASSERT_EQ(solve(), S_OK);
    // Removal goes by index, so the member is looked up first.
    EXPECT_EQ(lever->RemoveGeometry(lever->GetIndex(hole)), S_OK);
    EXPECT_EQ(ties(), 2u);
    turn();
    EXPECT_TRUE(is_near(hole->GetCenter(), {10, 0}));
    EXPECT_EQ(hole->GetDiagnostic(), UnderDefined);
}

TEST_F(host_set, loses_a_member_that_is_erased) {
    ASSERT_EQ(solve(), S_OK);
    // Here the geometry itself is erased rather than taken out, and the set has to drop it without
    // being told.
    hole.Erase();
    EXPECT_EQ(lever->GetNumberOfGeometries(), 2);
    turn();
}

TEST_F(host_set, is_outlived_by_its_members) {
    ASSERT_EQ(solve(), S_OK);
    lever.Erase();
    EXPECT_EQ(ties(), 0u);
    // A tip still 30 from the pivot could come no nearer than 10 to (0, 40). Reaching 5 proves
    // that the set has let go.
    ASSERT_EQ(change(reach, 5), S_OK);
    EXPECT_NEAR(tip->GetPoint().DistanceTo({0, 40}), 5, 1e-6);
    EXPECT_TRUE(is_near(hole->GetCenter(), {10, 0}));
}

TEST_F(host_set, holds_nothing_together_unless_it_is_activated) {
    // Switched off before the first solve, so the set never binds its members in the engine and
    // the tip is held by its distance alone.
    lever->SetUpdateNodes(0);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_EQ(tip->GetDiagnostic(), UnderDefined);
}

TEST_F(host_set, takes_a_solved_geometry_in_whether_activated_or_not) {
    const QEBQZCartesianPointH known = point(20, 0);
    ASSERT_EQ(solve(), S_OK);
    // Switching off after the solve does not undo the set: it still turns as one, and a point that
    // the engine already knows joins it all the same.
    lever->SetUpdateNodes(0);
    lever->AddGeometry(known);
    turn();
    EXPECT_TRUE(is_at(known, 16, 12));
}

TEST_F(host_set, refuses_what_cannot_be_a_member) {
    // The tip is a member already, which gives another code than an argument that can be no
    // member, such as the set itself or a null handle.
    EXPECT_EQ(lever->AddGeometry(tip), E_FAIL);
    EXPECT_EQ(lever->AddGeometry(lever), E_INVALIDARG);
    EXPECT_EQ(lever->AddGeometry({}), E_INVALIDARG);
    // None of the refused calls has left a tie behind.
    EXPECT_EQ(ties(), 3u);
    QEBQZGeometryH member;
    // Indices run from 1 to the number of members, so with three members both 0 and 4 are out of
    // range.
    EXPECT_EQ(lever->GetGeometry(0, member), E_INVALIDARG);
    EXPECT_EQ(lever->RemoveGeometry(4), E_INVALIDARG);
    // The editor refuses with a code of its own.
    EXPECT_EQ(editor().AddToSet(lever, lever), E_UNEXPECTED);
}

TEST_F(host_set, keeps_its_shape_whatever_a_dimension_says) {
    // Asks for 99 between two points that the set holds 30 apart. The solve still succeeds, and
    // the dimension is marked as lying inside one set instead of bending the lever.
    const QEBQZConstraintH inside = dimension(Distance, 99, pivot, tip);
    ASSERT_EQ(solve(), S_OK);
    turn();
    EXPECT_EQ(inside->GetDiagnostic(), InsideOneSet);
}

TEST_F(host_set, turns_about_a_fixed_member) {
    // The set without members takes part in the solve to show that it does no harm.
    QEBQZSetH door, empty;
    door.Create(model);
    empty.Create(model);
    const QEBQZCartesianPointH hinge = fixed_point(100, 0), handle = point(110, 0);
    door->AddGeometry(hinge);
    door->AddGeometry(handle);
    // The handle must be 10 from the hinge (100, 0) and 10 from (100, 16), which leaves (106, 8)
    // and (94, 8). It starts at (110, 0), so the right-hand one is expected.
    dimension(Distance, 10, handle, fixed_point(100, 16));
    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(hinge, 100, 0));
    EXPECT_TRUE(is_at(handle, 106, 8));
    EXPECT_EQ(door->GetDiagnostic(), WellDefined);
}

TEST_F(host_set, moves_as_one_whatever_of_it_is_dragged) {
    // Without this distance the lever can turn freely about its pivot.
    reach.Erase();
    // The hole lies between pivot and tip, so its distances to both show whether the set has kept
    // its shape.
    const auto expect_whole = [this] {
        EXPECT_NEAR(hole->GetCenter().DistanceTo(pivot->GetPoint()), 10, 1e-6);
        EXPECT_NEAR(hole->GetCenter().DistanceTo(tip->GetPoint()), 20, 1e-6);
    };
    double height = 0;
    // The set itself can be dragged as well as one of its members.
    for (const QEBQZGeometryH &dragged : std::vector<QEBQZGeometryH>{hole, tip, lever}) {
        ASSERT_EQ(editor().SetGroup({dragged}, 0), S_OK);
        ASSERT_EQ(drag_by(0, 4), S_OK);
        EXPECT_TRUE(is_at(pivot, 0, 0));
        // The lever can only turn, so the tip cannot follow the drag exactly. It must rise by more
        // than 1 each time, measured from where the last drag left it.
        EXPECT_GT(tip->GetPoint().GetY(), height + 1);
        height = tip->GetPoint().GetY();
        expect_whole();
    }

    // Without its hinge it needs no solving.
    QEBQZConstraintIterator::Find(pivot, Coincidence).Erase();
    for (const QEBQZGeometryH &dragged : std::vector<QEBQZGeometryH>{hole, lever}) {
        const QEBQZMathPoint before = pivot->GetPoint();
        ASSERT_EQ(editor().SetGroup({dragged}, 0), S_OK);
        ASSERT_EQ(drag_by(3, 4), S_OK);
        // Nothing holds the set any more, so it follows the drag exactly and does not turn.
        EXPECT_TRUE(is_at(pivot, before.GetX() + 3, before.GetY() + 4));
        expect_whole();
        QEBQZMathTransformation twice;
        // Doubles all lengths, which a rigid set cannot follow, so the motion is refused.
        constexpr double scale[6] = {2, 0, 0, 2, 0, 0};
        twice.SetCoef(scale);
        EXPECT_EQ(editor().Transform(twice, Standard, nullptr), E_INVALIDARG);
    }
}

TEST_F(host_set, loses_a_member_to_the_set_that_takes_it_later) {
    QEBQZSetH later;
    later.Create(model);
    // The mate is 10 from the tip when the tip joins it, and that is the distance that the later
    // set must keep.
    const QEBQZCartesianPointH mate = point(30, 10);
    later->AddGeometry(mate);
    ASSERT_EQ(solve(), S_OK);
    // The tip is not taken out of the lever first. From here on only the later set holds it, so
    // the hole below stays where it was.
    later->AddGeometry(tip);
    ASSERT_EQ(change(reach, 45), S_OK);
    EXPECT_NEAR(tip->GetPoint().DistanceTo(mate->GetPoint()), 10, 1e-6);
    EXPECT_TRUE(is_near(hole->GetCenter(), {10, 0}));
    later.Erase();
    EXPECT_EQ(solve(), S_OK);
    // Erasing the later set does not give the tip back to the lever.
    EXPECT_EQ(tip->GetDiagnostic(), UnderDefined);
}

TEST_F(host_set, can_lie_in_a_section) {
    QEBQZSectionH section;
    section.Create(model);
    EXPECT_TRUE(section->IsKindOf(QEBQZWorkSet_Type));
    QEBQZSetH inner;
    // The set is created in the section, where the other tests pass the model.
    inner.Create(section);
    EXPECT_EQ(inner->AddGeometry(point(1, 1)), S_OK);
}

TEST_F(host_sketch, a_set_goes_along_with_its_lines) {
    // One line has no points of its own and the other is drawn between two points that are not
    // members, so a motion has to bring along both kinds.
    const QEBQZLineBdH loose = line({0, 0}, {0, 10}), tied = side(point(5, 0), point(15, 0));
    rigid_set({loose, tied});
    ASSERT_EQ(solve(), S_OK);
    // Follows the start of the loose line. Three selections in three modes add up to nine motions
    // of (2, 3), so an error in one shows in all that follow.
    QEBQZMathPoint corner(0, 0);
    for (const QEBListValQEBQZGeometryH &dragged :
         {QEBListValQEBQZGeometryH{loose}, QEBListValQEBQZGeometryH{tied},
          QEBListValQEBQZGeometryH{loose, tied}})
        for (const QEB2DSolvingMode mode : {Standard, MinimumMove, Relaxation}) {
            ASSERT_EQ(editor().SetGroup(dragged, 0), S_OK);
            QEBQZMathTransformation motion(QEBQZMathVector(2, 3));
            EXPECT_EQ(editor().Transform(motion, mode, nullptr), S_OK);
            corner = corner + QEBQZMathVector(2, 3);
            EXPECT_TRUE(is_near(loose->GetBegin(), corner));
            EXPECT_TRUE(is_near(loose->GetEnd(), corner + QEBQZMathVector(0, 10)));
            // Its own end points may stay behind on it.
            EXPECT_NEAR(tied->GetBegin().GetY(), corner.GetY(), 1e-6);
        }
}

TEST_F(host_sketch, nearly_parallel_edges_do_not_carry_their_set_away) {
    // The top edge rises by 2 over a length of 40. Such edges would cross far away, and a solver
    // that places the set by that crossing could throw it a long way.
    const QEBQZLineBdH ground = line({-100, 0}, {200, 0}), bottom = line({0, 0}, {40, 0}),
                       top = line({0, 10}, {40, 12});
    relate(Reference, ground);
    relate(Coincidence, bottom, ground);
    const QEBQZSetH set = rigid_set({bottom, top});
    ASSERT_EQ(solve(), S_OK);
    for (const QEBQZGeometryH &dragged : std::vector<QEBQZGeometryH>{bottom, top, set}) {
        const double before = top->GetBegin().GetX();
        ASSERT_EQ(editor().SetGroup({dragged}, 0), S_OK);
        // The bottom edge must stay on the ground, so only the 3 along it can be followed; the 4
        // upwards are lost and the top stays at height 10.
        EXPECT_EQ(drag_by(3, 4), S_OK);
        EXPECT_TRUE(is_near(top->GetBegin(), {before + 3, 10}));
    }
}

TEST_F(host_sketch, a_lever_with_one_hole_turns_whatever_of_it_is_dragged) {
    const QEBQZLineBdH edge = line({0, 0}, {50, 0}), back = line({0, 0}, {0, 30});
    const QEBQZCircleBdH hole = circle(30, 20, 5);
    const QEBQZCartesianPointH hinge = point(0, 0);
    relate(Reference, hinge);
    // The hinge is no member. It holds the set by two edges that meet at the origin, and so leaves
    // it only the turn about that point.
    relate(Coincidence, hinge, edge);
    relate(Coincidence, hinge, back);
    const QEBQZSetH lever = rigid_set({edge, back, hole});
    ASSERT_EQ(solve(), S_OK);
    for (const QEBQZGeometryH &dragged : std::vector<QEBQZGeometryH>{lever, edge, hole}) {
        const double before = edge->GetEnd().GetY();
        ASSERT_EQ(editor().SetGroup({dragged}, 0), S_OK);
        EXPECT_EQ(drag_by(-1, 3), S_OK);
        EXPECT_TRUE(is_near(edge->GetBegin(), {0, 0}));
        // The drag goes up and slightly back, which a turn can follow only in part, so the test
        // asks for a clear rise and not for a place.
        EXPECT_GT(edge->GetEnd().GetY(), before + 1);
    }
}

TEST_F(host_sketch, a_plate_follows_the_edge_by_which_it_is_dragged) {
    const QEBQZLineBdH edge = line({0, 0}, {60, 0}), back = line({0, 30}, {60, 30});
    const QEBQZCartesianPointH nail = point(0, 0);
    relate(Reference, nail);
    // The nail lies on one edge only, so the plate can slide along it and turn about it. These two
    // freedoms are enough for the middle of an edge to follow the drag exactly.
    relate(Coincidence, nail, edge);
    rigid_set({edge, back});
    ASSERT_EQ(solve(), S_OK);
    for (const QEBQZLineBdH &dragged : {edge, back}) {
        const auto middle = [&dragged] {
            return dragged->GetBegin() + 0.5 * (dragged->GetEnd() - dragged->GetBegin());
        };
        const QEBQZMathPoint before = middle();
        ASSERT_EQ(editor().SetGroup({dragged}, 0), S_OK);
        // Each step counts from the start of the drag and not from the step before: half way, all
        // the way, then back to the start.
        for (const double share : {0.5, 1.0, 0.0}) {
            EXPECT_EQ(drag_by(2 * share, 3 * share), S_OK);
            EXPECT_TRUE(is_near(middle(), before + QEBQZMathVector(2 * share, 3 * share), 1e-4));
            // Opposite corners of the plate, from (0, 0) to (60, 30), must keep their distance.
            EXPECT_NEAR(edge->GetBegin().DistanceTo(back->GetEnd()), std::hypot(60, 30), 1e-6);
        }
    }
}

/// Each corner is an end of two edges, and no member.
TEST_F(host_sketch, a_hinged_plate_turns_whichever_edge_is_dragged) {
    const std::vector<QEBQZCartesianPointH> corners{point(0, 0), point(45, 0), point(45, 25), point(0, 25)};
    const QEBQZCircleBdH hole = circle(10, 10, 3);
    const QEBQZCartesianPointH hinge = point(10, 10);
    relate(Reference, hinge);
    // The hinge holds the centre of the hole, so the plate can only turn about (10, 10).
    relate(Concentricity, hole, hinge);
    QEBQZSetH plate;
    plate.Create(model);
    std::vector<QEBQZLineBdH> edges;
    for (int i = 0; i < 4; ++i) {
        edges.push_back(side(corners[i], corners[(i + 1) % 4]));
        // Only the edges join the set; their corners must follow through the limits that side()
        // has made.
        plate->AddGeometry(edges.back());
    }
    plate->AddGeometry(hole);
    ASSERT_EQ(solve(), S_OK);
    for (const QEBQZLineBdH &dragged : edges)
        for (const int with_ends : {0, 1}) {
            const QEBQZMathPoint end = corners[2]->GetPoint();
            ASSERT_EQ(editor().SetGroup({dragged}, with_ends), S_OK);
            EXPECT_EQ(drag_by(1, 3), S_OK);
            EXPECT_GT(corners[2]->GetPoint().DistanceTo(end), 0.5);
            // The corner (45, 25) is 35 across and 15 up from the hinge, and a turn keeps that
            // distance.
            EXPECT_NEAR(corners[2]->GetPoint().DistanceTo({10, 10}), std::hypot(35, 15), 1e-5);
            expect_limits_on_their_points();
            // A drag by nothing takes the plate back to where this drag began, so each round
            // starts from the same place.
            EXPECT_EQ(drag_by(0, 0), S_OK);
            EXPECT_TRUE(is_near(corners[2]->GetPoint(), end, 1e-5));
        }
}

TEST_F(host_sketch, an_arc_turns_with_its_set) {
    QEBQZCircleBdH arc;
    arc.Create(model);
    arc->Create({30, 20}, 8, 0, QEBPIBY2, {1, 0});
    const QEBQZCartesianPointH tip = point(50, 10), anchor = point(0, -30);
    relate(Reference, anchor);
    relate(Distance, anchor, tip);
    rigid_set({arc, tip});
    ASSERT_EQ(solve(), S_OK);
    // The start of the arc depends on its angles as well as on its centre. If the centre moved
    // with the set but the angles did not turn, this gap would change.
    const double gap = arc->GetBegin().DistanceTo(tip->GetPoint());
    ASSERT_EQ(editor().SetGroup({arc}, 0), S_OK);
    EXPECT_EQ(drag_by(6, 9), S_OK);
    EXPECT_NEAR(arc->GetBegin().DistanceTo(tip->GetPoint()), gap, 1e-6);
}

TEST_F(host_sketch, a_line_moves_with_its_set_until_it_is_taken_out) {
    const QEBQZLineBdH upright = line({0, 0}, {0, 10});
    const QEBQZCartesianPointH beside = point(5, 5);
    const QEBQZSetH set = rigid_set({upright, beside});
    // The other point is free, so this distance does not hold the set in place and the motion
    // below can be followed exactly.
    dimension(Distance, 15, beside, point(20, 5));
    ASSERT_EQ(solve(), S_OK);
    QEBQZMathTransformation motion(QEBQZMathVector(2, 3));
    // Hands over the geometry with its motion in one call, without SetGroup. Only the line is
    // named, yet the point beside it has to come along.
    EXPECT_EQ(editor().Transform({upright}, &motion, nullptr, nullptr, Standard, 0), S_OK);
    EXPECT_TRUE(is_near(upright->GetBegin(), {2, 3}));
    EXPECT_TRUE(is_near(beside->GetPoint(), {7, 8}));

    ASSERT_EQ(editor().RemoveFromSet(set, upright), S_OK);
    ASSERT_EQ(editor().SetGroup({upright}, 0), S_OK);
    // After the removal the line goes back by 2 alone and the point keeps its place.
    EXPECT_EQ(drag_by(-2, 0), S_OK);
    EXPECT_NEAR(upright->GetBegin().GetX(), 0, 1e-6);
    EXPECT_TRUE(is_near(beside->GetPoint(), {7, 8}));
}

TEST_F(host_sketch, solves_what_lies_in_a_section_with_the_rest) {
    // The line and its constraints lie two levels below the model while the end points lie in the
    // model itself, so the solve has to gather from all levels.
    QEBQZSectionH outer, section;
    outer.Create(model);
    section.Create(outer);
    const auto relate_inside = [&](QEB2DCstType type, const QEBQZElementH &first, const QEBQZElementH &second,
                                   double *value = nullptr) {
        return QEBQZConstraintFactory::Create(section, first, second, {}, type, value);
    };
    QEBQZLineBdH line;
    line.Create(section);
    line->SetEndPoints({0, 0}, {50, 0});
    const QEBQZCartesianPointH begin = point(0, 0), end = point(50, 0);
    relate_inside(RelimitBegin, line, begin);
    relate_inside(RelimitEnd, line, end);
    // The line is drawn 50 long, so the first solve has to stretch it.
    double value = 60;
    const QEBQZConstraintH length = relate_inside(Length, line, {}, &value);
    const auto expect_length = [&](double expected) {
        EXPECT_NEAR(line->GetBegin().DistanceTo(line->GetEnd()), expected, 1e-6);
        EXPECT_EQ(length->GetDiagnostic(), WellDefined);
    };

    EXPECT_EQ(solve(), S_OK);
    expect_length(60);
    EXPECT_EQ(change(length, 70), S_OK);
    expect_length(70);
    EXPECT_EQ(editor().SetGroup({end}, 0), S_OK);
    // The drag moves the end point, which lies outside the section; the line has to follow it and
    // still keep its length of 70.
    EXPECT_EQ(drag_by(0, 20), S_OK);
    EXPECT_TRUE(is_near(line->GetEnd(), end->GetPoint()));
    expect_length(70);

    // The end points are also the ends of the line, so 80 between them contradicts its length of
    // 70, and the newcomer is the one reported as over-defined.
    value = 80;
    const QEBQZConstraintH contradiction = relate_inside(Distance, begin, end, &value);
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_EQ(contradiction->GetDiagnostic(), OverDefined);
    EXPECT_EQ(editor().NotOverDefinedWorkSet(), E_FAIL);
    // Closing the editor must release the engine's nodes inside nested sections too.
    open_editor.reset();
    EXPECT_FALSE(line->GetNode() || length->GetNode());
}

TEST_F(host_sketch, finds_the_relations_of_what_lies_in_a_section) {
    QEBQZSectionH section;
    section.Create(model);
    QEBQZLineBdH level;
    level.Create(section);
    level->SetEndPoints({0, 0}, {50, 0});
    // The test draws no points, yet the limits of the line at both ends must be found, along with
    // its direction.
    EXPECT_EQ(editor().DeduceConstraints(nullptr, nullptr), S_OK);
    for (const QEB2DCstType found : {RelimitBegin, RelimitEnd, Parallelism})
        EXPECT_FALSE(QEBQZConstraintIterator::Find(level, found).IsNull());
}

TEST_F(host_sketch, centres_a_set_by_two_of_its_points_without_turning_it_over) {
    double floor = 0;
    // The set starts centred on the axis, slightly off it, or wholly to one side. The last two
    // have to be shifted by 0.3 and 50.
    for (const QEB2DSolvingMode mode : {Standard, MinimumMove, Relaxation})
        for (const double beside : {0.0, 0.3, 50.0}) {
            // Each round works 100 higher than the last, clear of the sets that earlier rounds
            // leave in the model.
            floor += 100;
            const QEBQZCartesianPointH left = point(beside - 20, floor), right = point(beside + 20, floor),
                                       top = point(beside, floor + 15);
            const QEBQZCircleBdH left_hole = circle(beside - 12, floor, 3),
                                 right_hole = circle(beside + 12, floor, 3);
            rigid_set({left, right, top, left_hole, right_hole});
            // The second pair names the right hole first, because the order of the two must not
            // decide which side each ends up on.
            for (const auto &[one, other] :
                 {std::pair<QEBQZElementH, QEBQZElementH>(left, right),
                  std::pair<QEBQZElementH, QEBQZElementH>(right_hole, left_hole)}) {
                const QEBQZConstraintH symmetry = relate(Symmetry, one, other, vertical());
                ASSERT_EQ(editor().Evaluate({}, 0, mode), S_OK);
                EXPECT_TRUE(is_at(left, -20, floor));
                // A half turn would satisfy the symmetry as well, but it would exchange left and
                // right and put the top 15 below the floor instead of above it.
                EXPECT_TRUE(is_at(top, 0, floor + 15));
                // Removed so that the next pair has to hold the set by itself.
                QEBQZElementH(symmetry).Erase();
            }
        }
}

TEST_F(host_sketch, lays_a_set_on_the_axes_by_a_corner_that_is_rounded_by_hand) {
    // An arc that is not quite tangent to the edge crosses it twice, almost in one place.
    for (const double lean : {0.0, 0.02, -0.05, 1.0}) {
        // The corner is no member, but the edge and both arcs pass through it.
        const QEBQZCartesianPointH corner = point(0, 0);
        const QEBQZLineBdH edge = line({0, 0}, {50, 0});
        // The circle about (lean, 10) through the origin meets the line of the edge at x = 0 and x
        // = 2 * lean, so a lean of 0.02 puts the second crossing at 0.04. The foot crosses it at 0
        // and 12.
        const QEBQZCircleBdH rounding = arc({lean, 10}, corner, point(10, 10)),
                             foot = arc({6, -8}, corner, point(-4, -8));
        rigid_set({edge, rounding, foot});
        relate(RelimitBegin, edge, corner);
        relate(Coincidence, edge, horizontal());
        relate(Coincidence, corner, vertical());
        EXPECT_EQ(solve(), S_OK) << lean;
        // The edge already lies on the axis with its start at the origin, so the solve should
        // leave it there. Settling on the other crossing would shift it along.
        EXPECT_TRUE(is_near(edge->GetEnd(), {50, 0})) << lean;
    }
}

/// A rail drawn by hand: its edges are not quite parallel.
class host_rail : public host_sketch {
protected:
    host_rail() {
        rail.Create(model);
        for (const QEBQZGeometryH &member : std::vector<QEBQZGeometryH>{lower, upper, hole})
            rail->AddGeometry(member);
    }

    // The lower edge falls by 0.01 and the upper rises by 0.03 over a length of 100, so the gap
    // between them grows from 19.96 to 20.
    const QEBQZLineBdH lower = line({0, 0.04}, {100, 0.03}), upper = line({0, 20}, {100, 20.03});
    const QEBQZCircleBdH hole = circle(20, 10, 4);
    QEBQZSetH rail;
};

TEST_F(host_rail, turns_without_sliding_along_its_edges) {
    relate(Parallelism, upper, horizontal());
    // Nothing fixes the rail lengthwise: it may slide along its edges, and the test expects the
    // solver not to make use of that.
    relate(Coincidence, lower, QEBQZAxisH(model->GetAbsoluteAxis())->GetOrigin());
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_near(hole->GetCenter(), {20, 10}, 0.1));
}

TEST_F(host_rail, does_not_go_where_its_edges_are_wide_enough_apart) {
    // The gap grows by 0.0004 per unit, so the edges, drawn on, are 20.5 apart only near x = 1350.
    // To fit, the rail would have to slide by about 1300.
    const QEBQZCartesianPointH above = point(50, 20.5);
    relate(Reference, above);
    relate(Coincidence, upper, above);
    relate(Coincidence, lower, horizontal());
    // The solver must report failure and leave the rail in place rather than accept that distant
    // fit.
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_TRUE(is_near(hole->GetCenter(), {20, 10}, 0.1));
}

} // namespace
} // namespace sketch_solver::testing_host
