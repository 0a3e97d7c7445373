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

    /** The first one with this name, or -1. */
    virtual int findParameter (const juce::String& name) const
    {
        for (int i = 0, number = getNumParameters(); i < number; ++i)
            if (getParameterId (i).toString() == name)
                return i;

        return -1;
    }
};

} // namespace orva
