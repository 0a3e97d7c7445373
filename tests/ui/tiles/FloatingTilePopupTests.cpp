#include <doctest/doctest.h>

#include "tests/support/HeadlessInstance.h"
#include "tests/support/Messages.h"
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
