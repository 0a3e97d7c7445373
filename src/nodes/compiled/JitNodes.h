#pragma once

#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/compiled/JitImpl.h"

namespace scriptnode
{

/** Base of all nodes around a program. */
class JitNodeBase
{
public:
    virtual ~JitNodeBase() = default;

    virtual core::JitAlgorithm& getInternalJitNode() noexcept = 0;

    /** The text in the editor of its code, while it has not become the code yet. Message thread. */
    juce::String draft;
};

template <int NV>
class JitNodeWithVoices final : public OrvaDspNodeBase<core::jit_impl<NV>>,
                                public JitNodeBase
{
public:
    JitNodeWithVoices (DspNetwork& network, const juce::ValueTree& data, BypassTime time)
        : OrvaDspNodeBase<core::jit_impl<NV>> (network, data, time)
    {
    }

    core::JitAlgorithm& getInternalJitNode() noexcept override    { return this->getAlgorithm(); }
    juce::String createCppClass (bool isOuterClass) override;
};

using JitNode = JitNodeWithVoices<1>;
using JitPolyNode = JitNodeWithVoices<numPolyVoices>;

} // namespace scriptnode
