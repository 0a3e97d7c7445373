# Read before project(): the build type and the compiler cache.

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
