#pragma once

#include "plugin/FrontendProcessor.h"

namespace orva
{

/** The window that a host opens: the instrument's name on a plain ground. */
class FrontendEditor : public juce::AudioProcessorEditor
{
public:
    explicit FrontendEditor (FrontendProcessor&);
    ~FrontendEditor() override;

    void paint (juce::Graphics&) override;

private:
    FrontendProcessor& frontend;
};

} // namespace orva
