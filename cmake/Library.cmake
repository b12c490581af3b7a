# One library per folder under Source/.
#
#   library(Data USES Engine LINKS ZLIB::ZLIB CHECK cmake/check-data)
#
# builds Source/Data/**/*.cpp into the library Data. The folder may include headers of itself and of the libraries
# named after USES (but not of their dependencies); any other include stops the build with its file and line.
# CHECK names a further script that checks the folder.
option(PRECOMPILE "Compile common headers once. Off, several work trees can share one ccache with its base_dir set." ON)

function(library name)
    cmake_parse_arguments(LIBRARY "" "CHECK" "USES;LINKS" ${ARGN})
    set(folder ${CMAKE_SOURCE_DIR}/Source/${name})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${folder}/*.h)

    # OBJECT code is linked whole, so that classes which only register themselves are never dropped.
    add_library(${name} OBJECT ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/Source)
    target_link_libraries(${name} PUBLIC ${LIBRARY_USES} ${LIBRARY_LINKS})
    if(EXISTS ${folder}/Precompiled.h AND PRECOMPILE)
        target_precompile_headers(${name} PRIVATE ${folder}/Precompiled.h)
    elseif(EXISTS ${folder}/Precompiled.h)
        target_compile_options(${name} PRIVATE "SHELL:-include ${name}/Precompiled.h")
    endif()

    set(reached ${LIBRARY_USES})
    foreach(used ${LIBRARY_USES})
        get_property(further GLOBAL PROPERTY DEPENDENCIES_OF_${used})
        list(APPEND reached ${further})
    endforeach()
    list(REMOVE_DUPLICATES reached)
    set_property(GLOBAL PROPERTY DEPENDENCIES_OF_${name} ${reached})

    set(stamp ${CMAKE_BINARY_DIR}/includes/${name}.ok)
    if(LIBRARY_CHECK)
        set(check COMMAND ${CMAKE_SOURCE_DIR}/${LIBRARY_CHECK} ${folder})
    endif()
    add_custom_command(
        OUTPUT ${stamp}
        ${check}
        COMMAND ${CMAKE_SOURCE_DIR}/cmake/check-includes ${CMAKE_SOURCE_DIR}/Source ${name} ${stamp} ${LIBRARY_USES}
        DEPENDS ${sources} ${headers} ${CMAKE_SOURCE_DIR}/cmake/check-includes ${LIBRARY_CHECK}
        COMMENT "Checking what ${name} includes"
        VERBATIM)
    add_custom_target(${name}Includes DEPENDS ${stamp})
    add_dependencies(${name} ${name}Includes)
endfunction()

# Builds an executable. The named libraries and their dependencies are linked whole.
#
#   program(play SOURCES main.cpp LIBRARIES Client)
function(program name)
    cmake_parse_arguments(PROGRAM "" "" "SOURCES;LIBRARIES;LINKS" ${ARGN})
    set(all ${PROGRAM_LIBRARIES})
    foreach(library ${PROGRAM_LIBRARIES})
        get_property(used GLOBAL PROPERTY DEPENDENCIES_OF_${library})
        list(APPEND all ${used})
    endforeach()
    list(REMOVE_DUPLICATES all)
    add_executable(${name} ${PROGRAM_SOURCES})
    target_link_libraries(${name} PRIVATE ${all} ${PROGRAM_LINKS})
endfunction()
