#pragma once

#include "base/notices/GroupedTimer.h"
#include "ui/tiles/FloatingTileContent.h"
#include "ui/widgets/ToggleButtonList.h"

namespace orva
{

class ModulatorSynthChain;

/** Base of panels that are one scrolled list of ticked boxes. */
class ToggleListPanel : public FloatingTileContent,
                        public juce::Component
{
public:
    void settingsLoaded (const juce::var&) override;
    void paint (juce::Graphics& g) override                         { g.fillAll (findPanelColour (PanelColourId::bgColour)); }
    void resized() override;

protected:
    ToggleListPanel (FloatingTile* parent, const juce::StringArray& names);

    ToggleButtonList list;

private:
    juce::Viewport viewport;
};

/** The MIDI channels that the instrument listens to. */
class MidiChannelPanel : public ToggleListPanel,
                         private GroupedTimer
{
public:
    explicit MidiChannelPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "MidiChannelList"; }

private:
    ModulatorSynthChain* getRoot() const;
    void timerCallback() override;
};

/** The MIDI inputs of an instrument that has an audio device of its own. In a host there are none. */
class MidiSourcePanel : public ToggleListPanel,
                        private juce::Timer
{
public:
    explicit MidiSourcePanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "MidiSources"; }
    bool showTitleInPresentationMode() const override               { return false; }
    void paint (juce::Graphics&) override;

private:
    void timerCallback() override;
};

} // namespace orva
