#pragma once

#include "core/tree/Processor.h"
#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/objects/ModulePointer.h"

namespace orva::ScriptingObjects
{

/** A script's handle of a module. It doesn't keep the module alive: when that is gone, or there never was one, every function
    returns nothing, 0 or false, and changes nothing.

    Each attribute of the module is a constant of the handle, so scripts write `reverb.setAttribute (reverb.WetLevel, 0.5)`. The controls
    of another script are looked up at each use: it may start later, or be compiled again.
    A derived class chooses the functions that its kind of module has. */
class ModuleHandle : public ConstScriptingObject
{
public:
    /** The name is what a handle without a module is called. */
    ModuleHandle (ProcessorWithScriptingContent*, Processor* module, const juce::Identifier& nameWithoutModule);

    /** Null without a module, and once it has left the tree for good. */
    Processor* getModule() const noexcept   { return module.get(); }

    bool objectExists() const override      { return getModule() != nullptr; }

    juce::String getDebugName() const override;
    juce::String getDebugDataType() const override;

    //==============================================================================
    juce::String getId() const;
    /** An attribute is a number or a name. One that the module doesn't have means nothing. */
    void setAttribute (const juce::var& attribute, float value);
    float getAttribute (const juce::var& attribute) const;
    juce::String getAttributeId (int index) const;
    int getNumAttributes() const;
    void setBypassed (bool shouldBeBypassed);
    bool isBypassed() const;

    /** The whole state as text. */
    juce::String exportState() const;
    void restoreState (const juce::String&);

    /** The values of the controls, if the module is a script. */
    juce::String exportScriptControls() const;
    void restoreScriptControls (const juce::String&);

protected:
    /** Registers them. */
    void addAttributeFunctions();
    void addStateFunctions();
    void addControlFunctions();

    /** For questions about all that the module's script makes: at the start of the instrument it may have yet to run. */
    void runWaitingScript() const;

    /** The index of an attribute from its name or its constant, or -1. */
    int findAttribute (const juce::var& key) const;

    juce::var getConstantValue (int index) const override;
    juce::var getNewerConstant (const juce::Identifier& name) const override;

    virtual bool copiesStateToClipboard() const     { return true; }

private:
    /** -1 for what is neither a number nor a name, such as a constant that the handle doesn't have. */
    int toIndex (const juce::var& attribute) const;

    const ApiHelpers::ModulePointer module;
};

/** A handle on a module with modulation chains. A chain is named by its index among the module's children. */
class ModuleWithChainsHandle : public ModuleHandle
{
public:
    ModuleWithChainsHandle (ProcessorWithScriptingContent*, Processor* module, const juce::Identifier& nameWithoutModule);

    juce::var addModulator (int chainIndex, const juce::String& type, const juce::String& id);
    juce::var getModulatorChain (int chainIndex);

    /** Takes a handle on a modulator in a global modulator container. */
    juce::var addGlobalModulator (int chainIndex, const juce::var& globalModulator, const juce::String& id);
    juce::var addStaticGlobalModulator (int chainIndex, const juce::var& globalModulator, const juce::String& id);

    /** The level of the last output, as meters show it. */
    float getCurrentLevel (bool leftChannel) const;

private:
    juce::var connectGlobalModulator (int chainIndex, const juce::var& globalModulator, const juce::String& id, bool isStatic);
};

} // namespace orva::ScriptingObjects
