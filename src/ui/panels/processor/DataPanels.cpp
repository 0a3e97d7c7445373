#include "ui/panels/processor/DataPanels.h"

#include "core/controller/MainController.h"
#include "core/data/LookupTableProcessor.h"
#include "core/data/SliderPackProcessor.h"
#include "core/modulation/TimeModulation.h"
#include "ui/widgets/Plotter.h"
#include "ui/widgets/SliderPack.h"
#include "ui/widgets/TableEditor.h"

namespace orva
{

std::unique_ptr<juce::Component> PlotterPanel::buildConnectedContent (int)
{
    auto plotter = std::make_unique<Plotter>();
    plotter->setFont (getFont());

    if (auto* modulation = getConnectedModule<Modulation>())
        plotter->setModulation (*modulation);

    return plotter;
}

//==============================================================================
std::unique_ptr<juce::Component> SliderPackPanel::buildConnectedContent (int)
{
    auto* module = getConnectedModule<SliderPackProcessor>();
    auto* data = module != nullptr ? module->getSliderPackData (0) : nullptr;

    if (data == nullptr)
        return nullptr;

    auto pack = std::make_unique<SliderPack> (data);
    pack->setOpaque (true);
    pack->setColour (juce::Slider::backgroundColourId, juce::Colour (0xff333333));
    pack->updateSliders();
    return pack;
}

void SliderPackPanel::resized()
{
    PanelWithProcessorConnection::resized();

    if (auto* pack = dynamic_cast<SliderPack*> (getConnectedContent()); pack != nullptr && pack->getNumSliders() > 0)
    {
        const auto area = getPanelBounds();
        const auto spare = area.getWidth() % pack->getNumSliders();
        pack->setBounds (area.withTrimmedLeft (spare / 2).withTrimmedRight (spare - spare / 2));
    }
}

//==============================================================================
void TableEditorPanel::listIndexNames (juce::StringArray& names) const
{
    if (const auto* module = getConnectedModule<LookupTableProcessor>())
        for (int i = 1; i <= module->getNumTables(); ++i)
            names.add ("Table " + juce::String (i));
}

std::unique_ptr<juce::Component> TableEditorPanel::buildConnectedContent (int index)
{
    auto* module = getConnectedModule<LookupTableProcessor>();

    if (module == nullptr)
        return nullptr;

    auto editor = std::make_unique<TableEditor> (&getMainController()->getControlUndoManager());
    editor->setEditedTable (juce::isPositiveAndBelow (index, module->getNumTables()) ? module->getTable (index) : nullptr);
    editor->connectToLookupTableProcessor (getConnectedProcessor());
    return editor;
}

} // namespace orva
