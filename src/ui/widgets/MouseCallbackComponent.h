#pragma once

#include "base/interface/MouseCallbackLevels.h"
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "ui/widgets/MacroControlledWidget.h"
#include "ui/widgets/TilePopup.h"

namespace orva
{

/** Reports what the mouse does on it as objects that scripts can read. The base of script panels and images: it also opens
    menus made of text lines, shows a tile in a popup, and can be dragged within an area. */
class MouseCallbackComponent : public juce::Component,
                               public MacroControlledWidget
{
public:
    class Listener
    {
    public:
        virtual ~Listener() = default;

        /** The event's properties depend on the callback level. */
        virtual void mouseCallback (const juce::var& event) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    /** Keeps what is dragged within an area, and tells where it is. */
    class RectangleConstrainer : public juce::ComponentBoundsConstrainer
    {
    public:
        class Listener
        {
        public:
            virtual ~Listener() = default;
            virtual void boundsChanged (const juce::Rectangle<int>& newBounds) = 0;

        private:
            ORVA_WEAK_REFERENCEABLE
        };

        void checkBounds (juce::Rectangle<int>& bounds, const juce::Rectangle<int>& previous, const juce::Rectangle<int>& limits,
                          bool stretchingTop, bool stretchingLeft, bool stretchingBottom, bool stretchingRight) override;

        juce::Rectangle<int> draggingArea;      ///< an empty one sets no limits
        WeakListenerList<Listener> listeners;
    };

    MouseCallbackComponent();
    ~MouseCallbackComponent() override;

    void addMouseCallbackListener (Listener* l)         { listeners.add (l); }
    void removeMouseCallbackListener (Listener* l)      { listeners.remove (l); }

    //==============================================================================
    /** By its name; any other text stands for no callbacks. */
    void setCallbackLevel (const juce::String& levelName);

    /** A right click opens the menu for macros and MIDI learn. */
    void setMidiLearnEnabled (bool shouldBeEnabled) noexcept            { midiLearnEnabled = shouldBeEnabled; }

    void setRange (juce::NormalisableRange<double> newRange)            { range = std::move (newRange); }

    //==============================================================================
    /** The entries of the menu, each in a line:
            Text            an item
            ~~Text~~        one that can't be chosen
            **Text**        a header
            ___             a line
            Name::Text      an item of the sub-menu of that name; then lines without a name are left out
            %SKIP%          counts as an item and isn't shown */
    void setPopupMenuItems (const juce::StringArray& lines)             { popupMenuItems = lines; }

    /** Which mouse button opens the menu. */
    void setPopupOnRightClick (bool shouldOpenOnRightClick) noexcept    { popupOnRightClick = shouldOpenOnRightClick; }

    /** Opens it below the component instead of at the mouse. */
    void setPopupMenuAlign (bool shouldAlign) noexcept                  { popupMenuAlign = shouldAlign; }

    /** The item that has a tick, counted from 0. */
    void setSelectedPopupIndex (int index) noexcept                     { selectedPopupIndex = index; }

    juce::PopupMenu createPopupMenu();

    /** Reports the choice in the last menu, with its line as it stood in the list; 0 when nothing was chosen. */
    void popupMenuItemChosen (int result, bool wasRightClick);

    //==============================================================================
    /** A tile that a click shows in a popup, and the next click hides. */
    TilePopupOpener popup;

    void setAllowDragging (bool shouldBeAllowed) noexcept               { draggingAllowed = shouldBeAllowed; }

    /** While it is held, a component that can be dragged lies over all others. The owner puts it back into its row. */
    std::function<void()> onDrop;

    /** The listener is told of every place that a drag moves this component to. */
    void setDraggingBounds (juce::Rectangle<int> area, RectangleConstrainer::Listener*);

    //==============================================================================
    void mouseMove (const juce::MouseEvent&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void touchAndHold (juce::Point<int> downPosition) override;

    void resized() override                                             { layOutTag(); }

    // --- MacroControlledObject ---
    void updateValue (juce::NotificationType) override                  { repaint(); }
    juce::NormalisableRange<double> getRange() const override           { return range; }

private:
    enum class Action { moved, entered, exited, pressed, dragged, released, doubleClicked };

    void sendMouseEvent (const juce::MouseEvent&, Action);
    void sendToListeners (const juce::var& event);
    void showPopupMenu (bool isRightClick);

    MouseCallbackLevel level = MouseCallbackLevel::none;
    juce::StringArray popupMenuItems;
    juce::StringArray linesInMenu;          ///< by the numbers of its items; a script may change the list while the menu is open
    bool popupOnRightClick = true, popupMenuAlign = false, midiLearnEnabled = false, draggingAllowed = false;
    int selectedPopupIndex = 0;

    juce::NormalisableRange<double> range { 0.0, 1.0 };
    RectangleConstrainer constrainer;
    juce::ComponentDragger dragger;
    WeakListenerList<Listener> listeners;
};

} // namespace orva
