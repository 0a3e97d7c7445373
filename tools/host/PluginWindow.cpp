#include "tools/host/PluginWindow.h"
#include "tools/host/Display.h"

namespace host
{

class PluginWindow::Content : public juce::Component
{
public:
    Content (juce::AudioProcessor& plugin, juce::MidiKeyboardState& keys, const juce::String& text)
        : editor (plugin.createEditorIfNeeded()), keyboard (keys, juce::MidiKeyboardComponent::horizontalKeyboard)
    {
        if (editor == nullptr)
            editor = std::make_unique<juce::GenericAudioProcessorEditor> (plugin);

        line.setText (text, juce::dontSendNotification);
        line.setColour (juce::Label::textColourId, juce::Colours::white);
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

PluginWindow::PluginWindow (juce::AudioProcessor& plugin, juce::MidiKeyboardState& keys, const juce::String& t)
    : DocumentWindow (plugin.getName(), juce::Colours::black, closeButton | minimiseButton), keyboard (keys), text (t)
{
    setUsingNativeTitleBar (true);
    show (&plugin);
    centreWithSize (getWidth(), getHeight());
    setVisible (true);
}

void PluginWindow::show (juce::AudioProcessor* plugin)
{
    clearContentComponent();

    if (plugin == nullptr)
        return;

    setName (plugin->getName());
    setContentOwned (new Content (*plugin, keyboard, text), true);
}

juce::Image PluginWindow::takePictureOfEditor()
{
    auto& editor = static_cast<Content*> (getContentComponent())->getEditor();
    const auto screen = takeScreenshot (reinterpret_cast<unsigned long> (getPeer()->getNativeHandle()));
    const auto area = getLocalArea (&editor, editor.getLocalBounds())
                          .getIntersection ({ screen.width, screen.height });

    if (area.isEmpty())
        return {};

    juce::Image picture (juce::Image::RGB, area.getWidth(), area.getHeight(), false);

    for (int y = 0; y < area.getHeight(); ++y)
        for (int x = 0; x < area.getWidth(); ++x)
            picture.setPixelAt (x, y, juce::Colour (screen.pixels[static_cast<size_t> ((area.getY() + y) * screen.width + area.getX() + x)]));

    return picture;
}

juce::Rectangle<int> PluginWindow::getEditorBounds()
{
    return static_cast<Content*> (getContentComponent())->getEditor().getLocalBounds();
}

void PluginWindow::clickEditor (juce::Point<int> position, unsigned button)
{
    const auto place = getLocalPoint (&static_cast<Content*> (getContentComponent())->getEditor(), position);
    click (reinterpret_cast<unsigned long> (getPeer()->getNativeHandle()), place.x, place.y, button);
}

void PluginWindow::closeButtonPressed()
{
    juce::MessageManager::getInstance()->stopDispatchLoop();
}

} // namespace host
