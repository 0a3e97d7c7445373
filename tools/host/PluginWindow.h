#pragma once

#include <juce_audio_utils/juce_audio_utils.h>

namespace host
{

/** The plug-in's editor, a keyboard for those who have none, and a line of text. Closing it ends the dispatch loop. */
class PluginWindow : public juce::DocumentWindow
{
public:
    PluginWindow (juce::AudioProcessor&, juce::MidiKeyboardState&, const juce::String& text);

    /** Another plug-in's editor takes the place of this one, or with null nothing: call it before the plug-in goes. */
    void show (juce::AudioProcessor*);

    /** The picture of the editor on the screen, whichever process or toolkit drew it. */
    juce::Image takePictureOfEditor();

    /** Clicks at a place of the editor, or turns the wheel there: see Display.h. */
    void clickEditor (juce::Point<int>, unsigned button);
    juce::Rectangle<int> getEditorBounds();

private:
    void closeButtonPressed() override;

    class Content;
    juce::MidiKeyboardState& keyboard;
    const juce::String text;
};

} // namespace host
