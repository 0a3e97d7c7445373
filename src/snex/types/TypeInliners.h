#pragma once

#include "snex/types/Inliner.h"

namespace snex::jit::TypeInliners
{

/** The code of the operators that the built-in types have. It is written where code is generated, in `codegen`. */

Inliner::Ptr createWrapAssign (const NamespacedIdentifier&, int size);
Inliner::Ptr createWrapToInt (const NamespacedIdentifier&);
Inliner::Ptr createSpanSubscript (const NamespacedIdentifier&, size_t stride);
Inliner::Ptr createDynAssign (const NamespacedIdentifier&);
Inliner::Ptr createDynSize (const NamespacedIdentifier&);

} // namespace snex::jit::TypeInliners
