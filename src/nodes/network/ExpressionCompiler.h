#pragma once

#include "nodes/NodeNames.h"

/** Makes functions of the expressions that connections may have, such as "input * 2.0". */
namespace scriptnode::ExpressionCompiler
{

using Function = std::function<double (double input)>;

/** Null when the text is no expression, or nobody can compile it. */
Function compile (const juce::String& expression);

/** For the compiled language, once, before the first graph. */
void setCompiler (Function (*) (const juce::String& expression)) noexcept;

} // namespace scriptnode::ExpressionCompiler
