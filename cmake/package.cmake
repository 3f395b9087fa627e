# What `cmake --install` puts in place, so that a host can say find_package(sketch_solver).

include(CMakePackageConfigHelpers)

target_sources(sketch_solver PUBLIC FILE_SET HEADERS BASE_DIRS ${PROJECT_SOURCE_DIR} FILES
    engine/graph/vector2.h
    engine/interface/callback_codes.h
    engine/interface/callback_table.h
    engine/interface/dimension_system.h
    engine/interface/enumeration_names.h
    engine/interface/operation_codes.h
    engine/interface/spline_codes.h
    engine/interface/status_codes.h
    engine/interface/type_codes.h
    host/export.h)

set(package_destination ${CMAKE_INSTALL_LIBDIR}/cmake/sketch_solver)
install(TARGETS sketch_solver EXPORT sketch_solver FILE_SET HEADERS DESTINATION ${header_destination})
install(EXPORT sketch_solver
    NAMESPACE sketch_solver::
    FILE sketch_solver-targets.cmake
    DESTINATION ${package_destination})
write_basic_package_version_file(sketch_solver-config-version.cmake COMPATIBILITY SameMinorVersion)
install(FILES cmake/sketch_solver-config.cmake ${PROJECT_BINARY_DIR}/sketch_solver-config-version.cmake
    DESTINATION ${package_destination})
