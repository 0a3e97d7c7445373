/*
 * Compiles a patch and plays it as a node. rebuild() copies what is wanted, compiles it without
 * holding up the graph, and play() swaps the result in under the network lock. Events go to two
 * places: to the queue of each voice, which process() hands to the player, and to knownEvents,
 * from which a player that begins anew learns what came before. When rendering fails, isPlayable
 * goes off and hasFailed makes the next prepare() ask for a rebuild.
 */
#include "nodes/patch/SoulPatch.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "core/threads/JavascriptThreadPool.h"
#include "core/tree/Processor.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/network/DspHelpers.h"
#include "nodes/patch/CompilerCacheFolder.h"
#include "nodes/patch/PatchNodes.h"
#include "nodes/patch/VirtualOrvaFile.h"

namespace scriptnode::core
{

using namespace soul::patch;

/** Patches may tell what they do. Nobody reads it. */
class SilentDebugHandler final : public RefCountHelper<DebugMessageHandler>
{
    void handleDebugMessage (uint64_t, const char*, const char*) override {}
};

/** Byte by byte. */
static juce::String toText (const soul::patch::String* text)
{
    const auto* characters = text != nullptr ? text->getCharPointer() : nullptr;
    juce::String result;

    // The cast keeps a byte such as 0xe9 at 233, where a signed char would give -23.
    for (; characters != nullptr && *characters != 0; ++characters)
        result << juce::String::charToString (static_cast<uint8_t> (*characters));

    return result;
}

static int countChannels (const Span<Bus>& buses)
{
    uint32_t sum = 0;

    for (const auto& bus : buses)
        sum += bus.numChannels;

    return static_cast<int> (sum);
}

//==============================================================================
void SoulPatch::initialise (NodeBase& n)
{
    node = &n;
    const auto isPolyphonic = n.getLink().isPolyphonic;
    // As many as there are voices in a compiled patch, since repeatEvents() uses one index for
    // both.
    knownEvents.assign (isPolyphonic ? VoiceIndex::numSlots : 1, KnownEvents (isPolyphonic));
    patchFile.initialise (node, this);
}

/** The stored parameters stay while there are as many in the patch. */
void SoulPatch::createParameters (ParameterList& list)
{
    juce::StringArray names;

    for (const auto& stored : node->getValueTree().getChildWithName (PropertyIds::Parameters))
        names.addIfNotAlreadyThere (stored[PropertyIds::ID].toString());

    if (playing != nullptr)
    {
        const auto& inPatch = playing->parameterNames;

        // Stored A and B with A, B and C in the patch give A, B and C; stored A, B and C with A
        // and B in the patch give A and B. With equal numbers the stored names stay, even if the
        // patch has others.
        if (inPatch.size() > names.size())
            names.mergeArray (inPatch);
        else if (inPatch.size() < names.size())
            for (int i = names.size(); --i >= 0;)
                if (! inPatch.contains (names[i]))
                    names.remove (i);
    }

    names.removeEmptyStrings();

    // Bound to the name and not to the position, as the stored order may differ from that of the
    // patch.
    for (const auto& name : names)
        list.add ({ name, ParameterRange (0.0, 1.0), 0.0, [this, name] (double value) { setParameter (name, value); } });
}

//==============================================================================
// Loading

void SoulPatch::prepare (const PrepareSpecs& newSpecs)
{
    specs = newSpecs;
    const PatchPlayerConfiguration configuration { specs.sampleRate, static_cast<uint32_t> (specs.blockSize) };
    // The voices are compiled with one configuration, so the first can answer for the rest.
    auto fits = playing != nullptr && playing->numOutputs == specs.numChannels && ! playing->voices.front().player->needsRebuilding (configuration);

    {
        const NetworkLock::ScopedLockType sl (node->getLink().networkLock);
        // A player that has failed in process() counts as unfit even when the specs are the same,
        // so that it gets replaced.
        fits = fits && ! playing->hasFailed;
        isPlayable = fits;
    }

    if (! fits)
        NetworkEdit::callAfterwards (node->getLink(), [this, keepAlive = NodeBase::Ptr (node)] { rebuildForOtherSpecs(); });
}

/** The host's thread doesn't wait for it. The instrument does, as long as a patch is missing that has played. */
void SoulPatch::rebuildForOtherSpecs()
{
    auto& controller = node->getLink().controller;
    auto* module = node->getProcessor();

    // Both branches do the same rebuild and differ only in the thread. After an error, with audio
    // running, it is a low-priority job of the script pool; otherwise the kill state handler runs
    // it on the sample loading thread.
    if (state == State::error && controller.getKillStateHandler().isAudioRunning())
    {
        const auto task = [this, keepAlive = NodeBase::Ptr (node)] (ScriptTaskTarget*)
        {
            rebuild();
            return juce::Result::ok();
        };

        controller.getJavascriptThreadPool().addJob (JavascriptThreadPool::Task::Kind::LowPriorityCallback, dynamic_cast<ScriptTaskTarget*> (module), task);
    }
    else
    {
        const auto task = [this, keepAlive = NodeBase::Ptr (node)] (Processor*)
        {
            rebuild();
            return SafeFunctionCall::Status::OK;
        };

        controller.getKillStateHandler().deferToThread (module, task, KillStateHandler::TargetThread::SampleLoadingThread);
    }
}

void SoulPatch::rebuildAfterEdit()
{
    if (node != nullptr)
        NetworkEdit::callAfterwards (node->getLink(), [this, keepAlive = NodeBase::Ptr (node)] { rebuild(); });
}

void SoulPatch::rebuild()
{
    // Rebuilds can be asked for from several threads. One that waits here reads the reference and
    // the specs only afterwards, so the last one works with the newest values.
    const juce::ScopedLock oneRebuild (rebuildLock);
    juce::String reference;
    PrepareSpecs wantedSpecs;

    {
        // The edit ends with this block, before the slow compiling starts. What changes in between
        // is caught by play(), which compares the specs again.
        const NetworkEdit edit (node->getLink());

        if (edit.getNetwork() == nullptr)
            return;

        reference = patchFile.get();
        wantedSpecs = specs;
    }

    // Made once and kept for later rebuilds. If the folder can't be had, the pointer stays null
    // and the next rebuild tries again.
    if (! cache)
    {
        constexpr int maxNumFiles = 32;
        const auto binaries = node->getLink().controller.getSampleManager().getFileHandler().getSubDirectory (FileHandlerBase::Binaries);

        // A patch can do without it
        if (const auto folder = binaries.getChildFile ("soul_cache"); binaries != juce::File() && folder.createDirectory().wasOk())
            cache = RefCountingPtr<CompilerCache> (new CompilerCacheFolder (folder, maxNumFiles));
    }

    // Nothing to compile for yet. The prepare() that brings real specs finds no fitting patch and
    // asks for a rebuild itself.
    if (wantedSpecs.blockSize == 0 || wantedSpecs.numChannels == 0)
    {
        state = State::waitingForPrepare;
        return;
    }

    state = State::compiling;

    // A failure leaves playing and isPlayable untouched: after an edit that doesn't compile, the
    // former patch can sound on while the state says error.
    try
    {
        play (compile (reference, wantedSpecs));
        return;
    }
    catch (const juce::String& error)
    {
        setTexts (getPatchName(), error);
    }
    catch (...)
    {
        setTexts (getPatchName(), "Can't play soul patch " + getPatchName());
    }

    state = State::error;
}

/** @throws what is wrong, as a text; the library may throw anything. */
std::unique_ptr<SoulPatch::Playing> SoulPatch::compile (const juce::String& reference, const PrepareSpecs& wantedSpecs)
{
    const auto createPatch = library->getCreateFunction();

    if (createPatch == nullptr)
        throw "Can't find Soul DLL at " + LibraryHolder::getNamedFile().getFullPathName();

    auto& controller = node->getLink().controller;
    const RefCountingPtr<VirtualOrvaFile> file (new VirtualOrvaFile (controller, PoolHelpers::Reference (&controller, reference, FileHandlerBase::AdditionalSourceCode)));
    const auto name = file->getFileName();
    // Set before the checks below, so that an error is shown with the name of this patch and not
    // of the former one. It also clears the last error.
    setTexts (name, {});

    if (! file->canBeRead())
        throw "Can't find soul patch " + name;

    auto next = std::make_unique<Playing>();
    next->specs = wantedSpecs;
    next->patch = RefCountingPtr<Patch> (createPatch (file.get(), nullptr));

    if (! next->patch)
        throw "Can't create SOUL patch from " + name;

    const PatchPlayerConfiguration configuration { wantedSpecs.sampleRate, static_cast<uint32_t> (wantedSpecs.blockSize) };
    const RefCountingPtr<DebugMessageHandler> debugHandler (new SilentDebugHandler());
    // A polyphonic node gets a player for each voice slot, so that notes don't share the state of
    // one player. Otherwise a single player does it all.
    next->voices = std::vector<Voice> (node->getLink().isPolyphonic ? VoiceIndex::numSlots : 1);
    juce::PerformanceCounter counter ("s", 100);        // tells the log how long compiling takes

    for (auto& voice : next->voices)
    {
        counter.start();
        voice.player = RefCountingPtr<PatchPlayer> (next->patch->compileNewPlayer (configuration, cache.get(), nullptr, nullptr, debugHandler.get()));
        counter.stop();

        if (! voice.player)
            throw "Can't create SOUL patch player from " + name;

        for (auto* parameter : voice.player->getParameters())
            voice.parameters.emplace_back (parameter);
    }

    // All voices come from the same patch and configuration, so the first one's buses and
    // parameters stand for the others.
    const auto& first = next->voices.front();
    next->numInputs = countChannels (first.player->getInputBuses());
    next->numOutputs = countChannels (first.player->getOutputBuses());

    // Only the outputs have to match; process() sorts out the inputs. In a stereo node a patch
    // with 1 input and 2 outputs passes, while one with 2 inputs and 1 output gives "Channel
    // mismatch: 2/1. Expected: 2/2".
    if (next->numOutputs != wantedSpecs.numChannels)
    {
        const juce::String expected (wantedSpecs.numChannels);
        throw "Channel mismatch: " + juce::String (next->numInputs) + "/" + juce::String (next->numOutputs) + ". Expected: " + expected + "/" + expected;
    }

    if (! first.player->isPlayable())
        throw "Can't play soul patch " + name;

    // In the order of the voices' parameters, because play() and setParameter() use an index into
    // one list for the other.
    for (const auto& parameter : first.parameters)
        next->parameterNames.add (toText (parameter->name));

    return next;
}

void SoulPatch::play (std::unique_ptr<Playing> next)
{
    const NetworkEdit edit (node->getLink());

    // Prepared anew meanwhile: then another rebuild is on its way
    if (edit.getNetwork() == nullptr || specs != next->specs)
        return;

    const auto stored = node->getValueTree().getChildWithName (PropertyIds::Parameters);

    // Done before the swap, while nobody else can reach these players, so that the first block
    // already has the right values. A parameter that is new to the node starts at 0, the default
    // in createParameters().
    for (int i = 0; i < next->parameterNames.size(); ++i)
    {
        const auto parameter = node->getParameter (next->parameterNames[i]);
        const auto value = parameter != nullptr ? parameter->getValue() : 0.0;

        for (const auto& voice : next->voices)
            if (juce::isPositiveAndBelow (i, voice.parameters.size()))
                voice.parameters[static_cast<size_t> (i)]->setValue (static_cast<float> (value));
    }

    {
        // The lock covers only the swap and the repeated events. The former patch is then in next
        // and gets deleted after the lock has been let go.
        const NetworkLock::ScopedLockType sl (node->getLink().networkLock);
        playing.swap (next);
        isPlayable = true;

        for (auto& voice : playing->voices)
            repeatEvents (voice);
    }

    // Must follow the swap, as createParameters() takes the names from playing.
    static_cast<WrapperNode&> (*node).updateParameters();

    for (int i = 0; i < playing->parameterNames.size(); ++i)
        if (const auto parameter = node->getParameter (playing->parameterNames[i]))
        {
            const auto& own = *playing->voices.front().parameters[static_cast<size_t> (i)].get();
            ParameterRange range (0.0, 1.0);
            // createParameters() gives every parameter the range 0 to 1; the patch's own limits
            // and step take its place here.
            range.start = own.minValue;
            range.end = own.maxValue;
            range.interval = own.step;
            DspHelpers::storeRangeInValueTree (parameter->getValueTree(), range);
        }

    state = State::ready;
}

void SoulPatch::setTexts (const juce::String& name, const juce::String& error)
{
    // Both texts change under one lock, and the getters copy under it, so that a reader on another
    // thread doesn't meet a string halfway through its assignment.
    const juce::SpinLock::ScopedLockType sl (textLock);
    patchName = name;
    errorMessage = error;
}

juce::String SoulPatch::getPatchName() const
{
    const juce::SpinLock::ScopedLockType sl (textLock);
    return patchName;
}

juce::String SoulPatch::getErrorMessage() const
{
    const juce::SpinLock::ScopedLockType sl (textLock);
    return errorMessage;
}

//==============================================================================
// Playing

std::span<SoulPatch::Voice> SoulPatch::getChangedVoices() const noexcept
{
    // Empty while there is no patch, which is why the loops over it may use playing without a
    // check.
    return playing != nullptr ? node->getLink().voiceIndex.getChanged (std::span (playing->voices)) : std::span<Voice>();
}

void SoulPatch::setParameter (const juce::String& name, double value) noexcept
{
    // An unknown name gives the index -1, which the range check turns away.
    for (auto& voice : getChangedVoices())
        if (const auto i = playing->parameterNames.indexOf (name); juce::isPositiveAndBelow (i, voice.parameters.size()))
            voice.parameters[static_cast<size_t> (i)]->setValue (static_cast<float> (value));
}

/** All notes are over, unless a player is still to come: an effect that was off may not have heard their ends. */
void SoulPatch::reset() noexcept
{
    if (node->isStartingVoice())
    {
        for (auto& known : node->getLink().voiceIndex.getChanged (std::span (knownEvents)))
            known.forgetNotes();

        for (auto& voice : getChangedVoices())
        {
            voice.startNote();

            // startNote() has emptied the queue of such a voice, so what is still known after
            // forgetNotes() must be told again.
            if (! voice.hasPlayed)
                repeatEvents (voice);
        }
    }
    else if (isPlayable)
    {
        for (auto& known : knownEvents)
            known.forgetNotes();

        forgetInput();
    }
}

/** Held notes play on. */
void SoulPatch::forgetInput() noexcept
{
    if (! isPlayable)
        return;

    // A player that has rendered nothing since its last reset has nothing to forget, so a second
    // call in a row does no work.
    for (auto& voice : getChangedVoices())
        if (std::exchange (voice.hasPlayed, false))
        {
            voice.player->reset();
            // Queued note-ons have to go first: knownEvents has them too, and repeatEvents() would
            // start those notes twice.
            voice.forgetThePast (false);
            repeatEvents (voice);
        }
}

/** Tells a player that has begun anew which notes sound already, and where the controllers are. */
void SoulPatch::repeatEvents (Voice& voice) noexcept
{
    // Works only for an element of playing->voices, as the index comes from its address.
    const auto index = static_cast<size_t> (&voice - playing->voices.data());
    knownEvents[index].repeat ([&] (const auto& event) { voice.add (event.toMidiMessage(), 0); });
}

/** A patch that takes over goes on with these. */
void SoulPatch::followEvents (const OrvaEvent& event) noexcept
{
    for (auto& known : node->getLink().voiceIndex.getChanged (std::span (knownEvents)))
        known.follow (event);
}

void SoulPatch::Voice::add (const juce::MidiMessage& message, int frameIndex) noexcept
{
    const auto endsAll = message.isAllNotesOff() || message.isAllSoundOff();

    // When the queue is full, other messages are lost, but the ends of notes are remembered, or
    // the notes would hang.
    if (numMessages < maxMessages)
    {
        auto& added = messages[static_cast<size_t> (numMessages++)];
        added = { static_cast<uint32_t> (frameIndex), {} };
        // Shorter messages leave the remaining bytes at 0; longer ones are cut after the third.
        std::copy_n (message.getRawData(), juce::jmin (3, message.getRawDataSize()), added.bytes);
    }
    else if (endsAll || message.isNoteOff())
    {
        // Each channel has numKeys + 1 bits, the last of them for the end of all notes. Note 60 on
        // channel 2 gives numKeys + 61.
        waitingNoteOffs[static_cast<size_t> ((message.getChannel() - 1) * (numKeys + 1) + (endsAll ? numKeys : message.getNoteNumber()))] = true;
    }
}

// Called after rendering. Note ends that found no room go to the start of the next block: late,
// but not lost.
void SoulPatch::Voice::startNextBlock() noexcept
{
    numMessages = 0;
    hasPlayed = true;
    addWaitingNoteOffs();
}

void SoulPatch::Voice::startNote() noexcept
{
    // A new player knows nothing of them
    if (! hasPlayed)
    {
        numMessages = 0;
        waitingNoteOffs.reset();
        return;
    }

    // The player may still sound from an earlier note. Queued note-ons of the past are dropped,
    // while note ends and controllers stay, so that it can finish. This also makes room for the
    // waiting note ends.
    forgetThePast (false);
    addWaitingNoteOffs();
}

// Shrinks the queue to what still counts and moves that to frame 0. A message goes when a later
// one overrides it or ends its note. Controller 7 at 10, controller 7 at 90, note 60 on, note 60
// off: what stays is controller 7 at 90 and the note-off.
void SoulPatch::Voice::forgetThePast (bool keepsHeldNotes) noexcept
{
    // The count starts again from 0 while the old end is remembered. Messages that stay are
    // written to the front, at or before the one being read, so that those still to come are
    // intact.
    const auto end = messages.begin() + std::exchange (numMessages, 0);

    for (auto message = messages.begin(); message != end; ++message)
    {
        const auto [status, number, value] = message->bytes;
        // From 0xc0 on, a status holds one value for the whole channel, such as the pitch wheel,
        // so its first data byte doesn't tell two messages apart.
        const auto isForOneNumber = status < 0xc0, isNoteOn = (status & 0xf0) == 0x90 && value != 0;

        const auto isPast = std::any_of (message + 1, end, [&] (const auto& later)
        {
            const auto [laterStatus, laterNumber, laterValue] = later.bytes;
            const auto endsNote = (laterStatus & 0xf0) == 0x80 && laterNumber == number;
            // Controllers 120 and 123 are all sound off and all notes off.
            const auto endsAllNotes = (laterStatus & 0xf0) == 0xb0 && (laterNumber == 120 || laterNumber == 123);

            // A note-on with value 0 ends a note as well; it has the same status byte as the
            // note-on, so the second line finds it.
            return (isNoteOn && (laterStatus & 15) == (status & 15) && (endsNote || endsAllNotes))
                    || (laterStatus == status && (! isForOneNumber || laterNumber == number));
        });

        if (! isPast && (keepsHeldNotes || ! isNoteOn))
            messages[static_cast<size_t> (numMessages++)] = { 0, { status, number, value } };
    }
}

void SoulPatch::Voice::addWaitingNoteOffs() noexcept
{
    if (waitingNoteOffs.none())
        return;

    // Those that don't fit stay marked for the next block. The check for room also means that
    // add() can't mark the same bit again.
    for (size_t i = 0; i < waitingNoteOffs.size() && numMessages < maxMessages; ++i)
        if (waitingNoteOffs[i])
        {
            // The reverse of the sum in add(): numKeys + 61 gives channel 2 and key 60.
            const auto channel = static_cast<int> (i) / (numKeys + 1) + 1, key = static_cast<int> (i) % (numKeys + 1);
            waitingNoteOffs[i] = false;
            add (key == numKeys ? juce::MidiMessage::allNotesOff (channel) : juce::MidiMessage::noteOff (channel, key), 0);
        }
}

void SoulPatch::handleOrvaEvent (const OrvaEvent& event) noexcept
{
    const auto message = event.toMidiMessage();
    followEvents (event);

    for (auto& voice : getChangedVoices())
    {
        voice.add (message, event.getTimeStamp());

        // While the node is bypassed, no rendered block empties the queue. Cutting it down after
        // each event keeps it short, and held notes stay in it for when the node plays again.
        if (node->isBypassed())
            voice.forgetThePast (true);
    }
}

static RenderResult tryToRender (PatchPlayer& player, RenderContext& context) noexcept
{
    // An exception that got out of this noexcept function would end the whole program.
    try
    {
        return player.render (context);
    }
    catch (...)
    {
        return RenderResult::wrongNumberOfChannels;     // whatever it is, it plays no more
    }
}

void SoulPatch::process (ProcessData& block) noexcept
{
    // isPlayable is switched on only once a patch is there, so playing needs no check of its own.
    if (! isPlayable || block.size == 0)
        return;

    auto& voice = playing->voices[playing->voices.size() > 1 ? static_cast<size_t> (node->getLink().voiceIndex.getSlot()) : 0];

    // Events come with their place in the host's block, of which this one may be a piece
    for (int i = 0; i < voice.numMessages; ++i)
    {
        auto& message = voice.messages[static_cast<size_t> (i)];
        // An event at frame 300 in a piece of 128 frames goes to frame 127, so that it isn't lost
        // or out of range.
        message.frameIndex = juce::jmin<uint32_t> (message.frameIndex, static_cast<uint32_t> (block.size - 1));
    }

    // A mono patch with stereo output reads just the first channel. Otherwise a patch with inputs
    // gets as many as the block has channels.
    const auto numInputs = playing->numInputs == 0 ? 0 : playing->numInputs == 1 && playing->numOutputs == 2 ? 1 : block.numChannels;

    // Input and output are the same channels: the patch renders in place.
    RenderContext context { block.data, block.data, voice.messages.data(), nullptr,
                            static_cast<uint32_t> (block.size), static_cast<uint32_t> (numInputs), static_cast<uint32_t> (block.numChannels),
                            static_cast<uint32_t> (voice.numMessages), 0, 0 };

    if (const auto result = tryToRender (*voice.player.get(), context); result != RenderResult::ok)
    {
        state = result == RenderResult::noProgramLoaded ? State::noProgram : State::error;
        // isPlayable stops the playing at once; hasFailed stays with this patch, so that prepare()
        // can't switch it on again.
        playing->hasFailed = true;
        isPlayable = false;
    }

    // After a failure too, so that old messages don't stay in the queue.
    voice.startNextBlock();
}

NodeForms getSoul()     { return makeForms<SoulPatch>(); }

} // namespace scriptnode::core
