#include "scripting/objects/ScriptAudioFile.h"
#include "base/data/FloatSanitizers.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/pools/PoolCollection.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

ScriptAudioFile::ScriptAudioFile (ProcessorWithScriptingContent* owner)
    : ConstScriptingObject (owner, owner->asProcessor(), 0),
      SimpleTimer (&owner->getController()->getUIUpdater()),
      buffer (new RefCountedBuffer())
{
    addFunction ("setRange", api<&ScriptAudioFile::setRange>, Runs::inOrder);
    addFunction ("loadFile", api<&ScriptAudioFile::loadFile>, Runs::offAudioThread);
    addFunction ("getContent", api<&ScriptAudioFile::getContent>);
    addFunction ("update", api<&ScriptAudioFile::update>, Runs::inOrder);
    addFunction ("getNumSamples", api<&ScriptAudioFile::getNumSamples>);
    addFunction ("getSampleRate", api<&ScriptAudioFile::getSampleRate>);

    SimpleTimer::stop();
    fileChanges->addListener (this);
}

ScriptAudioFile::~ScriptAudioFile()
{
    fileChanges->removeListener (this);
    SimpleTimer::stop();
    cancelPendingUpdate();
}

//==============================================================================
ScriptAudioFile::RefCountedBuffer::Ptr ScriptAudioFile::getBuffer() const
{
    const juce::SpinLock::ScopedLockType l (lock);
    return buffer;
}

void ScriptAudioFile::publish (RefCountedBuffer::Ptr next)
{
    const juce::SpinLock::ScopedLockType l (lock);
    std::swap (buffer, next);
}

/** In a damaged file some samples may be no numbers. They would silence the whole instrument. */
static std::vector<VariantBuffer::Ptr> copyChannels (const juce::AudioBuffer<float>& source)
{
    std::vector<VariantBuffer::Ptr> channels;

    for (int i = 0; i < juce::jmin (source.getNumChannels(), ScriptAudioFile::RefCountedBuffer::maxChannels); ++i)
    {
        channels.push_back (new VariantBuffer (source.getNumSamples()));
        channels.back()->buffer.copyFrom (0, 0, source, i, 0, source.getNumSamples());
        FloatSanitizers::sanitizeValues (channels.back()->buffer.getWritePointer (0), source.getNumSamples());
    }

    return channels;
}

void ScriptAudioFile::loadFile (const juce::String& reference)
{
    if (const auto current = getBuffer(); reference == current->reference && current->version == FileVersion::of (current->file))
        return;

    RefCountedBuffer::Ptr next (new RefCountedBuffer());

    if (reference.isNotEmpty())
    {
        auto* controller = getScriptProcessor()->getController();
        auto& pool = controller->getSampleManager().getFileHandler().getPoolCollection().getPool<juce::AudioBuffer<float>>();
        const PoolHelpers::Reference name (controller, reference, FileHandlerBase::AudioFiles);
        const auto version = FileVersion::of (name.getFile());
        const auto file = pool.loadFromReference (name);
        const auto entry = file.getEntry();

        if (entry == nullptr)
            return;

        const auto data = entry->getData();
        next->channels = copyChannels (*data);
        next->sampleRate = entry->additionalData.getProperty ("SampleRate", 44100.0);
        next->range = { 0, data->getNumSamples() };
        next->reference = reference;
        next->file = entry->reference.getFile();
        next->version = version;
    }

    const auto isLoaded = ! next->isEmpty();
    publish (std::move (next));
    triggerAsyncUpdate();

    if (isLoaded)
        SimpleTimer::start();
    else
        SimpleTimer::stop();
}

void ScriptAudioFile::setRange (int start, int end)
{
    const auto current = getBuffer();
    const juce::Range<int> wanted (start, juce::jmax (start, end)), whole (0, current->isEmpty() ? 0 : current->channels.front()->size);
    RefCountedBuffer::Ptr next (new RefCountedBuffer());

    if (! wanted.isEmpty() && ! whole.isEmpty())
    {
        *next = *current;
        next->range = wanted.getIntersectionWith (whole);

        if (next->range.isEmpty())
            return;
    }

    const auto isLoaded = ! next->isEmpty();
    publish (std::move (next));

    if (isLoaded)
        triggerAsyncUpdate();
}

juce::var ScriptAudioFile::getContent()
{
    const auto current = getBuffer();
    juce::Array<juce::var> channels;

    // Views that keep the samples alive, whatever is loaded later.
    for (auto& channel : current->channels)
    {
        VariantBuffer::Ptr view (new VariantBuffer());
        view->referToBuffer (channel, current->range.getStart(), current->getNumSamples());
        channels.add (view.get());
    }

    return channels;
}

/** The part that was chosen stays. */
void ScriptAudioFile::filesHaveChanged (const FileChanges::Files& files)
{
    const auto current = getBuffer();

    if (current->isEmpty() || ! files.isBehind (current->file, current->version))
        return;

    loadFile (current->reference);

    if (current->getNumSamples() < current->channels.front()->size && getBuffer() != current)
        setRange (current->range.getStart(), current->range.getEnd());
}

//==============================================================================
void ScriptAudioFile::handleAsyncUpdate()
{
    listeners.call ([] (Listener& l) { l.contentChanged(); });
}

void ScriptAudioFile::timerCallback()
{
    const auto newPosition = position.load();

    if (std::exchange (lastPosition, newPosition) != newPosition)
        listeners.call ([newPosition] (Listener& l) { l.playbackPositionChanged (newPosition); });
}

} // namespace orva::ScriptingObjects
