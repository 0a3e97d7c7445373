# orva_instrument (<Name> <folder> [MAPS <folder> <files>...])
#
# Turns the readable files of an instrument (see tools/resources/MakeResources.cpp) into the library orva_<name> with its
# resources, behind the header <Name>Data.h: orva::<name>::preset and so on. MAPS: the sample maps are made by the build,
# in this folder; the instrument's folder has none.
function (orva_instrument name folder)
    cmake_parse_arguments (INSTRUMENT "" "" "MAPS" ${ARGN})
    list (POP_FRONT INSTRUMENT_MAPS maps)
    string (TOLOWER ${name} scope)
    set (target ${CMAKE_CURRENT_BINARY_DIR}/resources)
    file (MAKE_DIRECTORY ${target})

    foreach (resource preset.frame externalFiles.frame userPresets.frame images.pool audioFiles.pool sampleMaps.pool midiFiles.pool)
        get_filename_component (id ${resource} NAME_WE)
        list (APPEND outputs ${target}/${resource})
        list (APPEND entries ${id}=${target}/${resource})
    endforeach()

    file (GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/preset.xml ${folder}/scripts/* ${folder}/presets/*
          ${folder}/images/* ${folder}/audio/* ${folder}/maps/* ${folder}/midi/*)

    add_custom_command (OUTPUT ${outputs}
                        COMMAND make_resources ${folder} ${target} ${maps}
                        DEPENDS make_resources ${sources} ${INSTRUMENT_MAPS}
                        COMMENT "Making the resources of ${name}")

    orva_embedded_files (orva_${scope} ${name}Data ${entries})

    # Its scripts run once, and an error in them ends the build with its file, line and column. Sanitizers find nothing in them
    # that the tests don't, and would make each build slower.
    if (NOT ORVA_SANITIZE)
        add_custom_command (OUTPUT ${target}/scripts-run
                            COMMAND orva_script ${target}
                            COMMAND ${CMAKE_COMMAND} -E touch ${target}/scripts-run
                            DEPENDS ${outputs}
                            COMMENT "Running the scripts of ${name}")
        add_custom_target (${scope}_scripts ALL DEPENDS ${target}/scripts-run)
    else()
        add_custom_target (${scope}_scripts)
    endif()
endfunction()
