/** Helpers of the tests build what is measured, too, and some of them check it. */
#define DOCTEST_CONFIG_IMPLEMENT
#include <doctest/doctest.h>
