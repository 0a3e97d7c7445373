#pragma once

#include "base/data/VariantBuffer.h"
#include "base/notices/FileChanges.h"
#include "base/notices/PooledUIUpdater.h"
#include "base/notices/WeakListenerList.h"
#include "base/threads/Snapshot.h"
#include "base/threads/WeakReference.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/ScriptingNames.h"

namespace orva
{

/** An audio file that a script has loaded, and the part of it that is in use; controls show it and signal graphs play it. */
class ScriptingObjects::ScriptAudioFile : public ConstScriptingObject,
                                          private juce::AsyncUpdater,
                                          private FileChanges::Listener,
                                          private PooledUIUpdater::SimpleTimer
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ScriptAudioFile>;

    explicit ScriptAudioFile (ProcessorWithScriptingContent*);
    ~ScriptAudioFile() override;

    juce::Identifier getObjectName() const override     { return "AudioFile"; }
    juce::String getDebugValue() const override         { return "AudioFile"; }
    bool objectExists() const override                  { return true; }

    //==============================================================================
    /** A file and its range. It never changes: whoever holds it may read it, whatever is loaded meanwhile. */
    struct RefCountedBuffer : juce::ReferenceCountedObject
    {
        using Ptr = juce::ReferenceCountedObjectPtr<RefCountedBuffer>;
        static constexpr int maxChannels = 16;

        bool isEmpty() const noexcept                               { return channels.empty(); }
        int getNumSamples() const noexcept                          { return range.getLength(); }
        juce::Range<int> getWholeRange() const noexcept             { return { 0, isEmpty() ? 0 : channels.front()->size }; }

        /** The samples of the range. */
        const float* getReadPointer (size_t channel) const noexcept { return channels[channel]->buffer.getReadPointer (0, range.getStart()); }

        /** All of the file for an empty range, or for one that it is too short for. */
        void choose (juce::Range<int>);

        double sampleRate = 44100.0;
        std::vector<VariantBuffer::Ptr> channels;                   // the whole file
        juce::Range<int> range;
        juce::Range<int> chosenRange;                               // is saved: the file may be too short for it; empty for all of it
        juce::String reference;                                     // without channels: of a saved file that can't be read
        juce::File file;                                            // none for what is embedded
        FileVersion version;
    };

    /** Any thread but the audio thread, which uses AudioSlot or keeps a pointer that it was given. Never null. */
    RefCountedBuffer::Ptr getBuffer() const;

    /** Loads the file of a pool reference, also the same one when it has changed, or nothing for an empty text. A file that can't be read
        changes nothing, and the user is told; it is loaded as soon as somebody finds it. */
    void loadFile (const juce::String& reference);

    /** Selects a part of the file. An empty range unloads it; one that lies behind its end changes nothing. */
    void setRange (int start, int end);

    /** Loads what was saved. A file that can't be read today is saved again, and so is a range that it is too short for. An empty range
        stands for all of it. */
    void restore (const juce::String& reference, juce::Range<int> range);

    //==============================================================================
    /** Called on the message thread. */
    class Listener
    {
    public:
        virtual ~Listener() = default;

        virtual void contentChanged() = 0;
        virtual void playbackPositionChanged (double /*position*/) {}

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    void addListener (Listener* l)                      { listeners.add (l); }
    void removeListener (Listener* l)                   { listeners.remove (l); }

    /** Any thread: whoever plays the file says where it is. */
    void setPlaybackPosition (double newPosition) noexcept    { position = newPosition; }

private:
    juce::var getContent();
    void update()                                       { triggerAsyncUpdate(); }
    int getNumSamples() const                           { return getBuffer()->getNumSamples(); }
    double getSampleRate() const                        { return getBuffer()->sampleRate; }

    RefCountedBuffer::Ptr read (const juce::String& reference) const;
    void publish (RefCountedBuffer::Ptr);
    void handleAsyncUpdate() override;
    void timerCallback() override;
    void filesHaveChanged (const FileChanges::Files&) override;

    const juce::SharedResourcePointer<FileChanges> fileChanges;
    mutable juce::SpinLock lock;
    RefCountedBuffer::Ptr buffer;
    Snapshot<juce::String> chosenFile;          // another one than that of the buffer when it couldn't be read
    std::atomic<double> position { 0.0 };
    double lastPosition = 0.0;
    WeakListenerList<Listener> listeners;
};

} // namespace orva
