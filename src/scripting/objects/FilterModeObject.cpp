#include "scripting/objects/FilterModeObject.h"
#include "dsp/filters/FilterModes.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

FilterModeObject::FilterModeObject (ProcessorWithScriptingContent* p)
    : ConstScriptingObject (p, p->asProcessor(), numFilterModes)
{
    for (int mode = 0; mode < numFilterModes; ++mode)
        addConstant (filterModeNames[mode], mode);
}

} // namespace orva::ScriptingObjects
