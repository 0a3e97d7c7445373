#pragma once

#include <juce_core/juce_core.h>
#include "scripting/ScriptingNames.h"

namespace orva::ScriptingApi
{

/** The kinds of controls that an interface may have, by the type names of scripts and stored interfaces.

    Types are added once per process, before the first instance; then the list is only read. */
class ComponentRegistry
{
public:
    using Creator = ScriptComponent* (*) (Content&, const juce::Identifier& name, int x, int y);

    static void add (const juce::Identifier& type, Creator);

    /** A class whose constructor takes the content, the name and the position, and that has a static `getClassType`. */
    template <typename Type>
    static void add()
    {
        add (Type::getClassType(), [] (Content& content, const juce::Identifier& name, int x, int y) -> ScriptComponent*
        {
            return new Type (content, name, x, y);
        });
    }

    /** Null for an unknown type. */
    static Creator find (const juce::Identifier& type);
};

/** Adds all kinds of controls; a second call changes nothing. */
void registerComponentTypes();

} // namespace orva::ScriptingApi
