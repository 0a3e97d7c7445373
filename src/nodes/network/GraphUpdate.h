#pragma once

#include <unordered_set>
#include "nodes/containers/NodeContainer.h"

namespace scriptnode
{

/** The end of an edit: brings connections, and then what is played, in line with the value tree.

    The audio thread sees lists of plain pointers. They change only under the network lock, in which nothing is allocated, prepared or
    freed. A node that is new, gets other specs or is to be reset leaves its list first, so that no block reaches it meanwhile, and its
    parameters wait. All other nodes play on as if nothing had happened. */
class GraphUpdate
{
public:
    explicit GraphUpdate (DspNetwork& n) : network (n) {}

    void run();

    /** Forgets the values that macro parameters have sent since the tree has changed: the tree holds. */
    void dropRequests();

private:
    struct Preparation
    {
        NodeBase* node;
        PrepareSpecs specs;
    };

    struct Arrangement
    {
        NodeContainer* container;
        NodeContainer::Playing playing;
    };

    void sortNodes();
    void followMoves();
    void followTree();
    void cutCircles();
    void disconnect (const juce::ValueTree& removedNode);
    void connect();
    void sendLater (const NodeParameter::Ptr& macro);
    void freeDeletedNodes();

    void planGraph();
    bool plan (NodeBase&, const PrepareSpecs&, int level);
    void stopWorkedOnNodes();
    void setWorkedOn (bool);
    void workOnNodes();
    void play();

    DspNetwork& network;
    std::vector<NodeParameter::Ptr> macrosToSend;
    std::vector<Preparation> preparations;
    std::vector<NodeBase*> resets;
    std::unordered_set<NodeBase*> workedOn;             // by these two
    std::unordered_set<const NodeBase*> players;
    std::vector<Arrangement> arrangements;              // of all containers
    NodeBase* root = nullptr;
    size_t numBytes = 0;
};

} // namespace scriptnode
