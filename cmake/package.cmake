# What `cmake --install` puts in place, so that a host can say find_package(sketch_solver).

include(CMakePackageConfigHelpers)

target_sources(sketch_solver PUBLIC FILE_SET HEADERS BASE_DIRS ${PROJECT_SOURCE_DIR} FILES
    engine/base/vector2.h
    engine/base/callback_codes.h
    engine/base/callback_table.h
    engine/interface/dimension_system.h
    engine/base/enumeration_names.h
    engine/base/operation_codes.h
    engine/base/spline_codes.h
    engine/base/spline_data.h
    engine/base/status_codes.h
    engine/base/type_codes.h
    host/collections.h
    host/configuration.h
    host/curve_measures.h
    host/errors.h
    host/export.h
    host/geometry_factory.h
    host/math_values.h
    host/nurbs_forms.h
    host/plane_curves.h
    host/sketch_interfaces.h
    host/status_codes.h
    host/topology.h
    model/QEBQZArcBd.h
    model/QEBQZAxis.h
    model/QEBQZCCV.h
    model/QEBQZCCVBd.h
    model/QEBQZCartesianPoint.h
    model/QEBQZCircle.h
    model/QEBQZCircleBd.h
    model/QEBQZConic.h
    model/QEBQZConicBd.h
    model/QEBQZConicCurve.h
    model/QEBQZConicCurveBd.h
    model/QEBQZConnect.h
    model/QEBQZConnectBd.h
    model/QEBQZCurve.h
    model/QEBQZCurveBd.h
    model/QEBQZDatumCurveBd.h
    model/QEBQZElement.h
    model/QEBQZEllipse.h
    model/QEBQZEllipseBd.h
    model/QEBQZExternalCircle.h
    model/QEBQZExternalCurve.h
    model/QEBQZExternalLine.h
    model/QEBQZGeometry.h
    model/QEBQZGeometryFactory.h
    model/QEBQZHandles.h
    model/QEBQZHyperbola.h
    model/QEBQZHyperbolaBd.h
    model/QEBQZLine.h
    model/QEBQZLineBd.h
    model/QEBQZLink.h
    model/QEBQZMathBox.h
    model/QEBQZMathEquation.h
    model/QEBQZMathTransformation.h
    model/QEBQZMathVector.h
    model/QEBQZModel.h
    model/QEBQZNewtonFunction.h
    model/QEBQZObject.h
    model/QEBQZOffsetCurveBd.h
    model/QEBQZPCurve.h
    model/QEBQZPCurveBd.h
    model/QEBQZParabola.h
    model/QEBQZParabolaBd.h
    model/QEBQZPolyline.h
    model/QEBQZPolylineBd.h
    model/QEBQZProceduralCurveBd.h
    model/QEBQZSection.h
    model/QEBQZSet.h
    model/QEBQZSpline.h
    model/QEBQZSpline2.h
    model/QEBQZSpline2Bd.h
    model/QEBQZSplineBd.h
    model/QEBQZTolerance.h
    model/QEBQZType.h
    model/QEBQZWorkSet.h
    model/RegenerationPair.h
    model/analytic_intersections.h
    model/external_queries.h
    model/object_chain.h
    model/parent_slots.h
    solver/QEBQZConstraint.h
    solver/QEBQZConstraint2.h
    solver/QEBQZConstraintAnalysis.h
    solver/QEBQZConstraintFactory.h
    solver/QEBQZConstraintIterator.h
    solver/QEBQZDependence.h
    solver/QEBQZDimension.h
    solver/QEBQZDistance.h
    solver/QEBQZEditor.h
    solver/QEBQZLength.h
    solver/QEBQZMidPoint.h
    solver/QEBQZRadius.h
    solver/QEBQZReference.h
    solver/QEBQZRelimit.h
    solver/geometric_relations.h
    curveops/QEBQZTopoServices.h
    curveops/chamfer.h
    curveops/corner.h
    curveops/geometry_distance.h
    curveops/inside_test.h
    curveops/intersections.h
    curveops/projections.h)

set(package_destination ${CMAKE_INSTALL_LIBDIR}/cmake/sketch_solver)
install(TARGETS sketch_solver EXPORT sketch_solver FILE_SET HEADERS DESTINATION ${header_destination})
install(EXPORT sketch_solver
    NAMESPACE sketch_solver::
    FILE sketch_solver-targets.cmake
    DESTINATION ${package_destination})
write_basic_package_version_file(sketch_solver-config-version.cmake COMPATIBILITY SameMinorVersion)
install(FILES cmake/sketch_solver-config.cmake ${PROJECT_BINARY_DIR}/sketch_solver-config-version.cmake
    DESTINATION ${package_destination})
