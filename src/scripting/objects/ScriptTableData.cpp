#include "scripting/objects/ScriptTableData.h"
#include "core/controller/MainController.h"
#include "core/data/LookupTableProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

ScriptTableData::ScriptTableData (ProcessorWithScriptingContent* owner)
    : ConstScriptingObject (owner, owner->asProcessor(), 0)
{
    addFunction ("reset", api<&ScriptTableData::reset>);
    addFunction ("addTablePoint", api<&ScriptTableData::addTablePoint>);
    addFunction ("setTablePoint", api<&ScriptTableData::setTablePoint>);
    addFunction ("getTableValueNormalised", api<&ScriptTableData::getTableValueNormalised>);

    table.enablePooledUpdate (&owner->getController()->getUIUpdater());
    table.fillLookUpTable();
}

void ScriptTableData::reset()
{
    table.setGraphPoints ({ Table::GraphPoint { 0.0f, 0.0f, 0.5f }, Table::GraphPoint { 1.0f, 1.0f, 0.5f } });
    publish();
}

void ScriptTableData::addTablePoint (Within<0, 1, float> x, Within<0, 1, float> y)
{
    table.addGraphPoint ({ x, y, 0.5f });
    publish();
}

void ScriptTableData::setTablePoint (int pointIndex, Within<0, 1, float> x, Within<0, 1, float> y, Within<0, 1, float> curve)
{
    table.moveGraphPoint (pointIndex, { x, y, curve });
    publish();
}

void ScriptTableData::publish()
{
    table.fillLookUpTable();
    table.sendPooledChangeMessage();
}

double ScriptTableData::getTableValueNormalised (Within<0, 1, double> normalisedInput)
{
    if (auto* holder = dynamic_cast<LookupTableProcessor*> (getScriptProcessor()))
        holder->sendTableIndexChangeMessage (false, &table, static_cast<float> (normalisedInput));

    table.sendPooledChangeMessage();
    return table.getInterpolatedValue (normalisedInput * 512.0);
}

} // namespace orva::ScriptingObjects
