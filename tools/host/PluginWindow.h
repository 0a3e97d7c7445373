#pragma once

#include <juce_audio_utils/juce_audio_utils.h>

namespace host
{

/** The plug-in's editor, a keyboard for those who have none, and a line of text. Closing it ends the dispatch loop. */
class PluginWindow : public juce::DocumentWindow
{
public:
    PluginWindow (juce::AudioProcessor&, juce::MidiKeyboardState&, const juce::String& text);

    /** What the screen shows of the editor, whichever process or toolkit drew it. */
    juce::Image takePictureOfEditor();

private:
    void closeButtonPressed() override;

    class Content;
    Content& content;
};

} // namespace host
