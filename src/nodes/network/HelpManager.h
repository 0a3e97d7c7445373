#pragma once

#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "nodes/NodeNames.h"

namespace scriptnode
{

/** The comment that a node shows in the graph editor. Everything here happens on the message thread. */
class HelpManager
{
public:
    /** Told when the comment has changed its text, its size or its colour. */
    class Listener
    {
    public:
        virtual ~Listener() = default;

        virtual void commentSizeChanged (float width, float height) = 0;
        virtual void repaintComment() = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    /** How high a text is at that width. A room that can show it sets this; without it comments have no height. */
    using Measurer = float (*) (MainController&, const juce::String& markdown, juce::Colour highlight, float width);
    static void setMeasurer (Measurer) noexcept;

    void update (MainController&, const juce::String& newComment, const juce::var& newColour, float newWidth);

    const juce::String& getComment() const noexcept     { return comment; }
    juce::Colour getHighlightColour() const noexcept    { return colour; }
    float getCommentWidth() const noexcept              { return width; }
    float getCommentHeight() const noexcept             { return height; }

    void addListener (Listener* l)                      { listeners.add (l); }
    void removeListener (Listener* l)                   { listeners.remove (l); }

private:
    static constexpr juce::uint32 defaultColour = 0xff90ffb1;

    juce::String comment;
    juce::Colour colour { defaultColour };
    float width = 300.0f, height = 0.0f;
    WeakListenerList<Listener> listeners;
};

} // namespace scriptnode
