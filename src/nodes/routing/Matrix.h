#pragma once

#include "core/effects/RoutableProcessor.h"
#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::routing
{

/** Sends each channel to another one, and to a second one if it has a "send". What nothing is sent to becomes silent.

    Whoever changes the matrix changes the stored text as well, and the other way round. */
class Matrix : public OrvaDspBase,
               public RoutableProcessor
{
public:
    static constexpr bool hasState = false;

    void createParameters (ParameterList&) override    { embeddedData.initialise(); }
    void initialise (NodeBase&) override;
    int getExtraHeight() const override                { return 200; }

    /** The matrix gets as many channels as the signal. */
    void prepare (const PrepareSpecs&);
    void process (ProcessData&) noexcept;

    NodePropertyT<juce::String> embeddedData { "EmbeddedData", {}, [this] (const juce::var& text) { restore (text.toString()); } };

private:
    void sourceChannelCountChanged() override          { store(); }
    void destinationChannelCountChanged() override     { store(); }
    void routingChanged() override                     { store(); }

    void store();
    void restore (const juce::String& text);

    NodeBase* node = nullptr;
    bool isStoring = false;
};

} // namespace scriptnode::routing
