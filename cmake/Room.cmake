# One library per folder under Source/.
#
#   room(Data USES Engine LINKS ZLIB::ZLIB)
#
# builds Source/Data/**/*.cpp into the library Data. The folder may include headers of itself and of the rooms
# named after USES (and of nothing that those use in turn); any other include stops the build with its file and line.
option(PRECOMPILE "Compile common headers once. Off, several work trees can share one ccache with its base_dir set." ON)

function(room name)
    cmake_parse_arguments(ROOM "" "" "USES;LINKS" ${ARGN})
    set(folder ${CMAKE_SOURCE_DIR}/Source/${name})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    file(GLOB_RECURSE headers CONFIGURE_DEPENDS ${folder}/*.h)

    # OBJECT code is linked whole, so that classes which only register themselves are never dropped.
    add_library(${name} OBJECT ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/Source)
    target_link_libraries(${name} PUBLIC ${ROOM_USES} ${ROOM_LINKS})
    if(EXISTS ${folder}/Precompiled.h AND PRECOMPILE)
        target_precompile_headers(${name} PRIVATE ${folder}/Precompiled.h)
    elseif(EXISTS ${folder}/Precompiled.h)
        target_compile_options(${name} PRIVATE "SHELL:-include ${name}/Precompiled.h")
    endif()

    set(reached ${ROOM_USES})
    foreach(used ${ROOM_USES})
        get_property(further GLOBAL PROPERTY ROOMS_OF_${used})
        list(APPEND reached ${further})
    endforeach()
    list(REMOVE_DUPLICATES reached)
    set_property(GLOBAL PROPERTY ROOMS_OF_${name} ${reached})

    set(stamp ${CMAKE_BINARY_DIR}/includes/${name}.ok)
    add_custom_command(
        OUTPUT ${stamp}
        COMMAND ${CMAKE_SOURCE_DIR}/cmake/check-includes ${CMAKE_SOURCE_DIR}/Source ${name} ${stamp} ${ROOM_USES}
        DEPENDS ${sources} ${headers} ${CMAKE_SOURCE_DIR}/cmake/check-includes
        COMMENT "Checking what ${name} includes"
        VERBATIM)
    add_custom_target(${name}Includes DEPENDS ${stamp})
    add_dependencies(${name} ${name}Includes)
endfunction()

# A program of its own files and of rooms, which are linked whole with all that they use.
#
#   program(play SOURCES main.cpp ROOMS Client)
function(program name)
    cmake_parse_arguments(PROGRAM "" "" "SOURCES;ROOMS;LINKS" ${ARGN})
    set(all ${PROGRAM_ROOMS})
    foreach(room ${PROGRAM_ROOMS})
        get_property(used GLOBAL PROPERTY ROOMS_OF_${room})
        list(APPEND all ${used})
    endforeach()
    list(REMOVE_DUPLICATES all)
    add_executable(${name} ${PROGRAM_SOURCES})
    target_link_libraries(${name} PRIVATE ${all} ${PROGRAM_LINKS})
endfunction()
