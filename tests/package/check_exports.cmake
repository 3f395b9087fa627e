# Compares what the shared `library` exports with the lists of exported names. Hosts link against these: none
# may go missing or change a letter, and none may slip out unlisted.

cmake_minimum_required(VERSION 3.25)
include(${CMAKE_CURRENT_LIST_DIR}/../../cmake/exported_names.cmake)

if(library MATCHES "\\.dll$")
    string(REGEX REPLACE "nm$" "c++filt" demangler ${nm})
    execute_process(COMMAND ${objdump} -p ${library} COMMAND ${demangler} --no-strip-underscore
        OUTPUT_VARIABLE table COMMAND_ERROR_IS_FATAL ANY)
    string(REGEX REPLACE ".*Name Pointer\\] Table\n" "" table "${table}")
    string(REGEX REPLACE "\n\n.*" "" table "${table}")
    string(REGEX REPLACE "\t\\[ *[0-9]+\\] " "" table "${table}")
    string(REGEX MATCHALL "[^\n]+" symbols "${table}")
else()
    execute_process(COMMAND ${nm} -DC --defined-only ${library} OUTPUT_VARIABLE table COMMAND_ERROR_IS_FATAL ANY)
    string(REGEX MATCHALL "[^\n]+" symbols "${table}")
    list(TRANSFORM symbols REPLACE "^[0-9a-f]+ . " "")
    # What the linker and the standard library's templates put into every shared library.
    list(FILTER symbols EXCLUDE REGEX "^_|^decltype |^operator (new|delete)|^[^(]*(std|__gnu_cxx)::")
endif()

set(found)
set(unlisted)
foreach(symbol IN LISTS symbols)
    look_up("${symbol}")
    if(NOT is_listed)
        list(APPEND unlisted "${symbol}")
    endif()
    list(APPEND found ${entries})
endforeach()

set(missing ${listed})
list(REMOVE_ITEM missing ${found})
list(REMOVE_DUPLICATES unlisted)

function(complain heading names)
    if(NOT names STREQUAL "")
        list(JOIN names "\n  " lines)
        message(SEND_ERROR "${heading}:\n  ${lines}")
    endif()
endfunction()

complain("Listed, but not exported" "${missing}")
complain("Exported, but not listed" "${unlisted}")
