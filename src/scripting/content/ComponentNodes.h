#pragma once

#include <unordered_map>
#include <juce_data_structures/juce_data_structures.h>

namespace orva::ScriptingApi
{

/** Finds the nodes of controls by their names, as quickly among thousands as among ten. It follows the tree that describes the
    interface: use it only with the lock of that tree held. */
class ComponentNodes : private juce::ValueTree::Listener
{
public:
    explicit ComponentNodes (const juce::ValueTree& contentProperties);
    ~ComponentNodes() override;

    /** The first node of that name; invalid when there is none. */
    juce::ValueTree find (const juce::String& name);

    /** Of all kinds, however deep they lie. */
    int getNumNodes() const noexcept                { return numNodes; }

private:
    void add (const juce::ValueTree&);
    void remove (const juce::ValueTree&);

    void valueTreeChildAdded (juce::ValueTree&, juce::ValueTree& node) override;
    void valueTreeChildRemoved (juce::ValueTree&, juce::ValueTree& node, int) override;
    void valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier&) override;

    juce::ValueTree tree;
    std::unordered_map<juce::String, juce::ValueTree> nodes;
    int numNodes;
    bool isOutdated = true;
    bool hasNamesakes = false;      // only in trees that no script has made: then every change makes the map anew
};

} // namespace orva::ScriptingApi
