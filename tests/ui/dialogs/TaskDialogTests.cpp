#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "tests/support/Pictures.h"
#include "tests/ui/WidgetTestInstance.h"
#include "tests/ui/windows/OtherProgram.h"
#include "ui/dialogs/DialogWindowWithBackgroundThread.h"
#include "ui/dialogs/ModalBaseWindow.h"

#include <doctest/doctest.h>

using namespace orva;

namespace
{

struct DialogParent : public juce::Component,
                      public ModalBaseWindow
{
    DialogParent()      { setSize (520, 420); }
};

struct TestDialog : public DialogWindowWithBackgroundThread
{
    TestDialog (MainController& mc, juce::StringArray& eventsToFill) : DialogWindowWithBackgroundThread (mc, "Convert samples"), events (eventsToFill)
    {
        addComboBox ("depth", { "16 bit", "24 bit" }, "Bit depth");
        addTextEditor ("name", "Piano", "Name");
        addStatusAndButtons (true);
        showStatusMessage ("Press OK to begin");
    }

    ~TestDialog() override      { stopTask(); events.add ("deleted"); }

    bool canStartTask() override    { return isReady; }

    void runTask() override
    {
        ++numRuns;
        showStatusMessage ("Converting");
        progress = 0.4;

        while (! canEnd && ! juce::Thread::currentThreadShouldExit())
            juce::Thread::sleep (1);

        if (isWrong)
            stayOpen();
    }

    void taskFinished() override    { events.add ("finished"); }

    using DialogWindowWithBackgroundThread::addButton;

    juce::TextButton& getButton (const char* name)
    {
        for (auto* child : getChildren())
            if (auto* button = dynamic_cast<juce::TextButton*> (child); button != nullptr && button->getButtonText() == name)
                return *button;

        throw std::runtime_error ("no such button");
    }

    juce::StringArray& events;
    std::atomic<int> numRuns { 0 };
    std::atomic<bool> canEnd { false }, isWrong { false };
    bool isReady = true;
};

} // namespace

TEST_CASE ("a dialog runs its task once, shows how far it is, and goes")
{
    test::WidgetTestInstance instance;
    juce::StringArray events;
    DialogParent parent;
    test::OffscreenWindow window (parent);

    auto owned = std::make_unique<TestDialog> (instance, events);
    auto& dialog = *owned;
    REQUIRE (DialogWindowWithBackgroundThread::showOnModalBaseWindow (parent, std::move (owned)));

    dialog.isReady = false;
    dialog.getButton ("OK").onClick();
    dialog.isReady = true;
    dialog.isWrong = dialog.canEnd = true;
    dialog.getButton ("OK").onClick();
    test::waitUntil ([&] { return dialog.numRuns == 1 && ! dialog.isWrong; }, 200);
    CHECK (events.isEmpty());
    CHECK (parent.getModalComponent() == &dialog);

    dialog.isWrong = dialog.canEnd = false;
    dialog.getButton ("OK").onClick();
    dialog.getButton ("OK").onClick();
    REQUIRE (test::waitUntil ([&] { return dialog.getStatusMessage() == "Converting" && dialog.numRuns == 2; }));
    test::pumpMessages (600);
    test::checkPicture (window.takePicture(), "ui/data/taskDialog.png", { .differingPixels = 0.01 });

    dialog.canEnd = true;
    REQUIRE (test::waitUntil ([&] { return parent.getModalComponent() == nullptr; }));
    CHECK (events.joinIntoString (" ") == "finished deleted");
}

TEST_CASE ("windows: Return begins the task of a dialog, but not where it opens a menu or presses another button")
{
    if (! test::OtherProgram::hasDisplay())
        return;

    test::WidgetTestInstance instance;
    test::OtherProgram other;

    for (const auto width : { 520, 200 })       // too small for the dialog, which gets a window of its own
    {
        CAPTURE (width);
        juce::StringArray events;
        DialogParent parent;
        parent.setSize (width, 420);
        test::OffscreenWindow window (parent, true);

        auto owned = std::make_unique<TestDialog> (instance, events);
        auto& dialog = *owned;
        dialog.addButton ("Choose");
        DialogWindowWithBackgroundThread::showOnModalBaseWindow (parent, std::move (owned));
        other.giveKeyboardTo (*dialog.getTopLevelComponent());
        CHECK (test::waitUntil ([&] { return dialog.hasKeyboardFocus (true); }));

        dialog.getButton ("Choose").grabKeyboardFocus();
        test::OtherProgram::type ("\r");
        dialog.getComboBox ("depth")->grabKeyboardFocus();
        test::OtherProgram::type ("\r");
        CHECK (test::waitUntil ([&] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
        test::OtherProgram::type ("\r");
        CHECK (test::waitUntil ([&] { return juce::Component::getCurrentlyModalComponent() == nullptr; }));
        test::pumpMessages (100);
        CHECK (dialog.numRuns == 0);

        dialog.getTextEditor ("name")->grabKeyboardFocus();
        test::OtherProgram::type ("\r");
        CHECK (test::waitUntil ([&] { return dialog.numRuns == 1; }));
    }
}

TEST_CASE ("a cancelled dialog goes at once, and its task with it")
{
    test::WidgetTestInstance instance;
    juce::StringArray events;
    DialogParent parent;

    auto owned = std::make_unique<TestDialog> (instance, events);
    auto& dialog = *owned;
    DialogWindowWithBackgroundThread::showOnModalBaseWindow (parent, std::move (owned));
    dialog.start();
    dialog.getButton ("Cancel").onClick();
    CHECK (test::waitUntil ([&] { return parent.getModalComponent() == nullptr; }));
    CHECK (events.joinIntoString (" ") == "deleted");

    juce::Component noWindow;
    CHECK_FALSE (DialogWindowWithBackgroundThread::showOnModalBaseWindow (noWindow, std::make_unique<TestDialog> (instance, events)));
}

TEST_CASE ("windows: a dialog can be used over an interface that is much smaller")
{
    test::WidgetTestInstance instance;
    juce::StringArray events;
    DialogParent parent;
    parent.setSize (300, 100);

    auto owned = std::make_unique<TestDialog> (instance, events);
    auto& dialog = *owned;
    REQUIRE (DialogWindowWithBackgroundThread::showOnModalBaseWindow (parent, std::move (owned)));

    for (const auto* name : { "OK", "Cancel" })
    {
        auto& button = dialog.getButton (name);
        auto& window = *button.getTopLevelComponent();
        CHECK (window.getLocalBounds().contains (window.getLocalArea (&button, button.getLocalBounds())));
    }

    // The dialog has a window of its own where there is a screen.
    CHECK ((dialog.getTopLevelComponent() == &parent) == juce::Desktop::getInstance().getDisplays().displays.isEmpty());

    dialog.getButton ("Cancel").onClick();
    CHECK (test::waitUntil ([&] { return parent.getModalComponent() == nullptr; }));

    // The host may close the interface first.
    DialogWindowWithBackgroundThread::showOnModalBaseWindow (parent, std::make_unique<TestDialog> (instance, events));
    test::pumpMessages (50);
}
