#include "scripting/engine/api/DynamicScriptingObject.h"

namespace orva
{

DynamicScriptingObject::DynamicScriptingObject (ProcessorWithScriptingContent* ownerOfScript, Processor* ownerAsModule)
    : ScriptingObject (ownerOfScript, ownerAsModule)
{
    setMethod ("exists", [] (const juce::var::NativeFunctionArgs& args) -> juce::var
    {
        if (auto* object = dynamic_cast<DynamicScriptingObject*> (args.thisObject.getObject()))
            return object->checkValidObject();

        return {};
    });
}

bool DynamicScriptingObject::checkValidObject() const
{
    const auto name = [this] { return getObjectName() + " " + instanceName; };

    if (! objectExists())
        reportObjectError ([&] { return name() + " does not exist."; });
    else if (objectDeleted())
        reportObjectError ([&] { return name() + " was deleted"; });
    else
        return true;

    return false;
}

} // namespace orva
