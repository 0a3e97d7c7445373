# orva_embedded_files (<target> <header without .h> <identifier>=<file>...)
#
# A static library that holds the files' bytes. Its header has one constant for each file, in the namespace
# orva::<target without "orva_">, and `all`, the list. Files may be outputs of custom commands of the same folder.
function (orva_embedded_files target header)
    string (REGEX REPLACE "^orva_" "" scope ${target})
    set (folder ${CMAKE_CURRENT_BINARY_DIR}/embedded)
    set (declarations "")
    set (definitions "")
    set (files "")

    foreach (entry ${ARGN})
        string (REGEX MATCH "^([A-Za-z0-9_]+)=(.+)$" matched ${entry})
        string (APPEND declarations "extern const EmbeddedFile ${CMAKE_MATCH_1} asm (\"orva_${scope}_${CMAKE_MATCH_1}\");\n")
        string (APPEND definitions "    embed ${CMAKE_MATCH_1}, \"${CMAKE_MATCH_2}\"\n")
        list (APPEND files ${CMAKE_MATCH_2})
    endforeach()

    configure_file (${CMAKE_SOURCE_DIR}/cmake/EmbeddedFiles.h.in ${folder}/${header}.h @ONLY)
    configure_file (${CMAKE_SOURCE_DIR}/cmake/EmbeddedFiles.S.in ${folder}/${header}.S @ONLY)
    set_source_files_properties (${folder}/${header}.S PROPERTIES OBJECT_DEPENDS "${files}")

    add_library (${target} STATIC ${folder}/${header}.S)
    target_include_directories (${target} PUBLIC ${folder} ${CMAKE_SOURCE_DIR}/src)
endfunction()
