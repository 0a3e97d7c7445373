#pragma once

#include "scripting/objects/ModuleHandle.h"

namespace orva
{

class Table;

namespace ScriptingObjects
{

/** A script's handle on the curves of a module. */
class ScriptingTableProcessor : public ModuleHandle
{
public:
    /** The module is a LookupTableProcessor, or null. */
    ScriptingTableProcessor (ProcessorWithScriptingContent*, Processor* module);

    juce::Identifier getObjectName() const override     { return "TableProcessor"; }

    void addTablePoint (int tableIndex, Within<0, 1, float> x, Within<0, 1, float> y);
    void reset (int tableIndex);
    void setTablePoint (int tableIndex, int pointIndex, Within<0, 1, float> x, Within<0, 1, float> y, Within<0, 1, float> curve);

    /** The text form of presets. */
    juce::String exportAsBase64 (int tableIndex) const;
    void restoreFromBase64 (int tableIndex, const juce::String&);

private:
    Table* getTable (int tableIndex) const;

    /** Calls function (Table&), if there is that table. */
    template <typename Change>
    void changeTable (int tableIndex, Change&&);
};

} // namespace ScriptingObjects
} // namespace orva
