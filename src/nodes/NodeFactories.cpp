#include "nodes/NodeFactories.h"

namespace scriptnode
{

std::span<const NodeFactory* const> getNodeFactories()
{
    static const std::array factories { &getContainerFactory(), &getCoreFactory(), &getMathFactory(), &getRoutingFactory(), &getAnalyseFactory(),
                                        &getFxFactory(), &getDynamicsFactory(), &getFiltersFactory(), &getStkFactory(), &getMetaFactory() };
    return factories;
}

const NodeFactory::Item* findNodeForm (const juce::String& factoryPath, bool forPolyphonicNetwork)
{
    const auto factoryId = factoryPath.upToFirstOccurrenceOf (".", false, false);
    const auto nodeId = factoryPath.fromFirstOccurrenceOf (".", false, false);

    for (const auto* factory : getNodeFactories())
        if (factory->getId().toString() == factoryId)
            return factory->find (nodeId, forPolyphonicNetwork);

    return nullptr;
}

juce::StringArray getNodePaths()
{
    juce::StringArray paths;

    for (const auto* factory : getNodeFactories())
        for (const auto& item : factory->getItems())
            paths.addIfNotAlreadyThere (factory->getId() + "." + item.id);

    return paths;
}

} // namespace scriptnode
