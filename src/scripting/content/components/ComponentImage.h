#pragma once

#include "base/threads/Snapshot.h"
#include "core/pools/PoolCollection.h"

namespace orva::ScriptingApi
{

/** The picture of a control. It keeps its entry of the image pool alive. */
class ComponentImage
{
public:
    /** Without a name, or when there is no such image, it is empty. */
    void load (MainController& controller, const juce::String& referenceText)
    {
        pooledImage.set (referenceText.isNotEmpty() ? PoolHelpers::loadImageFromReference (controller, referenceText) : PooledImage());
    }

    /** Any thread. */
    juce::Image get() const
    {
        const auto current = pooledImage.get();
        const auto* image = current->getData();
        return image != nullptr ? *image : juce::Image();
    }

private:
    Snapshot<PooledImage> pooledImage;
};

/** The choice that stands for "no filmstrip". */
inline const juce::String defaultSkin ("Use default skin");

} // namespace orva::ScriptingApi
