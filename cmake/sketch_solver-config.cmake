include(${CMAKE_CURRENT_LIST_DIR}/sketch_solver-targets.cmake)

# The library answers to the same two names as inside its own tree.
if(NOT TARGET sketch_solver)
    add_library(sketch_solver ALIAS sketch_solver::sketch_solver)
endif()
