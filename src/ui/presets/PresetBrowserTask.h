#pragma once

#include "core/presets/PresetCollection.h"
#include "ui/presets/PresetBrowser.h"

namespace orva
{

/** Covers the browser while something long happens to its presets on a thread of its own, and says how far it is. "Cancel" ends it, and so
    does closing the browser. */
class PresetBrowser::Task : public juce::Component,
                            public PresetBrowserChildComponentBase,
                            private juce::Thread,
                            private juce::Timer
{
public:
    /** The work runs on the thread. It asks after each step whether it may go on. */
    using Work = std::function<void (const PresetCollection::MayGoOn&)>;

    Task (PresetBrowser&, const juce::String& title, Work, std::function<void()> whenDone);
    ~Task() override;

    bool keyPressed (const juce::KeyPress&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void run() override;
    void timerCallback() override;

    const juce::String title;
    const Work work;
    const std::function<void()> whenDone;
    std::atomic<int> numDone { 0 }, numAll { 0 };
    std::atomic<bool> hasFailed { false };
    const std::unique_ptr<juce::LookAndFeel> look;
    juce::TextButton cancelButton { "Cancel" };
};

} // namespace orva
