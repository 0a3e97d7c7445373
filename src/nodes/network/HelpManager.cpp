#include "nodes/network/HelpManager.h"
#include "scripting/graphics/ApiHelpers.h"

namespace scriptnode
{

static std::atomic<HelpManager::Measurer> commentMeasurer { nullptr };

void HelpManager::setMeasurer (Measurer newMeasurer) noexcept    { commentMeasurer = newMeasurer; }

void HelpManager::update (MainController& controller, const juce::String& newComment, const juce::var& newColour, float newWidth)
{
    const auto wanted = ApiHelpers::colourFromVar (newColour);
    const auto highlight = wanted.isTransparent() ? juce::Colour (defaultColour) : wanted;
    const auto needsSize = newComment != comment || ! juce::approximatelyEqual (newWidth, width);

    if (! needsSize && highlight == colour)
        return;

    comment = newComment;
    colour = highlight;
    width = newWidth;

    const auto measure = commentMeasurer.load();
    height = comment.isNotEmpty() && measure != nullptr ? measure (controller, comment, colour, width) : 0.0f;

    constexpr auto margin = 30.0f;

    listeners.call ([&] (Listener& listener)
    {
        if (needsSize)
            listener.commentSizeChanged (width + margin, height);
        else
            listener.repaintComment();
    });
}

} // namespace scriptnode
