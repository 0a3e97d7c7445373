#include "ui/dialogs/DialogWindowWithBackgroundThread.h"
#include "base/system/HostKeyboard.h"
#include "base/text/EmbeddedFonts.h"
#include "base/threads/RunGuarded.h"
#include "ui/dialogs/ModalBaseWindow.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"

namespace orva
{

static constexpr auto dialogWidth = 460, dialogTitleHeight = AlertWindowLookAndFeel::titleHeight, dialogMargin = 20, dialogLabelHeight = 20, dialogGap = 10, dialogButtonHeight = 28;

class DialogWindowWithBackgroundThread::Task : public juce::Thread
{
public:
    explicit Task (DialogWindowWithBackgroundThread& d) : juce::Thread (d.getName()), dialog (d) {}

    void run() override
    {
        if (! runGuarded ([this] { dialog.runTask(); }))
        {
            dialog.showStatusMessage ("There is not enough memory");
            dialog.stayOpen();
        }

        dialog.triggerAsyncUpdate();
    }

private:
    DialogWindowWithBackgroundThread& dialog;
};

DialogWindowWithBackgroundThread::DialogWindowWithBackgroundThread (MainController& controller, const juce::String& title)
    : juce::Component (title)
    , lookAndFeel (createAlertWindowLookAndFeel (controller))
{
    setLookAndFeel (lookAndFeel.get());
    setOpaque (true);
    setWantsKeyboardFocus (true);
    HostKeyboard::keepInDialog (*this);
    updateHeight();
}

DialogWindowWithBackgroundThread::~DialogWindowWithBackgroundThread()
{
    jassert (task == nullptr || ! task->isThreadRunning());     // see stopTask
    stopTask();
    setLookAndFeel (nullptr);
}

bool DialogWindowWithBackgroundThread::showOnModalBaseWindow (juce::Component& inWindow, std::unique_ptr<DialogWindowWithBackgroundThread> dialog)
{
    auto* window = ModalBaseWindow::findFor (inWindow);

    if (window == nullptr)
        return false;

    window->setModalComponent (std::move (dialog));
    window->getModalComponent()->grabKeyboardFocus();
    return true;
}

//==============================================================================
void DialogWindowWithBackgroundThread::start()
{
    if (task != nullptr || ! canStartTask())
        return;

    task = std::make_unique<Task> (*this);
    task->startThread();
    startTimerHz (25);
}

void DialogWindowWithBackgroundThread::stopTask()
{
    if (task == nullptr)
        return;

    // Never killed: it may hold locks of the instrument.
    task->signalThreadShouldExit();
    task->notify();
    task->waitForThreadToExit (-1);
    task.reset();
    cancelPendingUpdate();
}

void DialogWindowWithBackgroundThread::handleAsyncUpdate()
{
    stopTimer();
    timerCallback();

    if (shouldStayOpen.exchange (false))
        return stopTask();

    const SafePointer<DialogWindowWithBackgroundThread> safeThis (this);
    taskFinished();

    if (safeThis != nullptr && onFinish != nullptr)
        onFinish();

    if (safeThis != nullptr)
        close();
}

void DialogWindowWithBackgroundThread::close()
{
    // Later, because a button of the dialog may be calling.
    juce::MessageManager::callAsync ([safeThis = SafePointer (this)]
    {
        if (safeThis == nullptr)
            return;

        if (auto* window = ModalBaseWindow::findFor (*safeThis); window != nullptr && window->getModalComponent() == safeThis)
            window->clearModalComponent();
    });
}

void DialogWindowWithBackgroundThread::showStatusMessage (const juce::String& text)
{
    const juce::MessageManagerLock lock (juce::Thread::getCurrentThread());

    if (lock.lockWasGained())
        statusLine.setText (text, juce::dontSendNotification);
}

//==============================================================================
void DialogWindowWithBackgroundThread::addRow (std::unique_ptr<juce::Component> component, const juce::String& label, int height)
{
    addAndMakeVisible (*component);
    rows.push_back ({ label, std::move (component), height });
    updateHeight();
}

juce::ComboBox& DialogWindowWithBackgroundThread::addComboBox (const juce::String& name, const juce::StringArray& items, const juce::String& label)
{
    auto box = std::make_unique<juce::ComboBox> (name);
    auto& result = *box;
    box->addItemList (items, 1);
    box->setSelectedItemIndex (0, juce::dontSendNotification);
    addRow (std::move (box), label, 26);
    return result;
}

juce::TextEditor& DialogWindowWithBackgroundThread::addTextEditor (const juce::String& name, const juce::String& text, const juce::String& label)
{
    auto editor = std::make_unique<juce::TextEditor> (name);
    auto& result = *editor;
    editor->setFont (EmbeddedFonts::getRegularFont (15.0f));
    editor->setText (text, false);
    editor->setIndents (6, 5);
    editor->setEscapeAndReturnKeysConsumed (false);
    addRow (std::move (editor), label, 26);
    return result;
}

void DialogWindowWithBackgroundThread::addCustomComponent (std::unique_ptr<juce::Component> component, const juce::String& label)
{
    const auto height = component->getHeight();
    addRow (std::move (component), label, height);
}

void DialogWindowWithBackgroundThread::addButton (const juce::String& name)
{
    auto* button = buttons.add (new juce::TextButton (name));
    button->onClick = [this, name] { customButtonClicked (name); };
    addAndMakeVisible (button);
    updateHeight();
}

void DialogWindowWithBackgroundThread::addStatusAndButtons (bool withOK)
{
    statusLine.setColour (juce::Label::textColourId, juce::Colours::white);
    statusLine.setFont (EmbeddedFonts::getBoldFont (14.0f));
    statusLine.setBorderSize ({});
    addAndMakeVisible (statusLine);
    addAndMakeVisible (progressBar);

    if (withOK)
    {
        addButton ("OK");
        buttons.getLast()->onClick = [this] { start(); };
        startsWithReturn = true;
    }

    addButton ("Cancel");
    buttons.getLast()->onClick = [this] { cancel(); };
}

void DialogWindowWithBackgroundThread::cancel()
{
    if (task != nullptr)
        task->signalThreadShouldExit();

    close();
}

/** What nothing else in the dialog has used. Shortcuts of JUCE's buttons hear of all keys, also when Return opens a menu or chooses a file. */
bool DialogWindowWithBackgroundThread::keyPressed (const juce::KeyPress& key)
{
    if (key == juce::KeyPress::escapeKey)
        cancel();
    else if (key == juce::KeyPress::returnKey && startsWithReturn)
        start();
    else
        return false;

    return true;
}

//==============================================================================
void DialogWindowWithBackgroundThread::updateHeight()
{
    auto height = dialogTitleHeight + 2 * dialogMargin + 24 + 20 + 3 * dialogGap + dialogButtonHeight;

    for (const auto& row : rows)
        height += row.height + dialogGap + (row.label.isEmpty() ? 0 : dialogLabelHeight);

    setSize (dialogWidth, height);
    resized();
}

void DialogWindowWithBackgroundThread::resized()
{
    auto area = getLocalBounds().withTrimmedTop (dialogTitleHeight).reduced (dialogMargin);

    for (auto& row : rows)
    {
        area.removeFromTop (row.label.isEmpty() ? 0 : dialogLabelHeight);
        row.component->setBounds (area.removeFromTop (row.height));
        area.removeFromTop (dialogGap);
    }

    statusLine.setBounds (area.removeFromTop (24));
    area.removeFromTop (dialogGap);
    progressBar.setBounds (area.removeFromTop (20));

    auto buttonArea = area.removeFromBottom (dialogButtonHeight).withSizeKeepingCentre (buttons.size() * 100 - dialogGap, dialogButtonHeight);

    for (auto* button : buttons)
    {
        button->setBounds (buttonArea.removeFromLeft (90));
        buttonArea.removeFromLeft (dialogGap);
    }
}

void DialogWindowWithBackgroundThread::paint (juce::Graphics& g)
{
    AlertWindowLookAndFeel::drawDialogBackground (g, getLocalBounds(), getName());
    g.setColour (juce::Colours::white.withAlpha (0.8f));
    g.setFont (EmbeddedFonts::getBoldFont (14.0f));

    for (const auto& row : rows)
        if (row.label.isNotEmpty())
            g.drawText (row.label, row.component->getBounds().withHeight (dialogLabelHeight).translated (0, -dialogLabelHeight), juce::Justification::centredLeft);
}

} // namespace orva
