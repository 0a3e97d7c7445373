#pragma once

#include "scripting/dsp/DspFactory.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/engine/api/DynamicScriptingObject.h"

namespace orva
{

/** The factories of this process. It exists as long as one script module holds it, so libraries stay open while scripts are compiled. */
class LibraryRegistry
{
public:
    /** The factory of that name; a library is opened by whoever asks first. */
    DspFactory::Ptr getFactory (const juce::String& name, const juce::String& arguments);

    juce::StringArray getStaticNames() const        { return { core->getFactoryId() }; }
    juce::StringArray getDynamicNames() const;

private:
    const DspFactory::Ptr core { new OrvaCoreDspFactory() };
    juce::CriticalSection lock;
    std::vector<DspFactory::Ptr> dynamicFactories;
};

/** "Libraries": where a script gets the factories of DSP modules. */
class LibraryLoader : public DynamicScriptingObject
{
public:
    /** Its methods are "load" (name, arguments), where the arguments may be left out, and "list". */
    explicit LibraryLoader (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "Libraries"; }

    juce::var load (const juce::String& name, const juce::String& arguments) const;
    juce::String list() const;

private:
    juce::SharedResourcePointer<LibraryRegistry> registry;
};

/** A script's handle of a factory. */
class ScriptDspFactory : public ConstScriptingObject
{
public:
    ScriptDspFactory (ProcessorWithScriptingContent*, DspFactory::Ptr);

    juce::Identifier getObjectName() const override     { return "DspFactory"; }
    juce::String getDebugValue() const override         { return factory->getFactoryId(); }
    bool objectExists() const override                  { return true; }

    /** A DspInstance, or nothing. */
    juce::var createModule (const juce::String& name);

    juce::var getModuleList() const;
    int getErrorCode() const                            { return factory->getErrorCode(); }
    void unloadToRecompile()                            { factory->unloadToRecompile(); }
    void reloadAfterRecompile()                         { factory->reloadAfterRecompile(); }

private:
    const DspFactory::Ptr factory;
};

} // namespace orva
