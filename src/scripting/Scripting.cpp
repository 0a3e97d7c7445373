#include "scripting/Scripting.h"
#include "core/factory/ModuleRegistry.h"
#include "scripting/content/ComponentRegistry.h"
#include "scripting/processors/JavascriptMidiProcessor.h"

namespace orva
{

template <class Module>
static std::unique_ptr<Processor> createMidiProcessor (const ModuleArguments& a)
{
    return std::make_unique<Module> (a.controller, a.id);
}

void registerScripting()
{
    ScriptingApi::registerComponentTypes();
    ModuleRegistry::add (JavascriptMidiProcessor::getClassType(), createMidiProcessor<JavascriptMidiProcessor>);
}

} // namespace orva
