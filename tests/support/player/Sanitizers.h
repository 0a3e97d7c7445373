#pragma once

// ORVA_UNDER_SANITIZER is 1 when the program runs many times slower than usual, with allocation functions of its own.
#if defined (__SANITIZE_ADDRESS__) || defined (__SANITIZE_THREAD__)     // g++
 #define ORVA_UNDER_SANITIZER 1
#elif defined (__has_feature)
 #if __has_feature (address_sanitizer) || __has_feature (thread_sanitizer)
  #define ORVA_UNDER_SANITIZER 1
 #endif
#endif

#ifndef ORVA_UNDER_SANITIZER
 #define ORVA_UNDER_SANITIZER 0
#endif
