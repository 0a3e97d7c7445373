#include "ui/panels/settings/MidiListPanels.h"

#include "core/controller/MainController.h"
#include "core/settings/AudioProcessorDriver.h"
#include "core/synth/ModulatorSynthChain.h"

namespace orva
{

ToggleListPanel::ToggleListPanel (FloatingTile* parent, const juce::StringArray& names) : FloatingTileContent (parent), list (names)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colours::black);
    setDefaultPanelColour (PanelColourId::textColour, juce::Colours::white);

    viewport.setViewedComponent (&list, false);
    viewport.setScrollBarsShown (true, false, true, false);
    addAndMakeVisible (viewport);
}

void ToggleListPanel::settingsLoaded (const juce::var&)
{
    list.setTextStyle (findPanelColour (PanelColourId::textColour), getFont());
    colourScrollBars (viewport);
}

void ToggleListPanel::resized()
{
    viewport.setBounds (getPanelBounds().reduced (5));
    list.setSize (viewport.getWidth() - viewport.getScrollBarThickness(), list.getHeight());
}

//==============================================================================
static juce::StringArray getTitlesOfChannels()
{
    auto names = MidiChannelFilterData::getChannelNames();
    names.set (0, "All Channels");
    return names;
}

MidiChannelPanel::MidiChannelPanel (FloatingTile* parent) : ToggleListPanel (parent, getTitlesOfChannels())
{
    list.onToggle = [this] (int index, bool isOn)
    {
        if (auto* root = getRoot())
        {
            const auto others = root->getChannelFilter().exportData() & ~(1 << index);
            getMainController()->getGlobalSettingManager().chooseMidiChannels (*root, others | (isOn ? 1 << index : 0));
        }
    };

    timerCallback();
    startTimer (200);
}

ModulatorSynthChain* MidiChannelPanel::getRoot() const
{
    auto* controller = getMainController();
    return controller != nullptr ? controller->getMainSynthChain() : nullptr;
}

/** Projects bring their own channels. */
void MidiChannelPanel::timerCallback()
{
    if (const auto* root = getRoot())
        for (int i = 0; i < list.getNumButtons(); ++i)
            list.getButton (i).setToggleState ((root->getChannelFilter().exportData() & (1 << i)) != 0, juce::dontSendNotification);
}

//==============================================================================
static AudioProcessorDriver* getDriver (const FloatingTileContent& panel)
{
    auto* controller = panel.getMainController();
    return controller != nullptr ? AudioProcessorDriver::find (*controller) : nullptr;
}

MidiSourcePanel::MidiSourcePanel (FloatingTile* parent) : ToggleListPanel (parent, {})
{
    list.onToggle = [this] (int index, bool isOn)
    {
        if (auto* driver = getDriver (*this))
        {
            auto state = driver->getMidiInputState();
            state.setBit (index, isOn);
            driver->setMidiInputState (state);
        }
    };

    timerCallback();

    if (getDriver (*this) != nullptr)
        startTimer (4000);
}

void MidiSourcePanel::paint (juce::Graphics& g)
{
    ToggleListPanel::paint (g);

    if (list.getNumButtons() == 0)
    {
        g.setColour (findPanelColour (PanelColourId::textColour).withMultipliedAlpha (0.5f));
        g.setFont (getFont());
        g.drawFittedText ("The host chooses the MIDI inputs", getLocalBounds().reduced (5), juce::Justification::centred, 2);
    }
}

/** Devices come and go. */
void MidiSourcePanel::timerCallback()
{
    const auto* driver = getDriver (*this);

    if (driver == nullptr)
        return;

    juce::StringArray names, shown;

    for (const auto& device : juce::MidiInput::getAvailableDevices())
        names.add (device.name);

    for (int i = 0; i < list.getNumButtons(); ++i)
        shown.add (list.getButton (i).getButtonText());

    if (names != shown)
        list.rebuildList (names);

    for (int i = 0; i < list.getNumButtons(); ++i)
        list.getButton (i).setToggleState (driver->getMidiInputState()[i], juce::dontSendNotification);
}

} // namespace orva
