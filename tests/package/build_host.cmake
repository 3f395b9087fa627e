# Installs the library, then builds and runs a copy of the examples that can see nothing but the installation.

set(work ${build_dir}/package_test)
file(REMOVE_RECURSE ${work})
file(COPY ${examples_dir}/ DESTINATION ${work}/host)

function(run)
    execute_process(COMMAND ${ARGN} COMMAND_ERROR_IS_FATAL ANY)
endfunction()

function(expect_output program pattern)
    execute_process(COMMAND ${work}/build/${program} OUTPUT_VARIABLE output COMMAND_ERROR_IS_FATAL ANY)
    if(NOT output MATCHES "${pattern}")
        message(FATAL_ERROR "${program} printed:\n${output}")
    endif()
endfunction()

run(${CMAKE_COMMAND} --install ${build_dir} --config ${config} --prefix ${work}/prefix)

# An installed header may include only installed ones, whether or not an example uses it.
file(GLOB_RECURSE export_header ${work}/prefix/*/export.h)
cmake_path(GET export_header PARENT_PATH host_folder)
cmake_path(GET host_folder PARENT_PATH include_root)
file(GLOB_RECURSE headers ${include_root}/*.h)
foreach(header IN LISTS headers)
    file(STRINGS ${header} includes REGEX "^#include \"")
    list(TRANSFORM includes REPLACE "^#include \"([^\"]+)\".*" "\\1")
    foreach(included IN LISTS includes)
        if(NOT EXISTS ${include_root}/${included})
            message(SEND_ERROR "${header} includes ${included}, which is not installed")
        endif()
    endforeach()
endforeach()

run(${CMAKE_COMMAND} -S ${work}/host -B ${work}/build -G ${generator}
    -D CMAKE_CXX_COMPILER=${compiler} -D CMAKE_PREFIX_PATH=${work}/prefix)
run(${CMAKE_COMMAND} --build ${work}/build)

expect_output(triangle "6\\.4, 4\\.8\\), G_WELL_DEFINED.*5\\.65, 4\\.13249\\), G_WELL_DEFINED")
