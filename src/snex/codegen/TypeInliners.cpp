#include "snex/types/TypeInliners.h"

namespace snex::jit::TypeInliners
{

static Inliner::Ptr createWithoutCode (const NamespacedIdentifier& id)
{
    return new Inliner (id, [] (InlineData&) { return juce::Result::fail ("No code is generated yet"); }, {});
}

Inliner::Ptr createWrapAssign (const NamespacedIdentifier& id, int)             { return createWithoutCode (id); }
Inliner::Ptr createWrapToInt (const NamespacedIdentifier& id)                   { return createWithoutCode (id); }
Inliner::Ptr createSpanSubscript (const NamespacedIdentifier& id, size_t)       { return createWithoutCode (id); }
Inliner::Ptr createDynAssign (const NamespacedIdentifier& id)                   { return createWithoutCode (id); }
Inliner::Ptr createDynSize (const NamespacedIdentifier& id)                     { return createWithoutCode (id); }

} // namespace snex::jit::TypeInliners
