/*
 * Checks the life of elements: handles, links, erasure, notices to the host, time stamps and the
 * opening and closing of models. Small probe elements are put into a model and given names; the
 * callback then writes one string of names and event numbers, which shows both what was reported
 * and in what order. Callback and string are static and shared by the tests, so listen starts a
 * fresh record and TearDown removes the callback before it closes the model. The count of living
 * probes reveals elements that outlive their last handle.
 */
#include "host/geometry_factory.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZLink.h"
#include "model/QEBQZModel.h"
#include "model/environment_settings.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>
#include <random>
#include <string>

namespace {

using enum QEBQZEventType;

/// The least that makes an element. It counts how many there are.
class probe : public QEBQZElement {
public:
    explicit probe(const QEBQZObjectH &work_set) : QEBQZElement(work_set) { ++instances; }
    ~probe() override { --instances; }

    const QEBQZType &Type() const override { return type; }
    using QEBQZElement::ModifyAfter;

    static inline const QEBQZType type{"Probe", QEBQZElement_Type};
    // Counts the living objects, not the ones still in a model: an erased probe is counted until
    // its last handle lets go.
    static inline int instances = 0;
    char name = '?';
    // Lets one element keep another alive, for the case where a handle is assigned from inside the
    // object it points to.
    QEBQZElementH held;
};

using probe_handle = QEBQZHandle<probe>;

class object_model : public testing::Test {
protected:
    // The callback goes first, because closing the model reports erasures and the reaction may
    // refer to locals of a test body that has ended. Those locals have released their handles by
    // now, so a probe that is still counted has leaked.
    void TearDown() override {
        QEBQZModel::InterfaceCallback = nullptr;
        on_notice = nullptr;
        QEBQZCloseModel(model);
        EXPECT_EQ(probe::instances, 0);
    }

    probe_handle make(char name = '?') { return make_in(model, name); }
    // Elements without a host interface are not reported, so each probe gets one here. The work
    // set may be null, and then nothing but handles keeps the probe alive.
    probe_handle make_in(const QEBQZObjectH &work_set, char name = '?') {
        probe_handle element;
        element.Create(work_set);
        element->name = name;
        element->PutInterface(&host_object);
        return element;
    }

    /// From now on `notices` gets the name (M for a model) and the event of each element that is reported.
    static void listen(std::function<void(const QEBQZElementH &)> reaction = nullptr) {
        notices.clear();
        on_notice = std::move(reaction);
        // The lambda captures nothing and reaches its data through static members. The number
        // written is the event: 1 for a diagnostic, 2 for a modification, 8 for an erasure and 0
        // for a model at the end of a hold.
        QEBQZModel::InterfaceCallback = [](const QEBQZElementH &element) {
            notices += element->IsA(probe::type) ? probe_handle(element)->name : 'M';
            notices += std::to_string(static_cast<int>(element->GetEvent()));
            if (on_notice)
                on_notice(element);
        };
    }

    static int count_members(const QEBQZWorkSetH &work_set) {
        int count = 0;
        // Calling the iterator moves it to the next member and tells whether there is one.
        for (QEBQZWorkSetIterator members(work_set); members();)
            ++count;
        return count;
    }

    static inline std::string notices;
    static inline std::function<void(const QEBQZElementH &)> on_notice;
    // Declared before the model so that it is destroyed after it; probes and models are given its
    // address.
    QEBBaseUnknown host_object;
    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);
};

// Types and handles

TEST(type_records, are_related_by_identity_not_by_name) {
    EXPECT_TRUE(QEBQZCircleBd_Type.SubtypeOf(QEBQZConicBd_Type));
    EXPECT_TRUE(QEBQZRelimitEnd_Type.SubtypeOf(QEBQZElement_Type));
    // Similar names mean nothing here: a subtype is found through the parent records, and these
    // pairs are not in one line of descent.
    EXPECT_FALSE(QEBQZCircleBd_Type.SubtypeOf(QEBQZCircle_Type));
    EXPECT_FALSE(QEBQZDimension2_Type.SubtypeOf(QEBQZDimension_Type));
    EXPECT_FALSE(QEBQZLink_Type.SubtypeOf(QEBQZElement_Type));

    std::string name = "Line";
    const QEBQZType namesake(name.c_str(), QEBQZCurve_Type);
    // The record keeps its own copy of the name, so changing the string that it was made from has
    // no effect.
    name = "Gone";
    EXPECT_STREQ(namesake, QEBQZLine_Type);
    EXPECT_TRUE(namesake != QEBQZLine_Type);
    EXPECT_FALSE(namesake.SubtypeOf(QEBQZLine_Type));
}

TEST_F(object_model, an_erased_element_stays_until_its_last_handle_goes) {
    probe_handle first = make('a');
    QEBQZElementH second = first;
    // During the notice the element is on its way out but not yet erased, so the host can still
    // tell the two states apart.
    listen([](const QEBQZElementH &element) { EXPECT_TRUE(element.InErasure() && !element.Erased()); });
    first.Erase();
    // A second erasure through another handle does nothing, hence the single "a8".
    second.Erase();
    EXPECT_EQ(notices, "a8");
    EXPECT_TRUE(second.Erased() && !second.IsNull());

    first = NULL_handler;
    EXPECT_EQ(probe::instances, 1);
    // Moving hands the reference over without destroying the object in between.
    const QEBQZElementH moved = std::move(second);
    EXPECT_EQ(probe::instances, 1);
    // An empty handle counts as erased, but not as being in erasure.
    EXPECT_TRUE(first.Erased() && !first.InErasure());
}

TEST_F(object_model, a_handle_can_be_assigned_from_inside_its_own_object) {
    probe_handle outer = make_in(NULL_handler);
    outer->held = make_in(NULL_handler, 'i');
    QEBQZElementH handle = outer;
    // From here on handle alone keeps the outer probe alive, and inner refers to a member inside
    // that probe.
    outer = NULL_handler;
    const QEBQZElementH &inner = probe_handle(handle)->held;
    // Releasing the old object first would destroy inner before it is read. The assignment has to
    // take hold of the new object and only then let the old one go.
    handle = inner;
    EXPECT_EQ(probe_handle(handle)->name, 'i');
    EXPECT_EQ(probe::instances, 1);
}

TEST_F(object_model, handles_links_and_erasures_in_any_order_leak_nothing) {
    // The fixed seed repeats the same sequence of steps in each run.
    std::mt19937 random(1);
    std::vector<probe_handle> handles(12);
    const auto any = [&]() -> probe_handle & { return handles[random() % handles.size()]; };
    // Reactions erase elements and empty slots while the model is still working on them, and an
    // erasure made here can bring on further notices.
    listen([&](const QEBQZElementH &) {
        if (random() % 4 == 0)
            any().Erase();
        if (random() % 4 == 0)
            any() = NULL_handler;
    });
    for (int step = 0; step < 20000; ++step) {
        // This copy keeps the element alive through the step, even when a reaction empties the
        // slot that it came from.
        const probe_handle element = any();
        switch (random() % 10) {
        case 0:
        case 1:
            any() = make();
            break;
        case 2:
            any() = any();
            break;
        case 3:
            // Both calls may pick the same slot, so moving a handle onto itself is covered too.
            any() = std::move(any());
            break;
        case 4:
        case 5:
            // Either end may be null or erased, and both may be the same element.
            QEBQZLink::AddLink(any(), any());
            break;
        case 6:
            QEBQZLink::RemoveLink(any(), any());
            break;
        case 7:
            any().Erase();
            break;
        case 8:
            if (!element.IsNull())
                element->ModifyAfter();
            break;
        default:
            // One step in 200 on average gets here, so the model is replaced about a hundred times
            // while handles to its former elements live on.
            if (random() % 20 == 0) {
                QEBQZCloseModel(model);
                model = QEBQZOpenModel(1500, 1500, nullptr);
            }
        }
    }
    // The reaction would go on erasing and emptying slots at random while the model closes.
    on_notice = nullptr;
    QEBQZCloseModel(model);
    handles.clear();
    EXPECT_EQ(probe::instances, 0);
}

// Notices and stamps

TEST_F(object_model, a_modification_reaches_the_references_that_are_not_fixed) {
    const probe_handle owner = make('o'), free = make('a'), fixed = make('b'), unknown_to_host = make('c');
    fixed->SetProtection(PROTECTION_FIXED);
    unknown_to_host->PutInterface(nullptr);
    for (const probe_handle &reference : {free, fixed, unknown_to_host})
        QEBQZLink::AddLink(owner, reference);

    listen();
    owner->ModifyAfter();
    // The second identical diagnostic on the free element changes nothing and is not reported. The
    // fixed element refuses its diagnostic as it refused the modification.
    for (const probe_handle &element : {free, free, fixed})
        element->SetDiagnostic(QEB2DCstDiag::OverDefined);
    EXPECT_EQ(notices, "o2a2a1");
    EXPECT_EQ(fixed->GetDiagnostic(), QEB2DCstDiag::NotSolved);
    // Without a host interface not even the event is recorded on the element.
    EXPECT_EQ(unknown_to_host->GetEvent(), None);
}

TEST_F(object_model, a_notice_that_erases_a_link_does_not_silence_the_others) {
    const probe_handle owner = make('o'), a = make('a'), b = make('b'), c = make('c');
    for (const probe_handle &reference : {a, b, c})
        QEBQZLink::AddLink(owner, reference);
    listen([&](const QEBQZElementH &element) {
        // The check for Modified keeps the erasure of a, which is reported from inside this
        // reaction, from starting it again.
        if (element == a && element->GetEvent() == Modified) {
            QEBQZLink::RemoveLink(owner, a);
            QEBQZLink::RemoveLink(owner, b);
        }
    });
    owner->ModifyAfter();
    // Removing the links erases a and b, which nothing else needs. The walk over the links must
    // survive that: b gets no modification any more, but c still does.
    EXPECT_EQ(notices, "o2a2a8b8c2");
    on_notice = nullptr;
}

TEST_F(object_model, held_notices_merge_and_the_model_is_reported_once) {
    const probe_handle element = make('a');
    model->PutInterface(&host_object);
    listen();
    model->SetClientSynchrone(1); // ends no hold
    // Holds nest: 0 begins one and 1 ends one, so the first 1 after these two calls still leaves
    // notices held.
    model->SetClientSynchrone(0);
    model->SetClientSynchrone(0);
    element->SetDiagnostic(QEB2DCstDiag::WellDefined);
    element->ModifyAfter();
    element->SetDiagnostic(QEB2DCstDiag::NotChanged);
    model->SetClientSynchrone(1);
    EXPECT_EQ(notices, "");
    model->SetClientSynchrone(1);
    // The end of the outer hold reports the model once; the element's own notices are not sent
    // later.
    EXPECT_EQ(notices, "M0");
    // What happened during the hold is merged on the element, where the host can read it.
    // NotChanged takes nothing away from it.
    EXPECT_EQ(element->GetEvent(), DiagnosticAndModified);

    element->ResetEvent();
    element->ModifyAfter();
    EXPECT_EQ(notices, "M0a2");
}

TEST_F(object_model, the_callback_survives_holds_on_two_models) {
    QEBQZModelH other = QEBQZOpenModel(1500, 1500, nullptr);
    other->PutInterface(&host_object);
    const probe_handle element = make('a');
    listen();
    // The callback is shared by both models and stays null while either holds. Ending the hold on
    // the second model still reports that model, although the first one is held.
    model->SetClientSynchrone(0);
    other->SetClientSynchrone(0);
    other->SetClientSynchrone(1);
    EXPECT_EQ(notices, "M0");
    EXPECT_EQ(QEBQZModel::InterfaceCallback, nullptr);
    // This brings the callback back. The first model has no host interface here, so it adds no
    // notice of its own.
    model->SetClientSynchrone(1);

    other->SetClientSynchrone(0); // never ended
    // Closing a model ends the hold it still had; otherwise the callback would stay null and the
    // next notice would be lost.
    QEBQZCloseModel(other);
    element->ModifyAfter();
    EXPECT_EQ(notices, "M0a2");
}

TEST_F(object_model, a_modification_asks_every_enclosing_work_set_for_a_solve) {
    QEBQZWorkSetH inner;
    inner.Create(model);
    const probe_handle element = make_in(inner);
    EXPECT_EQ(element->GetModel(), model);
    // The inner set is stamped before the model, so its stamp is the smaller one.
    inner->SetUpToDate();
    model->SetUpToDate();
    const unsigned long solved_at = model->GetTimeStamp();
    // A model that is already up to date keeps its stamp.
    model->SetUpToDate();
    EXPECT_EQ(model->GetTimeStamp(), solved_at);
    EXPECT_GT(solved_at, inner->GetTimeStamp());

    element->ModifyAfter();
    EXPECT_GT(element->GetTimeStamp(), solved_at);
    // A stamp of 0 asks for a solve. The element itself gets a new stamp later than the last
    // solve.
    EXPECT_EQ(inner->GetTimeStamp(), 0U);
    EXPECT_EQ(model->GetTimeStamp(), 0U);
}

// Links and erasure

TEST_F(object_model, erasure_follows_the_links_but_spares_what_is_kept) {
    const probe_handle owner = make('o'), a = make('a'), kept = make('k'), b = make('b');
    kept->SetProtection(PROTECTION_KEPT);
    for (const probe_handle &reference : {a, kept, b})
        QEBQZLink::AddLink(owner, reference);
    // This closes a circle of links. Erasing b must not start on the owner again, which is already
    // in erasure.
    QEBQZLink::AddLink(b, owner);
    listen();
    owner.Erase();
    // References go before their owner, the last linked first.
    EXPECT_EQ(notices, "b8a8o8");
    // The model has six members of its own, and the kept probe is the seventh. Links are no
    // elements.
    EXPECT_EQ(count_members(model), 6 + 1);
}

TEST_F(object_model, the_first_of_several_links_to_one_element_is_found) {
    const probe_handle owner = make(), target = make(), other = make();
    // Keeps the target from being erased together with the last link to it.
    target->SetProtection(PROTECTION_KEPT);
    for (const probe_handle &reference : {other, target, other, other})
        QEBQZLink::AddLink(owner, reference);
    const QEBQZLinkH first = QEBQZLink::FindLink(owner, other);
    const QEBQZLinkH second = QEBQZLink::FindLink(owner, target);
    // The first and second links now both lead to the target, and the one that was added earlier
    // must be found.
    first->SetReference(target);
    EXPECT_EQ(QEBQZLink::FindLink(owner, target), first);
    first.Erase();
    EXPECT_EQ(QEBQZLink::FindLink(owner, target), second);
    second.Erase();
    EXPECT_TRUE(QEBQZLink::FindLink(owner, target).IsNull());
    // Links have a direction: the owner refers to the other element, not the reverse.
    EXPECT_TRUE(QEBQZLink::FindLink(other, owner).IsNull());
}

TEST_F(object_model, closing_erases_from_the_newest_to_the_oldest_whatever_is_kept) {
    // The temporary handles are gone at once; the model keeps these elements alive.
    for (const char name : {'a', 'b', 'c'})
        make(name)->SetProtection(PROTECTION_FIXED | PROTECTION_KEPT);
    listen();
    QEBQZCloseModel(model);
    EXPECT_EQ(notices, "c8b8a8");
    EXPECT_TRUE(model.IsNull());
}

TEST_F(object_model, the_model_can_be_closed_in_the_middle_of_an_erasure) {
    const probe_handle owner = make('o');
    QEBQZLink::AddLink(owner, make('r'));
    make('x');
    // The reaction runs at the notices of the nested erasure as well, so closing is asked for
    // again while it is under way.
    listen([&](const QEBQZElementH &) { QEBQZCloseModel(model); });
    owner.Erase();
    // The reference r is reported first and closes the model, which erases x. The owner, already
    // in erasure, is reported once, at the end.
    EXPECT_EQ(notices, "r8x8o8");
}

TEST_F(object_model, a_model_opened_while_the_last_one_closes_is_kept) {
    make('a');
    // The reaction puts a new model into the very handle that is being closed. Closing must not
    // empty that handle afterwards or erase the newcomer.
    listen([&](const QEBQZElementH &) { model = QEBQZOpenModel(1500, 1500, nullptr); });
    QEBQZCloseModel(model);
    EXPECT_FALSE(model.Erased());
}

TEST_F(object_model, nothing_joins_what_is_erased_or_no_work_set) {
    const probe_handle element = make();
    // A probe is no work set, so the new element ends up in none.
    EXPECT_TRUE(make_in(element)->GetWorkSet().IsNull());

    // Closing empties the handle it is given; this copy still reaches the erased model.
    const QEBQZModelH closed = model;
    QEBQZCloseModel(model);
    const probe_handle late = make_in(closed);
    // Neither end belongs to a living work set any more, so no link is made.
    QEBQZLink::AddLink(element, late);
    EXPECT_TRUE(late->GetModel().IsNull());
    EXPECT_EQ(count_members(closed), 0);
    EXPECT_FALSE(QEBQZLinkIterator(element)());

    QEBPlane *plane = nullptr;
    EXPECT_EQ(closed->GetGeoFactory(plane), nullptr);
    EXPECT_TRUE(closed->GetAbsoluteAxis().IsNull());
}

TEST_F(object_model, a_walk_sees_new_members_and_ends_at_an_erased_one) {
    make('a');
    QEBQZWorkSetIterator members(model);
    // Skips the members that the model has of its own and stops at the probe.
    ASSERT_TRUE(members.FindNext([](const QEBQZElementH &element) { return element->IsA(probe::type); }));
    EXPECT_FALSE(members());
    const probe_handle second = make('b');
    make('c');
    // The walk had reached its end, but it keeps its place and goes on with members that were
    // added since.
    ASSERT_TRUE(members());
    EXPECT_EQ(members.key(), second);
    second.Erase();
    // The current member has gone, and with it the way on, so c is not reached.
    EXPECT_FALSE(members());
}

// The model

TEST_F(object_model, a_new_plane_moves_the_hosts_plane_and_needs_no_solve) {
    const double origin[3] = {1, 2, 3}, u[3] = {0, 1, 0}, v[3] = {0, 0, 1};
    QEBPlane *plane = nullptr;
    ASSERT_NE(model->GetGeoFactory(plane), nullptr);

    EXPECT_EQ(model->SetPlaneData(origin, u, v), S_OK);
    // Moving the plane does not count as a solve either: the stamp stays at 0 until SetUpToDate.
    EXPECT_EQ(model->GetTimeStamp(), 0U);
    model->SetUpToDate();
    // Two equal axes span no plane. The refusal leaves the stamp alone and the host's plane where
    // it was.
    EXPECT_EQ(model->SetPlaneData(origin, u, u), E_FAIL);
    EXPECT_NE(model->GetTimeStamp(), 0U);
    // The first axis is y and the second z, so (10, 20) lies at (1, 2 + 10, 3 + 20).
    EXPECT_EQ(plane->GetMathPlane().EvalPoint({10, 20}).SquareDistanceTo({1, 12, 23}), 0.0);

    double stored[3][3];
    EXPECT_EQ(model->GetPlaneData(stored[0], stored[1], stored[2]), S_OK);
    // The numbers of the refused call are the ones read back: the second axis is now (0, 1, 0),
    // unlike that of the host's plane.
    EXPECT_EQ(stored[2][1], 1.0);
}

TEST_F(object_model, takes_the_resolution_of_the_hosts_document) {
    // The resolution is reached in steps: the sketch names its related object, that object its
    // geometry container, and the container is a factory with a resolution of 0.25. Where a step
    // fails, 0.001 is used.
    struct document : QEBBaseUnknown, QEBIGeometryOwner {
        QEBBaseUnknown_var GetGeometryContainer() override { return &factory; }
        QEBGeoFactory factory{0.25};
    } drawing;
    struct sketch : QEBBaseUnknown, QEBISpecObject {
        explicit sketch(QEBBaseUnknown *parent) : related(parent) {}
        QEBBaseUnknown_var GetRelatedObject() override { return related; }
        QEBBaseUnknown *related;
    } in_drawing(&drawing), in_nothing(nullptr), in_other(&host_object);

    const std::pair<QEBBaseUnknown *, double> cases[] = {{&in_drawing, 0.25},
                                                         {&in_nothing, 0.001},
                                                         {&in_other, 0.001},
                                                         {&host_object, 0.001},
                                                         {nullptr, 0.001}};
    for (const auto &[host, resolution] : cases) {
        QEBQZModelH opened = QEBQZOpenModel(1500, 1500, host);
        EXPECT_EQ(opened->GetTolResolutionGen2(), resolution);
        QEBQZCloseModel(opened);
    }
}

TEST(tolerance, old_sketches_have_coarser_angles) {
    // Version 1300 is the first of the finer ones. Version 0 counts as a new sketch, while
    // negative versions count as old.
    for (const auto &[version, angle] :
         {std::pair{0, 1e-8}, {1300, 1e-8}, {1299, 1e-6}, {1, 1e-6}, {-5, 1e-6}})
        EXPECT_DOUBLE_EQ(QEBQZTolerance::GetAngle(version), angle) << version;
}

#if !defined(_WIN32)
TEST(environment_settings, are_fixed_at_load) {
    // Taken before the variables change, to show that environment() keeps its values while read()
    // looks again.
    const bool at_load = sketch_solver::environment().check_relimitations;
    setenv("HUW_CHECK_RELIM", "", 1);
    setenv("HUW_NO_VRX_OLC", "", 1);
    const auto with_both = sketch_solver::environment_settings::read();
    EXPECT_EQ(sketch_solver::environment().check_relimitations, at_load);
    unsetenv("HUW_CHECK_RELIM");
    unsetenv("HUW_NO_VRX_OLC");
    const auto with_neither = sketch_solver::environment_settings::read();

    // The flags have opposite senses: check_relimitations is true while its variable is set,
    // no_vrx_olc while its variable is absent.
    EXPECT_TRUE(with_both.check_relimitations && !with_both.no_vrx_olc);
    EXPECT_TRUE(!with_neither.check_relimitations && with_neither.no_vrx_olc);
}
#endif

} // namespace
