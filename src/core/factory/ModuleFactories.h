#pragma once

#include <array>
#include "core/factory/FactoryType.h"
#include "core/modulation/Modulation.h"

namespace orva
{

/** As menus show it. */
juce::String getNameOfType (const juce::Identifier& type);

/** A fixed list of types whose modules come from the ModuleRegistry. */
class RegistryFactoryType : public FactoryType
{
public:
    const TypeList& getAllTypes() const override    { return typeList; }
    std::unique_ptr<Processor> createProcessor (int typeIndex, const juce::String& id) const override;

protected:
    RegistryFactoryType (const TypeList&, int numVoices, Modulation::Mode, Processor* owner);

private:
    const TypeList& typeList;
    const int numVoices;
    const Modulation::Mode mode;
};

class VoiceStartModulatorFactoryType : public RegistryFactoryType
{
public:
    VoiceStartModulatorFactoryType (int numVoices, Modulation::Mode, Processor* owner);
};

class TimeVariantModulatorFactoryType : public RegistryFactoryType
{
public:
    TimeVariantModulatorFactoryType (Modulation::Mode, Processor* owner);
};

class EnvelopeModulatorFactoryType : public RegistryFactoryType
{
public:
    EnvelopeModulatorFactoryType (int numVoices, Modulation::Mode, Processor* owner);
};

class EffectProcessorChainFactoryType : public RegistryFactoryType
{
public:
    EffectProcessorChainFactoryType (int numVoices, Processor* owner);
};

class ModulatorSynthChainFactoryType : public RegistryFactoryType
{
public:
    ModulatorSynthChainFactoryType (int numVoices, Processor* owner);
};

/** The modules that a modulator chain may hold: voice-start modulators, then time-variant ones, then envelopes. */
class ModulatorChainFactoryType : public FactoryType
{
public:
    ModulatorChainFactoryType (int numVoices, Modulation::Mode, Processor* owner);

    const TypeList& getAllTypes() const override    { return typeList; }
    std::unique_ptr<Processor> createProcessor (int typeIndex, const juce::String& id) const override;

    /** Sub-menus "VoiceStart", "TimeVariant" and "Envelopes", numbered through. */
    int fillTypeMenu (juce::PopupMenu&, int firstItemId) const override;

    void setConstrainer (Constrainer*) override;

private:
    struct Group
    {
        juce::String menuName;
        std::unique_ptr<FactoryType> factory;
    };

    std::array<Group, 3> groups;
    TypeList typeList;
};

} // namespace orva
