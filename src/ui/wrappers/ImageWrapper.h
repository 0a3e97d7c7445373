#pragma once

#include "scripting/content/components/ScriptImage.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"
#include "ui/widgets/ImageComponentWithMouseCallback.h"

namespace orva
{

/** Shows a picture of the instrument. Mouse events become the control's value. */
class ImageWrapper : public ScriptCreatedComponentWrapper,
                     private MouseCallbackComponent::Listener
{
public:
    ImageWrapper (ScriptContentComponent&, ScriptingApi::ScriptImage&, int index);

    void updateComponent (int propertyIndex, const juce::var& newValue) override;

private:
    void mouseCallback (const juce::var& event) override    { changed (event); }

    ScriptingApi::ScriptImage& control;
    ImageComponentWithMouseCallback& image;
};

} // namespace orva
