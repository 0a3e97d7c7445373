#pragma once

#include <juce_core/juce_core.h>

namespace orva
{

/** Numbered parameters of a script module: the controls of its interface, or the parameters of its signal graph. */
class ScriptParameterHandler
{
public:
    virtual ~ScriptParameterHandler() = default;

    virtual juce::Identifier getParameterId (int index) const = 0;
    virtual int getNumParameters() const = 0;
    virtual void setParameter (int index, float newValue) = 0;
    virtual float getParameter (int index) const = 0;
};

} // namespace orva
