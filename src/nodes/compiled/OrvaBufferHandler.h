#pragma once

#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"
#include "nodes/NodeNames.h"
#include "snex/runtime/BufferHandler.h"

namespace scriptnode
{

/** Gives programs the audio files of a script module, the first channel of each. */
class OrvaBufferHandler final : public snex::jit::BufferHandler
{
public:
    explicit OrvaBufferHandler (orva::Processor* module) : processor (module) {}

private:
    void registerExternalItems() override;

    const WeakReference<orva::Processor> processor;
};

} // namespace scriptnode
