#pragma once

#include <bitset>
#include "core/threads/SafeFunctionCall.h"
#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/OrvaDspBase.h"
#include "nodes/algorithm/KnownEvents.h"
#include "nodes/patch/LibraryHolder.h"

namespace scriptnode::core
{

/** Plays a patch that a run-time library compiles, in one player for each voice. The patch's parameters become those of the node.

    Loading takes its time and other locks, so it never happens within an edit. What played before plays on until the new players are
    ready, unless they don't fit any more. */
class SoulPatch final : public OrvaDspBase
{
public:
    enum class State { noProgram, waitingForPrepare, compiling, ready, error };

    static constexpr bool isPolyphonic = true;

    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;

    int getExtraWidth() const override                            { return 200; }
    int getExtraHeight() const override                           { return 30; }

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void forgetInput() noexcept;
    void handleOrvaEvent (const OrvaEvent&) noexcept;
    void process (ProcessData&) noexcept;

    /** Any thread. */
    State getState() const noexcept                               { return state; }
    juce::String getPatchName() const;

    /** Why the last patch doesn't play, or nothing. */
    juce::String getErrorMessage() const;

    NodePropertyT<juce::String> patchFile { "SoulPatch", "{PROJECT_FOLDER}soul/patch.soulpatch", [this] (auto&) { rebuildAfterEdit(); } };

private:
    struct Voice
    {
        static constexpr int maxMessages = 128, numKeys = 128;

        /** Beyond the room for a block only what ends notes is kept: it comes with the next block. */
        void add (const juce::MidiMessage&, int frameIndex) noexcept;
        void startNextBlock() noexcept;

        /** Drops the events since its last block: they belong to earlier notes. */
        void startNote() noexcept;

        /** Leaves what still matters of messages that nobody has played: the ends of notes, the last value of each controller, and the
            notes that are held, if they are wanted. */
        void forgetThePast (bool keepsHeldNotes) noexcept;
        void addWaitingNoteOffs() noexcept;

        soul::patch::RefCountingPtr<soul::patch::PatchPlayer> player;
        std::vector<soul::patch::RefCountingPtr<soul::patch::Parameter>> parameters;
        std::array<soul::patch::MIDIMessage, maxMessages> messages;
        int numMessages = 0;
        bool hasPlayed = false;
        std::bitset<16 * (numKeys + 1)> waitingNoteOffs;        // for each channel those of the keys, then one for all of them
    };

    /** A compiled patch. */
    struct Playing
    {
        soul::patch::RefCountingPtr<soul::patch::Patch> patch;
        juce::StringArray parameterNames;
        std::vector<Voice> voices;
        PrepareSpecs specs;
        int numInputs = 0, numOutputs = 0;
        bool hasFailed = false;                                 // since then it is silent; with the network lock held
    };

    void rebuildAfterEdit();
    void rebuildForOtherSpecs();
    void rebuild();
    std::unique_ptr<Playing> compile (const juce::String& reference, const PrepareSpecs&);
    void play (std::unique_ptr<Playing>);
    void setParameter (const juce::String& name, double value) noexcept;
    void setTexts (const juce::String& name, const juce::String& error);
    std::span<Voice> getChangedVoices() const noexcept;
    void followEvents (const OrvaEvent&) noexcept;
    void repeatEvents (Voice&) noexcept;

    NodeBase* node = nullptr;
    PrepareSpecs specs;                                         // with the tree lock held

    juce::SharedResourcePointer<LibraryHolder> library;         // outlives what it has made
    soul::patch::RefCountingPtr<soul::patch::CompilerCache> cache;
    juce::CriticalSection rebuildLock;                          // before those of the graph

    std::unique_ptr<Playing> playing;                           // changes with both locks of the graph held
    bool isPlayable = false;                                    // with the network lock held
    std::vector<KnownEvents> knownEvents;                       // of each voice; with the network lock held

    std::atomic<State> state { State::noProgram };
    mutable juce::SpinLock textLock;
    juce::String patchName, errorMessage;
};

} // namespace scriptnode::core
