#pragma once

#include "nodes/algorithm/BypassRamp.h"
#include "nodes/algorithm/OrvaDspBase.h"
#include "nodes/network/ModulationSourceNode.h"

namespace scriptnode
{

/** How long a node fades when it is bypassed. */
enum class BypassTime
{
    FromProperty,    ///< "BypassRampTimeMs"
    Fixed            ///< 20 ms; the property is only stored
};

/** A node of the graph around one algorithm: all of it that doesn't depend on the algorithm's type. */
class WrapperNode : public ModulationSourceNode
{
public:
    virtual OrvaDspBase& getAlgorithm() noexcept = 0;

    int getExtraWidth()                                  { return getAlgorithm().getExtraWidth(); }
    int getExtraHeight()                                 { return getAlgorithm().getExtraHeight(); }

    HardcodedNode* getAsHardcodedNode() override         { return getAlgorithm().getAsHardcodedNode(); }
    RestorableNode* getAsRestorableNode() override       { return getAlgorithm().getAsRestorableNode(); }
    void findOtherNodes() override;
    void setInGraph (bool isInGraph) override            { getAlgorithm().setInGraph (isInGraph); }
    bool sendsEvenValues() const override                { return const_cast<WrapperNode*> (this)->getAlgorithm().sendsEvenValues(); }

    /** For algorithms whose parameters come and go: makes those that the node lacks, and removes those that the algorithm doesn't have
        any more. Inside an edit. */
    void updateParameters();

    /** Its knobs in rows, and the algorithm's display. */
    juce::Rectangle<int> getPositionInCanvas (juce::Point<int> topLeft) const override;

    void prepare (const PrepareSpecs& specs) override
    {
        ModulationSourceNode::prepare (specs);
        bypass.prepare (specs);
    }

protected:
    WrapperNode (DspNetwork&, const juce::ValueTree&, BypassTime);

    /** Gives the algorithm what the tree has stored, and the tree what it lacks. Not for constructors: algorithms ask the
        node for its type, and somebody has to hold a counted pointer to it by now. */
    void connectAlgorithm();

    void propertyChanged (const juce::Identifier&, const juce::var& value) override;

    /** Adds the parameters of the algorithm. */
    virtual void createParameters (ParameterList&) = 0;

    BypassRamp bypass;

private:
    const BypassTime bypassTime;
    std::vector<juce::ValueTree> removedParameters;     // they may come back, and have their values then
};

} // namespace scriptnode
