#include "scripting/engine/api/DynamicScriptingObject.h"

namespace orva
{

DynamicScriptingObject::DynamicScriptingObject (ProcessorWithScriptingContent* ownerOfScript, Processor* ownerAsModule)
    : ScriptingObject (ownerOfScript, ownerAsModule)
{
    setMethod ("exists", [] (const juce::var::NativeFunctionArgs& args) -> juce::var
    {
        if (auto* object = dynamic_cast<DynamicScriptingObject*> (args.thisObject.getObject()))
            return object->objectExists();

        return {};
    });
}

} // namespace orva
