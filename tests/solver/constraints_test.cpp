// The factory, and what each kind of constraint does of its own.

#include "model/QEBQZSet.h"
#include "tests/solver/host_sketch.h"

#include <limits>

namespace sketch_solver::testing_host {
namespace {

using factory = host_sketch;
using constraint = host_sketch;

TEST_F(factory, reuses_relations_repeats_dimensions_and_reports_only_what_is_new) {
    // Static, so that the callback reaches it without a capture; hence the reset on the next line,
    // for a test that runs more than once.
    static int reported;
    reported = 0;
    QEBQZModel::DeduceConstraintCallback = [](const QEBQZElementH &) { ++reported; };
    const auto lower = line({0, 0}, {5, 0}), upper = line({0, 2}, {5, 2});
    const auto ring = circle(0, 0, 7);

    EXPECT_EQ(relate(Parallelism, lower, upper), relate(Parallelism, upper, lower));
    EXPECT_EQ(relate(Symmetry, lower, upper, horizontal()), relate(Symmetry, upper, lower, horizontal()));
    EXPECT_EQ(relate(Reference, ring), relate(Reference, ring));
    // Three pairs of calls, but each second call returned the existing relation, whatever the
    // order of the two lines.
    EXPECT_EQ(reported, 3);
    EXPECT_NE(relate(Radius, ring), relate(Radius, ring));
    EXPECT_NE(relate(Distance, lower, upper), relate(Distance, lower, upper));
    // Dimensions are not shared: two radii and two distances add 4 to the 3 from above.
    EXPECT_EQ(reported, 7);
}

TEST_F(factory, creates_nothing_when_it_refuses) {
    QEBQZModelH other = QEBQZOpenModel(1500, 1500, nullptr);
    const auto bar = line({0, 0}, {5, 0});
    const auto alive = point(0, 0), erased = point(1, 1);
    erased.Erase();
    // Counted after all drawing and erasing, so that any difference at the end comes from a
    // refused creation.
    const std::size_t count = members_of(model).size();

    // The reasons to refuse, in turn: no element, a radius or a lone direction on a line, tangency
    // of two lines, an erased limit, a limit on an axis, two axes, an element with itself, an
    // infinite value, elements of another model, and no model.
    for (const QEBQZConstraintH &refused :
         {relate(Reference, {}), relate(Radius, bar), relate(Horizontal, bar),
          relate(Tangency, bar, vertical()), relate(RelimitEnd, bar, erased),
          relate(RelimitEnd, horizontal(), alive), relate(Perpendicularity, horizontal(), vertical()),
          relate(Coincidence, alive, alive), dimension(Length, std::numeric_limits<double>::infinity(), bar),
          QEBQZConstraintH(QEBQZConstraintFactory::Create(other, alive, {}, {}, Reference)),
          QEBQZConstraintH(QEBQZConstraintFactory::Create({}, alive, {}, {}, Reference))})
        EXPECT_TRUE(refused.IsNull());
    EXPECT_EQ(members_of(model).size(), count);
    QEBQZCloseModel(other);
}

TEST_F(factory, dimensions_without_a_value_leave_the_geometry_where_it_is) {
    // Functions and not finished constraints, because each case draws its own geometry in the
    // loop. All go into one model, so every solve also includes the cases before it.
    const std::function<QEBQZConstraintH()> cases[] = {
        [&] { return relate(Distance, point(1, 2), point(4, 6)); },
        [&] { return relate(Distance, point(1, 2), point(4, 6), vertical()); },
        [&] {
            return relate(Distance, point(1, 2), line({0, 5}, {3, 9}));
        },
        [&] { return relate(Distance, point(1, 2), circle(0, 0, 9)); },
        [&] { return relate(Distance, circle(0, 0, 2), circle(9, 3, 1)); },
        [&] { return relate(Distance, circle(0, 0, 9), circle(2, 3, 1)); },
        [&] { return relate(Distance, circle(0, 0, 2), point(9, 3), horizontal()); },
        [&] {
            // The line passes the centre at a distance of 3: it misses this circle of radius 2,
            // and cuts the circle of radius 7 in the next two cases.
            return relate(Distance, circle(0, 0, 2), line({0, 5}, {3, 9}));
        },
        [&] {
            return relate(Distance, circle(0, 0, 7), line({0, 5}, {3, 9}));
        },
        [&] {
            // The help parameter belongs to the circle, which comes second here, so that both
            // orders of line and circle are covered.
            double far_side = 0;
            return QEBQZConstraintFactory::Create(model, line({0, 5}, {3, 9}), circle(0, 0, 7), {}, Distance,
                                                  nullptr, nullptr, &far_side);
        },
        [&] {
            return relate(Angle, line({0, 0}, {1, 2}), line({0, 0}, {3, -1}));
        },
        [&] {
            return relate(Length, line({0, 0}, {3, 4}), horizontal());
        },
    };
    const auto all_data = [&] {
        std::vector<double> data;
        for (const QEBQZGeometryH geometry : members_of(model, QEBQZGeometry_Type)) {
            // Grows first and then writes into the new tail; the pointer must be taken after the
            // resize, which may move the buffer.
            data.resize(data.size() + geometry->GetSizeOfData());
            geometry->GetData(data.data() + data.size() - geometry->GetSizeOfData());
        }
        return data;
    };
    for (const auto &make : cases) {
        SCOPED_TRACE(&make - cases);
        const QEBQZConstraintH made = make();
        ASSERT_FALSE(made.IsNull());
        // Taken after the creation, so that the comparison shows what the solve alone has moved.
        const std::vector<double> before = all_data();
        ASSERT_EQ(solve(), S_OK);
        EXPECT_EQ(made->GetDiagnostic(), WellDefined);
        const std::vector<double> after = all_data();
        for (std::size_t i = 0; i < before.size(); ++i)
            EXPECT_NEAR(after[i], before[i], 1e-6);
    }
}

TEST_F(factory, keeps_the_given_value_of_a_directed_distance_to_a_curve) {
    const auto ring = circle(0, 0, 2);
    const auto beside = point(9, 3);
    relate(Reference, ring);
    double value = 10;
    QEBQZConstraintFactory::Create(model, ring, beside, horizontal(), Distance, &value);
    EXPECT_EQ(value, 10);
    ASSERT_EQ(solve(), S_OK);
    // Measured along the axis from the rightmost place of the circle: 2 + 10 = 12, and not the 9
    // that was drawn.
    EXPECT_NEAR(beside->GetPoint().GetX(), 12, 1e-6);
}

TEST_F(factory, moves_a_limit_to_another_point_and_the_length_with_it) {
    const auto start = point(0, 0), old_end = point(4, 0), new_end = point(7, 0);
    const auto bar = side(start, old_end);
    relate(Reference, start);
    dimension(Length, 4, bar);
    const auto on_bar = relate(Coincidence, new_end, bar);
    ASSERT_EQ(solve(), S_OK);

    // The line has an end already, so the factory hands back the existing relimitation with its
    // old point.
    EXPECT_EQ(relate(RelimitEnd, bar, new_end)->GetElem2(), old_end) << "only Relimit moves a limit";
    EXPECT_EQ(QEBQZConstraintFactory::Relimit(bar, new_end, RelimitEnd), old_end);
    EXPECT_TRUE(is_near(bar->GetEnd(), {7, 0}));
    // A limit lies on its line anyway, so the former coincidence of the new end would only say it
    // twice. The old end loses its role but is not erased.
    EXPECT_TRUE(on_bar.Erased());
    EXPECT_FALSE(old_end.Erased());
    ASSERT_EQ(solve(), S_OK);
    // The length of 4 now holds for the new end, which comes back from x = 7.
    EXPECT_NEAR(new_end->GetPoint().Norm(), 4, 1e-6);
}

TEST_F(constraint, angle_is_kept_within_one_turn) {
    const auto arm = line({0, 0}, {3, 1});
    const auto angle = relate(Angle, horizontal(), arm);
    // 5 pi loses two turns, and -pi / 2 gains one. The tiny negative value must become 0: with a
    // full turn added it would round to 2 pi, which is outside the range.
    for (const auto &[given, stored] :
         {std::pair{5 * QEBPI, QEBPI}, {-1e-20, 0.0}, {-QEBPIBY2, 3 * QEBPIBY2}}) {
        EXPECT_EQ(angle->SetValue(given), S_OK);
        EXPECT_NEAR(angle->GetValue(), stored, 1e-12);
    }
    ASSERT_EQ(solve(), S_OK);
    // The last value of the loop, three quarters of a turn from the horizontal axis, is the one
    // that gets solved.
    EXPECT_TRUE(is_near(arm->GetDirection(), {0, -1}));
}

TEST_F(constraint, that_starts_to_drive_imposes_what_it_measured) {
    const auto ring = circle(0, 0, 2);
    const auto radius = dimension(Radius, 9, ring);
    radius->SetCstMode(Measured);
    ASSERT_EQ(solve(), S_OK);
    // The measurement has replaced the given 9. When the constraint drives again it imposes this
    // 2, and so undoes the radius of 5 set below.
    EXPECT_EQ(radius->GetValue(), 2);
    radius->SetCstMode(Driving);
    ring->SetRadius(5, 1);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_NEAR(ring->GetRadius(), 2, 1e-9);
}

TEST_F(constraint, measured_between_two_lines_keeps_them_parallel) {
    const auto slanted = line({0, 2}, {5, 3});
    // The 99 is far from what is drawn, so a gap that stays below 4 proves that the value was not
    // imposed, while the direction was.
    const auto gap = dimension(Distance, 99, slanted, horizontal());
    gap->SetCstMode(Measured);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_near(slanted->GetDirection(), {1, 0}));
    EXPECT_LT(gap->GetValue(), 4);

    // With the slanted line fixed as well, the solve still succeeds, but the distance is reported
    // as not solved.
    relate(Reference, slanted);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_EQ(gap->GetDiagnostic(), NotSolved);
}

TEST_F(constraint, help_on_a_circle_chooses_the_side) {
    const auto ring = circle(0, 0, 2);
    const auto beside = point(9, 0);
    relate(Reference, ring);
    // The parameter pi is the place (-2, 0) on the circle. Counted from there, 10 leads to x = 8;
    // from the near side it would lead to 12.
    double value = 10, far_side = QEBPI;
    const QEBQZConstraintH distance =
        QEBQZConstraintFactory::Create(model, ring, beside, {}, Distance, &value, &far_side);
    ASSERT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_at(beside, 8, 0));
    double param = 0;
    EXPECT_EQ(distance->GetHelpParam(ring, param), S_OK);
    EXPECT_NEAR(param, QEBPI, 1e-9);
    EXPECT_EQ(distance->GetHelpParam(beside, param), S_FALSE);
}

TEST_F(constraint, reference_releases_only_what_it_fixed) {
    const auto plain = point(1, 1), protected_later = point(2, 2);
    const auto first = relate(Reference, plain), second = relate(Reference, protected_later);
    // The point is now fixed twice, by the reference and by its own protection; the second must
    // outlast the first.
    protected_later->SetProtection(PROTECTION_FIXED);
    const auto distance = dimension(Distance, 5, plain, protected_later);
    // Both points are fixed and only about 1.4 apart, so a distance of 5 cannot be met; the result
    // is left unchecked and the diagnostic tells.
    solve();
    EXPECT_EQ(distance->GetDiagnostic(), NotChanged);

    first.Erase();
    second.Erase();
    // Erasing the references has released only the plain point, which moves away to 5 from (2, 2).
    ASSERT_EQ(editor().Evaluate({plain}, 0, Standard), S_OK);
    EXPECT_NEAR(plain->GetPoint().DistanceTo({2, 2}), 5, 1e-6);
}

TEST_F(constraint, mid_point_has_one_companion_for_as_long_as_it_has_a_node) {
    const auto start = point(0, 0), end = point(8, 6), middle = point(1, 5);
    const auto bar = side(start, end);
    relate(Reference, start);
    relate(Reference, end);
    const auto tie = relate(MidPoint, bar, middle);
    const auto companions = [&] { return members_of(model, QEBQZEquidistantPoint_Type).size(); };
    // Three ways to take the tie out of the engine: closing the editor, removing the point, and
    // ceasing to drive. Each must take the companion along.
    const std::function<void()> ways_out[] = {[&] { open_editor.reset(); }, [&] { editor().Remove(middle); },
                                              [&] { tie->SetCstMode(Measured); }};
    for (const auto &take_out : ways_out) {
        // Brings the point back after the round before, and the solve must then make exactly one
        // new companion.
        editor().Add(middle);
        ASSERT_EQ(solve(), S_OK);
        EXPECT_TRUE(is_at(middle, 4, 3));
        EXPECT_EQ(tie->GetDiagnostic(), WellDefined);
        EXPECT_EQ(companions(), 1U);
        take_out();
        EXPECT_EQ(companions(), 0U);
    }

    // Kept, it outlives its line and loses its node from inside the engine.
    tie->SetCstMode(Driving);
    solve();
    tie->SetProtection(PROTECTION_KEPT);
    bar.Erase();
    EXPECT_EQ(companions(), 0U);
    EXPECT_EQ(solve(), S_OK);
}

TEST_F(constraint, mid_point_that_cannot_come_to_its_line_leaves_the_ends_alone) {
    const auto start = point(0, 0), end = point(8, 0), on_line = point(3, 0), off_line = point(3, 5);
    const auto bar = side(start, end);
    // The bar and both points move only together, so the point that is 5 above the line can never
    // come to it.
    rigid_set({bar, on_line, off_line});
    const auto halving = relate(MidPoint, bar, off_line);
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_EQ(halving->GetDiagnostic(), NotConsistent);
    EXPECT_TRUE(is_at(start, 0, 0) && is_at(end, 8, 0) && is_at(off_line, 3, 5));

    // The ends are no members, and can come to a point that is on the line.
    halving.Erase();
    // The ends can slide along the bar until their middle is at the point, although they were
    // drawn with their middle at x = 4 and the point at x = 3.
    relate(MidPoint, bar, on_line);
    EXPECT_EQ(solve(), S_OK);
    EXPECT_TRUE(is_near(on_line->GetPoint(), 0.5 * (start->GetPoint() + end->GetPoint())));
    EXPECT_NEAR(on_line->GetPoint().DistanceTo(off_line->GetPoint()), 5, 1e-6);
    // Now 1 off the line, this point is as unreachable as the other was.
    on_line->PutPoint({3, 1});
    EXPECT_EQ(solve(), S_FALSE);
}

TEST_F(constraint, mid_point_fails_when_the_host_erases_its_companion) {
    const auto bar = side(point(0, 0), point(8, 6));
    const auto tie = relate(MidPoint, bar, point(1, 5));
    ASSERT_EQ(solve(), S_OK);
    // The tie does not pass for solved without its companion, nor does the next solve quietly make
    // up for the loss.
    members_of(model, QEBQZEquidistantPoint_Type).front().Erase();
    EXPECT_EQ(solve(), S_FALSE);
    EXPECT_EQ(tie->GetDiagnostic(), NotConsistent);
}

TEST_F(constraint, erased_on_notice_of_its_creation_is_tied_to_nothing) {
    const auto bar = line({0, 0}, {8, 6});
    const auto start = point(0, 0), end = point(8, 6), middle = point(1, 5);
    // Swaps the callback for the length of the deed only and then puts the former one back, so
    // that later creations are reported as usual.
    const auto while_erasing_the_new = [](auto deed) {
        const auto former = std::exchange(
            QEBQZModel::CreateCallback, [](QEBQZEditor *, const QEBQZElementH &created) { created.Erase(); });
        deed();
        QEBQZModel::CreateCallback = former;
    };
    while_erasing_the_new([&] { EXPECT_TRUE(relate(RelimitBegin, bar, start).IsNull()); });
    // The line must not keep a trace of the relimitation that did not live.
    EXPECT_TRUE(QEBQZConstraintIterator::Find(bar, RelimitBegin).IsNull());

    // The same for the companion of a mid-point, which the solve creates.
    const auto tie = relate(MidPoint, limited(bar, start, end), middle);
    // Opened beforehand, so that only what the solve creates meets the erasing callback.
    editor();
    while_erasing_the_new([&] { EXPECT_EQ(solve(), S_FALSE); });
    EXPECT_EQ(tie->GetDiagnostic(), NotConsistent);
}

TEST_F(constraint, erased_relimitation_takes_its_curve_and_the_points_that_are_left_over) {
    const auto loose = point(0, 0), shared = point(4, 0), kept = point(4, 4);
    const auto first = side(loose, shared), second = side(shared, kept);
    kept->SetProtection(PROTECTION_KEPT);
    solve();
    // Without its end the first line goes, and with it the loose point that nothing else uses. The
    // shared point still limits the second line and stays until that line is erased; the kept
    // point stays even then.
    QEBQZConstraintIterator::Find(first, RelimitEnd).Erase();
    EXPECT_TRUE(first.Erased() && loose.Erased());
    EXPECT_FALSE(shared.Erased() || second.Erased());
    second.Erase();
    EXPECT_TRUE(shared.Erased());
    EXPECT_FALSE(kept.Erased());
}

} // namespace
} // namespace sketch_solver::testing_host
