#include <doctest/doctest.h>

#include "tests/support/OffscreenWindow.h"
#include "ui/widgets/MouseCallbackComponent.h"

using namespace orva;

namespace
{
    /** "clicked x=10", "hover off" ... of each event, in order */
    struct EventLog : public MouseCallbackComponent::Listener,
                      public MouseCallbackComponent::RectangleConstrainer::Listener
    {
        void mouseCallback (const juce::var& event) override                { events.push_back (event); }
        void boundsChanged (const juce::Rectangle<int>& newBounds) override { lastBounds = newBounds; }

        std::vector<juce::var> events;
        juce::Rectangle<int> lastBounds;
    };

    struct PanelFixture
    {
        PanelFixture()
        {
            parent.setSize (200, 100);
            parent.addAndMakeVisible (panel);
            panel.setBounds (50, 20, 100, 50);
            panel.addMouseCallbackListener (&log);
            window = std::make_unique<test::OffscreenWindow> (parent);
        }

        juce::Component parent;
        EventLog log;
        MouseCallbackComponent panel;
        std::unique_ptr<test::OffscreenWindow> window;
    };

    /** "1 A, 3 [B], 4* C": ids, disabled items in brackets, ticked ones with a star; headers as # and lines as | */
    std::string describe (const juce::PopupMenu& menu)
    {
        juce::StringArray texts;

        for (juce::PopupMenu::MenuItemIterator items (menu); items.next();)
        {
            const auto& item = items.getItem();

            if (item.isSeparator)
                texts.add ("|");
            else if (item.isSectionHeader)
                texts.add ("# " + item.text);
            else if (item.subMenu != nullptr)
                texts.add (item.text + (item.isTicked ? "*" : "") + " {" + describe (*item.subMenu) + "}");
            else
                texts.add (juce::String (item.itemID) + (item.isTicked ? "* " : " ") + (item.isEnabled ? item.text : "[" + item.text + "]"));
        }

        return texts.joinIntoString (", ").toStdString();
    }
}

TEST_CASE ("a panel reports as much of the mouse as its level says")
{
    // what the mouse does: enters, moves, presses, drags, releases, leaves
    const std::pair<const char*, int> cases[]
    {
        { "No Callbacks", 0 }, { "Context Menu", 0 }, { "Clicks Only", 2 }, { "Clicks & Hover", 4 }, { "Clicks, Hover & Dragging", 5 },
        { "All Callbacks", 6 }, { "Nonsense", 0 }
    };

    for (const auto& [level, numEvents] : cases)
    {
        PanelFixture f;
        f.panel.setCallbackLevel (level);
        f.window->moveMouse (f.panel, { 5.0f, 5.0f });
        f.window->moveMouse (f.panel, { 10.0f, 10.0f });
        f.window->moveMouse (f.panel, { 10.0f, 10.0f }, juce::ModifierKeys::leftButtonModifier);
        f.window->moveMouse (f.panel, { 30.0f, 10.0f }, juce::ModifierKeys::leftButtonModifier);
        f.window->moveMouse (f.panel, { 30.0f, 10.0f });
        f.window->moveMouse (f.panel, { -20.0f, 10.0f });
        CAPTURE (std::string (level));
        CHECK ((int) f.log.events.size() >= numEvents);
        CHECK (((numEvents == 0) == f.log.events.empty()));

        for (const auto& event : f.log.events)
        {
            CHECK (event.hasProperty ("hover") == (numEvents >= 4));
            CHECK (event.hasProperty ("drag") == (numEvents >= 5));
        }
    }
}

TEST_CASE ("mouse events hold what scripts ask for")
{
    PanelFixture f;
    f.panel.setCallbackLevel ("Clicks, Hover & Dragging");
    f.window->drag (f.panel, { 90.0f, 10.0f }, { 93.0f, 10.0f }, juce::ModifierKeys::rightButtonModifier | juce::ModifierKeys::shiftModifier);

    const auto& released = f.log.events.back();
    CHECK (juce::JSON::toString (released, true) ==
           R"({"clicked": false, "doubleClick": false, "rightClick": true, "mouseUp": true, "mouseDownX": 90, "mouseDownY": 10, "x": 93, "y": 10, )"
           R"("shiftDown": true, "cmdDown": false, "altDown": false, "ctrlDown": false, "hover": true, "insideDrag": 1, "drag": false, "dragX": 3, "dragY": 0})");

    f.window->drag (f.panel, { 90.0f, 10.0f }, { 110.0f, 10.0f });
    const auto& dragged = f.log.events[f.log.events.size() - 2];
    CHECK ((int) dragged["insideDrag"] == 0);
    CHECK ((bool) dragged["drag"]);
}

TEST_CASE ("menus are made of text lines")
{
    MouseCallbackComponent panel;
    EventLog log;
    panel.addMouseCallbackListener (&log);

    panel.setPopupMenuItems ({ "**Header**", "A", "___", "%SKIP%", "~~B~~", "C" });
    panel.setSelectedPopupIndex (2);
    CHECK (describe (panel.createPopupMenu()) == "# Header, 1 A, |, 3* [B], 4 C");

    panel.popupMenuItemChosen (4, true);
    panel.popupMenuItemChosen (0, true);
    panel.popupMenuItemChosen (99, false);
    CHECK (juce::JSON::toString (log.events[0], true) == R"({"rightClick": true, "result": 4, "itemText": "C"})");
    CHECK (log.events[1]["itemText"].toString().isEmpty());
    CHECK (log.events[2]["itemText"].toString().isEmpty());

    panel.setPopupMenuItems ({ "S::Saw", "F::Delay", "S::Square", "Plain" });
    CHECK (describe (panel.createPopupMenu()) == "S {1 Saw, 2 Square}, F* {3* Delay}");
    panel.setPopupMenuItems ({ "Set by a script meanwhile" });
    panel.popupMenuItemChosen (2, true);
    CHECK (log.events.back()["itemText"].toString() == "S::Square");
}

TEST_CASE ("a panel can be dragged within its area")
{
    struct Case { juce::Rectangle<int> area; juce::Point<float> distance; juce::Point<int> expected; };

    const Case cases[]
    {
        { { 0, 0, 200, 100 }, { 20.0f, 10.0f }, { 70, 30 } },
        { { 0, 0, 200, 100 }, { 400.0f, 400.0f }, { 100, 50 } },
        { { 40, 10, 200, 100 }, { -400.0f, -400.0f }, { 40, 10 } },
        { { 0, 0, 60, 40 }, { 5.0f, 5.0f }, { -40, -10 } },       // larger than its area: at the far edges
        { {}, { -400.0f, 0.0f }, { -350, 20 } }
    };

    for (const auto& c : cases)
    {
        PanelFixture f;
        f.panel.setAllowDragging (true);
        f.panel.setDraggingBounds (c.area, &f.log);
        f.window->drag (f.panel, { 10.0f, 10.0f }, juce::Point<float> (10.0f, 10.0f) + c.distance);
        CHECK (f.panel.getPosition() == c.expected);
        CHECK (f.log.lastBounds == f.panel.getBounds());
    }
}
