# Reads the lists of the names that the shared library exports, for scripts that match symbols against them.
#
# Each line of a list is a comment or one qualified name, without arguments, so that overloads count once.
# `Class::*` stands for whatever a class exports. The virtual table and the type information of a class come
# with its members. A listed member must be defined out of line, since inline ones are hidden; one that is not
# listed must be inline or marked SKETCH_SOLVER_INTERNAL.

file(GLOB name_lists ${CMAKE_CURRENT_LIST_DIR}/exported_names/*.txt)
set(listed)
foreach(name_list IN LISTS name_lists)
    file(STRINGS ${name_list} names REGEX "^[^#]")
    list(APPEND listed ${names})
endforeach()
list(TRANSFORM listed REPLACE "::[^:]+$" "" OUTPUT_VARIABLE listed_classes)

# Sets `entries` to the lines of a list that would cover the demangled `symbol`, and `is_listed`.
function(look_up symbol)
    string(REGEX REPLACE "^(non-)?virtual thunk to " "" symbol "${symbol}")
    if(symbol MATCHES "^(vtable|VTT|typeinfo|typeinfo name) for (.*)")
        set(entries "${CMAKE_MATCH_2}::*")
        list(FIND listed_classes "${CMAKE_MATCH_2}" at)
    else()
        string(REGEX MATCH "^([^(]*operator\\(\\)|[^(]*)" name "${symbol}")
        string(REGEX REPLACE "\\[abi:[a-z0-9]+\\]" "" name "${name}")
        string(REGEX REPLACE "::[^:]+$" "::*" whole_class "${name}")
        set(entries "${name}" "${whole_class}")
        list(FIND listed "${name}" at)
        if(at EQUAL -1)
            list(FIND listed "${whole_class}" at)
        endif()
    endif()
    string(COMPARE NOTEQUAL ${at} -1 is_listed)
    return(PROPAGATE entries is_listed)
endfunction()
