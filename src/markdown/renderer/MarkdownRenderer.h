#pragma once

#include "base/threads/WeakReference.h"
#include "markdown/parser/MarkdownParser.h"
#include "markdown/renderer/ViewportWithScrollCallback.h"

namespace orva
{

/** A page that is shown: it has a width and a height, remembers which links were followed, and says where to scroll to. For the message
    thread, but for `setNewText` and `parse` while nobody else uses it. */
class MarkdownRenderer : public MarkdownParser,
                         public ViewportWithScrollCallback::Listener
{
public:
    /** Held weakly */
    class Listener
    {
    public:
        virtual ~Listener() = default;

        /** There is another text, or another layout of it. Lay the page out before you return: the renderer then looks for the headline that
            its link names. */
        virtual void markdownWasParsed (const juce::Result&) = 0;

        /** Comes as a message. */
        virtual void scrollToAnchor (float y) {}

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    explicit MarkdownRenderer (const juce::String& markdownText = {});

    void addListener (Listener* listener)                       { listeners.add (listener); }
    void removeListener (Listener* listener)                    { listeners.remove (listener); }

    void parse() override;

    /** A text that can't be read as a page is shown as it is, in full. When this is on, the listeners get the fault in its place. */
    void setTellsFaults (bool shouldTell) noexcept              { tellsFaults = shouldTell; }

    /** Adds a step to the history when it leads from one page to another, or within one. */
    bool gotoLink (const MarkdownLink&) override;

    /** Undo goes back, redo goes forward. */
    juce::UndoManager& getUndoManager() noexcept                { return undoManager; }

    //==============================================================================
    /** Lays the page out and gives its height. */
    float getHeightForWidth (float width);

    /** Lays it out for its present width again, and tells the listeners. */
    void updateHeadlinePositions();
    void elementWasResized() override                           { updateHeadlinePositions(); }

    /** Draws the elements one below the other. Those outside of the viewed area are left out, but for the first time after a layout and
        when that area is empty. */
    void draw (juce::Graphics&, juce::Rectangle<float> totalArea, juce::Rectangle<int> viewedArea = {});

    /** Invalid where there is none. */
    HyperLink getHyperlinkAt (juce::Point<float>, float pageWidth) const;

    /** The last one that begins above this position; null above the first. */
    Headline* getHeadlineAt (float y) const;

    //==============================================================================
    void scrolled (juce::Rectangle<int> visibleArea) override   { currentY = (float) visibleArea.getY(); }
    void scrollToY (float y);

    /** To the headline that the present link names, or to the top. */
    void jumpToAnchor();

    //==============================================================================
    /** The component that the buttons and editors of the page are put into, at this place. A width of 0 is the component's. */
    void setTargetComponent (juce::Component*);
    void setBounds (int x, int y, int width);

    /** Puts them where their elements are. The page must have its layout. */
    void updateCreatedComponents();

private:
    class NavigationAction;

    void linkWasFollowed() override                             { jumpToAnchor(); }
    void layOut();
    void removeCreatedComponents();

    juce::UndoManager undoManager { 30000, 30 };
    WeakListenerList<Listener> listeners;
    float currentY = 0.0f;
    float layoutWidth = -1.0f, totalHeight = -1.0f;     // -1: no layout yet
    bool isNewLayout = false, tellsFaults = false;

    juce::WeakReference<juce::Component> targetComponent;
    int componentX = 0, componentStartY = 0, fixedWidth = 0;

    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
