#include "studio/workbench/ModuleViews.h"

#include "studio/code/ScriptView.h"
#include "studio/graph/GraphView.h"
#include "studio/workbench/PoolsView.h"

namespace orva
{

template <typename View>
static std::unique_ptr<juce::Component> create (EditedInstrument& instrument, JavascriptProcessor& module)
{
    return std::make_unique<View> (instrument, module);
}

std::span<const ModuleView> getModuleViews()
{
    static constexpr ModuleView views[] { { "Code", create<ScriptView> }, { "Graph", create<GraphView> }, { "Pools", create<PoolsView> } };
    return views;
}

} // namespace orva
