#include "ui/panels/processor/AhdsrGraph.h"

#include "core/controller/MainController.h"
#include "ui/widgets/OutlinedPath.h"

namespace orva
{

/** The attributes as they lie in the cache. */
enum AhdsrGraphValue { AttackTime, AttackLevel, HoldTime, DecayTime, SustainLevel, ReleaseTime, AttackBend };

AhdsrGraph::AhdsrGraph (AhdsrEnvelope& envelope) : module (&envelope)
{
    setColour (bgColour, juce::Colour());
    setColour (fillColour, juce::Colour());
    setColour (lineColour, juce::Colour (0x4cd3d3d3));
    setColour (outlineColour, juce::Colour (0x19d3d3d3));
    timerCallback();
    startTimer (50);
}

void AhdsrGraph::timerCallback()
{
    const auto* envelope = getEnvelope();

    if (envelope == nullptr)
        return stopTimer();

    auto newAttributes = attributes;

    for (int i = 0; i < numAttributes; ++i)
        newAttributes[(size_t) i] = envelope->getAttribute (AhdsrEnvelope::Attack + i);

    if (newAttributes != attributes)
    {
        attributes = newAttributes;
        rebuildPath();
    }

    const auto lastState = std::exchange (played, envelope->getDisplayedState()).state;

    if (const auto newMarker = findMarker(); newMarker != marker || played.state != lastState)
    {
        marker = newMarker;
        repaint();
    }
}

//==============================================================================
static float getDepth (float decibels)      { return std::pow (juce::jlimit (0.0f, 1.0f, -decibels / 100.0f), 0.4f); }
static float getTimeShare (float ms)        { return std::pow (juce::jmax (0.0f, ms) / 20000.0f, 0.2f); }

void AhdsrGraph::rebuildPath()
{
    constexpr float margin = 3.0f;

    const auto width = (float) getWidth() - 2.0f * margin, height = (float) getHeight() - 2.0f * margin;
    const auto unit = 0.2f * width, left = margin, bottom = margin + height;
    const auto time = [&] (AhdsrGraphValue i) { return unit * getTimeShare (attributes[i]); };

    const auto sustainDepth = getDepth (attributes[SustainLevel]), peakDepth = juce::jmin (getDepth (attributes[AttackLevel]), sustainDepth);
    const auto peakY = margin + peakDepth * height, sustainY = margin + sustainDepth * height;

    const auto attackEnd = left + time (AttackTime), holdEnd = attackEnd + time (HoldTime);
    const auto sustainEnd = juce::jmax (holdEnd, 0.8f * width), releaseEnd = sustainEnd + time (ReleaseTime);
    const auto decayEnd = juce::jmin (holdEnd + 4.0f * time (DecayTime), sustainEnd);
    const auto attackBendY = peakY + height * (1.0f - peakDepth) * attributes[AttackBend];

    const auto addAttack = [&] (juce::Path& p) { p.quadraticTo ((left + attackEnd) * 0.5f, attackBendY, attackEnd, peakY); };
    const auto addHold = [&] (juce::Path& p) { p.lineTo (holdEnd, peakY); };
    const auto addRelease = [&] (juce::Path& p) { p.quadraticTo (sustainEnd, bottom, releaseEnd, bottom); };

    const auto addDecay = [&] (juce::Path& p)
    {
        p.quadraticTo (holdEnd, sustainY, decayEnd, sustainY);
        p.lineTo (sustainEnd, sustainY);
    };

    envelopePath.clear();
    envelopePath.startNewSubPath (left, bottom);
    addAttack (envelopePath);
    addHold (envelopePath);
    addDecay (envelopePath);
    addRelease (envelopePath);
    envelopePath.closeSubPath();

    const auto setSegment = [&] (Segment& segment, float start, float startY, float end, const auto& addCurve)
    {
        segment.area.clear();
        segment.area.startNewSubPath (start, bottom);
        segment.area.lineTo (start, startY);
        addCurve (segment.area);
        segment.area.lineTo (end, bottom);
        segment.area.closeSubPath();
        segment.width = { start, end };
    };

    setSegment (attack, left, bottom, attackEnd, addAttack);
    setSegment (hold, attackEnd, peakY, holdEnd, addHold);
    setSegment (decay, holdEnd, peakY, sustainEnd, addDecay);
    setSegment (release, sustainEnd, sustainY, releaseEnd, addRelease);
    marker = findMarker();
    repaint();
}

//==============================================================================
const AhdsrGraph::Segment* AhdsrGraph::findPlayedSegment() const
{
    switch (played.state)
    {
        case State::Attack:     return &attack;
        case State::Hold:       return &hold;
        case State::Decay:
        case State::Sustain:    return &decay;
        case State::Release:    return &release;
        default:                return nullptr;
    }
}

/** The marker lies on the line, as far as the segment has been played. */
std::optional<juce::Point<float>> AhdsrGraph::findMarker() const
{
    const auto* segment = findPlayedSegment();

    if (segment == nullptr || module == nullptr)
        return {};

    const auto getLength = [this]
    {
        switch (played.state)
        {
            case State::Attack:     return attributes[AttackTime];
            case State::Hold:       return attributes[HoldTime];
            case State::Decay:      return attributes[DecayTime] * 0.5f;
            case State::Release:    return attributes[ReleaseTime] * 0.8f;
            default:                return 0.001f;
        }
    };

    const auto length = getLength();
    const auto elapsed = (module->getMainController()->getUptime() - played.changeTime) * 1000.0;
    const auto progress = length > 0.0f ? (float) juce::jlimit (0.01, 1.0, elapsed / length) : 0.0f;

    const auto x = segment->width.getStart() + segment->width.getLength() * progress, bottom = (float) getHeight() - 4.0f;
    const auto line = envelopePath.getClippedLine ({ x, 0.0f, x, bottom }, false);

    // Where the envelope is silent, nothing of the line is inside.
    return line.getLength() > 0.0f ? std::optional (line.getStart()) : std::nullopt;
}

void AhdsrGraph::paint (juce::Graphics& g)
{
    if (isFlat)
    {
        g.fillAll (findColour (bgColour));
        g.setColour (findColour (fillColour));
        g.fillPath (envelopePath);
    }
    else
    {
        drawOutlinedPath (g, envelopePath, getWidth(), getHeight(), false);
    }

    g.setColour (findColour (lineColour));
    g.strokePath (envelopePath, juce::PathStrokeType (1.0f));
    g.setColour (findColour (outlineColour));
    g.drawRect (getLocalBounds(), 1);

    if (const auto* segment = findPlayedSegment())
    {
        g.setColour (juce::Colour (0x19ffffff));
        g.fillPath (segment->area);
    }

    if (marker)
    {
        g.setColour (findColour (lineColour).withAlpha (1.0f));
        g.drawEllipse (juce::Rectangle<float> (6.0f, 6.0f).withCentre (*marker), 2.0f);
    }
}

//==============================================================================
AhdsrGraphPanel::AhdsrGraphPanel (FloatingTile* parent) : PanelWithProcessorConnection (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour());
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colour (0x19ffffff));
    setDefaultPanelColour (PanelColourId::itemColour2, juce::Colour (0x7fffffff));
    setDefaultPanelColour (PanelColourId::itemColour3, juce::Colour (0x0cffffff));
}

std::unique_ptr<juce::Component> AhdsrGraphPanel::buildConnectedContent (int)
{
    auto* envelope = getConnectedModule<AhdsrEnvelope>();

    if (envelope == nullptr)
        return nullptr;

    auto graph = std::make_unique<AhdsrGraph> (*envelope);
    graph->setUseFlatColours (true);
    graph->setColour (AhdsrGraph::bgColour, findPanelColour (PanelColourId::bgColour));
    graph->setColour (AhdsrGraph::fillColour, findPanelColour (PanelColourId::itemColour1));
    graph->setColour (AhdsrGraph::lineColour, findPanelColour (PanelColourId::itemColour2));
    graph->setColour (AhdsrGraph::outlineColour, findPanelColour (PanelColourId::itemColour3));
    graph->setOpaque (findPanelColour (PanelColourId::bgColour).isOpaque());
    return graph;
}

} // namespace orva
