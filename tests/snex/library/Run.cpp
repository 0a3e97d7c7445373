#include "snex/runtime/JitExpression.h"

/** All that the test asks of a library: compile a program and run it. */
extern "C" __attribute__ ((visibility ("default"))) double runExpression (const char* expression, double input)
{
    return snex::JitExpression (expression).getValue (input);
}
