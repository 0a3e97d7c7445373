#include "ui/widgets/RLottieDevComponent.h"

#include "base/checked/CheckedInput.h"
#include "base/compression/ZCompressor.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

RLottieDevComponent::RLottieDevComponent (WeakReference<RLottieManager> m) : manager (std::move (m)), preview (manager)
{
    setLookAndFeel (&look);

    for (auto* child : std::initializer_list<juce::Component*> { &preview, &editor, &loadButton, &applyButton, &playButton, &timeline, &compressButton })
        addChildComponent (child);

    // Without the library there is only its error to be seen.
    if (manager != nullptr && manager->getErrorMessage().isEmpty())
        for (auto* child : getChildren())
            child->setVisible (true);

    editor.setColour (juce::CodeEditorComponent::backgroundColourId, juce::Colour (0xff333333));
    timeline.setColour (juce::Slider::thumbColourId, juce::Colour (0xff888888));
    timeline.setSliderStyle (juce::Slider::LinearBar);
    timeline.setTextBoxStyle (juce::Slider::NoTextBox, false, 0, 0);
    timeline.setRange (0.0, 1.0, 0.001);

    loadButton.onClick = [this] { loadAnimation (checked::readClipboard()); };
    applyButton.onClick = [this] { show (getText()); };     // the text stays: it may have a mistake
    compressButton.onClick = [this] { compress(); };
    playButton.setClickingTogglesState (true);
    playButton.onClick = [this] { playOrStop(); };
    timeline.onValueChange = [this] { seek(); };

    setSize (800, 600);
}

RLottieDevComponent::~RLottieDevComponent()
{
    setLookAndFeel (nullptr);
}

//==============================================================================
static juce::var parseAnimation (const juce::String& json)
{
    juce::var value;
    checked::parseJson (json, value);
    return value;
}

void RLottieDevComponent::loadAnimation (const juce::String& text)
{
    const auto json = RLottieAnimation::decodeAnimationText (text);
    document.replaceAllContent (juce::JSON::toString (parseAnimation (json), false));
    show (json);
}

void RLottieDevComponent::show (const juce::String& text)
{
    preview.loadAnimation (text);
    playOrStop();       // at its own speed
}

/** What is no JSON stays as it is: it has a mistake, or is compressed already. */
void RLottieDevComponent::compress()
{
    const auto animation = parseAnimation (getText());
    juce::MemoryBlock compressed;

    if (animation.isObject() && zstd::PlainCompressor().compress (juce::JSON::toString (animation, true), compressed).wasOk())
        document.replaceAllContent (compressed.toBase64Encoding());
}

void RLottieDevComponent::playOrStop()
{
    const auto isPlaying = playButton.getToggleState();
    const auto* animation = preview.getAnimation();
    timeline.setEnabled (! isPlaying);
    playButton.setButtonText (isPlaying ? "Stop" : "Play");

    if (! isPlaying)
    {
        stopTimer();
        return preview.stopTimer();
    }

    startTimer (50);

    if (animation != nullptr && animation->getFrameRate() > 0.0)
        preview.startTimer (juce::jmax (1, (int) (1000.0 / animation->getFrameRate())));
}

void RLottieDevComponent::timerCallback()
{
    const auto* animation = preview.getAnimation();
    const auto numFrames = animation != nullptr ? animation->getNumFrames() : 0;
    timeline.setValue (numFrames > 0 ? preview.getFrame() / (double) numFrames : 0.0, juce::dontSendNotification);
}

void RLottieDevComponent::seek()
{
    playButton.setToggleState (false, juce::sendNotificationSync);

    if (const auto* animation = preview.getAnimation())
        preview.setFrame (juce::roundToInt (timeline.getValue() * animation->getNumFrames()));
}

//==============================================================================
void RLottieDevComponent::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff555555));
    g.setColour (juce::Colours::white);
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));

    if (manager != nullptr)
        g.drawText (manager->getErrorMessage(), getLocalBounds(), juce::Justification::centred, true);
}

void RLottieDevComponent::resized()
{
    auto area = getLocalBounds();
    editor.setBounds (area.removeFromBottom (area.getHeight() / 3));

    auto row = area.removeFromBottom (28);
    loadButton.setBounds (row.removeFromLeft (100));
    applyButton.setBounds (row.removeFromLeft (100));
    compressButton.setBounds (row.removeFromRight (80));
    playButton.setBounds (row.removeFromRight (80));
    timeline.setBounds (row.reduced (5, 2));
    preview.setBounds (area.withTrimmedLeft (5));
}

} // namespace orva
