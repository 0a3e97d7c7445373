#pragma once

#include "base/threads/WeakReference.h"
#include "modules/modulators/AhdsrEnvelope.h"
#include "ui/panels/processor/PanelWithProcessorConnection.h"

namespace orva
{

/** Draws the shape of an envelope, and a dot where its newest voice is. */
class AhdsrGraph : public juce::Component,
                   private juce::Timer
{
public:
    enum ColourIds
    {
        bgColour = 0,
        fillColour,
        lineColour,
        outlineColour
    };

    explicit AhdsrGraph (AhdsrEnvelope&);

    /** Without them it has the pale look of all curves. */
    void setUseFlatColours (bool shouldBeFlat) noexcept             { isFlat = shouldBeFlat; }

    void paint (juce::Graphics&) override;
    void resized() override                                         { rebuildPath(); }

private:
    static constexpr int numAttributes = 7;

    /** A part of the envelope, with the area below it. */
    struct Segment
    {
        juce::Path area;
        juce::Range<float> width;
    };

    using State = AhdsrEnvelope::State;

    AhdsrEnvelope* getEnvelope() const noexcept                     { return dynamic_cast<AhdsrEnvelope*> (module.get()); }
    void timerCallback() override;
    void rebuildPath();
    const Segment* findPlayedSegment() const;
    std::optional<juce::Point<float>> findMarker() const;

    const WeakReference<Processor> module;
    std::array<float, numAttributes> attributes {};
    juce::Path envelopePath;
    Segment attack, hold, decay, release;
    AhdsrEnvelope::DisplayedState played { State::Idle, 0.0 };
    std::optional<juce::Point<float>> marker;
    bool isFlat = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AhdsrGraph)
};

class AhdsrGraphPanel : public PanelWithProcessorConnection
{
public:
    explicit AhdsrGraphPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "AHDSRGraph"; }
    juce::Identifier getConnectableTypeId() const override          { return "AHDSR"; }
    std::unique_ptr<juce::Component> buildConnectedContent (int) override;
};

} // namespace orva
