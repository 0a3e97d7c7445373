#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A keyboard as its panel sets it up. Each is a juce::Component. */
class KeyboardBase
{
public:
    virtual ~KeyboardBase() = default;

    virtual bool isMPEKeyboard() const = 0;

    virtual void setLowestVisibleKey (int noteNumber) = 0;
    virtual void setRange (int lowKey, int hiKey) = 0;
    virtual int getLowKey() const = 0;
    virtual int getHiKey() const = 0;

    /** Of a white key, in pixels. */
    virtual void setKeyWidth (float) = 0;
    virtual float getKeyWidth() const = 0;

    /** The length of a black key as a share of a white one's. */
    virtual void setBlackKeyRatio (float) = 0;
    virtual double getBlackKeyRatio() const = 0;

    virtual void setDisplayOctaveNumber (bool) = 0;
    virtual bool getDisplayOctaveNumber() const = 0;

    /** A click holds the note until the next one. */
    virtual void setToggleMode (bool) = 0;
    virtual bool getToggleMode() const = 0;

    /** Also shows the keys of this channel alone. With 0 it plays on the first one and shows all. */
    virtual void setMidiChannel (int) = 0;
    virtual int getMidiChannel() const = 0;

    /** Draws the keys with pictures of the instrument. */
    virtual void setCustomGraphics (bool) = 0;
    virtual bool getCustomGraphics() const = 0;

    virtual void setVectorGraphics (bool /*useVectorGraphics*/, bool /*useFlatStyle*/)   {}
    virtual bool getUseVectorGraphics() const       { return true; }
    virtual bool getUseFlatStyle() const            { return false; }
};

/** Something that shows a keyboard. */
class ComponentWithKeyboard
{
public:
    virtual ~ComponentWithKeyboard() = default;
    virtual juce::Component* getKeyboardComponent() = 0;
};

} // namespace orva
