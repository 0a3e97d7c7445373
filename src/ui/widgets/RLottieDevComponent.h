#pragma once

#include "base/threads/WeakReference.h"
#include "markdown/text/JavascriptTokeniser.h"
#include "ui/lookandfeel/OvPropertyPanelLookAndFeel.h"
#include "ui/widgets/RLottieComponent.h"

namespace orva
{

/** For makers of instruments: plays a vector animation from the clipboard, and turns it into the compressed text for scripts. */
class RLottieDevComponent : public juce::Component,
                            private juce::Timer
{
public:
    explicit RLottieDevComponent (WeakReference<RLottieManager>);
    ~RLottieDevComponent() override;

    /** JSON, or the compressed text. */
    void loadAnimation (const juce::String& text);

    /** Replaces the JSON in the editor. */
    void compress();

    juce::String getText() const                { return document.getAllContent(); }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void show (const juce::String& text);
    void playOrStop();
    void seek();
    void timerCallback() override;

    const WeakReference<RLottieManager> manager;
    RLottieComponent preview;
    OvPropertyPanelLookAndFeel look;
    juce::CodeDocument document;
    JavascriptTokeniser tokeniser;
    juce::CodeEditorComponent editor { document, &tokeniser };
    juce::TextButton loadButton { "Load" }, applyButton { "Apply changes" };
    juce::Slider timeline { "Timeline" };
    juce::TextButton playButton { "Play" }, compressButton { "Compress" };
};

} // namespace orva
