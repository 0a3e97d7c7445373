#include "plugin/FrontendEditor.h"

namespace orva
{

FrontendEditor::FrontendEditor (FrontendProcessor& p) : juce::AudioProcessorEditor (p), frontend (p)
{
    setSize (650, 400);
    frontend.editorOpened();
}

FrontendEditor::~FrontendEditor()
{
    frontend.editorClosed();
}

void FrontendEditor::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff222222));
    g.setColour (juce::Colours::white.withAlpha (0.8f));
    g.setFont (28.0f);
    g.drawText (frontend.getName(), getLocalBounds(), juce::Justification::centred);
}

} // namespace orva
