#include "nodes/network/HelpManager.h"

namespace scriptnode
{

static std::atomic<HelpManager::Measurer> commentMeasurer { nullptr };

void HelpManager::setMeasurer (Measurer newMeasurer) noexcept    { commentMeasurer = newMeasurer; }

void HelpManager::update (MainController& controller, const juce::String& newComment, const juce::var& newColour, float newWidth)
{
    const auto wanted = colourFromVar (newColour);
    const auto highlight = juce::Colour (wanted > 0xffffff ? wanted : defaultColour);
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

juce::uint32 colourFromVar (const juce::var& value)
{
    if (value.isInt() || value.isInt64())
        return static_cast<juce::uint32> (static_cast<juce::int64> (value));

    if (! value.isString())
        return 0;

    const auto text = value.toString();
    return static_cast<juce::uint32> (text.startsWith ("0x") ? text.getHexValue64() : text.getLargeIntValue());
}

} // namespace scriptnode
