#pragma once

#include "ui/panels/processor/PanelWithProcessorConnection.h"

namespace orva
{

class MidiPlayer;
class MidiPlayerBaseType;

/** Shows a MIDI player with one of the overlays: a drop area for files, its notes, or a looper. The layout's "Index" says which.

    An overlay is a juce::Component and a MidiPlayerBaseType. Its colours are those of WidgetColourIds. */
class MidiOverlayPanel : public PanelWithProcessorConnection
{
public:
    explicit MidiOverlayPanel (FloatingTile* parent);

    juce::Identifier getIdentifierForBaseClass() const override     { return "MidiOverlayPanel"; }
    juce::Identifier getConnectableTypeId() const override          { return "MidiPlayer"; }
    bool showsIndexSelector() const override                        { return true; }
    void listIndexNames (juce::StringArray& names) const override;
    std::unique_ptr<juce::Component> buildConnectedContent (int index) override;
    int getFixedHeight() const override;
};

} // namespace orva
