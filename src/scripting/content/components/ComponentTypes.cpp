#include "scripting/content/ComponentRegistry.h"
#include "scripting/content/components/ScriptButton.h"
#include "scripting/content/components/ScriptSlider.h"

namespace orva::ScriptingApi
{

void registerComponentTypes()
{
    ComponentRegistry::add<ScriptSlider>();
    ComponentRegistry::add<ScriptButton>();
}

} // namespace orva::ScriptingApi
