#include "nodes/network/DrawnData.h"
#include "scripting/processors/ComplexDataHolder.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace scriptnode
{

DrawnData::DrawnData (ProcessorWithScriptingContent& module) : holder (dynamic_cast<ComplexDataHolder*> (&module)) {}

/** Calls the function with the name of each, a function that gives its content, and one that sets it. */
template <typename Function>
static void forEachDrawing (ComplexDataHolder* holder, Function&& function)
{
    if (holder == nullptr)
        return;

    for (int i = 0; i < holder->getNumSliderPacks(); ++i)
        if (auto* pack = holder->getSliderPackData (i))
            function ("SliderPack" + juce::String (i), [pack] { return pack->toBase64(); }, [pack] (const juce::String& text) { pack->fromBase64 (text); });

    for (int i = 0; i < holder->getNumTables(); ++i)
        if (auto* table = holder->getTable (i))
            function ("Table" + juce::String (i), [table] { return table->exportData(); }, [table] (const juce::String& text) { table->restoreData (text); });
}

void DrawnData::read()
{
    forEachDrawing (holder, [this] (const juce::Identifier& id, auto&& get, auto&&) { tree.setProperty (id, get(), nullptr); });
}

void DrawnData::restore() const
{
    forEachDrawing (holder, [this] (const juce::Identifier& id, auto&& get, auto&& set)
    {
        if (const auto* text = tree.getPropertyPointer (id); text != nullptr && get() != text->toString())
            set (text->toString());
    });
}

} // namespace scriptnode
