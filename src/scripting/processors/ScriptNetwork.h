#pragma once

#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/processors/ScriptParameterHandler.h"

namespace orva
{

class OrvaEvent;
class OrvaEventBuffer;

/** A signal graph as script modules see it: how it is prepared, hears events and makes sound.

    A graph takes its own locks. It may be called before it was prepared: then it leaves every block as it is. */
class ScriptNetwork : public ConstScriptingObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ScriptNetwork>;
    using ConstScriptingObject::ConstScriptingObject;

    /** The voice of calls that concern all voices, or a graph that has only one. */
    static constexpr int allVoices = -1;

    struct Block
    {
        float* const* channels;                     // changed in place
        int numChannels, numSamples;
        int voiceIndex = allVoices;
        const OrvaEventBuffer* events = nullptr;    // of the whole block, for graphs that are rendered once a block
    };

    //==============================================================================
    /** The name under which its module's script finds it. */
    virtual juce::String getNetworkId() const = 0;

    /** Any thread: a copy of the whole graph, to be saved. */
    virtual juce::ValueTree copyTree() const = 0;

    /** Any thread but the audio thread: takes from such a copy, also from one of another version, the values of the nodes that both
        have, and all others from the copy of the start. Either may be invalid. */
    virtual void restoreValues (const juce::ValueTree& copy, const juce::ValueTree& start) = 0;

    //==============================================================================
    /** Any thread but the audio thread. The number of channels counts from the next preparation. */
    virtual void setNumChannels (int) = 0;
    virtual void prepareToPlay (double sampleRate, int blockSize) = 0;

    /** Any thread: forgets what has sounded, in all voices. */
    virtual void reset() = 0;

    /** Audio thread: forgets what it has heard, in all voices, while the notes that it plays go on. */
    virtual void forgetInput() = 0;

    //==============================================================================
    /** Audio thread: forgets what the voice has played before, and then hands it its note-on. */
    virtual void startVoice (int voiceIndex, const OrvaEvent& noteOn) = 0;

    /** Audio thread: hands the voice the end of its note, once neither key nor pedal holds it. */
    void stopVoice (int voiceIndex, const OrvaEvent& noteOn);

    /** Audio thread. Notes come with their voices. */
    virtual void handleEvent (const OrvaEvent&, int voiceIndex = allVoices) = 0;

    /** Audio thread, in place of `process` while the module is off: the graph still hears the events. */
    virtual void skip (const Block&) {}

    /** Audio thread. False when the graph asks for the end of the voice. */
    virtual bool process (const Block&) = 0;

    /** The same for modules: what is no number becomes silence, and doesn't mute the whole instrument. */
    bool processForModule (const Block&);

    //==============================================================================
    /** The parameters of the root node. */
    virtual ScriptParameterHandler& getParameterHandler() = 0;

    /** Whether these replace the controls of the interface as parameters of the module. */
    virtual bool forwardsControlsToParameters() const = 0;

    /** While the module's script starts, it places the nodes that it has placed at the start before. Not the audio thread. */
    virtual void setScriptStarting (bool) = 0;

    //==============================================================================
    /** Builds a graph from a "Network" tree, which may come from anywhere. The tree becomes the graph's own. */
    using Creator = Ptr (*) (ProcessorWithScriptingContent&, const juce::ValueTree&, bool isPolyphonic);

    /** For the room that has the graphs, once, before the first instance. */
    static void setCreator (Creator);
    static Creator getCreator() noexcept;
};

} // namespace orva
