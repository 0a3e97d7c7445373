# The rooms of src/: one library each, named orva_<folder>, with the rooms that it may include.

# orva_sources (<variable> <folder> [<sub-folder to leave out>...]): all C++ files below a folder
function (orva_sources variable folder)
    file (GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.S)

    foreach (other ${ARGN})
        list (FILTER sources EXCLUDE REGEX "^${folder}/${other}/")
    endforeach()

    set (${variable} ${sources} PARENT_SCOPE)
endfunction()

# orva_room (<name> [INCLUDES <rooms>...] [WITHOUT <sub-folders that are rooms of their own>...] [LINKS <libraries>...])
# A room without sources yet is an INTERFACE library.
function (orva_room name)
    cmake_parse_arguments (ROOM "" "" "INCLUDES;WITHOUT;LINKS" ${ARGN})
    orva_sources (sources ${CMAKE_CURRENT_SOURCE_DIR} ${ROOM_WITHOUT})

    list (TRANSFORM ROOM_INCLUDES PREPEND orva_)
    set (below orva_juce ${ROOM_INCLUDES} ${ROOM_LINKS})


    if (sources)
        add_library (orva_${name} STATIC ${sources})
        target_link_libraries (orva_${name} PUBLIC ${below} PRIVATE orva_warnings)
        target_include_directories (orva_${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
        target_precompile_headers (orva_${name} REUSE_FROM orva_pch)

        # JUCE's headers cost seconds for each compiler run and our own files a fraction of one: compile several at once.
        set_target_properties (orva_${name} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE 6)
    else()
        add_library (orva_${name} INTERFACE)
        target_link_libraries (orva_${name} INTERFACE ${below})
        target_include_directories (orva_${name} INTERFACE ${CMAKE_SOURCE_DIR}/src)
    endif()
endfunction()

# orva_program (<name> <sources or folder> LINKS <libraries>...): a command-line program with our settings
function (orva_program name)
    cmake_parse_arguments (PROGRAM "" "" "LINKS" ${ARGN})
    add_executable (${name} ${PROGRAM_UNPARSED_ARGUMENTS})
    target_link_libraries (${name} PRIVATE ${PROGRAM_LINKS} orva_juce orva_warnings)
    target_include_directories (${name} PRIVATE ${CMAKE_SOURCE_DIR}/src)
    target_precompile_headers (${name} REUSE_FROM orva_pch)
endfunction()
