#pragma once

#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/OrvaDspBase.h"
#include "nodes/algorithm/PlayedText.h"
#include "snex/runtime/JitExpression.h"

namespace scriptnode::core
{

/** Makes each sample what a formula says of it, such as "input * 0.5". A text that is no formula leaves the last one in use. */
class simple_jit final : public OrvaDspBase
{
public:
    static constexpr bool hasState = false;

    void createParameters (ParameterList&) override               { code.initialise(); }
    void initialise (NodeBase&) override;

    int getExtraWidth() const override                            { return 384; }
    int getExtraHeight() const override                           { return 50; }

    void process (ProcessData&) noexcept;

    /** The mistake in the present text, or nothing. With the tree lock held. */
    const juce::String& getErrorMessage() const noexcept          { return errorMessage; }

    NodePropertyT<juce::String> code { "Code", "input", [this] (auto&) { followText(); } };

private:
    void followText();
    juce::String compile (const juce::String& formula);

    NodeBase* node = nullptr;
    juce::String errorMessage;
    PlayedText playedText;
    snex::JitExpression::Ptr expression;    // with the network lock held
};

} // namespace scriptnode::core
