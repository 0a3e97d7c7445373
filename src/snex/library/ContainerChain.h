#pragma once

#include "snex/symbols/NamespaceHandler.h"

namespace snex::jit
{

/** The template container::chain: objects of several types that are used as one.

    `get<N>()` gives one of them. "reset", "processSingle" and "prepare" call the function of that name for each of them. */
VariadicSubType::Ptr createContainerChain (NamespaceHandler&);

} // namespace snex::jit
