# Read before project(): the compiler, the build type and the compiler cache.

# With the precompiled header of JUCE, clang needs a fifth of the time of g++. Both build the project; CXX chooses another one.
find_program (ORVA_CLANG clang++-16)

if (ORVA_CLANG AND NOT DEFINED CMAKE_CXX_COMPILER AND NOT DEFINED ENV{CXX})
    set (CMAKE_C_COMPILER clang-16)
    set (CMAKE_CXX_COMPILER clang++-16)
endif()

if (NOT CMAKE_BUILD_TYPE)
    set (CMAKE_BUILD_TYPE RelWithDebInfo CACHE STRING "" FORCE)
endif()

set (CMAKE_C_FLAGS_RELWITHDEBINFO "-O2 -g1 -DNDEBUG" CACHE STRING "")
set (CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1 -DNDEBUG" CACHE STRING "")

find_program (ORVA_CCACHE ccache)

if (ORVA_CCACHE)
    set (CMAKE_C_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/cmake/cached-compiler)
    set (CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/cmake/cached-compiler)
endif()
