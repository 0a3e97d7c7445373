#include <doctest/doctest.h>

#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"
#include "tests/support/OffscreenWindow.h"
#include "ui/tiles/FloatingTilePopup.h"

using namespace orva;

TEST_CASE ("a popup stands where there is room for it")
{
    struct Case
    {
        const char* name;
        juce::Point<int> position;
        juce::Rectangle<int> content, expected;
    };

    const Case cases[]
    {
        { "below the point",        { 400, 100 }, { 200, 100 }, { 288, 100, 224, 156 } },
        { "at the right border",    { 780, 100 }, { 200, 100 }, { 576, 100, 224, 156 } },
        { "above the point",        { 400, 550 }, { 200, 100 }, { 288, 364, 224, 156 } },
        { "no room on either side", { 400, 150 }, { 200, 500 }, { 288, 0, 224, 556 } }
    };

    test::HeadlessInstance instance;
    FloatingTile root (&instance, nullptr);
    root.setSize (800, 600);

    for (const auto& c : cases)
    {
        auto content = std::make_unique<juce::Component> ("Title");
        content->setBounds (c.content);
        CHECK_MESSAGE (root.showComponentInRootPopup (std::move (content), &root, c.position)->getBounds() == c.expected, std::string (c.name));
    }
}

TEST_CASE ("a popup lives as long as what it points at")
{
    test::HeadlessInstance instance;
    FloatingTile root (&instance, nullptr);
    root.setSize (800, 600);

    auto button = std::make_unique<juce::Component>();
    root.addAndMakeVisible (*button);
    button->setBounds (100, 100, 50, 20);

    juce::Component::SafePointer<FloatingTilePopup> popup (root.showComponentInRootPopup (std::make_unique<juce::Component>(), button.get(), { 25, 20 }));
    REQUIRE (popup != nullptr);

    button->setTopLeftPosition (300, 100);
    CHECK (popup->getBounds().getCentreX() == 325);

    button.reset();
    CHECK (popup == nullptr);
    CHECK (root.showComponentInRootPopup (std::make_unique<juce::Component>(), nullptr, {}) == nullptr);
}

namespace
{
    /** An editor whose interface has a page, with a tile that opens a popup, which can open another one. */
    struct InterfaceWithPage
    {
        InterfaceWithPage()
        {
            window.setSize (800, 600);
            root.setSize (800, 600);
            root.addAndMakeVisible (page);
            page.setBounds (100, 100, 300, 200);
            page.addAndMakeVisible (tile);
            tile.setBounds (10, 20, 80, 24);
        }

        std::vector<FloatingTilePopup*> getPopups() const
        {
            std::vector<FloatingTilePopup*> popups;

            for (auto* child : root.getChildren())
                if (auto* popup = dynamic_cast<FloatingTilePopup*> (child))
                    popups.push_back (popup);

            return popups;
        }

        /** Clicks the button of the type "PopupButton" in this tile. */
        void open (FloatingTile& button)
        {
            window.click (button, button.getLocalBounds().getCentre().toFloat());
            test::pumpMessages (200);       // it fades in
        }

        static juce::var describeButton (juce::var popup)
        {
            const juce::var description (new juce::DynamicObject());
            description.getDynamicObject()->setProperty ("Type", "PopupButton");
            description.getDynamicObject()->setProperty ("PopoutData", std::move (popup));
            return description;
        }

        test::HeadlessInstance instance;
        FloatingTile root { &instance, nullptr, juce::JSON::parse (R"({"Type": "Spacer"})") };
        juce::Component page;
        FloatingTile tile { &instance, nullptr, describeButton (describeButton (juce::JSON::parse (R"({"Type": "Spacer"})"))) };
        test::OffscreenWindow window { root };
    };
}

TEST_CASE ("popups lie over the whole interface, also those that are opened from one")
{
    InterfaceWithPage f;
    f.open (f.tile);
    REQUIRE (f.getPopups().size() == 1);
    auto* popup = f.getPopups().front();
    CHECK (popup->getHeight() > 300);
    CHECK (f.root.getLocalBounds().contains (popup->getBounds()));

    f.page.setTopLeftPosition (200, 100);
    CHECK (popup->getBounds().getCentreX() == 250);

    auto* shown = dynamic_cast<FloatingTile*> (popup->getChildComponent (0));
    REQUIRE (shown != nullptr);
    f.open (*shown);
    REQUIRE (f.getPopups().size() == 2);
    CHECK (f.getPopups().front() == popup);

    for (auto* shownPopup : f.getPopups())      // what has no ground of its own, like the second one, still has one here
        CHECK (shownPopup->findColour (FloatingTilePopup::fillColourId).withAlpha (1.0f) == juce::Colours::black);

    SUBCASE ("the next one takes the place of both")
    {
        f.tile.showComponentInRootPopup (std::make_unique<juce::Component>(), &f.tile, {});
        CHECK (f.getPopups().size() == 1);
    }

    SUBCASE ("both close with their page")
    {
        f.page.setVisible (false);
        CHECK (test::waitUntil ([&] { return f.getPopups().empty(); }));
    }

    SUBCASE ("Escape closes one after the other")
    {
        CHECK (f.getPopups().back()->keyPressed (juce::KeyPress (juce::KeyPress::escapeKey)));
        REQUIRE (f.getPopups().size() == 1);
        CHECK (popup->keyPressed (juce::KeyPress (juce::KeyPress::escapeKey)));
        CHECK (f.getPopups().empty());
    }
}
