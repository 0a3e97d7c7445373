#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "core/logging/DebugLogger.h"
#include "ui/widgets/ChoiceBox.h"

namespace orva
{

/** The bar that shows that the debug log is being written, and ends it. It flashes with every error. */
class DebugLoggerComponent : public juce::Component,
                             private DebugLogger::Listener,
                             private juce::Timer
{
public:
    explicit DebugLoggerComponent (MainController*);
    ~DebugLoggerComponent() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void logStarted() override      { setVisible (true); }
    void logStopped() override      { setVisible (false); }
    void errorsWritten() override;
    void timerCallback() override;
    void stopAndShowFile();

    DebugLogger& logger;
    const std::unique_ptr<juce::LookAndFeel> laf;
    juce::TextButton openButton { "Open log folder" }, stopButton { "Stop & show file" };
    ChoiceBox warningLevel { "Warning Level" };
    bool isFlashing = false;
};

} // namespace orva
