#pragma once

#include <span>
#include "base/debug/DebugableObjectBase.h"
#include "scripting/engine/root/FunctionBody.h"

namespace orva::script
{

/** A named callback such as onNoteOn. The script module makes it before the script is parsed; the script gives it parameter
    names and a body. Parameters and local variables exist once per lane. */
class Callback : public juce::DynamicObject,
                 public DebugableObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Callback>;

    static constexpr int maxParameters = 4;

    /** `budgetMs` is the length of one audio block of the module. */
    Callback (const juce::Identifier& id, int numParameters, double budgetMs, LaneMemory&);

    //==============================================================================
    /** Runs the body; missing arguments are undefined. They and the local variables are gone afterwards, however it ends. */
    juce::var run (Scope&, std::span<const juce::var> arguments);

    /** True when the script defines it with at least one statement. */
    bool hasBody() const noexcept
    {
        const auto* code = body.get();
        return code != nullptr && ! code->block->statements.empty();
    }

    //==============================================================================
    juce::Identifier getObjectName() const override { return callbackId; }
    juce::String getDebugDataType() const override  { return "Callback"; }
    juce::String getDebugName() const override      { return callbackId + "()"; }
    juce::String getDebugValue() const override;

    //==============================================================================
    const juce::Identifier callbackId;
    const int paramCount;
    const double budgetMs;
    std::atomic<double> lastRunMs { 0.0 };

    std::vector<LaneVariable> parameters;   /**< the parser gives them the names that the script writes */
    ReplaceableBody body;

private:
    const Place running;
};

} // namespace orva::script
