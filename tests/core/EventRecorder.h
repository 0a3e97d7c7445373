#pragma once

#include "core/midi/MidiProcessor.h"

#include <vector>

namespace orva::test
{

/** Writes down the events that reach it. */
struct EventRecorder : MidiProcessor
{
    explicit EventRecorder (MainController* c) : MidiProcessor (c, "Recorder") {}

    juce::Identifier getType() const override               { return "Recorder"; }
    juce::String getDescription() const override            { return "For tests"; }

    void processEvent (OrvaEvent& e) override
    {
        if (events.size() < events.capacity())
            events.push_back (e);
    }

    /** "on 60 100", "off 60", "cc 1 20", separated by commas. */
    juce::String takeText()
    {
        juce::StringArray texts;

        for (auto& e : std::exchange (events, {}))
        {
            if (e.isNoteOn())           texts.add ("on " + juce::String (e.getNoteNumber()) + " " + juce::String (e.getVelocity()));
            else if (e.isNoteOff())     texts.add ("off " + juce::String (e.getNoteNumber()));
            else if (e.isController())  texts.add ("cc " + juce::String (e.getControllerNumber()) + " " + juce::String (e.getControllerValue()));
        }

        events.reserve (1024);
        return texts.joinIntoString (", ");
    }

    std::vector<OrvaEvent> events;
};

} // namespace orva::test
