#include "nodes/algorithm/PlayedText.h"

#include "base/debug/ScriptComplaint.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "nodes/network/DspHelpers.h"

namespace scriptnode
{

static juce::String getNodeId (const juce::ValueTree& part)     { return DspHelpers::findNodeTree (part)[PropertyIds::ID].toString(); }

juce::String PlayedText::update (juce::ValueTree tree, const juce::Identifier& id, const std::function<juce::String (const juce::String&)>& play)
{
    const auto present = tree[id].toString(), error = play (present);

    if (error.isEmpty())
    {
        text = present;
        tree.removeProperty (PropertyIds::PlayedText, nullptr);
    }
    else if (text.has_value())
    {
        tree.setProperty (PropertyIds::PlayedText, *text, nullptr);
    }
    else if (tree.hasProperty (PropertyIds::PlayedText))
    {
        if (const auto stored = get (tree, id); play (stored).isEmpty())
            text = stored;
    }

    if (error.isNotEmpty())
        ScriptComplaint::add ([&] { return getNodeId (tree) + " can't play this: " + error.trim(); });

    return error;
}

void PlayedText::warn (orva::MainController& controller, const juce::ValueTree& tree, const juce::StringArray& warnings)
{
    for (const auto& warning : warnings)
        controller.getCodeHandler().writeToConsole (getNodeId (tree) + ": " + warning, orva::CodeHandler::Message, nullptr);
}

juce::String PlayedText::get (const juce::ValueTree& tree, const juce::Identifier& id)
{
    return tree.getProperty (PropertyIds::PlayedText, tree[id]).toString();
}

} // namespace scriptnode
