#include "nodes/compiled/SimpleJit.h"
#include "base/debug/ScriptComplaint.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/compiled/CompiledNodes.h"

namespace scriptnode::core
{

void simple_jit::initialise (NodeBase& n)
{
    node = &n;
    code.initialise (node, this);
}

void simple_jit::followText()
{
    if (node != nullptr)
        errorMessage = playedText.update (code.getTree(), PropertyIds::Value, [this] (auto& formula) { return compile (formula); });
}

/** Lets it play, or tells what is wrong with it. */
juce::String simple_jit::compile (const juce::String& formula)
{
    snex::JitExpression::Ptr next (new snex::JitExpression (formula));

    if (! next->isValid())
        return next->getErrorMessage();

    if (orva::ScriptComplaint::isListening())
        PlayedText::warn (node->getLink().controller, code.getTree(), snex::JitExpression::findWarnings (formula));

    const NetworkLock::ScopedLockType sl (node->getLink().networkLock);
    std::swap (expression, next);
    return {};
}

void simple_jit::process (ProcessData& block) noexcept
{
    if (const auto* played = expression.get())
        for (int c = 0; c < block.numChannels; ++c)
            for (auto& sample : block.getChannel (c))
                sample = static_cast<float> (played->getValue (sample));
}

NodeForms getSimpleJit()    { return makeForms<simple_jit>(); }

} // namespace scriptnode::core
