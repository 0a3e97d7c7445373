#include "ui/panels/midi/MidiOverlayPanel.h"
#include "ui/lookandfeel/WidgetColourIds.h"
#include "ui/panels/midi/MidiFileDragAndDropper.h"
#include "ui/panels/midi/MidiLooper.h"
#include "ui/panels/midi/SimpleMidiViewer.h"

namespace orva
{

template <class Overlay>
static std::unique_ptr<juce::Component> createOverlay (MidiPlayer& player)      { return std::make_unique<Overlay> (player); }

struct MidiOverlay
{
    const char* name;
    std::unique_ptr<juce::Component> (*create) (MidiPlayer&);
};

/** In the order of the layout's "Index". */
static constexpr MidiOverlay overlays[]
{
    { "Drag 'n Drop", createOverlay<MidiFileDragAndDropper> },
    { "Midi Viewer",  createOverlay<SimpleMidiViewer> },
    { "Looper",       createOverlay<MidiLooper> }
};

MidiOverlayPanel::MidiOverlayPanel (FloatingTile* parent) : PanelWithProcessorConnection (parent)
{
    setDefaultPanelColour (PanelColourId::bgColour, juce::Colour (0x25000000));
    setDefaultPanelColour (PanelColourId::textColour, juce::Colours::white);
    setDefaultPanelColour (PanelColourId::itemColour1, juce::Colour (0xff888888));
    setDefaultPanelColour (PanelColourId::itemColour2, juce::Colour (0xff444444));
    setDefaultPanelColour (PanelColourId::itemColour3, juce::Colours::white);
}

void MidiOverlayPanel::listIndexNames (juce::StringArray& names) const
{
    for (const auto& overlay : overlays)
        names.add (overlay.name);
}

std::unique_ptr<juce::Component> MidiOverlayPanel::buildConnectedContent (int index)
{
    auto* player = getConnectedModule<MidiPlayer>();

    if (player == nullptr || ! juce::isPositiveAndBelow (index, juce::numElementsInArray (overlays)))
        return nullptr;

    auto overlay = overlays[index].create (*player);
    dynamic_cast<MidiPlayerBaseType&> (*overlay).setFont (getFont());

    overlay->setColour (WidgetColourIds::backgroundColourId, findPanelColour (PanelColourId::bgColour));
    overlay->setColour (WidgetColourIds::itemColourId, findPanelColour (PanelColourId::itemColour1));
    overlay->setColour (WidgetColourIds::itemColour2Id, findPanelColour (PanelColourId::itemColour2));
    overlay->setColour (WidgetColourIds::bgColourId, findPanelColour (PanelColourId::itemColour3));
    overlay->setColour (WidgetColourIds::textColourId, findPanelColour (PanelColourId::textColour));

    return overlay;
}

int MidiOverlayPanel::getFixedHeight() const
{
    const auto* overlay = dynamic_cast<const MidiPlayerBaseType*> (getConnectedContent());
    return overlay != nullptr ? overlay->getPreferredHeight() : 0;
}

} // namespace orva
