#include "snex/library/SnexObjectDatabase.h"

#include "snex/library/ContainerChain.h"
#include "snex/library/EventWrapper.h"
#include "snex/library/NativeStruct.h"
#include "snex/library/Ramp.h"
#include "snex/runtime/Compiler.h"

namespace snex
{

void SnexObjectDatabase::registerObjects (jit::Compiler& compiler)
{
    auto& handler = compiler.getNamespaceHandler();
    const jit::NamespaceHandler::ScopedNamespace root (handler, jit::NamespacedIdentifier());

    handler.registerComplexType (sfloat::createComplexType ("sfloat"));
    handler.registerComplexType (sdouble::createComplexType ("sdouble"));

    jit::NativeStruct specs ("PrepareSpecs");
    specs.addMember<double> ("sampleRate", offsetof (PrepareSpecs, sampleRate));
    specs.addMember<int> ("blockSize", offsetof (PrepareSpecs, blockSize));
    specs.addMember<int> ("numChannels", offsetof (PrepareSpecs, numChannels));
    handler.registerComplexType (specs.get());

    handler.registerComplexType (EventWrapper::createComplexType ("OrvaEvent"));
    handler.variadicTemplates.add (jit::createContainerChain (handler));
}

} // namespace snex
