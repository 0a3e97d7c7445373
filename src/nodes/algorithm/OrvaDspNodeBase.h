#pragma once

#include "nodes/algorithm/KnobGlides.h"
#include "nodes/algorithm/NodeFactory.h"
#include "nodes/algorithm/WrapperNode.h"

namespace scriptnode
{

/** The node of the graph that runs an algorithm. Instantiated once, in the algorithm's own file. */
template <typename Algorithm>
class OrvaDspNodeBase : public WrapperNode
{
public:
    /** `Node` is this class, or one that adds to it. */
    template <BypassTime time, typename Node = OrvaDspNodeBase>
    static NodeBase::Ptr create (DspNetwork& network, juce::ValueTree data)
    {
        juce::ReferenceCountedObjectPtr<Node> node (new Node (network, data, time));
        node->connectAlgorithm();
        return node.get();
    }

    void process (ProcessData& block) override
    {
        if (! bypass.process (block, [this] (ProcessData& b) { processAlgorithm (b); }, [this] { forgetInput(); bypass.wait (getLatency()); }))
            OrvaDspNodeBase::skip (block.events, block.size);

        sendModulation (block.size);
    }

    void skip (const BlockEvents&, double numSamples) override
    {
        if constexpr (goesOn)
            algorithm.skip (numSamples);
    }

    bool goesOnWhileOff() const override                { return goesOn; }

    void handleOrvaEvent (OrvaEvent& event) override
    {
        algorithm.handleOrvaEvent (event);

        // An event of all voices says nothing about any, nor does what another one has left in a shared algorithm
        if (! getLink().isPolyphonic || (isStartingVoice() && ! isSharedByVoices()))
            sendModulation (0);
    }

    void prepare (const PrepareSpecs& specs) override
    {
        WrapperNode::prepare (specs);
        algorithm.prepare (specs);

        if constexpr (Algorithm::glidesWhenTurned)
            glides.prepare (specs);
    }

    size_t getNumBytesFor (const PrepareSpecs& specs) const override
    {
        return WrapperNode::getNumBytesFor (specs) + algorithm.getNumBytesFor (specs);
    }

    void reset() override
    {
        bypass.reset();
        algorithm.reset();

        if constexpr (Algorithm::glidesWhenTurned)
            glides.reset();

        if constexpr (Algorithm::isModulationSource)
            if (isStartingVoice() && ! sendModulation (0))
                forgetSentValues();
    }

    void forgetInput() override
    {
        if constexpr (requires (Algorithm& a) { a.forgetInput(); })
            algorithm.forgetInput();
        else
            algorithm.reset();
    }

    int getLatency() const override                     { return bypass.isBypassed() ? 0 : algorithm.getLatency(); }
    Algorithm& getAlgorithm() noexcept override         { return algorithm; }
    bool isPolyphonic() const override                  { return Algorithm::isPolyphonic; }
    bool isSharedByVoices() const override              { return getLink().isPolyphonic && Algorithm::hasState && ! Algorithm::isPolyphonic; }
    bool isModulationSource() const override            { return Algorithm::isModulationSource; }

protected:
    OrvaDspNodeBase (DspNetwork& network, const juce::ValueTree& data, BypassTime time) : WrapperNode (network, data, time) {}

    void createParameters (ParameterList& list) override
    {
        algorithm.createParameters (list);

        if constexpr (Algorithm::glidesWhenTurned)
            for (auto& parameter : list)
                glides.add (parameter, getLink());
    }

private:
    static constexpr bool goesOn = requires (Algorithm& a) { a.skip (0.0); };

    struct NoGlides {};

    void processAlgorithm (ProcessData& block)
    {
        if constexpr (Algorithm::glidesWhenTurned)
            glides.process (block, [this] (ProcessData& part) { play (part); });
        else
            play (block);
    }

    void play (ProcessData& block)
    {
        if (block.size == 1)
            playSample (block);
        else
            algorithm.process (block);
    }

    /** The same, compiled once more for containers that play sample by sample: the compiler knows that there is one, and leaves the loops out. */
    [[gnu::flatten]] void playSample (ProcessData& block)
    {
        if (block.size != 1)
            __builtin_unreachable();

        algorithm.process (block);
    }

    /** False when there is nothing to send. */
    bool sendModulation (int numSamples)
    {
        if constexpr (Algorithm::isModulationSource)
            if (double value = 0.0; ! bypass.isBypassed() && algorithm.checkModulationValue (value))
            {
                sendValueToTargets (numSamples, value);
                return true;
            }

        return false;
    }

    Algorithm algorithm;
    [[no_unique_address]] std::conditional_t<Algorithm::glidesWhenTurned, KnobGlides<Algorithm::isPolyphonic ? numPolyVoices : 1>, NoGlides> glides;
};

/** The forms of a node type, for its factory:

        NodeForms getGain()    { return makeForms<gain_impl<1>, gain_impl<numPolyVoices>>(); } */
template <typename Single, typename Polyphonic = void, BypassTime time = BypassTime::FromProperty>
NodeForms makeForms()
{
    NodeForms forms { { &OrvaDspNodeBase<Single>::template create<time>, sizeof (OrvaDspNodeBase<Single>) }, {} };

    if constexpr (! std::is_void_v<Polyphonic>)
        forms.polyphonic = { &OrvaDspNodeBase<Polyphonic>::template create<time>, sizeof (OrvaDspNodeBase<Polyphonic>) };

    return forms;
}

} // namespace scriptnode
