# JUCE is compiled once, into one static library that every room links.

find_package (JUCE CONFIG REQUIRED)
find_package (PkgConfig REQUIRED)
pkg_check_modules (ORVA_CODECS REQUIRED IMPORTED_TARGET flac vorbis vorbisenc vorbisfile ogg libpng libjpeg)

set (ORVA_JUCE_MODULES
    juce_audio_basics juce_audio_devices juce_audio_formats juce_audio_processors juce_audio_utils
    juce_core juce_cryptography juce_data_structures juce_dsp juce_events
    juce_graphics juce_gui_basics juce_gui_extra)

set (ORVA_JUCE_DEFINITIONS
    JUCE_MODAL_LOOPS_PERMITTED=1        # tests pump messages with it; the product never runs a modal loop
    JUCE_VST3_CAN_REPLACE_VST2=0
    JUCE_WEB_BROWSER=0
    JUCE_STRICT_REFCOUNTEDPOINTER=1
    JUCE_USE_CURL=1
    JUCE_LOAD_CURL_SYMBOLS_LAZILY=1
    JUCE_REPORT_APP_USAGE=0
    JUCE_DISPLAY_SPLASH_SCREEN=0
    JUCE_SILENCE_XCODE_15_LINKER_WARNING=1
    _FILE_OFFSET_BITS=64)

# A host may have set the language of its user for the whole process: JUCE then wrote "0,5" into presets, and read 0 from them. The corrected
# text/juce_String.cpp lies beside a copy of juce_core.cpp, which finds all else where it is installed.
block()
    get_target_property (modules juce::juce_core INTERFACE_JUCE_MODULE_PATH)
    set (installed ${modules}/juce_core)
    set (corrected ${CMAKE_BINARY_DIR}/juce)
    set_property (DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${installed}/text/juce_String.cpp)

    file (READ ${installed}/text/juce_String.cpp text)
    string (REPLACE "std::ostream o (this);" "std::ostream o (this); o.imbue (std::locale::classic());" text "${text}")
    file (CONFIGURE OUTPUT ${corrected}/text/juce_String.cpp CONTENT "${text}" @ONLY)
    configure_file (${installed}/juce_core.cpp ${corrected}/juce_core.cpp COPYONLY)

    get_target_property (sources juce_core INTERFACE_SOURCES)
    list (TRANSFORM sources REPLACE ".*/juce_core.cpp$" ${corrected}/juce_core.cpp)
    set_target_properties (juce_core PROPERTIES INTERFACE_SOURCES "${sources}")
    set_source_files_properties (${corrected}/juce_core.cpp PROPERTIES INCLUDE_DIRECTORIES ${installed}
                                 COMPILE_OPTIONS "-include;${CMAKE_SOURCE_DIR}/cmake/juce/SmallLetters.h")
endblock()

add_library (orva_juce STATIC ${CMAKE_SOURCE_DIR}/cmake/juce/Juce.cpp)

foreach (module ${ORVA_JUCE_MODULES})
    target_link_libraries (orva_juce PRIVATE juce::${module})
endforeach()

target_compile_options (orva_juce PRIVATE ${ORVA_COUNT_COVERAGE})

target_compile_definitions (orva_juce
    PRIVATE ${ORVA_JUCE_DEFINITIONS}
    INTERFACE $<TARGET_PROPERTY:orva_juce,COMPILE_DEFINITIONS>)

target_include_directories (orva_juce
    PRIVATE ${CMAKE_SOURCE_DIR}/cmake/juce
    INTERFACE $<TARGET_PROPERTY:orva_juce,INCLUDE_DIRECTORIES>)

# The distribution's JUCE uses the system's codecs and does not name them.
target_link_libraries (orva_juce PUBLIC PkgConfig::ORVA_CODECS)

# The precompiled header, which every target reuses
add_library (orva_pch OBJECT ${CMAKE_SOURCE_DIR}/cmake/juce/Juce.cpp)
target_link_libraries (orva_pch PRIVATE orva_juce orva_warnings)
target_precompile_headers (orva_pch PRIVATE <Juce.h>)

# The wrapper that makes a VST3 plug-in, as the distribution has it, with our corrections. Where it looks different, they are left out.
block()
    get_target_property (modules juce::juce_audio_plugin_client INTERFACE_JUCE_MODULE_PATH)
    set (installed ${modules}/juce_audio_plugin_client/VST3/juce_VST3_Wrapper.cpp)
    set (corrections ${CMAKE_SOURCE_DIR}/cmake/juce/VST3Wrapper.patch)
    set (corrected ${CMAKE_BINARY_DIR}/juce/VST3Wrapper.cpp)
    set_property (DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${installed} ${corrections})

    file (READ ${installed} text)
    string (REPLACE "\r" "" text "${text}")
    file (WRITE ${corrected}.new "${text}")
    execute_process (COMMAND patch --quiet --fuzz=0 --no-backup-if-mismatch --reject-file=- ${corrected}.new ${corrections} RESULT_VARIABLE problem OUTPUT_QUIET ERROR_QUIET)

    if (problem)
        file (WRITE ${corrected}.new "#warning JUCE's VST3 wrapper looks different: it is built without the corrections in cmake/juce/VST3Wrapper.patch\n"
                                     "#include \"juce_VST3_Wrapper.cpp\"\n")
    endif()

    file (COPY_FILE ${corrected}.new ${corrected} ONLY_IF_DIFFERENT)        # else each configuration would compile it anew
    get_target_property (sources juce_audio_plugin_client_VST3 INTERFACE_SOURCES)
    list (TRANSFORM sources REPLACE ".*/juce_audio_plugin_client_VST3.cpp$" ${corrected})
    set_target_properties (juce_audio_plugin_client_VST3 PROPERTIES INTERFACE_SOURCES "${sources}")
    target_include_directories (juce_audio_plugin_client_VST3 INTERFACE ${modules}/juce_audio_plugin_client/VST3)
endblock()
