#include "nodes/algorithm/PlayedText.h"

namespace scriptnode
{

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

    return error;
}

juce::String PlayedText::get (const juce::ValueTree& tree, const juce::Identifier& id)
{
    return tree.getProperty (PropertyIds::PlayedText, tree[id]).toString();
}

} // namespace scriptnode
