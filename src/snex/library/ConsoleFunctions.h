#pragma once

#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

/** The built-in object "Console". */
class ConsoleFunctions final : public FunctionClass
{
public:
    explicit ConsoleFunctions (GlobalScope&) : FunctionClass (NamespacedIdentifier ("Console")) {}
};

} // namespace snex::jit
