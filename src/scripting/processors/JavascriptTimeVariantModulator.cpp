#include "scripting/processors/JavascriptTimeVariantModulator.h"

namespace orva
{

JavascriptTimeVariantModulator::JavascriptTimeVariantModulator (MainController* c, const juce::String& id, Mode m)
    : Modulation (m),
      ScriptedTimeModulator (c, { { "onInit" }, { "prepareToPlay", "sampleRate samplesPerBlock" }, { "processBlock", "buffer" }, { "onNoteOn" }, { "onNoteOff" },
                                  { "onController" }, { "onControl", "number value" } }, id, m)
{
    editorStateIds.add ("externalPopupShown");
}

JavascriptTimeVariantModulator::~JavascriptTimeVariantModulator()
{
    releaseScript();
}

void JavascriptTimeVariantModulator::prepareToPlay (double newSampleRate, int samplesPerBlock)
{
    block.install (std::make_unique<ScriptAudioBlock> (1, samplesPerBlock / samplesPerValue));
    ScriptedModule::prepareToPlay (newSampleRate, samplesPerBlock);
}

void JavascriptTimeVariantModulator::handleOrvaEvent (const OrvaEvent& event)
{
    withActiveNetwork ([&] (ScriptNetwork& network) { network.handleEvent (event); });

    switch (event.getType())
    {
        case OrvaEvent::Type::NoteOn:       return handleScriptEvent (event, onNoteOn);
        case OrvaEvent::Type::NoteOff:      return handleScriptEvent (event, onNoteOff);
        case OrvaEvent::Type::Controller:   return handleScriptEvent (event, onController);
        default:                            return handleScriptEvent (event, -1);
    }
}

void JavascriptTimeVariantModulator::calculateBlock (int startValue, int numValues)
{
    float* const values[] { getCalculatedValues() + startValue };

    if (withActiveNetwork ([&] (ScriptNetwork& network)
        {
            juce::FloatVectorOperations::clear (values[0], numValues);
            network.processForModule ({ values, 1, numValues });
        }))
        return;

    juce::FloatVectorOperations::fill (values[0], getNeutralRawValue(), numValues);

    if (hasError())
        return;

    withEngine ([&] (OrvaJavascriptEngine& script)
    {
        const AudioSlot<ScriptAudioBlock>::Reader present (block);

        if (! script.isCallbackDefined (processBlock) || ! present)
            return;

        present->process (values, numValues, [&]
        {
            const auto buffer = present->getChannel (0);
            runCallback (processBlock, { &buffer, 1 });
            return ! hasError();
        });
    });
}

} // namespace orva
