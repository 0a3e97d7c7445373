#pragma once

#include "core/effects/RoutableProcessor.h"
#include "scripting/objects/ModuleHandle.h"

namespace orva::ScriptingObjects
{

/** A script's handle on the routing matrix of a module. */
class ScriptRoutingMatrix : public ConstScriptingObject
{
public:
    ScriptRoutingMatrix (ProcessorWithScriptingContent*, Processor* module);

    juce::Identifier getObjectName() const override     { return "RoutingMatrix"; }
    bool objectExists() const override                  { return getMatrix() != nullptr; }

    /** False when a channel is out of range. */
    bool addConnection (int sourceChannel, int destinationChannel);
    bool removeConnection (int sourceChannel, int destinationChannel);

    /** A stereo effect keeps its pair. */
    void clear();

    float getSourceGainValue (int channel) const;

private:
    RoutableProcessor::MatrixData* getMatrix() const;

    const ApiHelpers::ModulePointer module;
};

} // namespace orva::ScriptingObjects
