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

    /** Lets a control show the data of another module: `connectTo` gets that, or null if there is none of that id. Without an id the control
        shows its own data again, unless it shows that of a script's object. */
    template <typename Type, typename Connection, typename ConnectTo>
    void connect (const Content& content, const juce::String& moduleId, Snapshot<Connection>& connection, ConnectTo&& connectTo)
    {
        if (! isPossible (content))
            return;

        if (! namesNothing (moduleId))
            connectTo (find<Type> (content, moduleId));
        else if (connection.get()->owner == nullptr)
            connection.set ({});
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
