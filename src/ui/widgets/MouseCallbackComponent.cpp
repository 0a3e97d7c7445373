#include "ui/widgets/MouseCallbackComponent.h"

#include "core/controller/MainController.h"
#include "scripting/engine/api/CallbackArgument.h"
#include "scripting/engine/debug/ManualObjects.h"
#include "ui/widgets/MenuOptions.h"

namespace orva
{

/** The argument of a mouse callback. Its members depend on the events that the script has asked for. */
class MouseEventArgument : public CallbackArgument
{
    juce::StringArray getMemberNames() override
    {
        juce::Array<juce::Identifier> members;
        ManualEventObject().getAllConstantNames (members);
        juce::StringArray names;

        for (const auto& member : members)
            names.add (member.toString());

        return names;
    }
};

void MouseCallbackComponent::RectangleConstrainer::checkBounds (juce::Rectangle<int>& bounds, const juce::Rectangle<int>&, const juce::Rectangle<int>&,
                                                                bool, bool, bool, bool)
{
    if (! draggingArea.isEmpty())
    {
        bounds.setPosition (juce::jmax (bounds.getX(), draggingArea.getX()), juce::jmax (bounds.getY(), draggingArea.getY()));
        bounds.setPosition (juce::jmin (bounds.getX(), draggingArea.getRight() - bounds.getWidth()),
                            juce::jmin (bounds.getY(), draggingArea.getBottom() - bounds.getHeight()));
    }

    listeners.call ([&] (Listener& l) { l.boundsChanged (bounds); });
}

//==============================================================================
MouseCallbackComponent::MouseCallbackComponent() : MacroControlledWidget (static_cast<juce::Component&> (*this)) {}
MouseCallbackComponent::~MouseCallbackComponent() = default;

void MouseCallbackComponent::setCallbackLevel (const juce::String& levelName)
{
    level = (MouseCallbackLevel) juce::jmax (0, mouseCallbackLevelNames.indexOf (levelName));
}

void MouseCallbackComponent::setDraggingBounds (juce::Rectangle<int> area, RectangleConstrainer::Listener* l)
{
    constrainer.draggingArea = area;
    constrainer.listeners.add (l);
}

//==============================================================================
void MouseCallbackComponent::mouseMove (const juce::MouseEvent& e)
{
    if (level >= MouseCallbackLevel::all)
        sendMouseEvent (e, Action::moved);
}

void MouseCallbackComponent::mouseEnter (const juce::MouseEvent& e)
{
    if (level >= MouseCallbackLevel::hover)
        sendMouseEvent (e, Action::entered);
}

void MouseCallbackComponent::mouseExit (const juce::MouseEvent& e)
{
    if (level >= MouseCallbackLevel::hover)
        sendMouseEvent (e, Action::exited);
}

void MouseCallbackComponent::mouseDown (const juce::MouseEvent& e)
{
    const auto isRightClick = e.mods.isRightButtonDown();

    if (midiLearnEnabled && isRightClick)
        return showParameterMenu();

    if (draggingAllowed)
    {
        dragger.startDraggingComponent (this, e);
        setAlwaysOnTop (true);
    }

    if (level == MouseCallbackLevel::none)
        return;

    if (! popupMenuItems.isEmpty() && isRightClick == popupOnRightClick)
        return showPopupMenu (isRightClick);

    const juce::WeakReference<juce::Component> self (this);

    if (level >= MouseCallbackLevel::clicks)
    {
        setHeld (true);
        sendMouseEvent (e, Action::pressed);
    }

    if (self != nullptr)
        popup.toggle (*this);
}

void MouseCallbackComponent::mouseDrag (const juce::MouseEvent& e)
{
    if (draggingAllowed)
        dragger.dragComponent (this, e, &constrainer);

    if (level >= MouseCallbackLevel::dragging)
        sendMouseEvent (e, Action::dragged);
}

void MouseCallbackComponent::mouseUp (const juce::MouseEvent& e)
{
    touchTimer.stopTimer();
    setHeld (false);

    if (isAlwaysOnTop())
    {
        setAlwaysOnTop (false);

        if (onDrop != nullptr)
            onDrop();
    }

    if (level >= MouseCallbackLevel::clicks)
        sendMouseEvent (e, Action::released);
}

void MouseCallbackComponent::mouseDoubleClick (const juce::MouseEvent& e)
{
    if (level >= MouseCallbackLevel::clicks)
        sendMouseEvent (e, Action::doubleClicked);
}

void MouseCallbackComponent::touchAndHold (juce::Point<int> downPosition)
{
    if (midiLearnEnabled)
        return showParameterMenu();

    if (level == MouseCallbackLevel::none)
        return;

    if (! popupMenuItems.isEmpty() && popupOnRightClick)
        return showPopupMenu (true);

    if (level < MouseCallbackLevel::clicks)
        return;

    const auto now = juce::Time::getCurrentTime();
    const auto position = downPosition.toFloat();
    using Source = juce::MouseInputSource;

    sendMouseEvent ({ juce::Desktop::getInstance().getMainMouseSource(), position, juce::ModifierKeys::rightButtonModifier,
                      Source::defaultPressure, Source::defaultOrientation, Source::defaultRotation, Source::defaultTiltX, Source::defaultTiltY,
                      this, this, now, position, now, 1, false }, Action::pressed);
}

//==============================================================================
void MouseCallbackComponent::sendMouseEvent (const juce::MouseEvent& e, Action action)
{
    auto* event = new MouseEventArgument();
    const juce::var holder (event);
    event->isMovement = action == Action::moved || action == Action::dragged;
    const auto set = [event] (const char* key, const juce::var& value) { event->setProperty (key, value); };

    set ("clicked", action == Action::pressed);
    set ("doubleClick", action == Action::doubleClicked);
    set ("rightClick", (action == Action::pressed || action == Action::released) && e.mods.isRightButtonDown());
    set ("mouseUp", action == Action::released);
    set ("mouseDownX", e.getMouseDownX());
    set ("mouseDownY", e.getMouseDownY());
    set ("x", e.x);
    set ("y", e.y);
    set ("shiftDown", e.mods.isShiftDown());
    set ("cmdDown", e.mods.isCommandDown());
    set ("altDown", e.mods.isAltDown());
    set ("ctrlDown", e.mods.isCtrlDown());

    if (level >= MouseCallbackLevel::hover)
        set ("hover", action != Action::exited);

    if (level >= MouseCallbackLevel::dragging)
    {
        set ("insideDrag", getLocalBounds().contains (e.position.toInt()) ? 1 : 0);
        set ("drag", e.getDistanceFromDragStart() > 4);
        set ("dragX", e.getDistanceFromDragStartX());
        set ("dragY", e.getDistanceFromDragStartY());
    }

    sendToListeners (holder);
}

void MouseCallbackComponent::sendToListeners (const juce::var& event)
{
    listeners.call ([&] (Listener& l) { l.mouseCallback (event); });
}

//==============================================================================
namespace
{
    /** Turns text lines into menu items. Their numbers run on through all sub-menus. */
    class TextMenuBuilder
    {
    public:
        explicit TextMenuBuilder (int tickedIndex) : tickedId (tickedIndex + 1) {}

        /** The text is the whole line, or what a group has left of it. */
        void addLine (juce::PopupMenu& menu, const juce::String& text, const juce::String& line)
        {
            if (text == "___")
                return menu.addSeparator();

            if (text.startsWith ("**") && text.endsWith ("**"))
                return menu.addSectionHeader (text.replace ("**", {}));

            items.add (line);

            if (text == "%SKIP%")
                return;

            const auto isDisabled = text.startsWith ("~~") && text.endsWith ("~~");
            menu.addItem (items.size(), isDisabled ? text.replace ("~~", {}) : text, ! isDisabled, items.size() == tickedId);
        }

        bool hasTickedItem() const noexcept     { return tickedId > 0 && tickedId <= items.size(); }

        juce::StringArray items;        ///< their lines, by number

    private:
        const int tickedId;
    };

    struct MenuLine
    {
        juce::String text, line;
    };

    /** The lines with a name before "::", by those names in the order of their first appearance. */
    std::vector<std::pair<juce::String, std::vector<MenuLine>>> groupMenuLines (const juce::StringArray& lines)
    {
        std::vector<std::pair<juce::String, std::vector<MenuLine>>> groups;

        for (const auto& line : lines)
        {
            const auto name = line.upToFirstOccurrenceOf ("::", false, false), text = line.fromFirstOccurrenceOf ("::", false, false);

            if (name.isEmpty() || text.isEmpty())
                continue;

            auto group = std::find_if (groups.begin(), groups.end(), [&] (auto& g) { return g.first == name; });

            if (group == groups.end())
                group = groups.insert (groups.end(), { name, {} });

            group->second.push_back ({ text, line });
        }

        return groups;
    }
}

juce::PopupMenu MouseCallbackComponent::createPopupMenu()
{
    juce::PopupMenu menu;
    TextMenuBuilder builder (selectedPopupIndex);
    const auto groups = groupMenuLines (popupMenuItems);

    if (groups.empty())
        for (const auto& line : popupMenuItems)
            builder.addLine (menu, line, line);

    for (const auto& [name, lines] : groups)
    {
        juce::PopupMenu subMenu;
        const auto wasTicked = builder.hasTickedItem();

        for (const auto& [text, line] : lines)
            builder.addLine (subMenu, text, line);

        menu.addSubMenu (name, subMenu, true, juce::Image(), builder.hasTickedItem() && ! wasTicked);
    }

    linesInMenu = builder.items;
    return menu;
}

void MouseCallbackComponent::showPopupMenu (bool isRightClick)
{
    if (getProcessor() == nullptr)
        return;

    auto menu = createPopupMenu();
    menu.setLookAndFeel (getProcessor()->getMainController()->getGlobalLookAndFeel());

    auto options = getMenuOptions (*this);

    if (popupMenuAlign)
        options = options.withTargetComponent (this).withMinimumWidth (getWidth());

    menu.showMenuAsync (options, [self = juce::Component::SafePointer<MouseCallbackComponent> (this), isRightClick] (int result)
    {
        if (self != nullptr)
            self->popupMenuItemChosen (result, isRightClick);
    });
}

void MouseCallbackComponent::popupMenuItemChosen (int result, bool wasRightClick)
{
    auto* event = new MouseEventArgument();
    const juce::var holder (event);
    event->setProperty ("rightClick", wasRightClick);
    event->setProperty ("result", result);
    event->setProperty ("itemText", linesInMenu[result - 1]);
    sendToListeners (holder);
}

} // namespace orva
