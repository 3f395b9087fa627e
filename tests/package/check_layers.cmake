# Holds the includes to the five layers that README.md describes: a file includes nothing from a higher one.

cmake_minimum_required(VERSION 3.25)
cmake_path(SET root NORMALIZE ${CMAKE_CURRENT_LIST_DIR}/../..)

function(layer_of path result)
    if(path MATCHES "^(host|engine/base)/")
        set(${result} 1 PARENT_SCOPE)
    elseif(path MATCHES "^engine/(curves|nodes/shapes|placement/(geometry|sides|cases)|numeric/linear)/"
           OR path STREQUAL "engine/graph/values/dimension_value_access.h")
        set(${result} 2 PARENT_SCOPE)
    elseif(path MATCHES "^engine/(graph|nodes|placement|numeric)/")
        set(${result} 3 PARENT_SCOPE)
    elseif(path MATCHES "^engine/")
        set(${result} 4 PARENT_SCOPE)
    else()
        set(${result} 5 PARENT_SCOPE)
    endif()
endfunction()

file(GLOB_RECURSE files RELATIVE ${root} ${root}/engine/* ${root}/host/* ${root}/model/* ${root}/solver/*
    ${root}/curveops/*)
list(FILTER files INCLUDE REGEX "\\.(h|cpp)$")
foreach(file IN LISTS files)
    layer_of(${file} own)
    file(STRINGS ${root}/${file} includes REGEX "^#include \"")
    list(TRANSFORM includes REPLACE "^#include \"([^\"]*)\".*" "\\1")
    foreach(included IN LISTS includes)
        layer_of(${included} other)
        if(other GREATER own OR (own EQUAL 5 AND other MATCHES "[234]"
                                 AND NOT included STREQUAL "engine/interface/dimension_system.h"))
            message(SEND_ERROR "${file} (layer ${own}) includes ${included} (layer ${other})")
        endif()
    endforeach()
endforeach()
