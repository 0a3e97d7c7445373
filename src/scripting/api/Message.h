#pragma once

#include <array>
#include <atomic>
#include "scripting/ScriptingNames.h"
#include "scripting/api/EventFunctions.h"
#include "scripting/engine/api/ScriptingObject.h"

namespace orva::ScriptingApi
{

/** "Message": the event whose callback is running. A script reads it, changes it or holds it back.

    The script module sets the event before each callback and clears it afterwards. Only the thread that has set it sees it.
    Without an event, getters give 0 and setters do nothing. */
class Message : public ScriptingObject,
                public ApiHelpers::EventFunctions<Message, ApiClass>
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
    void setNoteNumber (Within<0, 127> newNumber);
    void setControllerNumber (Within<0, 127> newNumber);
    void setControllerValue (int newValue);

    /** Undefined for an event that is no controller. */
    juce::var getControllerNumber() const;
    juce::var getControllerValue() const;

    bool isProgramChange() const;
    int getProgramChangeNumber() const;
    void delayEvent (int numSamples);
    int getTimestamp() const                                    { return hasEvent() ? readable->getTimeStamp() : 0; }
    int getStartOffset() const;
    void setStartOffset (Within<0, 0xffff> numSamples);

    /** Copies the event into a message holder. */
    void store (const juce::var& messageHolder) const;

    /** Gives a note an id of its own, so that the script can stop and fade it. Returns the id. */
    int makeArtificial();
    bool isArtificial() const;

private:
    friend EventFunctions;

    void setEvents (OrvaEvent* newWritable, const OrvaEvent* newReadable) noexcept;
    bool hasEvent() const noexcept      { return thread.load (std::memory_order_relaxed) == juce::Thread::getCurrentThreadId(); }

    void checkKind (bool isRight, const char* callback, const char* caller = __builtin_FUNCTION()) const noexcept;

    /** An empty one when there is none, which the caller is told. */
    const OrvaEvent& getEvent (const char* caller = __builtin_FUNCTION()) const noexcept;

    /** Null when there is none to change, which the caller is told. */
    OrvaEvent* getWritableEvent (const char* caller = __builtin_FUNCTION()) const noexcept;

    template <typename Change>
    void change (Change&& changeEvent, const char* caller = __builtin_FUNCTION()) noexcept
    {
        if (auto* event = getWritableEvent (caller))
            changeEvent (*event);
    }

    std::atomic<juce::Thread::ThreadID> thread { nullptr };
    OrvaEvent* writable = nullptr;
    const OrvaEvent* readable = nullptr;
};

} // namespace orva::ScriptingApi
