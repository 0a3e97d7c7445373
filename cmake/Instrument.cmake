# orva_instrument (<Name> <folder>)
#
# Turns the readable files of an instrument (see tools/resources/MakeResources.cpp) into the library orva_<name> with its
# resources, behind the header <Name>Data.h: orva::<name>::preset and so on.
function (orva_instrument name folder)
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
                        COMMAND make_resources ${folder} ${target}
                        DEPENDS make_resources ${sources}
                        COMMENT "Making the resources of ${name}")

    orva_embedded_files (orva_${scope} ${name}Data ${entries})
endfunction()
