#pragma once

#include <array>
#include <atomic>
#include "base/events/OrvaEvent.h"
#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva::ScriptingApi
{

/** "Message": the event whose callback is running. A script reads it, changes it or holds it back.

    The script module sets the event before each callback and clears it afterwards. Only the thread that has set it sees it.
    Without an event, getters give 0 and setters do nothing. */
class Message : public ScriptingObject,
                public ApiClass
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Message>;

    explicit Message (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "Message"; }

    /** An event that the callback may change. */
    void setOrvaEvent (OrvaEvent* newEvent) noexcept            { setEvents (newEvent, newEvent); }

    /** An event that it may only look at. */
    void setOrvaEvent (const OrvaEvent& newEvent) noexcept      { setEvents (nullptr, &newEvent); }

    void clearEvent() noexcept                                  { thread = nullptr; }

    //==============================================================================
    void setNoteNumber (int newNumber);
    void setVelocity (int newVelocity);
    void setControllerNumber (int newNumber);
    void setControllerValue (int newValue);

    /** Pitch bend is 128 and aftertouch 129; undefined for an event that is no controller. */
    juce::var getControllerNumber() const;
    juce::var getControllerValue() const;

    bool isProgramChange() const;
    int getProgramChangeNumber() const;
    int getNoteNumber() const;
    int getVelocity() const;

    void ignoreEvent (bool shouldBeIgnored);
    void delayEvent (int numSamples);

    int getEventId() const;
    int getChannel() const;
    void setChannel (int newChannel);
    int getGain() const;
    void setGain (int decibels);
    int getTransposeAmount() const;
    void setTransposeAmount (int semitones);
    int getCoarseDetune() const;
    void setCoarseDetune (int semitones);
    int getFineDetune() const;
    void setFineDetune (int cents);
    int getTimestamp() const;
    int getStartOffset() const;
    void setStartOffset (int numSamples);

    /** Copies the event into a message holder. */
    void store (const juce::var& messageHolder) const;

    /** Gives a note an id of its own, so that the script can stop and fade it. Returns the id. */
    int makeArtificial();
    bool isArtificial() const;

private:
    void setEvents (OrvaEvent* newWritable, const OrvaEvent* newReadable) noexcept;
    bool hasEvent() const noexcept      { return thread.load (std::memory_order_relaxed) == juce::Thread::getCurrentThreadId(); }

    /** An empty one when there is none. */
    const OrvaEvent& getEvent() const noexcept;

    template <typename Change>
    void change (Change&& changeEvent) noexcept
    {
        if (auto* event = getWritableEvent())
            changeEvent (*event);
    }

    OrvaEvent* getWritableEvent() const noexcept    { return hasEvent() ? writable : nullptr; }

    std::atomic<juce::Thread::ThreadID> thread { nullptr };
    OrvaEvent* writable = nullptr;
    const OrvaEvent* readable = nullptr;
};

} // namespace orva::ScriptingApi
