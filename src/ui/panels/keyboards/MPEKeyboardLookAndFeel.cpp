#include "base/text/EmbeddedFonts.h"
#include "core/factory/ValueText.h"
#include "ui/panels/keyboards/MPEKeyboard.h"

namespace orva
{

void MPEKeyboard::DefaultLookAndFeel::drawKeyboard (MPEKeyboard& keyboard, juce::Graphics& g)
{
    const auto background = keyboard.findColour (backgroundColourId), keyColour = keyboard.findColour (keyColourId);
    const auto corner = keyboard.getKeyWidth() * 0.2f;

    g.setGradientFill ({ background.withMultipliedAlpha (1.1f), 0.0f, 0.0f,
                         background.withMultipliedAlpha (0.9f), 0.0f, (float) keyboard.getHeight(), false });
    g.fillAll();

    for (int i = 0; i < numKeys; ++i)
    {
        const auto key = keyboard.getKeyArea (i);
        const auto noteNumber = keyboard.getLowKey() + i;

        if (noteNumber % 12 == 0 && keyboard.getDisplayOctaveNumber())
        {
            g.setFont (EmbeddedFonts::getRegularFont (keyboard.getKeyWidth() / 2.5f));
            g.setColour (keyColour);
            g.drawText (getNoteName (noteNumber), key.withTrimmedBottom (10.0f), juce::Justification::centredBottom);
        }

        if (keyboard.isBlackKey (i))
        {
            g.setColour (keyColour);
            g.drawLine (key.getCentreX(), corner, key.getCentreX(), key.getHeight() - 2.0f * corner, 4.0f);
        }
        else
        {
            g.setColour (keyColour.withMultipliedAlpha (0.1f));
            g.fillRoundedRectangle (key.reduced (4.0f, 3.0f), corner);
        }
    }
}

void MPEKeyboard::DefaultLookAndFeel::drawNote (MPEKeyboard& keyboard, const ActiveNote& note, juce::Graphics& g, juce::Rectangle<float> key)
{
    g.setColour (keyboard.findColour (noteColourId).withAlpha ((float) note.pressure / 127.0f * 0.9f + 0.1f));
    g.fillRoundedRectangle (key.reduced (4.0f, 3.0f), keyboard.getKeyWidth() * 0.2f);

    g.setColour (keyboard.findColour (dragLineColourId));
    g.drawLine ({ note.startPoint.toFloat(), note.dragPoint.toFloat() }, 2.0f);

    g.setColour (juce::Colours::white.withAlpha ((float) note.velocity / 127.0f));
    g.drawEllipse (juce::Rectangle<float> (10.0f, 10.0f).withCentre (note.dragPoint.toFloat()), 2.0f);
}

} // namespace orva
