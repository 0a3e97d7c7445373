#pragma once

#include <unordered_set>
#include "nodes/network/ConnectionBase.h"
#include "nodes/network/NodeBase.h"

namespace scriptnode
{

/** The last two seconds of what a source has sent, for its display. One thread writes, any may read. */
class ModulationHistory
{
public:
    static constexpr int size = 65536;
    static constexpr double valuesPerSecond = size / 2.0;

    void clear() noexcept;
    void write (float value, int numValues) noexcept;

    /** The oldest value first. False while somebody writes. */
    bool read (std::span<float> destination) noexcept;

    /** How many values came since the last reading. */
    int getNumNew() const noexcept      { return numNew; }

private:
    Relaxed<bool> isWriting { false };
    Relaxed<int> position { 0 }, numNew { 0 };
    std::array<Relaxed<float>, size> values;
};

/** A node whose algorithm may drive the parameters of others: an envelope, a level, the position of a ramp. */
class ModulationSourceNode : public NodeBase
{
public:
    ModulationSourceNode (DspNetwork&, const juce::ValueTree& data);
    ~ModulationSourceNode() override;

    /** Whether there ever is something to send. */
    virtual bool isModulationSource() const                     { return false; }

    /** Whether new connections leave out the skew of the knob. */
    virtual bool sendsEvenValues() const                        { return false; }

    /** Audio thread: what the algorithm has to say after a block, a frame (1) or an event (0). */
    void sendValueToTargets (int numSamples, double value);

    /** False for a source whose values are no positions from 0 to 1: they reach the targets as they are. */
    void setScalesValues (bool shouldScale) noexcept            { scalesValues = shouldScale; }
    bool hasScaledValues() const noexcept                       { return scalesValues; }

    /** Any thread, for displays: whether the node is bypassed, or a part of the graph with it. */
    bool isResting() const noexcept                             { return resting; }
    double getLastModulationValue() const noexcept              { return resting ? 0.0 : lastModValue.get(); }

    /** The voice that begins, or all, have heard nothing of the source yet. */
    void forgetSentValues();

    /** It begins with the first call, since most sources are never shown: a little later when that comes from the audio thread. Null until then, and for a node
        that sends nothing. */
    ModulationHistory* getHistory();

    //==============================================================================
    juce::ValueTree getModulationTargetTree();

    /** Null when there is none. */
    ConnectionBase* findConnectionTo (const NodeParameter&) const;

    /** Called at the end of an edit. The source goes on with the old targets until the new ones know of it. */
    void rebuildTargets (DspNetwork&);

    /** From now on the source sends to its new targets. They get the present value at once, since many sources send only changes. */
    void connectTargets();

    /** While the source is off, its targets have their own values, and its displays show nothing. */
    void setResting (bool);

    /** Adds the targets that are enabled, unless it rests. */
    void addTargetsTo (ParameterDrivers&) const;

    /** Whether a target has entered or left the graph since then. */
    bool hasMovedTargets (const DspNetwork&) const;

    void prepare (const PrepareSpecs&) override;
    juce::String createCppClass (bool isOuterClass) override;
    ModulationSourceNode* asModulationSource() noexcept override    { return this; }

protected:
    void partChanged (const juce::ValueTree&) override;

private:
    class Target;

    /** The two ways to one parameter. */
    struct Route
    {
        void send (double value, bool isScaled) const           { isScaled ? scaled (value) : plain (value); }

        DspHelpers::Setter scaled, plain;
        NodeParameter::Ptr parameter;
        ParameterTerm::Ptr term;
    };

    void sendPresentValues (const Route&);
    std::span<std::optional<double>> getVoices() noexcept;

    // With the tree lock held
    std::vector<juce::ReferenceCountedObjectPtr<Target>> targets;
    bool hasOldRoutes = false;

    std::vector<Route> routes;                                      // with the network lock held
    std::atomic<ModulationHistory*> history { nullptr };            // stays once it is there
    std::vector<std::optional<double>> sentValues;                  // one for each voice that has its own; with the network lock held
    Relaxed<double> lastModValue { 0.0 };
    double valuesPerSample = 1.0, historyTime = 0.0;                // in values; less than one is still to come
    Relaxed<bool> scalesValues { true }, resting { false };
};

} // namespace scriptnode
