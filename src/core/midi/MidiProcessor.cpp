#include "core/midi/MidiProcessor.h"

namespace orva
{

MidiProcessor::MidiProcessor (MainController* controller, const juce::String& id)
    : Processor (controller, id, 1)
{
}

juce::ValueTree MidiProcessor::exportAsValueTree() const
{
    auto tree = Processor::exportAsValueTree();
    saveOwnAttributes (tree);
    return tree;
}

void MidiProcessor::restoreFromValueTree (const juce::ValueTree& tree)
{
    Processor::restoreFromValueTree (tree);
    loadOwnAttributes (tree);
}

/** A five-pin socket. */
juce::Path MidiProcessor::getSymbol() const
{
    juce::Path path;
    path.addEllipse (0.0f, 0.0f, 100.0f, 100.0f);
    path.setUsingNonZeroWinding (false);

    for (int pin = 0; pin < 5; ++pin)
    {
        const auto centre = juce::Point<float> (50.0f, 50.0f).getPointOnCircumference (30.0f, juce::degreesToRadians (45.0f * static_cast<float> (pin - 2)));
        path.addEllipse (juce::Rectangle<float> (13.0f, 13.0f).withCentre (centre));
    }

    return path;
}

} // namespace orva
