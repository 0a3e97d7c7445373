#include "ui/dialogs/LoadingProgress.h"

#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "ui/dialogs/TaskOverlay.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"

namespace orva
{

namespace
{

/** Stands for the work of the sample-loading thread, as long as that lasts. */
class LoadingTask : public TaskWithDialog
{
public:
    explicit LoadingTask (SampleManager& m) : TaskWithDialog ("Loading samples"), manager (m)   { dialog.setSize (300, 80); }
    ~LoadingTask() override                         { stopThread (-1); }

    juce::Component& getDialog() override           { return dialog; }
    double getProgress() const override             { return manager.getPreloadProgress(); }

    void updateStatus() override
    {
        if (const auto status = manager.getPreloadMessage(); status != dialog.status)
        {
            dialog.status = status;
            dialog.repaint();
        }
    }

    void run() override
    {
        while (manager.isPreloading() && ! threadShouldExit())
            wait (50);
    }

private:
    struct Dialog : public juce::Component
    {
        void paint (juce::Graphics& g) override
        {
            AlertWindowLookAndFeel::drawDialogBackground (g, getLocalBounds(), "Loading samples");
            g.setColour (juce::Colours::white.withAlpha (0.8f));
            g.setFont (EmbeddedFonts::getBoldFont (14.0f));
            g.drawFittedText (status, getLocalBounds().withTrimmedTop (AlertWindowLookAndFeel::titleHeight).reduced (10, 0), juce::Justification::centred, 2);
        }

        juce::String status;
    };

    SampleManager& manager;
    Dialog dialog;
};

} // namespace

LoadingProgress::LoadingProgress (MainController& c) : controller (c)
{
    startTimer (500);
}

void LoadingProgress::timerCallback()
{
    auto& samples = controller.getSampleManager();
    const auto isLoading = samples.isPreloading() && samples.getPreloadProgress() > 0.0 && ! samples.hasPreloadListeners();

    if (std::exchange (wasLoading, isLoading) && isLoading && ! controller.hasTasks())
        controller.addTask (std::make_unique<LoadingTask> (samples));
}

} // namespace orva
