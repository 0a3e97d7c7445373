#include "ui/panels/keyboards/CustomKeyboard.h"

#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "core/factory/ValueText.h"
#include "core/pools/ExpansionHandler.h"

namespace orva
{

CustomKeyboard::CustomKeyboard (MainController* mc)
    : juce::MidiKeyboardComponent (mc->getKeyboardState(), horizontalKeyboard), controller (mc), state (mc->getKeyboardState())
{
    // The base is private: only this kind of cast reaches it.
    static_assert (std::is_base_of_v<juce::Timer, juce::MidiKeyboardComponent>);
    ((juce::Timer&) *this).stopTimer();

    state.addChangeListener (this);
    setColour (whiteNoteColourId, juce::Colours::black);
    setLookAndFeel (&laf);
    setOpaque (true);
    setKeyWidth (14.0f);
    setScrollButtonsVisible (false);
    setAvailableRange (9, 127);
}

CustomKeyboard::~CustomKeyboard()
{
    // Keys that are still held can't be released any more.
    juce::MidiKeyboardComponent::focusLost (focusChangedDirectly);
    releaseLatchedNotes();

    setLookAndFeel (nullptr);
    state.removeChangeListener (this);
}

void CustomKeyboard::setRange (int newLowKey, int newHiKey)
{
    lowKey = juce::jlimit (0, 100, newLowKey);
    hiKey = juce::jlimit (10, 128, newHiKey);

    setAvailableRange (juce::jmin (lowKey, hiKey), juce::jmin (juce::jmax (lowKey, hiKey), 127));
}

void CustomKeyboard::setMidiChannel (int channel)
{
    if (const auto newChannel = juce::jlimit (1, 16, channel); newChannel != getMidiChannel())
    {
        releaseLatchedNotes();
        juce::MidiKeyboardComponent::setMidiChannel (newChannel);
    }

    setMidiChannelsToDisplay (channel == 0 ? 0xffff : 1 << (getMidiChannel() - 1));
}

void CustomKeyboard::setToggleMode (bool shouldLatch)
{
    toggleMode = shouldLatch;

    if (! toggleMode)
        releaseLatchedNotes();
}

void CustomKeyboard::setVectorGraphics (bool useVectorGraphics, bool useFlatStyle)
{
    laf.useVectorGraphics = useVectorGraphics;
    laf.useFlatStyle = useFlatStyle;

    if (useFlatStyle)
        setColour (whiteNoteColourId, juce::Colours::transparentBlack);

    setOpaque (! useFlatStyle);
}

void CustomKeyboard::buttonClicked (juce::Button* button)
{
    lowKey += button->getName() == "OctaveUp" ? 12 : -12;
    setAvailableRange (juce::jlimit (0, 127, lowKey), juce::jlimit (0, 127, lowKey + 19));
}

//==============================================================================
void CustomKeyboard::setCustomGraphics (bool shouldUsePictures)
{
    customGraphics = shouldUsePictures;

    if (customGraphics)
    {
        customGraphics = loadPictures();
        repaint();
    }
}

bool CustomKeyboard::loadPictures()
{
    const auto load = [this] (const char* prefix, size_t semitone)
    {
        const auto name = "{PROJECT_FOLDER}keyboard/" + juce::String (prefix) + juce::String (semitone) + ".png";
        const PoolHelpers::Reference reference (controller, name, FileHandlerBase::Images);
        const auto entry = controller->getExpansionHandler().loadImageReference (reference).getEntry();
        return entry != nullptr ? *entry->getData() : juce::Image();
    };

    for (size_t i = 0; i < upImages.size(); ++i)
    {
        upImages[i] = load ("up_", i);
        downImages[i] = upImages[i].isValid() ? load ("down_", i) : juce::Image();

        if (downImages[i].isNull())
            return false;
    }

    return true;
}

//==============================================================================
void CustomKeyboard::paint (juce::Graphics& g)
{
    if (isOpaque())
        g.fillAll (juce::Colours::black);

    if (! customGraphics)
        laf.drawKeyboardBackground (g, getWidth(), getHeight());

    juce::MidiKeyboardComponent::paint (g);
}

void CustomKeyboard::drawPicture (juce::Graphics& g, int noteNumber, juce::Rectangle<int> area, bool isDown) const
{
    g.setOpacity (1.0f);
    g.drawImage ((isDown ? downImages : upImages)[(size_t) noteNumber % 12], area.toFloat());
}

void CustomKeyboard::drawWhiteNote (int noteNumber, juce::Graphics& g, juce::Rectangle<float> exactArea, bool isDown, bool isOver, juce::Colour, juce::Colour)
{
    const auto area = exactArea.toNearestInt();

    if (customGraphics)
        drawPicture (g, noteNumber, area, isDown);
    else
        laf.drawWhiteNote (state, noteNumber, g, area, isDown, isOver);

    if (noteNumber % 12 == 0 && displayOctaveNumber)
    {
        g.setColour (juce::Colour (0xff808080));
        g.setFont (EmbeddedFonts::getBoldFont ((float) area.getWidth() / 3.0f));
        g.drawText (getNoteName (noteNumber), area.getX(), 3 * area.getHeight() / 4, area.getWidth(), area.getHeight() / 4, juce::Justification::centred);
    }
}

void CustomKeyboard::drawBlackNote (int noteNumber, juce::Graphics& g, juce::Rectangle<float> exactArea, bool isDown, bool isOver, juce::Colour)
{
    const auto area = exactArea.toNearestInt();

    if (customGraphics)
        drawPicture (g, noteNumber, area, isDown);
    else
        laf.drawBlackNote (state, noteNumber, g, area, isDown, isOver);
}

//==============================================================================
void CustomKeyboard::mouseDown (const juce::MouseEvent& e)
{
    if (toggleMode)
        toggleNote (getNoteAndVelocityAtPosition (e.position).note);
    else
        juce::MidiKeyboardComponent::mouseDown (e);
}

void CustomKeyboard::mouseDrag (const juce::MouseEvent& e)
{
    if (! toggleMode)
        juce::MidiKeyboardComponent::mouseDrag (e);
}

void CustomKeyboard::mouseUp (const juce::MouseEvent& e)
{
    if (! toggleMode)
        juce::MidiKeyboardComponent::mouseUp (e);
}

/** JUCE releases its keys then and forgets which one is under the mouse, but leaves that one bright. */
void CustomKeyboard::focusLost (FocusChangeType cause)
{
    juce::MidiKeyboardComponent::focusLost (cause);
    repaint();
}

void CustomKeyboard::toggleNote (int noteNumber)
{
    if (! juce::isPositiveAndBelow (noteNumber, 128))
        return;

    const auto channel = getMidiChannel();
    const auto isOn = state.isNoteOn (channel, noteNumber);
    latchedNotes[(size_t) noteNumber] = ! isOn;

    if (isOn)
        state.noteOff (channel, noteNumber, 1.0f);
    else
        state.noteOn (channel, noteNumber, 1.0f);
}

void CustomKeyboard::releaseLatchedNotes()
{
    for (int i = 0; i < 128; ++i)
        if (latchedNotes[(size_t) i])
            state.noteOff (getMidiChannel(), i, 1.0f);

    latchedNotes.reset();
}

} // namespace orva
