set (CMAKE_CXX_STANDARD 20)
set (CMAKE_CXX_STANDARD_REQUIRED ON)
set (CMAKE_CXX_EXTENSIONS OFF)
set (CMAKE_EXPORT_COMPILE_COMMANDS ON)
set (CMAKE_CXX_VISIBILITY_PRESET hidden)
set (CMAKE_C_VISIBILITY_PRESET hidden)
set (CMAKE_VISIBILITY_INLINES_HIDDEN ON)

# An option rather than POSITION_INDEPENDENT_CODE: programs would otherwise refuse the shared precompiled header.
add_compile_options (-fPIC)

set (ORVA_SANITIZE "" CACHE STRING "address or thread: build everything under that sanitizer")

if (ORVA_SANITIZE STREQUAL "address")
    add_compile_options (-fsanitize=address,undefined -fno-sanitize=vptr,alignment -fno-omit-frame-pointer)
    add_link_options (-fsanitize=address,undefined)

    # Tells the fuzzers which inputs lead to new places.
    set (ORVA_COUNT_COVERAGE -fsanitize-coverage=inline-8bit-counters,indirect-calls,trace-cmp,pc-table)
elseif (ORVA_SANITIZE STREQUAL "thread")
    # Without functions that are chosen while the program is loaded: the sanitizer isn't ready then.
    add_compile_options (-fsanitize=thread -fno-omit-frame-pointer -DORVA_WIDE_VECTORS=)
    add_link_options (-fsanitize=thread)
endif()

# Our own warnings; JUCE is compiled without them.
add_library (orva_warnings INTERFACE)
target_compile_options (orva_warnings INTERFACE -Wall -Wextra -Wno-unused-parameter)
