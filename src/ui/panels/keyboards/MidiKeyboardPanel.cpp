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
    enum KeyboardProperty
    {
        customGraphicsKey = FloatingTileContent::numContentProperties,
        keyWidthKey, lowKeyKey, hiKeyKey, blackKeyRatioKey, defaultAppearanceKey, displayOctaveNumberKey, toggleModeKey, midiChannelKey,
        mpeKeyboardKey, mpeStartChannelKey, mpeEndChannelKey, useVectorGraphicsKey, useFlatStyleKey, numKeyboardProperties
    };

    struct KeyboardPropertyInfo
    {
        juce::Identifier id;
        juce::var defaultValue;
    };

    /** In the order of their keys. */
    const std::vector<KeyboardPropertyInfo>& getKeyboardProperties()
    {
        static const std::vector<KeyboardPropertyInfo> properties
        {
            { "CustomGraphics", false },    { "KeyWidth", 14 },             { "LowKey", 9 },
            { "HiKey", 127 },               { "BlackKeyRatio", 0.7 },       { "DefaultAppearance", true },
            { "DisplayOctaveNumber", false }, { "ToggleMode", false },      { "MidiChannel", 1 },
            { "MPEKeyboard", false },       { "MPEStartChannel", 2 },       { "MPEEndChannel", 16 },
            { "UseVectorGraphics", true },  { "UseFlatStyle", false }
        };

        return properties;
    }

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
    keyboard->setLowestVisibleKey (12);
    keyboard->setVectorGraphics (true, false);

    auto& mpeData = getMPEData (*getMainController());
    mpeData.addListener (this);
    mpeModeChanged (mpeData.isMpeEnabled());
}

MidiKeyboardPanel::~MidiKeyboardPanel()
{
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
        applySettings (settings);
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
void MidiKeyboardPanel::fromDynamicObject (const juce::var& object)
{
    FloatingTileContent::fromDynamicObject (object);
    settings = object;
    applySettings (object);
}

void MidiKeyboardPanel::applySettings (const juce::var& object)
{
    const auto get = [&] (int index) { return getPropertyWithDefault (object, index); };

    mpeKeyboardWanted = get (mpeKeyboardKey);

    if (const auto withExpression = mpeKeyboardWanted && mpeEnabled; withExpression != keyboard->isMPEKeyboard())
        showKeyboard (withExpression);

    keyboard->setCustomGraphics (get (customGraphicsKey));
    keyboard->setRange (get (lowKeyKey), get (hiKeyKey));
    keyboard->setKeyWidth (get (keyWidthKey));
    defaultAppearance = get (defaultAppearanceKey);
    keyboard->setDisplayOctaveNumber (get (displayOctaveNumberKey));
    keyboard->setBlackKeyRatio (get (blackKeyRatioKey));
    keyboard->setToggleMode (get (toggleModeKey));
    keyboard->setMidiChannel (get (midiChannelKey));
    keyboard->setVectorGraphics (get (useVectorGraphicsKey), get (useFlatStyleKey));
    mpeStartChannel = juce::jlimit (1, 16, (int) get (mpeStartChannelKey));
    mpeEndChannel = juce::jlimit (mpeStartChannel, 16, (int) get (mpeEndChannelKey));
    applyColours();
    getKeyboardComponent()->repaint();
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

juce::var MidiKeyboardPanel::toDynamicObject() const
{
    auto object = FloatingTileContent::toDynamicObject();
    const auto store = [&] (int index, const juce::var& value) { storePropertyInObject (object, index, value); };

    store (keyWidthKey, (double) keyboard->getKeyWidth());
    store (displayOctaveNumberKey, keyboard->getDisplayOctaveNumber());
    store (lowKeyKey, keyboard->getLowKey());
    store (hiKeyKey, keyboard->getHiKey());
    store (customGraphicsKey, keyboard->getCustomGraphics());
    store (defaultAppearanceKey, defaultAppearance);
    store (blackKeyRatioKey, keyboard->getBlackKeyRatio());
    store (toggleModeKey, keyboard->getToggleMode());
    store (midiChannelKey, keyboard->getMidiChannel());
    store (useVectorGraphicsKey, keyboard->getUseVectorGraphics());
    store (useFlatStyleKey, keyboard->getUseFlatStyle());
    store (mpeKeyboardKey, mpeKeyboardWanted);
    store (mpeStartChannelKey, mpeStartChannel);
    store (mpeEndChannelKey, mpeEndChannel);
    return object;
}

juce::var MidiKeyboardPanel::getDefaultProperty (int index) const
{
    if (index < numContentProperties)
        return FloatingTileContent::getDefaultProperty (index);

    return index < numKeyboardProperties ? getKeyboardProperties()[(size_t) (index - numContentProperties)].defaultValue : juce::var();
}

int MidiKeyboardPanel::getNumDefaultableProperties() const
{
    return numKeyboardProperties;
}

juce::Identifier MidiKeyboardPanel::getDefaultablePropertyId (int index) const
{
    if (index < numContentProperties)
        return FloatingTileContent::getDefaultablePropertyId (index);

    return index < numKeyboardProperties ? getKeyboardProperties()[(size_t) (index - numContentProperties)].id : juce::Identifier();
}

} // namespace orva
