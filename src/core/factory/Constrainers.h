#pragma once

#include "core/factory/FactoryType.h"

namespace orva
{

/** Refuses a list of types that its creator fills before it is installed. */
class ForbiddenTypesConstrainer : public FactoryType::Constrainer
{
public:
    bool allowsType (const juce::Identifier& typeId) const override;

    FactoryType::TypeList forbiddenTypes;
};

/** Keeps containers and groups out of a synthesiser group. */
class SynthGroupConstrainer : public ForbiddenTypesConstrainer
{
public:
    SynthGroupConstrainer();
    juce::String getDescription() const override    { return "No container modules"; }
};

/** Keeps everything that needs voices out of a container's gain and effect chains. */
class NoMidiInputConstrainer : public ForbiddenTypesConstrainer
{
public:
    NoMidiInputConstrainer();
    juce::String getDescription() const override    { return "No voice modulators"; }
};

class NoGlobalEnvelopeConstrainer : public FactoryType::Constrainer
{
public:
    bool allowsType (const juce::Identifier& typeId) const override;
    juce::String getDescription() const override    { return "No global modulators"; }
};

/** Gives a constrainer to all modulator chains inside a module that was added to a constrained chain. */
void passConstrainerOn (Processor& module, FactoryType::Constrainer*);

} // namespace orva
