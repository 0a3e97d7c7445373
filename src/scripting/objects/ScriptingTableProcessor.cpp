#include "scripting/objects/ScriptingTableProcessor.h"
#include "core/data/LookupTableProcessor.h"

namespace orva::ScriptingObjects
{

ScriptingTableProcessor::ScriptingTableProcessor (ProcessorWithScriptingContent* p, Processor* m) : ModuleHandle (p, m, "Invalid Processor")
{
    addFunction ("addTablePoint", api<&ScriptingTableProcessor::addTablePoint>);
    addFunction ("reset", api<&ScriptingTableProcessor::reset>);
    addFunction ("setTablePoint", api<&ScriptingTableProcessor::setTablePoint>);
    addFunction ("exportAsBase64", api<&ScriptingTableProcessor::exportAsBase64>);
    addFunction ("restoreFromBase64", api<&ScriptingTableProcessor::restoreFromBase64>);
}

Table* ScriptingTableProcessor::getTable (int tableIndex) const
{
    auto* tables = dynamic_cast<LookupTableProcessor*> (getModule());

    if (tables != nullptr && tableIndex >= tables->getNumTables())
        runWaitingScript();

    auto* table = tables != nullptr && juce::isPositiveAndBelow (tableIndex, tables->getNumTables()) ? tables->getTable (tableIndex) : nullptr;

    if (table == nullptr && objectExists())
        reportObjectError ([=] { return "There is no table " + juce::String (tableIndex); });

    return table;
}

template <typename Change>
void ScriptingTableProcessor::changeTable (int tableIndex, Change&& change)
{
    if (auto* table = getTable (tableIndex); table != nullptr && ! ApiHelpers::isOpeningStateOf (*getModule()))
        change (*table);
}

static void publish (Table& table)
{
    table.fillLookUpTable();
    table.sendPooledChangeMessage();
}

void ScriptingTableProcessor::addTablePoint (int tableIndex, Within<0, 1, float> x, Within<0, 1, float> y)
{
    changeTable (tableIndex, [=] (Table& table)
    {
        table.addGraphPoint ({ x, y, 0.5f });
        publish (table);
    });
}

void ScriptingTableProcessor::reset (int tableIndex)
{
    changeTable (tableIndex, [] (Table& table)
    {
        table.reset();
        table.sendPooledChangeMessage();
    });
}

void ScriptingTableProcessor::setTablePoint (int tableIndex, int pointIndex, Within<0, 1, float> x, Within<0, 1, float> y, Within<0, 1, float> curve)
{
    changeTable (tableIndex, [=] (Table& table)
    {
        table.moveGraphPoint (pointIndex, { x, y, curve });
        publish (table);
    });
}

juce::String ScriptingTableProcessor::exportAsBase64 (int tableIndex) const
{
    const auto* table = getTable (tableIndex);
    return table != nullptr ? table->exportData() : juce::String();
}

void ScriptingTableProcessor::restoreFromBase64 (int tableIndex, const juce::String& data)
{
    changeTable (tableIndex, [&] (Table& table) { table.restoreData (data); });
}

} // namespace orva::ScriptingObjects
