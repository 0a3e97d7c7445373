#pragma once

#include "base/events/HeardEvents.h"
#include "base/events/OrvaEventBuffer.h"
#include "core/tree/Processor.h"

namespace orva
{

class ModulatorSynth;

/** A module that sees every event of one synthesiser before the synthesiser starts and stops voices. */
class MidiProcessor : public Processor
{
public:
    MidiProcessor (MainController* controller, const juce::String& id);

    Processor* getChildProcessor (int) const override       { return nullptr; }
    int getNumChildProcessors() const override              { return 0; }
    juce::Colour getColour() const override                 { return juce::Colour (0xffc65638); }
    juce::Path getSymbol() const override;
    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    /** True for processors that want the whole buffer before any single event is passed on. */
    virtual bool processesWholeBuffer() const               { return false; }

    /** Audio thread, for every event of the block that isn't ignored. The event may be changed, ignored or moved to a
        later time; further events go through `MidiProcessorChain::addFutureEvent` of the owner's chain.

        The processor hears the end of each note and pedal that it has heard beginning, also when it is bypassed by then or others ignore
        the end. Nor can it keep an end from those who have heard the beginning, unless it `keepsNotes`. */
    virtual void processEvent (OrvaEvent&) = 0;

    /** True when the processor ends the notes by itself whose note-offs it ignores. */
    virtual bool keepsNotes() const                         { return false; }

    /** Any thread: it starts anew and knows of no note or pedal, so that it isn't told how they end. */
    void forgetHeardEvents() noexcept                       { startsAnew = true; }

    /** Any thread: the next block ends the notes that it plays. */
    void endOwnNotes() noexcept                             { mustEndNotes = true; }

    /** Audio thread, once a block, also while bypassed. Add events with `OrvaEventBuffer::addEvent`. */
    virtual void processWholeBuffer (OrvaEventBuffer&, int /*numSamples*/) {}

    /** The same, behind the callbacks of each event, which may have started or stopped this processor. What it adds goes behind the place
        in the buffer, and isn't earlier than the event. */
    virtual void followCallbacks (const OrvaEvent&, OrvaEventBuffer&, int /*place*/, int /*numSamples*/) {}

    virtual void setOwnerSynth (ModulatorSynth* newOwner)   { ownerSynth = newOwner; }
    ModulatorSynth* getOwnerSynth() const noexcept          { return ownerSynth; }

    /** The synthesiser timer that this processor runs, or -1. */
    int getSynthTimerIndex() const noexcept                 { return synthTimerIndex; }
    void setSynthTimerIndex (int newIndex) noexcept         { synthTimerIndex = newIndex; }

private:
    friend class MidiProcessorChain;

    HeardEvents heard;              // the audio thread's: what it has heard beginning,
    HeardEvents owed;               // and what it has to end: notes and pedals of its own, and notes that it keeps
    std::atomic<bool> startsAnew { false }, mustEndNotes { false };

    ModulatorSynth* ownerSynth = nullptr;
    std::atomic<int> synthTimerIndex { -1 };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MidiProcessor)
};

} // namespace orva
