#include "scripting/processors/ScriptBaseMidiProcessor.h"
#include "scripting/content/Content.h"

namespace orva
{

ScriptBaseMidiProcessor::ScriptBaseMidiProcessor (MainController* c, const juce::String& id)
    : MidiProcessor (c, id), ProcessorWithScriptingContent (c)
{
    juce::WeakReference<ScriptBaseMidiProcessor> createMaster (this);
}

ScriptBaseMidiProcessor::~ScriptBaseMidiProcessor()
{
    releaseContent();
    masterReference.clear();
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

juce::Identifier ScriptBaseMidiProcessor::getIdentifierForParameterIndex (int index) const
{
    return getContentParameterIdentifier (index);
}

} // namespace orva
