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
    void addTablePoint (Within<0, 1, float> x, Within<0, 1, float> y);
    void setTablePoint (int pointIndex, Within<0, 1, float> x, Within<0, 1, float> y, Within<0, 1, float> curve);
    double getTableValueNormalised (Within<0, 1, double> normalisedInput);
    void publish();

    SampleLookupTable table;
};

} // namespace orva
