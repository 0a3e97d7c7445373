#pragma once

#include "nodes/algorithm/NodeFactory.h"

namespace scriptnode
{

const NodeFactory& getContainerFactory();
const NodeFactory& getCoreFactory();
const NodeFactory& getMathFactory();
const NodeFactory& getRoutingFactory();
const NodeFactory& getAnalyseFactory();
const NodeFactory& getFxFactory();
const NodeFactory& getDynamicsFactory();
const NodeFactory& getFiltersFactory();
const NodeFactory& getStkFactory();
const NodeFactory& getMetaFactory();

/** All of them, in the order in which menus show them. */
std::span<const NodeFactory* const> getNodeFactories();

/** For a path such as "core.gain". Null if there is no such node. */
const NodeFactory::Item* findNodeForm (const juce::String& factoryPath, bool forPolyphonicNetwork);

/** The paths of all nodes. */
juce::StringArray getNodePaths();

} // namespace scriptnode
