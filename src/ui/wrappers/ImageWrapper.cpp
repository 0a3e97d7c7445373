#include "ui/wrappers/ImageWrapper.h"

#include "scripting/processors/ProcessorWithScriptingContent.h"
#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

using namespace ScriptingApi;

ImageWrapper::ImageWrapper (ScriptContentComponent& content, ScriptImage& i, int controlIndex)
    : ScriptCreatedComponentWrapper (content, i, controlIndex), control (i), image (makeComponent<ImageComponentWithMouseCallback>())
{
    image.setup (content.getScriptProcessor()->asProcessor(), controlIndex, control.getName().toString());
    image.addMouseCallbackListener (this);
    initAllProperties();
}

void ImageWrapper::updateComponent (int propertyIndex, const juce::var& newValue)
{
    using Index = ScriptImage::Index;

    switch (propertyIndex)
    {
        case PropertyIndex::width:
        case PropertyIndex::height:
        case Index::fileName:           return image.setImage (control.getImage());     // what stands for none has the control's size
        case Index::alpha:              return image.setAlpha (newValue);
        case Index::offset:             return image.setOffset (newValue);
        case Index::scale:              return image.setScale (newValue);
        case Index::allowCallbacks:     return image.setCallbackLevel (newValue.toString());
        case Index::popupMenuItems:     return image.setPopupMenuItems (control.getPopupMenuItems());
        case Index::popupOnRightClick:  return image.setPopupOnRightClick (newValue);
        default:                        return;
    }
}

} // namespace orva
