/*
 * Checks the topology services of the host: points and curves become vertices and wires in bodies,
 * and bodies are then intersected, measured and offset. The fixture gets its working data from the
 * services and gives it back at the end, while its helpers build bodies on one plane from a curve
 * shape or from a sketch geometry. The services return a status and write their results through
 * pointers or references, so both are checked. The last test makes a curve fail after its body is
 * built, and checks that the failing calls leave no output and no additional factory object.
 */
#include "tests/model/curve_zoo.h"

namespace sketch_solver::testing_host {
namespace {

using services = QEBQZTopoServices;

/// A line that raises the host's error once `*is_broken`, as do its copies.
class brittle_line : public QEBPLine {
public:
    // Copies share the pointer, so one flip of the flag breaks them all at once, also those that a
    // factory holds. The flag must outlive them.
    brittle_line(QEBSurParam start, QEBSurParam end, const bool *is_broken)
        : QEBPLine(start, end), is_broken_(is_broken) {}

    QEBCrvEvaluation EvalOnArc(int arc, double t) const override {
        host_require(!*is_broken_, "the curve is broken");
        return QEBPLine::EvalOnArc(arc, t);
    }
    // Keeps the copies brittle; a plain line in their place would go on evaluating after the flag
    // is set.
    std::unique_ptr<QEBPCurve> Clone() const override { return std::make_unique<brittle_line>(*this); }

private:
    const bool *is_broken_;
};

class topology_services : public curve_zoo {
protected:
    topology_services() { services::GetDummyTopData(configuration, data, &journal); }
    ~topology_services() override {
        // The fixture owns the three objects that GetDummyTopData handed out; the configuration is
        // given up by Release, not by delete.
        delete data;
        delete journal;
        configuration->Release();
    }

    // With a null `body` a new one is made; with an existing one the wire is added to it as a
    // further domain. The shape is copied into the factory first, so callers may pass a temporary.
    QEBBody *wire_of(const QEBPCurve &shape, QEBBody *body = nullptr) {
        const QEBTemporary<QEBPCurve> curve(factory().CreateCopy(plane(), shape));
        EXPECT_EQ(services::CreateWire(&factory(), data, curve.get(), curve->GetLimits(), 1, 0, &body), S_OK);
        return body;
    }
    QEBBody *segment(QEBSurParam start, QEBSurParam end, QEBBody *body = nullptr) {
        return wire_of(QEBPLine(start, end), body);
    }
    QEBBody *body_of(const QEBQZGeometryH &geometry) {
        QEBBody *body = nullptr;
        EXPECT_EQ(geometry->GetResultBody(plane(), body, 1), S_OK);
        return body;
    }
    static QEBQZMathPoint flat(QEBSurParam place) { return {place.u, place.v}; }

    QEBSoftwareConfiguration *configuration = nullptr;
    QEBTopData *data = nullptr;
    QEBVRXJournalList *journal = nullptr;
};

TEST_F(topology_services, vertices_and_wires_are_added_to_a_body) {
    QEBPoint *place = factory().CreatePointOnSurface(plane(), {1, 2});
    QEBBody *body = nullptr;
    QEBVertex *vertex = nullptr;
    ASSERT_EQ(services::CreateVertex(&factory(), nullptr, place, &body, QEBBodyFreezeOff, &vertex), S_OK);
    ASSERT_EQ(services::CreateVertex(&factory(), nullptr, place, &body), S_OK);
    EXPECT_EQ(services::CreateVertex(nullptr, nullptr, place, &body), E_INVALIDARG);
    EXPECT_TRUE(body->GetNumberOfDomains() == 2 && !body->IsFrozen() && vertex->GetMathPoint().y == 2);

    // The second curve runs from (4, 3) down to (4, 0). Taken backwards (-1) it continues the
    // first at (4, 0); taken forwards it starts 3 away and the wire is refused. Closing the wire
    // fails as well, since it ends at (4, 3) and not at (0, 0).
    QEBCurve *curves[] = {factory().CreatePLine(plane(), {0, 0}, {4, 0}),
                          factory().CreatePLine(plane(), {4, 3}, {4, 0})};
    const QEBCrvLimits limits[] = {{0, 4}, {0, 3}};
    const short following[] = {1, -1}, apart[] = {1, 1};
    const int objects = factory().GetNumberOfObjects();
    QEBWire *wire = nullptr;
    EXPECT_EQ(services::CreateWire(&factory(), data, 2, curves, limits, apart, 0, &body), E_FAIL);
    EXPECT_EQ(services::CreateWire(&factory(), data, 2, curves, limits, following, 1, &body), E_FAIL);
    EXPECT_EQ(services::CreateWire(&factory(), data, 0, curves, limits, following, 0, &body), E_INVALIDARG);
    ASSERT_EQ(services::CreateWire(&factory(), data, 2, curves, limits, following, 0, &body, QEBBodyFreezeOn,
                                   &wire),
              S_OK);
    // Two vertices and one wire make 3, so the refused calls have added no domain.
    EXPECT_TRUE(body->GetNumberOfDomains() == 3 && factory().GetNumberOfObjects() == objects);

    QEBListPtrQEBGeometry copies;
    QEBRawCollint orientations;
    EXPECT_EQ(
        services::GetPCurves(1500, &factory(), data, wire, factory().CreatePlane({}), copies, orientations),
        S_FALSE);
    ASSERT_EQ(services::GetPCurves(1500, &factory(), data, wire, plane(), copies, orientations), S_OK);
    EXPECT_TRUE(copies.Size() == 2 && orientations[2] == -1);

    const auto backwards = make<QEBQZCCVBd>();
    ASSERT_EQ(backwards->Create(wire, plane(), -1), S_OK);
    // Walked backwards, the wire spends 3 on the way down to (4, 0) and the other 2 of the 5 going
    // left, to (2, 0).
    EXPECT_TRUE(is_near(backwards->GetBegin(), {4, 3}) && is_near(backwards->PointAt(5), {2, 0}));
}

TEST_F(topology_services, bodies_meet_in_vertices_and_edges) {
    QEBBody *base = segment({0, 0}, {10, 0}), *common = nullptr;
    ASSERT_EQ(services::EvalIntersection(&factory(), base, segment({5, -5}, {5, 5}), &common), S_OK);
    ASSERT_EQ(common->GetCells().size(), 1U);
    EXPECT_TRUE(is_near(flat(dynamic_cast<QEBVertex &>(*common->GetCells()[0]).GetParam()), {5, 0}));

    // The overlap from 6 to 10 comes back as a single edge, with no separate vertices listed for
    // its ends.
    ASSERT_EQ(services::EvalIntersection(&factory(), base, segment({6, 0}, {16, 0}), &common), S_OK);
    ASSERT_EQ(common->GetCells().size(), 1U);
    const auto &edge = dynamic_cast<QEBEdge &>(*common->GetCells()[0]);
    EXPECT_TRUE(is_near(flat(edge.GetStart()), {6, 0}) && is_near(flat(edge.GetEnd()), {10, 0}));

    // Two edges end in the vertex that the line passes.
    ASSERT_EQ(services::EvalIntersection(&factory(), body_of(polyline({{2, 2}, {4, 0}, {6, 2}}, true)), base,
                                         &common),
              S_OK);
    EXPECT_EQ(common->GetCells().size(), 1U);
}

TEST_F(topology_services, the_nearest_domain_is_named_unless_two_are_as_near) {
    // The inner call builds its segment first, so the wire at height 9 is domain 1 and the one on
    // the axis is domain 2.
    QEBBody *wires = segment({0, 0}, {10, 0}, segment({0, 9}, {10, 9})), *tip = body_of(point(12, 0));
    double distance = 0;
    QEBPoint *on_wires = nullptr, *on_tip = nullptr;
    ASSERT_EQ(services::EvalDistance(&factory(), wires, tip, nullptr, distance, on_wires, on_tip), S_OK);
    EXPECT_TRUE(distance == 2 && is_near(flat(on_wires->GetParam()), {10, 0}) &&
                is_near(flat(on_tip->GetParam()), {12, 0}));

    int index = 0;
    QEBCell *cell = nullptr;
    QEBMathPoint nearest;
    ASSERT_EQ(services::GetNearestDomain(1500, &factory(), data, wires, tip, &index, &cell, nullptr,
                                         &distance, &nearest, nullptr),
              S_OK);
    EXPECT_TRUE(index == 2 && cell == wires->GetDomain(2)->GetCell(1) && nearest.x == 10);

    QEBBody *between = body_of(circle(5, 4.5, 1));
    // The circle lies 4.5 - 1 = 3.5 from both wires. Version 1300 names one of them all the same;
    // 1400 reports the tie and sets the index to 0, yet the distance is given in both.
    for (const int version : {1300, 1400}) {
        EXPECT_EQ(services::GetNearestDomain(version, &factory(), data, wires, between, &index, nullptr,
                                             nullptr, &distance, nullptr, nullptr),
                  version < 1400 ? S_OK : E_NEAREST_NOT_UNIQUE);
        EXPECT_EQ(index == 0, version == 1400);
        EXPECT_NEAR(distance, 3.5, 1e-9);
    }
}

TEST_F(topology_services, an_error_of_the_host_leaves_nothing_behind) {
    bool is_broken = false;
    QEBBody *brittle = wire_of(brittle_line({0, 0}, {10, 0}, &is_broken)), *sound = segment({5, -5}, {5, 5}),
            *skin = nullptr, *result = nullptr;
    ASSERT_EQ(services::CreateSkin(nullptr, data, plane(), &skin), S_OK);
    EXPECT_EQ(services::Offset(&factory(), data, brittle, skin, 0, 1, &result), E_INVALIDARG);
    EXPECT_EQ(services::Offset(&factory(), nullptr, brittle, skin, CORNER_SHARP, 1, &result), E_INVALIDARG);
    ASSERT_EQ(services::Offset(&factory(), data, brittle, skin, CORNER_SHARP, 0, &result), S_OK);

    // Set only after the bodies exist, so that the error strikes inside the services and not while
    // the test is being prepared.
    is_broken = true;
    const int objects = factory().GetNumberOfObjects();
    double distance = -1;
    QEBPoint *point = nullptr;
    auto *wire = static_cast<QEBWire *>(brittle->GetDomain(1));
    EXPECT_EQ(services::Offset(&factory(), data, brittle, skin, CORNER_SHARP, 1, &result), E_FAIL);
    EXPECT_EQ(services::EvalIntersection(&factory(), sound, brittle, &result), E_FAIL);
    EXPECT_EQ(services::CreateWire(&factory(), data, wire->GetEdge(1)->GetCurve(), {0, 1}, 1, 1, &result),
              E_FAIL);
    EXPECT_EQ(services::EvalDistance(&factory(), sound, brittle, nullptr, distance, point, point), E_FAIL);
    EXPECT_EQ(services::GetNearestDomain(1500, &factory(), data, sound, brittle, nullptr, nullptr, nullptr,
                                         nullptr, nullptr, nullptr),
              E_FAIL);
    EXPECT_EQ(make<QEBQZCCVBd>()->Create(wire, plane()), E_INVALIDARG);
    EXPECT_TRUE(!result && !point && distance == -1);
    // A service may have put objects into the factory before the error struck; an equal count
    // shows that none of them stayed.
    EXPECT_EQ(factory().GetNumberOfObjects(), objects);
}

} // namespace
} // namespace sketch_solver::testing_host
