#pragma once

#include "base/threads/WeakReference.h"
#include "nodes/algorithm/ParameterData.h"
#include "nodes/algorithm/VoiceData.h"

namespace scriptnode
{

/** Base of the signal code of nodes, which knows nothing of graphs.

    It can be used alone, or as a member of another one: set its parameters, `prepare` it, and call `process`. An algorithm writes the
    second group again as far as it needs, and always this:

        void process (ProcessData&) noexcept;

    Containers that play sample by sample call it with blocks of one sample.

    A source of modulation has `isModulationSource` true and answers, after each block and event:

        bool checkModulationValue (double& value) noexcept;            // false: nothing to send
*/
class OrvaDspBase
{
public:
    virtual ~OrvaDspBase() = default;

    /** In their order. The callbacks may come at once. */
    virtual void createParameters (ParameterList&) = 0;

    /** Binds the properties. Comes before the parameters, and may come again. */
    virtual void initialise (NodeBase&) {}

    /** True for one that is still looking for another node: it is initialised again when others are new. */
    virtual bool needsReinitialisation() const       { return false; }

    /** Whether the graph plays the node: for what changes others. */
    virtual void setInGraph (bool) {}

    /** True for a source whose values from 0 to 1 are spread evenly over the range of a knob, whatever the knob does itself. */
    virtual bool sendsEvenValues() const             { return false; }

    /** The network inside a compound node. */
    virtual HardcodedNode* getAsHardcodedNode()      { return nullptr; }

    /** For nodes that can give back the network that they were made from. */
    virtual RestorableNode* getAsRestorableNode()    { return nullptr; }

    /** The size of the node's display, if it has one. */
    virtual int getExtraWidth() const                { return 0; }
    virtual int getExtraHeight() const               { return 0; }

    //==============================================================================
    // Not virtual: whoever calls these knows the type.

    static constexpr bool isPolyphonic = false;          ///< true: it has a state for each voice
    static constexpr bool isModulationSource = false;
    static constexpr bool hasState = true;               ///< false: what it plays depends on nothing that came before
    static constexpr bool glidesWhenTurned = false;      ///< true: steps of its knobs would click, so they are spread over 20 ms

    /** May allocate. Comes again when the specs change; what is set and what sounds should stay as far as it can. */
    void prepare (const PrepareSpecs&) {}

    /** The memory that `prepare` will allocate, more or less: graphs have a limit. */
    size_t getNumBytesFor (const PrepareSpecs&) const noexcept    { return 0; }

    /** See NodeBase. */
    int getLatency() const noexcept                               { return 0; }

    /** Forgets what has sounded. Also comes when the node is switched on again, unless the algorithm has a function for that:

            void forgetInput() noexcept;

        What plays notes has one of its own, since a reset would end them: they go on, and what the node has heard beside them is forgotten. */
    void reset() noexcept {}

    /** Also comes while the node is bypassed. What goes on by itself, as an LFO does, has a function for the time that passes meanwhile:

            void skip (double numSamples) noexcept; */
    void handleOrvaEvent (const OrvaEvent&) noexcept {}

private:
    ORVA_WEAK_REFERENCEABLE
};

} // namespace scriptnode
