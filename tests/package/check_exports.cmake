# Compares what the shared `library` exports, as `nm` shows it, with the lists in exported_names/. Hosts link
# against these names: none may go missing or change a letter, and none may slip out unlisted.
#
# Each line of a list is a comment or one qualified name, without arguments, so that overloads count once.
# `Class::*` stands for whatever a class exports. The virtual table and the type information of a class come
# with its members. A listed member must be defined out of line, since inline ones are hidden; one that is not
# listed must be inline or marked SKETCH_SOLVER_INTERNAL.

cmake_minimum_required(VERSION 3.25)

file(GLOB name_lists ${CMAKE_CURRENT_LIST_DIR}/exported_names/*.txt)
set(listed)
foreach(name_list IN LISTS name_lists)
    file(STRINGS ${name_list} names REGEX "^[^#]")
    list(APPEND listed ${names})
endforeach()
list(TRANSFORM listed REPLACE "::[^:]+$" "" OUTPUT_VARIABLE listed_classes)

execute_process(COMMAND ${nm} -DC --defined-only ${library} OUTPUT_VARIABLE table COMMAND_ERROR_IS_FATAL ANY)
string(REGEX MATCHALL "[^\n]+" symbols "${table}")
list(TRANSFORM symbols REPLACE "^[0-9a-f]+ . " "")
# What the linker and the standard library's templates put into every shared library.
list(FILTER symbols EXCLUDE REGEX "^_|^decltype |^operator (new|delete)|^[^(]*(std|__gnu_cxx)::")

set(found)
set(unlisted)
foreach(symbol IN LISTS symbols)
    if(symbol MATCHES "^(vtable|typeinfo|typeinfo name) for (.*)")
        if(NOT CMAKE_MATCH_2 IN_LIST listed_classes)
            list(APPEND unlisted "${symbol}")
        endif()
        list(APPEND found "${CMAKE_MATCH_2}::*")
        continue()
    endif()

    string(REGEX MATCH "^([^(]*operator\\(\\)|[^(]*)" name "${symbol}")
    string(REGEX REPLACE "\\[abi:[a-z0-9]+\\]" "" name "${name}")
    string(REGEX REPLACE "::[^:]+$" "::*" whole_class "${name}")
    if(NOT name IN_LIST listed AND NOT whole_class IN_LIST listed)
        list(APPEND unlisted "${name}")
    endif()
    list(APPEND found "${name}" "${whole_class}")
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
