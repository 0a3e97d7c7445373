/*
 * Chooses and runs the function that replaces a call, according to the kind of data passed in.
 */
#include "snex/types/Inliner.h"

#include "snex/nodes/FunctionCall.h"

namespace snex::jit
{

Inliner::Inliner (const NamespacedIdentifier& function, Function asmFunction, Function highLevelFunction)
    : functionName (function), asmInliner (std::move (asmFunction)), highLevelInliner (std::move (highLevelFunction))
{
}

Inliner::Ptr Inliner::createHighLevelInliner (const NamespacedIdentifier& function, Function highLevelFunction)
{
    // If the call survives until machine code is generated, this turns it into an error.
    return new Inliner (function, [] (InlineData&) { return juce::Result::fail ("must be inlined on higher level"); }, std::move (highLevelFunction));
}

juce::Result Inliner::process (InlineData& data) const
{
    // The data's class is tested first, so return type data goes to its own function whatever
    // isHighLevel() says.
    const auto& function = dynamic_cast<ReturnTypeInlineData*> (&data) != nullptr ? returnTypeInliner
                         : data.isHighLevel() ? highLevelInliner : asmInliner;

    return function != nullptr ? function (data) : juce::Result::fail ("Can't inline function");
}

} // namespace snex::jit
