#include "scripting/content/components/ComponentImage.h"

#include "core/controller/MainController.h"
#include "scripting/content/Content.h"

namespace orva::ScriptingApi
{

ComponentImage::ComponentImage (Content& content)
    : UpdateDispatcher::Listener (&content.getUpdateDispatcher()), controller (*content.getController())
{
}

void ComponentImage::load (const juce::String& referenceText)
{
    reference.set (referenceText);

    if (controller.getKillStateHandler().isOnAudioThread())
        return enqueueListener();

    handleUpdate();
}

void ComponentImage::handleUpdate()
{
    const auto name = reference.get().toString();
    pooledImage.set (name.isNotEmpty() ? PoolHelpers::loadImageFromReference (controller, name) : PooledImage());
}

juce::Image ComponentImage::get() const
{
    const auto current = pooledImage.get();
    const auto* image = current->getData();
    return image != nullptr ? *image : juce::Image();
}

} // namespace orva::ScriptingApi
