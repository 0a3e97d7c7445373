#include "nodes/Nodes.h"
#include "nodes/network/DspNetwork.h"
#include "nodes/network/ExpressionCompiler.h"
#include "snex/runtime/JitExpression.h"

namespace scriptnode
{

static ExpressionCompiler::Function compileExpression (const juce::String& text)
{
    const snex::JitExpression::Ptr expression (new snex::JitExpression (text));

    if (! expression->isValid())
        return nullptr;

    return [expression] (double input) { return expression->getValue (input); };
}

void registerNodes()
{
    ExpressionCompiler::setCompiler (compileExpression);

    ScriptNetwork::setCreator ([] (ProcessorWithScriptingContent& module, const juce::ValueTree& tree, bool isPolyphonic) -> ScriptNetwork::Ptr
    {
        return new DspNetwork (module, tree, isPolyphonic);
    });
}

} // namespace scriptnode
