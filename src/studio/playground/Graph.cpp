#include "studio/playground/Graph.h"

#include "base/text/EmbeddedFonts.h"
#include "snex/types/TypedValue.h"
#include "ui/lookandfeel/WidgetColourIds.h"

namespace snex::jit
{

using orva::EmbeddedFonts;

Graph::Graph()
{
    addSelector (testSignalSelector, "Select test signal", { "Noise", "Ramp", "Fast Ramp" });
    addSelector (channelModeSelector, "Select channel mode", { "Mono", "Stereo" });
    addSelector (bufferSizeSelector, "Select Buffer size", { "16", "512", "44100" });
    addSelector (processingSelector, "Select processing", { "Frame", "Block" });

    viewport.setViewedComponent (&internalGraph, false);
    addAndMakeVisible (viewport);
}

void Graph::addSelector (juce::ComboBox& selector, const char* textWhenEmpty, std::initializer_list<const char*> items)
{
    using Ids = orva::WidgetColourIds;

    for (const auto* item : items)
        selector.addItem (item, selector.getNumItems() + 1);

    for (const auto id : { Ids::backgroundColourId, Ids::itemColourId, Ids::itemColour2Id, Ids::bgColourId, static_cast<int> (juce::ComboBox::outlineColourId) })
        selector.setColour (id, juce::Colours::transparentBlack);

    for (const auto id : { Ids::textColourId, static_cast<int> (juce::ComboBox::textColourId), static_cast<int> (juce::ComboBox::arrowColourId) })
        selector.setColour (id, juce::Colours::white);

    selector.setColour (juce::ComboBox::backgroundColourId, juce::Colour (0xff444444));
    selector.setTextWhenNothingSelected (textWhenEmpty);
    addAndMakeVisible (selector);
}

void Graph::setSignal (const juce::AudioBuffer<float>& signal)
{
    internalGraph.currentPosition = 0;
    internalGraph.rebuildPath (signal);
    repaint();
}

void Graph::setPosition (int sampleIndex)
{
    internalGraph.currentPosition = sampleIndex;
    internalGraph.repaint();
}

void Graph::resized()
{
    auto area = getLocalBounds();
    area.removeFromRight (60);      // for the numbers
    auto column = area.removeFromLeft (128);

    for (auto* selector : { &testSignalSelector, &channelModeSelector, &bufferSizeSelector, &processingSelector })
        selector->setBounds (column.removeFromTop (30));

    viewport.setBounds (area);

    for (int i = 0; i < 2; ++i)     // the first time may bring a scroll bar, which takes some height
        internalGraph.setSize (juce::roundToInt (static_cast<float> (viewport.getWidth()) * internalGraph.zoomFactor), viewport.getMaximumVisibleHeight());

    repaint();
}

void Graph::paint (juce::Graphics& g)
{
    g.setColour (juce::Colours::white);

    auto area = getLocalBounds().removeFromRight (50).withHeight (juce::jmin (getHeight(), viewport.getMaximumVisibleHeight()));
    const auto numChannels = internalGraph.stereo ? 2 : 1;

    for (int c = 0; c < numChannels; ++c)
    {
        auto part = area.removeFromTop (area.getHeight() / (numChannels - c));
        const auto peak = internalGraph.peaks[static_cast<size_t> (c)];
        g.drawText (juce::String (peak.getEnd(), 1), part.removeFromTop (18), juce::Justification::topLeft);
        g.drawText (juce::String (peak.getStart(), 1), part.removeFromBottom (18), juce::Justification::topLeft);
    }
}

//==============================================================================
void Graph::InternalGraph::rebuildPath (const juce::AudioBuffer<float>& signal)
{
    if (signal.getNumSamples() == 0 || signal.getNumChannels() == 0)
        return;

    if (&signal != &lastData)
        lastData.makeCopyOf (signal);

    stereo = lastData.getNumChannels() == 2;
    auto area = getLocalBounds();

    for (size_t c = 0; c < paths.size(); ++c)
    {
        const auto channel = static_cast<int> (c);
        const auto isShown = c == 0 || stereo;
        paths[c] = isShown ? createChannelPath (lastData, channel, stereo && c == 0 ? area.removeFromTop (area.getHeight() / 2) : area) : juce::Path();
        peaks[c] = isShown ? juce::FloatVectorOperations::findMinAndMax (lastData.getReadPointer (channel), lastData.getNumSamples()) : juce::Range<float>();
    }

    repaint();
}

juce::Path Graph::InternalGraph::createChannelPath (const juce::AudioBuffer<float>& signal, int channel, juce::Rectangle<int> area)
{
    const auto numSamples = signal.getNumSamples();
    juce::Path path;

    // Signals that aren't finite can't be drawn
    if (const auto peak = signal.getMagnitude (channel, 0, numSamples); ! (peak > 0.0f && std::isfinite (peak)))
        return path;

    const auto samplesPerPixel = static_cast<float> (numSamples) / static_cast<float> (juce::jmax (1, getWidth()));
    const auto step = juce::jmax (1, static_cast<int> (samplesPerPixel));
    pixelsPerSample = 1.0f / samplesPerPixel;
    path.startNewSubPath (0.0f, 1.0f);

    for (int i = 0; i < numSamples; i += step)
    {
        const auto range = juce::FloatVectorOperations::findMinAndMax (signal.getReadPointer (channel, i), juce::jmin (step, numSamples - i));
        const auto value = range.getEnd() > -range.getStart() ? range.getEnd() : range.getStart();
        path.lineTo (static_cast<float> (i), std::isfinite (value) ? 1.0f - value : 1.0f);
    }

    if (pixelsPerSample <= 10.0f)
    {
        path.lineTo (static_cast<float> (numSamples - 1), 1.0f);
        path.closeSubPath();
    }

    if (! path.getBounds().isEmpty())
        path.scaleToFit (static_cast<float> (area.getX()), static_cast<float> (area.getY()), static_cast<float> (area.getWidth()),
                         static_cast<float> (area.getHeight()), false);

    return path;
}

/** Lines stand on the points of the curve. */
int Graph::InternalGraph::getX (int sampleIndex) const
{
    if (lastData.getNumSamples() == 0)
        return 0;

    const auto target = static_cast<float> (sampleIndex) / static_cast<float> (lastData.getNumSamples()) * static_cast<float> (getWidth());

    for (juce::Path::Iterator i (paths[0]); i.next();)
        if (i.elementType != juce::Path::Iterator::closePath && i.x1 >= target)
            return juce::roundToInt (i.x1);

    return 0;
}

void Graph::InternalGraph::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0x33666666));
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));

    if (paths[0].isEmpty() && paths[1].isEmpty())
    {
        g.setColour (juce::Colour (0x7fffffff));
        g.drawText ("No signal to draw", getLocalBounds(), juce::Justification::centred);
    }

    g.setColour (juce::Colour (0xccffffff));

    for (const auto& path : paths)
    {
        if (pixelsPerSample > 10.0f)
            g.strokePath (path, juce::PathStrokeType (2.0f));
        else
            g.fillPath (path);
    }

    const auto height = static_cast<float> (getHeight());

    if (currentPosition > 0 && lastData.getNumSamples() > 0)
    {
        g.setColour (juce::Colours::red);
        g.drawVerticalLine (getX (currentPosition), 0.0f, height);
    }

    if (pixelsPerSample > 20.0f)
    {
        g.setColour (juce::Colour (0x4cffffff));

        for (int i = 0; i < lastData.getNumSamples(); ++i)
            g.drawVerticalLine (getX (i), 0.0f, height);
    }

    if (! hoverPosition.isOrigin())
        drawReadOut (g);
}

void Graph::InternalGraph::drawReadOut (juce::Graphics& g) const
{
    const auto numSamples = lastData.getNumSamples(), width = juce::jmax (1, getWidth());
    const auto position = juce::jlimit (0.0f, 1.0f, static_cast<float> (hoverPosition.x) / static_cast<float> (width));
    const auto index = juce::jlimit (0, juce::jmax (0, numSamples - 1), juce::roundToInt (position * static_cast<float> (numSamples)));
    const auto x = static_cast<float> (getX (index)), height = static_cast<float> (getHeight());
    const auto y = static_cast<float> (juce::roundToInt (paths[0].getClippedLine ({ x, 0.0f, x, height }, false).getEndY()));

    g.fillRect (x - 2.0f, y - 2.0f, 4.0f, 4.0f);
    g.setColour (juce::Colours::white);
    g.drawVerticalLine (static_cast<int> (x), 0.0f, height);

    if (! isTimerRunning() && numSamples > 0)
        drawValue (g, index);
}

void Graph::InternalGraph::drawValue (juce::Graphics& g, int sampleIndex) const
{
    const auto channel = stereo && hoverPosition.y > getHeight() / 2 ? 1 : 0;
    const auto text = "data[" + juce::String (sampleIndex) + "]: " + TypedValue (lastData.getSample (channel, sampleIndex)).toString();
    const auto font = EmbeddedFonts::getMonospacedFont (14.0f);
    const auto width = font.getStringWidth (text) + 10;

    const juce::Rectangle<int> box (juce::jmax (0, juce::jmin (getWidth() - width, hoverPosition.x - width / 2)),
                                    juce::jmax (0, juce::jmin (getHeight() - 20, hoverPosition.y - 20)), width, 19);

    g.setColour (juce::Colour (0xeeaaaaaa));
    g.fillRoundedRectangle (box.toFloat(), 2.0f);
    g.setColour (juce::Colour (0xe6000000));
    g.drawRoundedRectangle (box.toFloat(), 2.0f, 1.0f);
    g.setFont (font);
    g.drawText (text, box, juce::Justification::centred);
}

void Graph::InternalGraph::mouseMove (const juce::MouseEvent& event)
{
    hoverPosition = event.getPosition();
    startTimer (1200);
    repaint();
}

void Graph::InternalGraph::timerCallback()
{
    stopTimer();
    repaint();
}

void Graph::InternalGraph::mouseExit (const juce::MouseEvent&)
{
    stopTimer();
    hoverPosition = {};
    repaint();
}

void Graph::InternalGraph::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    if (! event.mods.isAnyModifierKeyDown())
        return juce::Component::mouseWheelMove (event, wheel);

    zoomFactor = juce::jlimit (1.0f, 32.0f, zoomFactor + 5.0f * wheel.deltaY);

    if (auto* graph = findParentComponentOfClass<Graph>())
        graph->resized();
}

} // namespace snex::jit
