#include "scripting/processors/ScriptBaseMidiProcessor.h"
#include "scripting/content/Content.h"
#include "scripting/processors/JavascriptProcessor.h"

namespace orva
{

ScriptBaseMidiProcessor::ScriptBaseMidiProcessor (MainController* c, const juce::String& id)
    : MidiProcessor (c, id), ProcessorWithScriptingContent (c)
{
}

ScriptBaseMidiProcessor::~ScriptBaseMidiProcessor()
{
    releaseContent();
}

juce::ValueTree ScriptBaseMidiProcessor::exportAsValueTree() const
{
    auto tree = MidiProcessor::exportAsValueTree();

    if (const auto controls = exportContent(); controls.isValid())
        tree.appendChild (controls, nullptr);

    return tree;
}

void ScriptBaseMidiProcessor::restoreFromValueTree (const juce::ValueTree& tree)
{
    MidiProcessor::restoreFromValueTree (tree);
    restoreControlValues (tree);
}

void ScriptBaseMidiProcessor::restoreOwnState (const juce::ValueTree& state)
{
    MidiProcessor::restoreFromValueTree (state);

    if (auto* script = asJavascriptProcessor())
        script->restoreScriptValues (state, getStartFor (state));       // first, since controls may turn the same parameters

    restoreContent (state.getChildWithName ("Content"));
}

void ScriptBaseMidiProcessor::startHasEnded()
{
    getScriptingContent()->rememberStart();
}

juce::Identifier ScriptBaseMidiProcessor::getIdentifierForParameterIndex (int index) const
{
    return getContentParameterIdentifier (index);
}

} // namespace orva
