#include "scripting/dsp/LibraryLoader.h"
#include "scripting/dsp/DspInstance.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

DspFactory::Ptr LibraryRegistry::getFactory (const juce::String& name, const juce::String& arguments)
{
    if (name == core->getFactoryId())
        return core;

    const juce::ScopedLock l (lock);

    for (auto& factory : dynamicFactories)
        if (factory->getFactoryId() == name)
            return factory;

    return dynamicFactories.emplace_back (new DynamicDspFactory (name, arguments));
}

juce::StringArray LibraryRegistry::getDynamicNames() const
{
    const juce::ScopedLock l (lock);
    juce::StringArray names;

    for (auto& factory : dynamicFactories)
        names.add (factory->getFactoryId());

    return names;
}

//==============================================================================
LibraryLoader::LibraryLoader (ProcessorWithScriptingContent* p) : DynamicScriptingObject (p, p->asProcessor())
{
    using Arguments = juce::var::NativeFunctionArgs;

    setMethod ("load", [] (const Arguments& a) -> juce::var
    {
        const auto* loader = dynamic_cast<LibraryLoader*> (a.thisObject.getObject());
        const auto getText = [&] (int index) { return index < a.numArguments ? a.arguments[index].toString() : juce::String(); };
        return loader != nullptr ? loader->load (getText (0), getText (1)) : juce::var::undefined();
    });

    setMethod ("list", [] (const Arguments& a) -> juce::var
    {
        const auto* loader = dynamic_cast<LibraryLoader*> (a.thisObject.getObject());
        return loader != nullptr ? juce::var (loader->list()) : juce::var::undefined();
    });
}

juce::var LibraryLoader::load (const juce::String& name, const juce::String& arguments) const
{
    return new ScriptDspFactory (getScriptProcessor(), registry->getFactory (name, arguments));
}

juce::String LibraryLoader::list() const
{
    return "Available static libraries: \n" + registry->getStaticNames().joinIntoString ("\n")
         + "\nAvailable dynamic libraries: \n" + registry->getDynamicNames().joinIntoString ("\n");
}

//==============================================================================
ScriptDspFactory::ScriptDspFactory (ProcessorWithScriptingContent* p, DspFactory::Ptr f)
    : ConstScriptingObject (p, p->asProcessor(), 5), factory (std::move (f))
{
    addConstant ("LoadingSuccessful", DspFactory::LoadingSuccessful);
    addConstant ("Uninitialised", DspFactory::Uninitialised);
    addConstant ("MissingLibrary", DspFactory::MissingLibrary);
    addConstant ("NoValidLibrary", DspFactory::NoValidLibrary);
    addConstant ("NoVersionMatch", DspFactory::NoVersionMatch);

    addFunction ("createModule", api<&ScriptDspFactory::createModule>);
    addFunction ("getModuleList", api<&ScriptDspFactory::getModuleList>);
    addFunction ("getErrorCode", api<&ScriptDspFactory::getErrorCode>);
    addFunction ("unloadToRecompile", api<&ScriptDspFactory::unloadToRecompile>);
    addFunction ("reloadAfterRecompile", api<&ScriptDspFactory::reloadAfterRecompile>);
}

juce::var ScriptDspFactory::createModule (const juce::String& name)
{
    auto module = factory->createModuleObject (name);

    if (module == nullptr)
    {
        if (const auto error = factory->getErrorCode(); error != DspFactory::LoadingSuccessful)
            reportObjectError ([=] { return "Library is not correctly loaded. Error code: " + juce::String (error); });
        else
            reportObjectError ([&] { return "There is no module " + name.quoted() + suggestName (name, factory->getModuleList()); });

        return juce::var::undefined();
    }

    return new DspInstance (getScriptProcessor(), name, std::move (module));
}

juce::var ScriptDspFactory::getModuleList() const
{
    juce::Array<juce::var> names;

    for (auto& name : factory->getModuleList())
        names.add (name);

    return names.isEmpty() ? juce::var::undefined() : juce::var (names);
}

} // namespace orva
