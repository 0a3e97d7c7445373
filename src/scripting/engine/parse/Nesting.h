#pragma once

#include "scripting/engine/parse/ExpressionTreeBuilder.h"

namespace orva::script
{

/** Stands for one expression or statement within another one. Code that is nested too deeply is refused: the parser would run
    out of stack, or later whoever runs or deletes the nodes. */
class ExpressionTreeBuilder::Nesting
{
public:
    explicit Nesting (ExpressionTreeBuilder& p) : parser (p), outerHeight (std::exchange (p.height, 0))
    {
        if (parser.lane.isStackExhausted())
            parser.throwError ("The code is nested too deeply");
    }

    ~Nesting()      { parser.height = juce::jmax (outerHeight, parser.height + 1); }

private:
    ExpressionTreeBuilder& parser;
    const int outerHeight;

    JUCE_DECLARE_NON_COPYABLE (Nesting)
};

} // namespace orva::script
