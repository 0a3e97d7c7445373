#pragma once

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
    ~MidiProcessor() override;

    Processor* getChildProcessor (int) override             { return nullptr; }
    const Processor* getChildProcessor (int) const override { return nullptr; }
    int getNumChildProcessors() const override              { return 0; }
    juce::Colour getColour() const override                 { return juce::Colour (0xffc65638); }
    juce::Path getSymbol() const override;
    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;

    /** True for processors that want the whole buffer before any single event is passed on. */
    virtual bool processesWholeBuffer() const               { return false; }

    /** Audio thread, for every event of the block that isn't ignored. The event may be changed, ignored or moved to a
        later time; further events go through `MidiProcessorChain::addFutureEvent` of the owner's chain. */
    virtual void processEvent (OrvaEvent&) = 0;

    /** Audio thread: true when a bypassed processor has to see the event all the same, because it ends what began before. */
    virtual bool needsEventWhileBypassed (const OrvaEvent&)     { return false; }

    /** Audio thread, once a block, also while bypassed. Add events with `OrvaEventBuffer::addEvent`. */
    virtual void processWholeBuffer (OrvaEventBuffer&, int /*numSamples*/) {}

    virtual void setOwnerSynth (ModulatorSynth* newOwner)   { ownerSynth = newOwner; }
    ModulatorSynth* getOwnerSynth() const noexcept          { return ownerSynth; }

    /** The synthesiser timer that this processor runs, or -1. */
    int getSynthTimerIndex() const noexcept                 { return synthTimerIndex; }
    void setSynthTimerIndex (int newIndex) noexcept         { synthTimerIndex = newIndex; }

private:
    ModulatorSynth* ownerSynth = nullptr;
    std::atomic<int> synthTimerIndex { -1 };

    JUCE_DECLARE_WEAK_REFERENCEABLE (MidiProcessor)
    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MidiProcessor)
};

} // namespace orva
