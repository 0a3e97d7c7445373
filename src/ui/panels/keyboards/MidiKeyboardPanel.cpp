#include "ui/panels/keyboards/MidiKeyboardPanel.h"

#include "core/controller/MainController.h"
#include "core/macros/MacroManager.h"
#include "core/macros/MidiControllerAutomationHandler.h"
#include "ui/panels/keyboards/CustomKeyboard.h"
#include "ui/panels/keyboards/MPEKeyboard.h"

namespace orva
{

namespace
{
    MPEData& getMPEData (MainController& controller)
    {
        return controller.getMacroManager().getMidiControlAutomationHandler().getMPEData();
    }
}

MidiKeyboardPanel::MidiKeyboardPanel (FloatingTile* parent) : FloatingTileContent (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour (0xff646464));
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colour (0x19ffffff));
    setDefaultPanelColour (PanelColourId::itemColour2, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::itemColour3, juce::Colour (0xff90ffb1));
    setInterceptsMouseClicks (false, true);

    showKeyboard (false);
    keyboard->setVectorGraphics (true, false);

    // All are applied at once, and again to another keyboard.
    addSetting ("KeyWidth", 14, [this] { return juce::var ((double) keyboard->getKeyWidth()); });
    addSetting ("DisplayOctaveNumber", false, [this] { return keyboard->getDisplayOctaveNumber(); });
    addSetting ("LowKey", {}, [this] { return keyboard->getLowKey(); });
    addSetting ("HiKey", 127, [this] { return keyboard->getHiKey(); });
    addSetting ("CustomGraphics", false, [this] { return keyboard->getCustomGraphics(); });
    addSetting ("DefaultAppearance", true, defaultAppearance);
    addSetting ("BlackKeyRatio", 0.7, [this] { return keyboard->getBlackKeyRatio(); });
    addSetting ("ToggleMode", false, [this] { return keyboard->getToggleMode(); });
    addSetting ("MidiChannel", 0, [this] { return showsAllChannels ? 0 : keyboard->getMidiChannel(); });
    addSetting ("UseVectorGraphics", true, [this] { return keyboard->getUseVectorGraphics(); });
    addSetting ("UseFlatStyle", false, [this] { return keyboard->getUseFlatStyle(); });
    addSetting ("MPEKeyboard", false, mpeKeyboardWanted);
    addSetting ("MPEStartChannel", 2, [this] { return mpeStartChannel; });
    addSetting ("MPEEndChannel", 16, [this] { return mpeEndChannel; });
    updateRange();

    auto& mpeData = getMPEData (*getMainController());
    mpeData.addListener (this);
    mpeModeChanged (mpeData.isMpeEnabled());
    getMainController()->getKeyboardState().addChangeListener (this);
}

MidiKeyboardPanel::~MidiKeyboardPanel()
{
    getMainController()->getKeyboardState().removeChangeListener (this);
    getMPEData (*getMainController()).removeListener (this);
    cancelPendingUpdate();
}

void MidiKeyboardPanel::showKeyboard (bool withExpression)
{
    if (withExpression)
        keyboard = std::make_unique<MPEKeyboard> (getMainController());
    else
        keyboard = std::make_unique<CustomKeyboard> (getMainController());

    addAndMakeVisible (getKeyboardComponent());
}

//==============================================================================
void MidiKeyboardPanel::mpeModeChanged (bool isEnabled)
{
    // May come from the thread that loads a preset.
    mpeEnabled = isEnabled;
    triggerAsyncUpdate();
}

void MidiKeyboardPanel::handleAsyncUpdate()
{
    if (settings.isObject())
    {
        applySettings();
        resized();
    }
}

//==============================================================================
void MidiKeyboardPanel::paint (juce::Graphics& g)
{
    g.fillAll (findPanelColour (PanelColourId::bgColour));
}

void MidiKeyboardPanel::resized()
{
    const auto width = juce::jmin (getWidth(), largestWidth);

    if (keyboard->isMPEKeyboard() || ! defaultAppearance)
        getKeyboardComponent()->setBounds (getLocalBounds());
    else
        getKeyboardComponent()->setBounds ((getWidth() - width) / 2, 0, width, defaultHeight);
}

//==============================================================================
void MidiKeyboardPanel::settingsLoaded (const juce::var& layout)
{
    settings = layout;
    applySettings();
}

void MidiKeyboardPanel::applySettings()
{
    const auto get = [this] (const char* key) { return getPropertyWithDefault (settings, key); };

    if (const auto withExpression = mpeKeyboardWanted && mpeEnabled; withExpression != keyboard->isMPEKeyboard())
        showKeyboard (withExpression);

    keyboard->setCustomGraphics (get ("CustomGraphics"));
    updateRange();
    keyboard->setKeyWidth (get ("KeyWidth"));
    keyboard->setDisplayOctaveNumber (get ("DisplayOctaveNumber"));
    keyboard->setBlackKeyRatio (get ("BlackKeyRatio"));
    keyboard->setToggleMode (get ("ToggleMode"));
    showsAllChannels = (int) get ("MidiChannel") == 0;
    keyboard->setMidiChannel (get ("MidiChannel"));
    keyboard->setVectorGraphics (get ("UseVectorGraphics"), get ("UseFlatStyle"));
    mpeStartChannel = juce::jlimit (1, 16, (int) get ("MPEStartChannel"));
    mpeEndChannel = juce::jlimit (mpeStartChannel, 16, (int) get ("MPEEndChannel"));
    applyColours();
    getKeyboardComponent()->repaint();
}

void MidiKeyboardPanel::updateRange()
{
    const auto lowKey = getPropertyWithDefault (settings, "LowKey");
    keyboard->setRange (lowKey.isVoid() ? getMainController()->getKeyboardState().getLowestKeyToDisplay() : (int) lowKey,
                        getPropertyWithDefault (settings, "HiKey"));
}

void MidiKeyboardPanel::applyColours()
{
    const auto background = findPanelColour (PanelColourId::bgColour), colour1 = findPanelColour (PanelColourId::itemColour1),
               colour2 = findPanelColour (PanelColourId::itemColour2), colour3 = findPanelColour (PanelColourId::itemColour3);

    if (auto* mpeKeyboard = dynamic_cast<MPEKeyboard*> (keyboard.get()))
    {
        mpeKeyboard->setColour (MPEKeyboard::backgroundColourId, background);
        mpeKeyboard->setColour (MPEKeyboard::keyColourId, colour1);
        mpeKeyboard->setColour (MPEKeyboard::noteColourId, colour2);
        mpeKeyboard->setColour (MPEKeyboard::dragLineColourId, colour3);
        mpeKeyboard->setChannelRange (mpeStartChannel, mpeEndChannel);
    }
    else if (auto* piano = dynamic_cast<CustomKeyboard*> (keyboard.get()); piano != nullptr && piano->getUseFlatStyle())
    {
        auto& laf = piano->getKeyboardLookAndFeel();
        laf.flatWhiteColour = background;
        laf.highlightColour = colour1;
        laf.flatBlackColour = colour2;
        laf.pressedColour = colour3;
    }
}

} // namespace orva
