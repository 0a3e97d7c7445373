#include "nodes/network/DspNetwork.h"
#include "base/text/SimilarNames.h"
#include "core/controller/BlockRenderer.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "core/logging/DebugLogger.h"
#include "core/threads/MessageThreadBin.h"
#include "nodes/NodeFactories.h"
#include "nodes/network/GraphUpdate.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace scriptnode
{

/** Instruments of other programs may have nodes of their own. Stops at ten, which say enough about a file. */
static void findUnknownNodes (const juce::ValueTree& tree, juce::StringArray& paths)
{
    if (const auto path = tree[PropertyIds::FactoryPath].toString(); tree.hasType (PropertyIds::Node) && findNodeForm (path, false) == nullptr)
        paths.addIfNotAlreadyThere (path);

    for (const auto& child : tree)
        if (paths.size() < 10)
            findUnknownNodes (child, paths);
}

DspNetwork::DspNetwork (ProcessorWithScriptingContent& module, const juce::ValueTree& tree, bool polyphonic)
    : ScriptNetwork (&module, module.asProcessor(), 0),
      link (new NetworkLink (*this, *module.getController(), polyphonic)),
      messageThreadPart (std::make_unique<MessageThreadPart> (*link)),
      data (tree),
      networkId (tree[PropertyIds::ID].toString()),
      history (*this, module)
{
    addFunction ("processBlock", api<&DspNetwork::processBlock>);
    addFunction ("prepareToPlay", api<&DspNetwork::prepareToPlayFromScript>);
    addFunction ("create", api<&DspNetwork::createFromScript>);
    addFunction ("get", api<&DspNetwork::get>);
    addFunction ("setForwardControlsToParameters", api<&DspNetwork::setForwardControlsToParameters>);

    link->controller.addTempoListener (this);
    link->tempo = link->controller.getHostTempo();

    const NetworkEdit edit (*link);
    rootNode = createNodeFromTree (true, data.getChild (0), true);

    juce::StringArray unknown;
    findUnknownNodes (data, unknown);

    for (const auto& path : unknown)
        link->controller.getCodeHandler().writeToConsole ("The graph " + networkId + " lacks a part: there is no node " + path.quoted() + suggestSimilarName (path, getNodePaths()), CodeHandler::Error, module.asProcessor());
}

DspNetwork::~DspNetwork()
{
    link->controller.removeTempoListener (this);

    {
        const valuetree::Guard::ScopedEntry treeLock (link->treeLock.get());

        {
            const NetworkLock::ScopedLockType networkLock (link->networkLock);
            link->network = nullptr;
            player.setRoot (nullptr);
        }

        for (auto& node : nodes)
            node->leaveNetwork();
    }

    rootNode = nullptr;
    auto& bin = link->controller.getMessageThreadBin();
    bin.add (std::move (nodes));
    bin.add (std::move (messageThreadPart));
}

//==============================================================================
// Ids

NodeBase::Ptr DspNetwork::getNodeWithId (const juce::String& id) const
{
    return id == networkId ? rootNode : ids.find (id);
}

NodeParameter::Ptr DspNetwork::findParameter (const juce::String& nodeId, const juce::String& parameterId) const
{
    const auto node = getNodeWithId (nodeId);
    return node != nullptr ? node->getParameter (parameterId) : nullptr;
}

juce::var DspNetwork::get (const juce::var& nodeOrId) const
{
    if (dynamic_cast<NodeBase*> (nodeOrId.getObject()) != nullptr)
        return nodeOrId;

    if (nodeOrId.getObject() == static_cast<const juce::ReferenceCountedObject*> (this))
        return rootNode.get();

    const auto id = nodeOrId.toString();

    if (const auto node = id.isNotEmpty() ? getNodeWithId (id) : nullptr)
        return node.get();

    reportObjectError ([&] { return "The graph has no node " + id.quoted(); });
    return {};
}

juce::String DspNetwork::makeUniqueNodeId (const juce::String& id) const
{
    return findFreeId (id, [this] (const juce::String& candidate) { return candidate == networkId || ids.find (candidate) != nullptr; });
}

juce::String DspNetwork::makeNewNodeId (const juce::String& id) const
{
    return findFreeId (id, [this] (const juce::String& candidate)
    {
        return candidate == networkId || ids.find (candidate) != nullptr || history.needsId (candidate);
    });
}

//==============================================================================
// Making nodes

NodeBase::Ptr DspNetwork::create (const juce::String& factoryPath, const juce::String& id)
{
    if (const auto existing = id.isNotEmpty() ? getNodeWithId (id) : nullptr)
        return existing;

    return createNodeFromTree (true, { PropertyIds::Node, { { PropertyIds::ID, id }, { PropertyIds::FactoryPath, factoryPath } } }, false);
}

static juce::String getNameOfType (const juce::String& factoryPath)
{
    return factoryPath.contains (".") ? factoryPath.fromFirstOccurrenceOf (".", false, false) : factoryPath;
}

NodeBase::Ptr DspNetwork::createNodeFromTree (bool polyphonicIfAvailable, juce::ValueTree tree, bool forceCreate)
{
    const auto factoryPath = tree[PropertyIds::FactoryPath].toString();
    auto id = tree[PropertyIds::ID].toString();

    if (id.isEmpty())
        id = getNameOfType (factoryPath);
    else if (const auto existing = getNodeWithId (id); existing != nullptr && (! forceCreate || existing->data == tree))
        return existing;

    // Containers find their nodes in the graph.
    for (const auto& child : tree.getChildWithName (PropertyIds::Nodes))
        createNodeFromTree (polyphonicIfAvailable, child, forceCreate);

    const auto* item = tree.hasType (PropertyIds::Node) ? findNodeForm (factoryPath, isPolyphonic() && polyphonicIfAvailable) : nullptr;

    if (item == nullptr || ! makeRoomForNode (item->form.numBytes))
        return nullptr;

    // Before there is a node, since connections would follow it to its new id.
    tree.setProperty (PropertyIds::ID, makeNewNodeId (id), nullptr);

    const auto node = item->form.create (*this, tree);

    if (node == nullptr)
        return nullptr;

    node->numBytes = item->form.numBytes;
    numNodeBytes += node->numBytes;
    nodes.push_back (node);
    ids.add (node->getNodeId(), *node);

    followConnectionsOf (*node);
    changes.playing = changes.hasNewNames = true;
    return node;
}

bool DspNetwork::makeRoomForNode (size_t numBytes)
{
    while (! changes.isFull && (nodes.size() >= maxNodes || numNodeBytes + numBytes > maxBytes))
        if (! deleteOldestUnusedNode())
        {
            changes.isFull = true;
            reportOverflow();
        }

    return ! changes.isFull;
}

/** The node and all below it. */
std::vector<NodeBase::Ptr> DspNetwork::findPart (const juce::ValueTree& top) const
{
    std::vector<NodeBase::Ptr> part;

    for (auto& node : nodes)
        if (node->data == top || node->data.isAChildOf (top))
            part.push_back (node);

    return part;
}

void DspNetwork::deleteNode (NodeBase& top)
{
    if (! isInGraph (top))
        deletePart (findPart (top.data));
}

void DspNetwork::deletePart (const std::vector<NodeBase::Ptr>& part)
{
    history.clear();        // it might bring back trees without nodes

    for (auto& node : part)
    {
        ids.remove (node->nodeId, *node);
        numNodeBytes -= node->numBytes;
        node->leaveNetwork();
        std::erase (nodes, node);
        changes.deletedNodes.push_back (node);
    }

    for (auto& node : nodes)
        followConnectionsOf (*node);
}

/** Nodes that were taken out of the graph wait for being put back, but not for ever. */
bool DspNetwork::deleteOldestUnusedNode()
{
    for (auto& top : getListOfDetachedNodes())
    {
        const auto part = findPart (top->data);
        constexpr auto ownReferences = 2;       // the graph's and the one in the list above

        if (std::any_of (part.begin(), part.end(), [] (auto& node) { return node->getReferenceCount() > ownReferences; }))
            continue;

        deletePart (part);
        return true;
    }

    return false;
}

void DspNetwork::reportOverflow()
{
    if (! std::exchange (hasReportedOverflow, true))
        link->controller.getDebugLogger().logMessage ("The signal graph " + networkId + " is too large. A part of it is left out.");
}

//==============================================================================
std::vector<NodeBase*> DspNetwork::getListOfDetachedNodes() const
{
    std::vector<NodeBase*> detached;

    for (auto& node : nodes)
        if (! node->data.getParent().isValid())
            detached.push_back (node.get());

    return detached;
}

bool DspNetwork::isInGraph (const NodeBase& node) const
{
    if (node.isBeingMoved || (rootNode != nullptr && node.data == rootNode->data))
        return true;

    const auto* parent = node.getParentNode();
    return parent != nullptr && isInGraph (*parent);
}

void DspNetwork::nodeTreeRemoved (const juce::ValueTree& tree)
{
    if (const auto node = ids.find (tree[PropertyIds::ID].toString()); node != nullptr && node->data == tree && ! node->isBeingMoved)
        changes.removedNodes.push_back (tree);
}

//==============================================================================
// Changes that wait for the message thread

void DspNetwork::requestUpdate() noexcept
{
    hasRequests = true;
    messageThreadPart->triggerAsyncUpdate();
}

void DspNetwork::storeRequests()
{
    hasRequests = false;

    for (auto& node : nodes)
        node->storeRequests();
}

/** When a host writes a song to a file, the song may be over before the message thread has bypassed a node. Then a block may wait for
    the tree lock. */
void DspNetwork::storeRequestsOffline()
{
    if (! hasRequests || ! link->controller.getSampleManager().isNonRealtime() || holdsNetworkLocks())
        return;

    const NetworkEdit edit (*link);
    storeRequests();
}

void DspNetwork::MessageThreadPart::handleAsyncUpdate()
{
    std::vector<std::function<void()>> comments;

    {
        const NetworkEdit edit (*link);

        if (link->network == nullptr)
            return;

        link->network->storeRequests();

        for (auto& node : link->network->nodes)
            if (node->hasNewComment.exchange (false))
                comments.push_back ([this, node, text = node->data[PropertyIds::Comment].toString(), colour = node->data[PropertyIds::NodeColour],
                                     width = static_cast<float> (node->data[PropertyIds::CommentWidth])]
                {
                    node->getHelpManager().update (link->controller, text, colour, width);
                });
    }

    for (const auto& update : comments)
        update();
}

//==============================================================================
// The module's side

juce::String DspNetwork::getNetworkId() const    { return networkId; }

void DspNetwork::setNumChannels (int numChannels)
{
    const NetworkEdit edit (*link);

    if (rootNode != nullptr)
        rootNode->data.setProperty (PropertyIds::NumChannels, numChannels, nullptr);
}

void DspNetwork::prepareToPlay (double sampleRate, int blockSize)
{
    if (! (sampleRate > 0.0) || blockSize <= 0)
        return;

    const NetworkEdit edit (*link);
    specs = { 0, blockSize, sampleRate, &link->voiceIndex };
    specs.hostFactor = link->controller.getBlockRenderer().getHostFactor();

    for (auto& node : nodes)
        node->specs = {};

    changes.playing = true;
    GraphUpdate (*this).run();

    // Modulation sources have forgotten their values, and with them the nodes that these have switched over macro parameters.
    storeRequests();
}

void DspNetwork::reset()
{
    if (rootNode != nullptr)
        rootNode->resetFromAnyThread();
}

bool DspNetwork::process (const Block& block)
{
    storeRequestsOffline();
    return player.process (block);
}

//==============================================================================
// The parameters of the module

NodeParameter::Ptr DspNetwork::NetworkParameterHandler::find (int index) const
{
    const NetworkLock::ScopedLockType lock (network.link->networkLock);
    const auto isValid = network.rootNode != nullptr && juce::isPositiveAndBelow (index, network.rootNode->getParameters().size());
    return isValid ? network.rootNode->getParameters()[static_cast<size_t> (index)] : nullptr;
}

juce::Identifier DspNetwork::NetworkParameterHandler::getParameterId (int index) const
{
    const auto parameter = find (index);
    return parameter != nullptr && parameter->getParameterId().isNotEmpty() ? juce::Identifier (parameter->getParameterId()) : juce::Identifier();
}

int DspNetwork::NetworkParameterHandler::getNumParameters() const
{
    const NetworkLock::ScopedLockType lock (network.link->networkLock);
    return network.rootNode != nullptr ? static_cast<int> (network.rootNode->getParameters().size()) : 0;
}

void DspNetwork::NetworkParameterHandler::setParameter (int index, float newValue)
{
    if (const auto parameter = find (index))
        parameter->setValueAndStoreAsync (newValue);
}

float DspNetwork::NetworkParameterHandler::getParameter (int index) const
{
    const auto parameter = find (index);
    return parameter != nullptr ? static_cast<float> (parameter->getValue()) : 0.0f;
}

} // namespace scriptnode
