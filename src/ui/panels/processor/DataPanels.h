#pragma once

#include "ui/panels/processor/PanelWithProcessorConnection.h"

namespace orva
{

// Each puts one of the data editors on what a module has.

/** The last seconds of a modulator. */
class PlotterPanel : public PanelWithProcessorConnection
{
public:
    using PanelWithProcessorConnection::PanelWithProcessorConnection;

    juce::Identifier getIdentifierForBaseClass() const override     { return "Plotter"; }
    juce::Identifier getConnectableTypeId() const override          { return "LFO"; }
    std::unique_ptr<juce::Component> buildConnectedContent (int) override;
};

/** The first slider pack of a module. */
class SliderPackPanel : public PanelWithProcessorConnection
{
public:
    using PanelWithProcessorConnection::PanelWithProcessorConnection;

    juce::Identifier getIdentifierForBaseClass() const override     { return "SliderPackEditor"; }
    std::unique_ptr<juce::Component> buildConnectedContent (int) override;

    /** All sliders get the same whole number of pixels. */
    void resized() override;
};

/** Edits a curve of a module. */
class TableEditorPanel : public PanelWithProcessorConnection
{
public:
    using PanelWithProcessorConnection::PanelWithProcessorConnection;

    juce::Identifier getIdentifierForBaseClass() const override     { return "TableEditor"; }
    bool showsIndexSelector() const override                        { return true; }
    void listIndexNames (juce::StringArray& names) const override;
    std::unique_ptr<juce::Component> buildConnectedContent (int index) override;
};

} // namespace orva
