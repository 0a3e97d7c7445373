#pragma once

#include "base/data/Table.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/ScriptingNames.h"

namespace orva
{

/** A curve that a script owns; controls and signal graphs show and read it. */
class ScriptingObjects::ScriptTableData : public ConstScriptingObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ScriptTableData>;

    explicit ScriptTableData (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "TableData"; }
    juce::String getDebugName() const override          { return "Table"; }
    juce::String getDebugValue() const override         { return "Table"; }
    bool objectExists() const override                  { return true; }

    /** It tells its listeners of every change. */
    SampleLookupTable& getTable() noexcept              { return table; }

private:
    void reset();
    void addTablePoint (float x, float y);
    void setTablePoint (int pointIndex, float x, float y, float curve);
    double getTableValueNormalised (double normalisedInput);
    void publish();

    SampleLookupTable table;
};

} // namespace orva
