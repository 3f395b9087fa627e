# Writes the module definition file `output` of the DLL from the symbols of the objects that `object_list` names.
# With MinGW `dllexport` on a class would export its internal members too, so the lists decide instead.

cmake_minimum_required(VERSION 3.25)
include(${CMAKE_CURRENT_LIST_DIR}/exported_names.cmake)

# Brackets would hide the separators of a CMake list.
function(read_symbols result)
    execute_process(COMMAND ${nm} --defined-only --extern-only --no-sort ${ARGN} @${object_list}
        OUTPUT_VARIABLE table COMMAND_ERROR_IS_FATAL ANY)
    string(REGEX REPLACE "\\[abi:[a-z0-9]+\\]" "" table "${table}")
    string(REGEX MATCHALL "\n[0-9a-f]+ [A-Za-z] [^\n]+" ${result} "${table}")
    return(PROPAGATE ${result})
endfunction()

read_symbols(mangled)
read_symbols(demangled --demangle)

set(exports)
foreach(raw readable IN ZIP_LISTS mangled demangled)
    string(REGEX REPLACE "^\n[0-9a-f]+ . " "" readable "${readable}")
    # What is local to a function, such as a lambda, only begins with the function's name.
    if(raw MATCHES " __ZZ|_ZNK?St" OR NOT raw MATCHES " (.) _(.*)")
        continue()
    endif()
    set(export ${CMAKE_MATCH_2})
    if(NOT CMAKE_MATCH_1 STREQUAL "T")
        string(APPEND export " DATA")
    endif()
    look_up("${readable}")
    if(is_listed)
        list(APPEND exports "${export}")
    endif()
endforeach()

list(REMOVE_DUPLICATES exports)
list(JOIN exports "\n" lines)
file(WRITE ${output} "EXPORTS\n${lines}\n")
