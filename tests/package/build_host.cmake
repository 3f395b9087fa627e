# Installs the library, then builds and runs copies of two hosts that can see nothing but the installation.

set(work ${build_dir}/package_test)
file(REMOVE_RECURSE ${work})

function(run)
    execute_process(COMMAND ${ARGN} COMMAND_ERROR_IS_FATAL ANY)
endfunction()

function(build_host name source_dir)
    file(COPY ${source_dir}/ DESTINATION ${work}/source/${name})
    run(${CMAKE_COMMAND} -S ${work}/source/${name} -B ${work}/build/${name} -G ${generator}
        -D CMAKE_CXX_COMPILER=${compiler} -D CMAKE_TOOLCHAIN_FILE=${toolchain}
        -D CMAKE_PREFIX_PATH=${work}/prefix)
    run(${CMAKE_COMMAND} --build ${work}/build/${name})
endfunction()

function(expect_output program pattern)
    execute_process(COMMAND ${emulator} ${work}/build/${program}${suffix}
        OUTPUT_VARIABLE output COMMAND_ERROR_IS_FATAL ANY)
    if(NOT output MATCHES "${pattern}")
        message(FATAL_ERROR "${program} printed:\n${output}")
    endif()
endfunction()

run(${CMAKE_COMMAND} --install ${build_dir} --config ${config} --prefix ${work}/prefix)
set(ENV{WINEPATH} ${work}/prefix/bin)
unset(ENV{GRX_RESOLUTION})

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

build_host(examples ${examples_dir})
expect_output(examples/triangle "6\\.4, 4\\.8\\), G_WELL_DEFINED.*5\\.65, 4\\.13249\\), G_WELL_DEFINED")
expect_output(examples/rectangle "
solved   \\(0, 0\\) \\(100, 0\\) \\(100, 50\\) \\(0, 50\\), well defined
widened  \\(0, 0\\) \\(120, 0\\) \\(120, 50\\) \\(0, 50\\), well defined
$")
expect_output(examples/profile "
rounder  \\(0, 0\\) \\(75, 0\\) \\(100, 25\\) \\(100, 35\\) \\(85, 50\\) \\(0, 50\\), well defined
$")
expect_output(examples/slot "^\
solved   \\(50, 0\\), free to move
dragged  \\(40, 30\\), free to move
held     \\(30, 40\\), well defined
too much \\(30, 40\\), over-defined
$")
expect_output(examples/curves "
solved   oval 80 x 40; spline starts at 0 degrees, 5.0 from its seam; holes at -15, 15
dragged  oval 80 x 40; spline starts at 0 degrees, 5.0 from its seam; holes at -12, 18
undone   oval 80 x 40; spline starts at 0 degrees, 5.0 from its seam; holes at -15, 15
$")
expect_output(examples/proportions "^\
solved   40.0 x 30.0
.*
dragged  52.8 x 39.6
undone   40.0 x 30.0
$")

file(READ ${examples_dir}/../README.md readme)
file(READ ${examples_dir}/rectangle.cpp first_program)
string(REGEX REPLACE "^//[^#]*" "" first_program "${first_program}")
string(FIND "${readme}" "${first_program}" place)
if(place EQUAL -1)
    message(SEND_ERROR "The first program of README.md is not examples/rectangle.cpp")
endif()

build_host(plain_host ${CMAKE_CURRENT_LIST_DIR}/plain_host)
expect_output(plain_host/plain_host "^\
0: 0 0 100000 0 is 4, 100000 0 100000 50000 is 4, 100000 50000 0 50000 is 4, 0 50000 0 0 is 4,
0: 0 0 120000 0 is 4, 120000 0 120000 50000 is 4, 120000 50000 0 50000 is 4, 0 50000 0 0 is 4,
$")

expect_output(plain_host/careless_host "^caught\nopen\n$")
set(ENV{GRX_RESOLUTION} 0.1)
expect_output(plain_host/careless_host "^caught\nclosed\n$")
