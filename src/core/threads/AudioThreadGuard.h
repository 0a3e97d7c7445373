#pragma once

#include <juce_core/juce_core.h>

namespace orva::AudioThreadGuard
{

/** Operations that are forbidden on the audio thread. */
enum OperationType
{
    ProcessorInsertion = 7,
    ProcessorDestructor,
    ValueTreeOperation,
    SampleCreation,
    SampleDeletion,
    IteratorCreation,
    ScriptCompilation
};

/** Is told when one of these happens there all the same. */
struct Handler
{
    virtual ~Handler() = default;

    virtual bool shouldCheck() = 0;
    virtual void handleIllegalAudioThreadCall (int operationType) = 0;
    virtual juce::String getOperationName (int operationType) = 0;
};

} // namespace orva::AudioThreadGuard
