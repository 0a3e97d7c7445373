#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "core/controller/ThreadWithQuasiModalProgressWindow.h"

namespace orva
{

class MainController;

/** A long task that the user watches in a dialog. The dialog's first text button ends all tasks of the instance. */
class TaskWithDialog : public ThreadWithQuasiModalProgressWindow
{
public:
    using ThreadWithQuasiModalProgressWindow::ThreadWithQuasiModalProgressWindow;

    virtual juce::Component& getDialog() = 0;
};

/** Shows the running task over the interface, which stays usable, and below it how far the queue of tasks has come. */
class TaskOverlay : public juce::Component,
                    public ThreadWithQuasiModalProgressWindow::Overlay,
                    private juce::Button::Listener
{
public:
    explicit TaskOverlay (MainController&);
    ~TaskOverlay() override;

    void showTask (ThreadWithQuasiModalProgressWindow*) override;
    void showProgress (double newProgress) override     { progress = newProgress; }

    /** Null hides the overlay. */
    void setDialog (juce::Component*);

    void resized() override;

private:
    void buttonClicked (juce::Button*) override;

    MainController& controller;
    const std::unique_ptr<juce::LookAndFeel> lookAndFeel;
    juce::Component::SafePointer<juce::Component> dialog;
    juce::Component::SafePointer<juce::Button> cancelButton;
    double progress = 0.0;
    juce::ProgressBar progressBar { progress };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (TaskOverlay)
};

} // namespace orva
