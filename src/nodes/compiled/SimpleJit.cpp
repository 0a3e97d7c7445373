#include "nodes/compiled/SimpleJit.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/compiled/CompiledNodes.h"

namespace scriptnode::core
{

void simple_jit::initialise (NodeBase& n)
{
    node = &n;
    code.initialise (node, this);
}

void simple_jit::setCode (const juce::String& text)
{
    snex::JitExpression::Ptr next (new snex::JitExpression (text));
    errorMessage = next->getErrorMessage();

    if (node == nullptr || ! next->isValid())
        return;

    const NetworkLock::ScopedLockType sl (node->getLink().networkLock);
    std::swap (expression, next);
}

void simple_jit::process (ProcessData& block) noexcept
{
    if (expression != nullptr)
        for (auto* channel : block.getChannels())
            for (int i = 0; i < block.size; ++i)
                channel[i] = static_cast<float> (expression->getValue (channel[i]));
}

void simple_jit::processFrame (float* frame, int numChannels) noexcept
{
    if (expression != nullptr)
        for (int i = 0; i < numChannels; ++i)
            frame[i] = static_cast<float> (expression->getValue (frame[i]));
}

NodeForms getSimpleJit()    { return makeForms<simple_jit>(); }

} // namespace scriptnode::core
