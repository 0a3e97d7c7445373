#include "tools/host/PluginWindow.h"

namespace juce
{
Image createSnapshotOfNativeWindow (void* nativeWindowHandle);
}

namespace host
{

class PluginWindow::Content : public juce::Component
{
public:
    Content (juce::AudioPluginInstance& plugin, juce::MidiKeyboardState& keys, const juce::String& text)
        : editor (plugin.createEditorIfNeeded()), keyboard (keys, juce::MidiKeyboardComponent::horizontalKeyboard)
    {
        if (editor == nullptr)
            editor = std::make_unique<juce::GenericAudioProcessorEditor> (plugin);

        line.setText (text, juce::dontSendNotification);
        keyboard.setLowestVisibleKey (36);

        for (auto* child : std::initializer_list<juce::Component*> { editor.get(), &keyboard, &line })
            addAndMakeVisible (child);

        childBoundsChanged (editor.get());
    }

    juce::AudioProcessorEditor& getEditor()     { return *editor; }

private:
    void childBoundsChanged (juce::Component* child) override
    {
        if (child == editor.get())
            setSize (juce::jmax (600, editor->getWidth()), editor->getHeight() + keyboardHeight + lineHeight);
    }

    void resized() override
    {
        auto area = getLocalBounds();
        line.setBounds (area.removeFromBottom (lineHeight));
        keyboard.setBounds (area.removeFromBottom (keyboardHeight));
    }

    static constexpr int keyboardHeight = 70, lineHeight = 24;

    std::unique_ptr<juce::AudioProcessorEditor> editor;
    juce::MidiKeyboardComponent keyboard;
    juce::Label line;
};

PluginWindow::PluginWindow (juce::AudioPluginInstance& plugin, juce::MidiKeyboardState& keys, const juce::String& text)
    : DocumentWindow (plugin.getName(), juce::Colours::black, closeButton | minimiseButton),
      content (*new Content (plugin, keys, text))
{
    setUsingNativeTitleBar (true);
    setContentOwned (&content, true);
    centreWithSize (getWidth(), getHeight());
    setVisible (true);
}

juce::Image PluginWindow::takePictureOfEditor()
{
    const auto picture = juce::createSnapshotOfNativeWindow (getPeer()->getNativeHandle());
    return picture.getClippedImage (getLocalArea (&content.getEditor(), content.getEditor().getLocalBounds())).createCopy();
}

void PluginWindow::closeButtonPressed()
{
    juce::MessageManager::getInstance()->stopDispatchLoop();
}

} // namespace host
