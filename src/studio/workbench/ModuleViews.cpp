#include "studio/workbench/ModuleViews.h"

#include "studio/graph/GraphView.h"
#include "studio/workbench/TextsView.h"

namespace orva
{

template <typename View>
static std::unique_ptr<juce::Component> create (EditedInstrument& instrument, JavascriptProcessor& module)
{
    return std::make_unique<View> (instrument, module);
}

std::span<const ModuleView> getModuleViews()
{
    static constexpr ModuleView views[] { { "Graph", create<GraphView> }, { "Texts", create<TextsView> } };
    return views;
}

} // namespace orva
