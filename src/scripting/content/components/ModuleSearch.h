#pragma once

#include "core/midi/MidiProcessor.h"
#include "core/tree/ProcessorIterator.h"
#include "scripting/content/Content.h"

namespace orva::ScriptingApi
{

/** Finds the module whose data a control shows: below the synthesiser that the script belongs to, and only for scripts that
    process MIDI. */
namespace ModuleSearch
{
    inline bool namesNothing (const juce::String& moduleId)     { return moduleId.isEmpty() || moduleId == " "; }

    inline bool isPossible (const Content& content)
    {
        return dynamic_cast<MidiProcessor*> (content.getProcessor()) != nullptr;
    }

    inline Processor* getRoot (const Content& content)
    {
        return isPossible (content) ? Processor::findParentProcessor (content.getProcessor(), true) : nullptr;
    }

    template <typename Type>
    Type* find (const Content& content, const juce::String& moduleId)
    {
        TypedProcessorList<Type> modules (getRoot (content));

        while (auto* module = modules.getNextProcessor())
            if (dynamic_cast<Processor*> (module)->getId() == moduleId)
                return module;

        return nullptr;
    }

    template <typename Type>
    juce::StringArray getIdsBelow (Processor* root)
    {
        juce::StringArray ids;
        TypedProcessorList<Type> modules (root);

        while (auto* module = modules.getNextProcessor())
            ids.add (dynamic_cast<Processor*> (module)->getId());

        return ids;
    }

    template <typename Type>
    juce::StringArray getIds (const Content& content)           { return getIdsBelow<Type> (getRoot (content)); }
}

} // namespace orva::ScriptingApi
