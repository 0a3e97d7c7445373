#pragma once

#include <array>
#include <bitset>
#include <juce_audio_utils/juce_audio_utils.h>
#include "base/notices/GroupedTimer.h"
#include "core/controller/CustomKeyboardState.h"
#include "ui/panels/keyboards/CustomKeyboardLookAndFeel.h"
#include "ui/panels/keyboards/KeyboardBase.h"

namespace orva
{

class MainController;

/** The piano keyboard of the interface. It plays into the instance's keyboard state and shows every key that is down there,
    whoever plays it. */
class CustomKeyboard : public juce::MidiKeyboardComponent,
                       public KeyboardBase,
                       public juce::Button::Listener,
                       private SafeChangeListener
{
public:
    explicit CustomKeyboard (MainController*);
    ~CustomKeyboard() override;

    CustomKeyboardLookAndFeel& getKeyboardLookAndFeel() noexcept    { return laf; }

    // --- KeyboardBase ---
    bool isMPEKeyboard() const override                 { return false; }
    void setLowestVisibleKey (int noteNumber) override  { juce::MidiKeyboardComponent::setLowestVisibleKey (noteNumber); }

    /** Ends outside 0 to 127 are kept, but have no keys. */
    void setRange (int newLowKey, int newHiKey) override;
    int getLowKey() const override                      { return lowKey; }
    int getHiKey() const override                       { return hiKey; }

    void setKeyWidth (float width) override             { juce::MidiKeyboardComponent::setKeyWidth (juce::jlimit (2.0f, 500.0f, width)); }
    float getKeyWidth() const override                  { return juce::MidiKeyboardComponent::getKeyWidth(); }
    void setBlackKeyRatio (float ratio) override        { setBlackNoteLengthProportion (juce::jlimit (0.0f, 1.0f, ratio)); }
    double getBlackKeyRatio() const override            { return getBlackNoteLengthProportion(); }
    void setDisplayOctaveNumber (bool b) override       { displayOctaveNumber = b; }
    bool getDisplayOctaveNumber() const override        { return displayOctaveNumber; }
    void setToggleMode (bool) override;
    bool getToggleMode() const override                 { return toggleMode; }

    void setMidiChannel (int) override;
    int getMidiChannel() const override                 { return juce::MidiKeyboardComponent::getMidiChannel(); }

    /** Needs the pictures up_0.png to up_11.png and down_0.png to down_11.png in the folder "keyboard" of the instrument's
        images; without all of them it stays off. */
    void setCustomGraphics (bool) override;
    bool getCustomGraphics() const override             { return customGraphics; }

    void setVectorGraphics (bool useVectorGraphics, bool useFlatStyle) override;
    bool getUseVectorGraphics() const override          { return laf.useVectorGraphics; }
    bool getUseFlatStyle() const override               { return laf.useFlatStyle; }

    //==============================================================================
    /** A button named "OctaveUp" moves the range up, any other one down. */
    void buttonClicked (juce::Button*) override;

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void focusLost (FocusChangeType) override;

private:
    /** Looks for keys that have changed, in place of the timer that each of JUCE's keyboards has for itself. */
    struct KeyWatcher : GroupedTimer
    {
        explicit KeyWatcher (juce::MidiKeyboardComponent& k) : keyboard (k)     { startTimer (50); }
        void timerCallback() override                                           { keyboard.timerCallback(); }

        juce::MidiKeyboardComponent& keyboard;
    };

    void drawWhiteNote (int noteNumber, juce::Graphics&, juce::Rectangle<float> area, bool isDown, bool isOver, juce::Colour, juce::Colour) override;
    void drawBlackNote (int noteNumber, juce::Graphics&, juce::Rectangle<float> area, bool isDown, bool isOver, juce::Colour) override;
    void changeListenerCallback (SafeChangeBroadcaster*) override   { repaint(); }

    void toggleNote (int noteNumber);
    void releaseLatchedNotes();
    bool loadPictures();
    void drawPicture (juce::Graphics&, int noteNumber, juce::Rectangle<int> area, bool isDown) const;

    MainController* const controller;
    CustomKeyboardState& state;
    CustomKeyboardLookAndFeel laf;
    std::array<juce::Image, 12> upImages, downImages;   ///< C to B
    std::bitset<128> latchedNotes;
    int lowKey = 12, hiKey = 127;
    bool customGraphics = false, displayOctaveNumber = false, toggleMode = false;
    KeyWatcher keyWatcher { *this };
};

} // namespace orva
