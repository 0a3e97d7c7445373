#include "core/threads/LockFreeDispatcher.h"
#include "scripting/content/components/ScriptButton.h"
#include "scripting/content/components/ScriptComboBox.h"
#include "scripting/content/components/ScriptLabel.h"
#include "scripting/content/components/ScriptPanel.h"
#include "scripting/content/components/ScriptSlider.h"
#include "scripting/hardcoded/Arpeggiator.h"

namespace orva
{

using namespace ScriptingApi;

/** "Channel 1" and so on, behind the text for none or all. */
static juce::String getChannelItems (const juce::String& first, int firstChannel)
{
    auto items = first;

    for (int channel = firstChannel; channel <= 16; ++channel)
        items << "\nChannel " << channel;

    return items;
}

template <class Component>
juce::ReferenceCountedObjectPtr<Component> Arpeggiator::addControl (const char* name, int x, int y, const char* parameterId, Properties properties)
{
    auto component = add<Component> (name, x, y);

    for (const auto& [id, value] : properties)
        component->setScriptObjectPropertyWithChangeMessage (id, value);

    const auto index = content().getComponents().indexOf (name);

    if (index >= parameterNames.size())
        parameterNames.resize (index + 1);

    parameterNames.set (index, parameterId != nullptr ? parameterId : name);
    return component;
}

Arpeggiator::SliderPack Arpeggiator::addSliderPack (const char* name, int y, float value, Properties properties)
{
    auto pack = addControl<ScriptSliderPack> (name, 160, y, nullptr, properties);
    auto& data = *pack->getSliderPackData();
    data.setDefaultValue (value);

    for (int i = 0; i < data.getNumSliders(); ++i)
        data.setValue (i, value, juce::dontSendNotification);

    return pack;
}

void Arpeggiator::onInit()
{
    constexpr juce::int64 paleWhite = 0x13ffffff, halfWhite = 0x28ffffff, transparent = 0;

    content().setSize (800, 550);

    bypassButton = addControl<ScriptButton> ("BypassButton", 0, 10, "Bypass", { { "width", 74 }, { "text", "Bypass" } });
    resetButton = addControl<ScriptButton> ("ResetButton", 74, 10, "Reset", { { "isMomentary", true }, { "width", 64 }, { "text", "Reset" },
                                                                              { "tooltip", "Stops the current sequence if pressed" } });

    numStepsKnob = addControl<ScriptSlider> ("NumStepSlider", 10, 110, "NumSteps", { { "text", "Num Steps" }, { "min", 1 }, { "max", 128 }, { "stepSize", "1" }, { "defaultValue", "4" } });
    stepResetKnob = addControl<ScriptSlider> ("StepReset", 10, 170, "StepReset", { { "text", "Step Reset" }, { "max", 128 }, { "stepSize", "1" } });
    strideKnob = addControl<ScriptSlider> ("StepSkipSlider", 10, 230, "Stride", { { "text", "Stride" }, { "min", -12 }, { "max", 12 }, { "stepSize", "1" }, { "middlePosition", 0 } });
    sortButton = addControl<ScriptButton> ("SortKeysButton", 10, 300, "SortKeys", { { "text", "Sort Keys" } });
    speedKnob = addControl<ScriptSlider> ("SpeedKnob", 10, 340, "Tempo", { { "mode", "TempoSync" }, { "text", "Speed" } });
    modeMenu = addControl<ScriptComboBox> ("SequenceComboBox", 10, 410, "Direction", { { "text", "Direction" }, { "items", "Up\nDown\nUp-Down\nDown-Up\nRandom\nChords" } });
    octaveKnob = addControl<ScriptSlider> ("OctaveRange", 10, 445, "OctaveRange", { { "min", -2 }, { "max", 4 }, { "stepSize", "1" } });
    shuffleKnob = addControl<ScriptSlider> ("Shuffle", 150, 445, "Shuffle", { { "mode", "NormalizedPercentage" } });

    currentStepKnob = addControl<ScriptSlider> ("CurrentValue", 160, 400, "CurrentStep", { { "width", 512 }, { "height", 16 }, { "max", 4 }, { "bgColour", paleWhite },
                                                                                           { "itemColour", halfWhite }, { "itemColour2", transparent }, { "saveInPreset", false },
                                                                                           { "style", "Horizontal" }, { "enabled", false }, { "stepSize", "1" } });

    tieButton = addControl<ScriptButton> ("EnableTie", 0, 70, "EnableTieNotes", { { "text", "Tie 100%" }, { "width", 85 }, { "tooltip", "Ties steps with 100% length to the next note" } });
    addControl<ScriptPanel> ("packBg", 150, 5, nullptr, { { "width", 532 }, { "height", 422 } });

    transpositions = addSliderPack ("SemiToneSliderPack", 30, 0.0f, { { "width", 512 }, { "min", -24 }, { "max", 24 }, { "sliderAmount", 4 }, { "stepSize", 1 } });
    velocities = addSliderPack ("VelocitySliderPack", 160, 127.0f, { { "width", 512 }, { "min", 1 }, { "max", 127 }, { "sliderAmount", 4 }, { "stepSize", "1" } });
    lengths = addSliderPack ("LengthSliderPack", 290, 75.0f, { { "width", 512 }, { "max", 100 }, { "sliderAmount", 4 }, { "stepSize", "1" } });

    inputChannelMenu = addControl<ScriptComboBox> ("ChannelSelector", 300, 460, "InputChannel", { { "items", getChannelItems ("All Channels", 1) },
                                                                                                  { "tooltip", "The MIDI channel that is fed into the arpeggiator." } });
    outputChannelMenu = addControl<ScriptComboBox> ("OutputChannelSelector", 300, 515, "OutputChannel", { { "items", getChannelItems ("Use input channel", 1) },
                                                                                                          { "tooltip", "The MIDI channel that is used for the arpeggiated notes" } });
    firstMpeMenu = addControl<ScriptComboBox> ("MPEStartChannel", 450, 460, "MPEStartChannel", { { "items", getChannelItems ("Inactive", 2) } });
    lastMpeMenu = addControl<ScriptComboBox> ("MPEEndChannel", 450, 515, "MPEEndChannel", { { "text", "MPE End Channel" }, { "items", getChannelItems ("Inactive", 2) } });
    holdButton = addControl<ScriptButton> ("Hold", 85, 70, "Hold", { { "width", 60 }, { "tooltip", "Holds the sequence if the sustain pedal is pressed" } });

    addCaptionLabel ("NoteLabel", "Note Numbers", *transpositions);
    addCaptionLabel ("VeloLabel", "Velocity", *velocities);
    addCaptionLabel ("LengthLabel", "Note Length", *lengths);
    addCaptionLabel ("MIDILabel1", "Input Channel", *inputChannelMenu);
    addCaptionLabel ("MIDILabel2", "Output Channel", *outputChannelMenu);
    addCaptionLabel ("MIDILabel3", "MPE Start Channel", *firstMpeMenu);
    addCaptionLabel ("MIDILabel4", "MPE End Channel", *lastMpeMenu);

    constexpr int sixteenth = 11;

    const std::pair<ScriptComponent::Ptr, int> values[] { { strideKnob, 1 }, { modeMenu, Up }, { speedKnob, sixteenth }, { resetButton, 0 }, { numStepsKnob, 4 }, { currentStepKnob, 0 },
                                                          { octaveKnob, 0 }, { inputChannelMenu, 1 }, { outputChannelMenu, 1 }, { firstMpeMenu, 2 }, { lastMpeMenu, 16 }, { tieButton, 1 } };

    for (const auto& [control, value] : values)
        control->setValue (value);
}

void Arpeggiator::addCaptionLabel (const juce::Identifier& name, const juce::String& caption, const ScriptComponent& component)
{
    constexpr int height = 20;

    const auto bounds = component.getPosition();
    const auto label = add<ScriptLabel> (name, bounds.getX(), bounds.getY() - height);

    const std::pair<const char*, juce::var> properties[] { { "text", caption }, { "alignment", "left" }, { "saveInPreset", false }, { "width", bounds.getWidth() }, { "height", height },
                                                           { "fontName", "Oxygen" }, { "fontStyle", "Bold" }, { "editable", false }, { "multiline", false } };

    if (label != nullptr)
        for (const auto& [id, value] : properties)
            label->setScriptObjectPropertyWithChangeMessage (id, value);
}

juce::Identifier Arpeggiator::getIdentifierForParameterIndex (int index) const
{
    return index < parameterNames.size() ? parameterNames[index] : HardcodedScriptProcessor::getIdentifierForParameterIndex (index);
}

int Arpeggiator::indexOfAttribute (const juce::String& name) const
{
    const auto index = parameterNames.indexOf (juce::Identifier (name));
    return index >= 0 ? index : HardcodedScriptProcessor::indexOfAttribute (name);
}

SliderPackData* Arpeggiator::getSliderPackData (int index)
{
    const auto& pack = index == 1 ? velocities : index == 2 ? lengths : transpositions;
    return pack != nullptr ? pack->getSliderPackData().get() : nullptr;
}

const SliderPackData* Arpeggiator::getSliderPackData (int index) const
{
    return const_cast<Arpeggiator&> (*this).getSliderPackData (index);
}

//==============================================================================
void Arpeggiator::setNumSteps (int numSteps)
{
    for (auto& pack : { lengths, velocities, transpositions })
        pack->setScriptObjectPropertyWithChangeMessage ("sliderAmount", numSteps);

    currentStepKnob->setScriptObjectPropertyWithChangeMessage ("max", numSteps);
}

void Arpeggiator::onControl (ScriptComponent& component, double newValue)
{
    if (&component == numStepsKnob.get())
    {
        // A host or a MIDI controller may turn the knob on the audio thread, where no list may grow.
        if (! getController()->getKillStateHandler().isOnAudioThread())
            return setNumSteps (juce::jlimit (1, 128, static_cast<int> (newValue)));

        getController()->getLockFreeDispatcher().callOnMessageThread (this, [] (Dispatchable* d)
        {
            auto& arpeggiator = dynamic_cast<Arpeggiator&> (*d);
            arpeggiator.setNumSteps (juce::jlimit (1, 128, intOf (arpeggiator.numStepsKnob)));
            return Status::OK;
        });
    }
    else if (&component == resetButton.get() || (&component == bypassButton.get() && newValue > 0.5))
    {
        requests |= StopRequest;
        endOwnNotes();
    }
    else if (&component == inputChannelMenu.get() || &component == outputChannelMenu.get())
    {
        requests |= StepRequest;
    }
}

} // namespace orva
