#include "ui/presets/PresetBrowserTask.h"

#include "base/system/HostKeyboard.h"
#include "base/threads/RunGuarded.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"

namespace orva
{

PresetBrowser::Task::Task (PresetBrowser& browser, const juce::String& t, Work w, std::function<void()> done)
    : PresetBrowserChildComponentBase (&browser), juce::Thread (t), title (t), work (std::move (w)), whenDone (std::move (done))
    , look (createAlertWindowLookAndFeel (*browser.getController()))
{
    cancelButton.setLookAndFeel (look.get());
    cancelButton.onClick = [this] { signalThreadShouldExit(); };
    addAndMakeVisible (cancelButton);
    setWantsKeyboardFocus (true);
    HostKeyboard::keepInDialog (*this);
    startThread();
    startTimerHz (25);
}

PresetBrowser::Task::~Task()
{
    stopThread (-1);
    cancelButton.setLookAndFeel (nullptr);
}

void PresetBrowser::Task::run()
{
    hasFailed = ! runGuarded ([this]
    {
        work ([this] (int done, int all)
        {
            numDone = done;
            numAll = all;
            return ! threadShouldExit();
        });
    });
}

void PresetBrowser::Task::timerCallback()
{
    if (isThreadRunning())
        return repaint();

    auto& browser = *getBrowser();
    const auto done = hasFailed ? [&browser] { browser.showProblem ("There is not enough memory."); } : whenDone;
    browser.task.reset();       // deletes this
    done();
}

bool PresetBrowser::Task::keyPressed (const juce::KeyPress& key)
{
    if (key == juce::KeyPress::escapeKey)
        signalThreadShouldExit();

    return key == juce::KeyPress::escapeKey;
}

void PresetBrowser::Task::paint (juce::Graphics& g)
{
    const auto status = numAll > 0 ? juce::String (numDone) + " of " + juce::String (numAll) + " presets" : juce::String ("Please wait");
    getBrowserLook().drawPresetBrowserDialog (g, getLocalBounds().withSizeKeepingCentre (400, 130), {}, title, status);
}

void PresetBrowser::Task::resized()
{
    cancelButton.setBounds (getLocalBounds().withSizeKeepingCentre (100, 30).translated (0, 50));
}

} // namespace orva
