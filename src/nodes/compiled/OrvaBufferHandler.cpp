#include "nodes/compiled/OrvaBufferHandler.h"
#include "scripting/processors/ComplexDataHolder.h"

namespace scriptnode
{

void OrvaBufferHandler::registerExternalItems()
{
    const auto* holder = dynamic_cast<ComplexDataHolder*> (processor.get());

    if (holder == nullptr)
        return;

    for (int i = 0; i < holder->getNumAudioFiles(); ++i)
        if (const auto buffer = holder->getAudioFile (i)->getBuffer(); ! buffer->isEmpty() && buffer->getNumSamples() > 0)
            registerItem (getItemId (i, false), { const_cast<float*> (buffer->getReadPointer (0)), buffer->getNumSamples() }, buffer.get());
}

} // namespace scriptnode
