#pragma once

#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/OrvaDspBase.h"
#include "nodes/algorithm/KnownEvents.h"
#include "nodes/algorithm/PlayedText.h"
#include "nodes/compiled/ProgramVoices.h"
#include "snex/runtime/GlobalScope.h"

namespace scriptnode::core
{

/** Plays a program of the signal language. Its functions called "set..." are the parameters.

    A new text is compiled, prepared and given the values of the parameters while the old program plays. Then the two change places
    between two blocks. A text that doesn't compile leaves everything as it was. */
class JitAlgorithm : public OrvaDspBase
{
public:
    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;

    void prepare (const PrepareSpecs&);
    size_t getNumBytesFor (const PrepareSpecs&) const noexcept    { return program != nullptr ? program->getNumBytes() : 0; }
    void reset() noexcept;
    void forgetInput() noexcept;
    void handleOrvaEvent (const OrvaEvent&) noexcept;
    void process (ProcessData&) noexcept;

    /** The mistake in the present text, or nothing. With the tree lock held. */
    juce::String getErrorMessage() const;

    /** For frames and for blocks: a CallbackCollection::CallbackKind. */
    std::array<int, 2> getUsedCallbacks() const noexcept;

    NodePropertyT<juce::String> code { "Code", {}, [this] (auto&) { followText(); } };

protected:
    explicit JitAlgorithm (int numVoices);

private:
    void followText();
    juce::String compile (const juce::String& program);
    void play (std::unique_ptr<ProgramVoices>);
    void setParameter (const juce::Identifier& name, double value) noexcept;
    void repeatEvents (size_t voice) const noexcept;

    template <typename Function>
    void playVoice (Function&& play) noexcept;

    size_t getPlayedVoice() const noexcept;
    juce::Range<size_t> getChangedVoices() const noexcept;

    const int numVoices;
    NodeBase* node = nullptr;
    PrepareSpecs specs;

    snex::jit::GlobalScope scope;                   // outlives what it has compiled
    juce::String text, errorMessage;
    PlayedText playedText;
    std::unique_ptr<ProgramVoices> program;         // changes with both locks held; null until a text compiles
    std::vector<KnownEvents> knownEvents;           // of each voice; with the network lock held
};

template <int NV>
class jit_impl final : public JitAlgorithm
{
public:
    static constexpr bool isPolyphonic = NV > 1;

    jit_impl() : JitAlgorithm (NV) {}
};

} // namespace scriptnode::core
