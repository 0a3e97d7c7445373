#include "tests/support/Messages.h"
#include "tests/ui/WidgetTestInstance.h"
#include "ui/dialogs/TaskOverlay.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{

struct QueuedTask : public TaskWithDialog
{
    QueuedTask (std::atomic<int>& counter, const std::atomic<bool>& end) : TaskWithDialog ("Queued task"), numStarted (counter), mayEnd (end)
    {
        dialog.setSize (200, 100);
        dialog.addAndMakeVisible (cancelButton);
    }

    ~QueuedTask() override                      { stopThread (-1); }
    juce::Component& getDialog() override       { return dialog; }

    void run() override
    {
        for (++numStarted; ! mayEnd && ! threadShouldExit();)
            sleep (1);
    }

    std::atomic<int>& numStarted;
    const std::atomic<bool>& mayEnd;
    juce::Component dialog;
    juce::TextButton cancelButton { "Cancel" };
};

} // namespace

TEST_CASE ("tasks of an instance run one after the other, and all end with a click or with the instance")
{
    std::atomic<int> numStarted { 0 };
    std::atomic<bool> mayEnd { false };

    test::WidgetTestInstance instance;
    TaskOverlay overlay (instance);
    juce::Component::SafePointer<juce::Button> cancelButton;

    const auto addTwoTasks = [&]
    {
        auto first = std::make_unique<QueuedTask> (numStarted, mayEnd);
        cancelButton = &first->cancelButton;
        instance.addTask (std::move (first));
        instance.addTask (std::make_unique<QueuedTask> (numStarted, mayEnd));
    };

    addTwoTasks();
    REQUIRE (test::waitUntil ([&] { return numStarted == 1; }));
    CHECK (overlay.isVisible());
    test::pumpMessages (250);
    CHECK (numStarted == 1);

    mayEnd = true;
    CHECK (test::waitUntil ([&] { return numStarted == 2 && ! overlay.isVisible(); }));

    mayEnd = false;
    addTwoTasks();
    REQUIRE (test::waitUntil ([&] { return numStarted == 3; }));
    cancelButton->triggerClick();
    CHECK (test::waitUntil ([&] { return ! overlay.isVisible(); }));
    CHECK (cancelButton == nullptr);

    addTwoTasks();
    REQUIRE (test::waitUntil ([&] { return numStarted == 4; }));
}
