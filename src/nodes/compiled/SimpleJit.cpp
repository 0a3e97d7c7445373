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
    // Single samples are quick only if the compiler knows that the formula can't change their number
    if (const auto* played = expression.get())
        for (const auto size = block.size; auto* channel : block.getChannels())
            for (int i = 0; i < size; ++i)
                channel[i] = static_cast<float> (played->getValue (channel[i]));
}

NodeForms getSimpleJit()    { return makeForms<simple_jit>(); }

} // namespace scriptnode::core
