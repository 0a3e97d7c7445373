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

    if (table == nullptr && checkValidObject())
        reportObjectError ([=] { return "There is no table " + juce::String (tableIndex); });

    return table;
}

static void publish (Table& table)
{
    table.fillLookUpTable();
    table.sendPooledChangeMessage();
}

void ScriptingTableProcessor::addTablePoint (int tableIndex, float x, float y)
{
    if (auto* table = getTable (tableIndex))
    {
        table->addGraphPoint ({ x, y, 0.5f });
        publish (*table);
    }
}

void ScriptingTableProcessor::reset (int tableIndex)
{
    if (auto* table = getTable (tableIndex))
    {
        table->reset();
        table->sendPooledChangeMessage();
    }
}

void ScriptingTableProcessor::setTablePoint (int tableIndex, int pointIndex, float x, float y, float curve)
{
    if (auto* table = getTable (tableIndex))
    {
        table->moveGraphPoint (pointIndex, { x, y, curve });
        publish (*table);
    }
}

juce::String ScriptingTableProcessor::exportAsBase64 (int tableIndex) const
{
    const auto* table = getTable (tableIndex);
    return table != nullptr ? table->exportData() : juce::String();
}

void ScriptingTableProcessor::restoreFromBase64 (int tableIndex, const juce::String& data)
{
    if (auto* table = getTable (tableIndex))
        table->restoreData (data);
}

} // namespace orva::ScriptingObjects
