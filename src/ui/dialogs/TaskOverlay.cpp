#include "ui/dialogs/TaskOverlay.h"
#include "core/controller/MainController.h"
#include "ui/dialogs/FitInto.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"

namespace orva
{

TaskOverlay::TaskOverlay (MainController& c) : controller (c), lookAndFeel (createAlertWindowLookAndFeel (c))
{
    setInterceptsMouseClicks (false, true);
    progressBar.setOpaque (true);
    progressBar.setLookAndFeel (lookAndFeel.get());
    addChildComponent (progressBar);
    setDialog (nullptr);
    controller.setOverlay (this);
}

TaskOverlay::~TaskOverlay()
{
    setDialog (nullptr);
    progressBar.setLookAndFeel (nullptr);
}

void TaskOverlay::showTask (ThreadWithQuasiModalProgressWindow* task)
{
    auto* withDialog = dynamic_cast<TaskWithDialog*> (task);
    setDialog (withDialog != nullptr ? &withDialog->getDialog() : nullptr);
}

void TaskOverlay::setDialog (juce::Component* newDialog)
{
    if (cancelButton != nullptr)
        cancelButton->removeListener (this);

    cancelButton = nullptr;
    dialog = newDialog;

    if (newDialog != nullptr)
    {
        removeAllChildren();
        addAndMakeVisible (newDialog);
        addAndMakeVisible (progressBar);

        for (auto* child : newDialog->getChildren())
            if (cancelButton == nullptr)
                cancelButton = dynamic_cast<juce::TextButton*> (child);

        if (cancelButton != nullptr)
            cancelButton->addListener (this);
    }

    progressBar.setVisible (newDialog != nullptr);      // its timer runs as long as it is visible, even in a hidden overlay
    toFront (false);
    setVisible (newDialog != nullptr);
    resized();
}

void TaskOverlay::resized()
{
    if (dialog == nullptr)
        return;

    constexpr auto gap = 20, barHeight = 24;
    const auto width = dialog->getWidth(), height = dialog->getHeight(), heightOfBoth = height + gap + barHeight;
    const auto scale = getScaleToFit (getLocalBounds(), width, heightOfBoth);
    const auto area = (getLocalBounds().toFloat() / scale).toNearestInt();

    for (auto* part : std::initializer_list<juce::Component*> { dialog, &progressBar })
        part->setTransform (juce::AffineTransform::scale (scale));

    dialog->setTopLeftPosition ((area.getWidth() - width) / 2, juce::jmin (area.getHeight() - height, 2 * (area.getHeight() - heightOfBoth)) / 2);
    progressBar.setBounds (dialog->getX(), dialog->getBottom() + gap, width, barHeight);
}

void TaskOverlay::buttonClicked (juce::Button*)
{
    // Later, because the button belongs to a task that this deletes.
    juce::MessageManager::callAsync ([safeThis = SafePointer (this)]
    {
        if (safeThis != nullptr)
            safeThis->controller.cancelAllTasks();
    });
}

} // namespace orva
