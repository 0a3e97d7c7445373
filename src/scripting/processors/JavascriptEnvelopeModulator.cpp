#include "scripting/processors/JavascriptEnvelopeModulator.h"

namespace orva
{

JavascriptEnvelopeModulator::JavascriptEnvelopeModulator (MainController* c, const juce::String& id, int numVoices, Mode m)
    : Modulation (m), ScriptedTimeModulator (c, { { "onInit" }, { "onControl", "number value" } }, id, numVoices, m)
{
    editorStateIds.add ("externalPopupShown");
    createStates();
}

JavascriptEnvelopeModulator::~JavascriptEnvelopeModulator()
{
    releaseScript();
}

//==============================================================================
void JavascriptEnvelopeModulator::handleOrvaEvent (const OrvaEvent& event)
{
    handleScriptEvent (event, -1);

    if (event.isNoteOn())
        lastNoteOn = event;
    else if (event.isAllNotesOff())
        allNotesOff();
    else if (event.isNoteOff())
    {
        withActiveNetwork ([&] (ScriptNetwork& network)
        {
            voices.forEachVoiceOf (event, [&] (int voice)
            {
                isReleased (voice) = true;
                network.handleEvent (event, voice);
            });
        });
    }
}

float JavascriptEnvelopeModulator::startVoice (int voiceIndex)
{
    voices.start (voiceIndex, lastNoteOn);
    isReleased (voiceIndex) = false;

    const auto hasNetwork = withActiveNetwork ([&] (ScriptNetwork& network) { network.startVoice (voiceIndex, lastNoteOn); });
    return hasNetwork ? 0.0f : getNeutralRawValue();
}

/** A voice can also stop without a note-off, which the graph then gets here. */
void JavascriptEnvelopeModulator::stopVoice (int voiceIndex)
{
    if (! voices.contains (voiceIndex) || isReleased (voiceIndex))
        return;

    isReleased (voiceIndex) = true;

    const auto hasNetwork = withActiveNetwork ([&] (ScriptNetwork& network)
    {
        auto noteOff = voices.getNoteOn (voiceIndex);
        noteOff.setType (OrvaEvent::Type::NoteOff);
        network.handleEvent (noteOff, voiceIndex);
    });

    if (! hasNetwork)
        reset (voiceIndex);
}

void JavascriptEnvelopeModulator::calculateBlock (int startValue, int numValues)
{
    float* const values[] { getCalculatedValues() + startValue };

    const auto hasNetwork = withActiveNetwork ([&] (ScriptNetwork& network)
    {
        juce::FloatVectorOperations::clear (values[0], numValues);

        if (! network.process ({ values, 1, numValues, currentVoice }))
            reset (currentVoice);
    });

    if (! hasNetwork)
        juce::FloatVectorOperations::fill (values[0], getNeutralRawValue(), numValues);
}

} // namespace orva
