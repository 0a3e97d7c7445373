#include "nodes/algorithm/NodeFactory.h"

namespace scriptnode
{

NodeFactory::NodeFactory (const juce::Identifier& factoryId, std::span<const Row> rows) : id (factoryId)
{
    for (const auto& row : rows)
    {
        if (row.getForms == nullptr)
            continue;

        const auto forms = row.getForms();
        singleItems.push_back ({ row.id, forms.single });

        if (forms.polyphonic.create != nullptr)
            polyphonicItems.push_back ({ row.id, forms.polyphonic });
    }
}

const NodeFactory::Item* NodeFactory::find (juce::StringRef nodeId, bool forPolyphonicNetwork) const noexcept
{
    const auto findIn = [nodeId] (const std::vector<Item>& items)
    {
        const auto found = std::find_if (items.begin(), items.end(), [nodeId] (const auto& item) { return item.id == nodeId; });
        return found != items.end() ? &*found : nullptr;
    };

    const auto* item = forPolyphonicNetwork ? findIn (polyphonicItems) : nullptr;
    return item != nullptr ? item : findIn (singleItems);
}

} // namespace scriptnode
