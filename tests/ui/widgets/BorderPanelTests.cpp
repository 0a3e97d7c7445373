#include <doctest/doctest.h>

#include "tests/support/Messages.h"
#include "tests/support/Mouse.h"
#include "tests/support/OffscreenWindow.h"
#include "ui/widgets/BorderPanel.h"
#include "ui/widgets/ImageComponentWithMouseCallback.h"
#include "ui/widgets/MultilineLabel.h"

using namespace orva;

namespace
{
    struct FillAction : public DrawActions::ActionBase
    {
        FillAction (juce::Colour c, juce::Rectangle<int> a) : colour (c), area (a) {}

        void draw (juce::Graphics& g) override
        {
            g.setColour (colour);
            g.fillRect (area);
        }

        const juce::Colour colour;
        const juce::Rectangle<int> area;
    };

    /** Turns what lies behind the panel from red into green. */
    struct SwapColours : public DrawActions::ActionBase
    {
        bool wantsOwnImage() const override         { return true; }
        bool wantsParentSnapshot() const override   { return true; }

        void draw (juce::Graphics&) override
        {
            for (int y = 0; y < ownImage.getHeight(); ++y)
                for (int x = 0; x < ownImage.getWidth(); ++x)
                    if (ownImage.getPixelAt (x, y) == juce::Colours::red)
                        ownImage.setPixelAt (x, y, juce::Colours::lime);
        }
    };

    struct Background : public juce::Component
    {
        void paint (juce::Graphics& g) override     { g.fillAll (juce::Colours::red); }
    };
}

TEST_CASE ("a panel plays what was recorded last, and repaints when there is something new")
{
    Background background;
    DrawActions::Handler handler;
    BorderPanel panel (&handler);
    background.setSize (100, 50);
    background.addAndMakeVisible (panel);
    panel.setBounds (background.getLocalBounds());
    panel.setUsesPaintRoutine (true);

    test::OffscreenWindow window (background);
    window.takeRepaintedArea();

    handler.addAction (new FillAction (juce::Colours::blue, { 0, 0, 50, 50 }));
    CHECK (window.takePicture().getPixelAt (10, 10) == juce::Colours::red);      // not published yet
    handler.flush();
    CHECK (test::waitUntil ([&] { return ! window.takeRepaintedArea().isEmpty(); }));
    CHECK (window.takePicture().getPixelAt (10, 10) == juce::Colours::blue);

    SUBCASE ("an action can change what lies behind the panel")
    {
        handler.addAction (new SwapColours());
        handler.flush();
        CHECK (window.takePicture().getPixelAt (10, 10) == juce::Colours::lime);
    }

    SUBCASE ("an opaque panel without a drawing is black")
    {
        panel.setOpaque (true);
        handler.flush();
        CHECK (window.takePicture().getPixelAt (10, 10) == juce::Colours::black);
    }
}

TEST_CASE ("a panel without a paint routine is a box, as a popup one with a close button")
{
    BorderPanel panel (nullptr);
    panel.setSize (100, 50);
    panel.setStyle ({ juce::Colours::blue, juce::Colours::blue, juce::Colours::blue, 0.0f, 4.0f });

    const auto isBlue = [&] (int x, int y) { return test::takePicture (panel).getPixelAt (x, y) == juce::Colours::blue; };
    CHECK (isBlue (1, 1));

    panel.setIsPopupPanel (true);
    CHECK_FALSE (isBlue (11, 25));
    CHECK (isBlue (13, 25));

    auto numClosed = 0;
    panel.onClose = [&] { ++numClosed; };
    test::OffscreenWindow window (panel);
    window.click (panel, { 88.0f, 12.0f });
    CHECK (numClosed == 1);
}

TEST_CASE ("an opaque panel is kept as a picture, but not one that is larger than any screen")
{
    BorderPanel panel (nullptr);
    panel.setUsesPaintRoutine (true);
    panel.setIsOpaque (true);
    panel.setSize (920, 560);
    CHECK (panel.getCachedComponentImage() != nullptr);
    panel.setSize (380, 20000);
    CHECK (panel.getCachedComponentImage() == nullptr);
}

TEST_CASE ("an image shows as many rows as its shape has room for")
{
    juce::Image strip (juce::Image::ARGB, 200, 1000, true);
    juce::Graphics g (strip);
    g.setColour (juce::Colours::blue);
    g.fillRect (0, 300, 200, 100);

    ImageComponentWithMouseCallback image;
    image.setImage (strip);
    image.setOffset (300);
    image.setSize (100, 50);
    CHECK (test::takePicture (image).getPixelAt (50, 1) == juce::Colours::blue);
    CHECK (test::takePicture (image).getPixelAt (50, 48) == juce::Colours::blue);

    image.setOffset (600);
    image.setScale (0.5);
    CHECK (test::takePicture (image).getPixelAt (50, 25) == juce::Colours::blue);

    image.setAlpha (-1.0f);
    CHECK (test::takePicture (image).getPixelAt (50, 25).isTransparent());
}

TEST_CASE ("a password is hidden, also while it is edited")
{
    MultilineLabel label ({}, "abc");
    label.setSize (100, 20);
    label.setUsePasswordCharacter (true);
    MultilineLabel asterisks ({}, "***");
    asterisks.setSize (100, 20);
    asterisks.setUsePasswordCharacter (true);
    CHECK (test::takePicture (label).getPixelAt (8, 8) == test::takePicture (asterisks).getPixelAt (8, 8));

    const std::unique_ptr<juce::TextEditor> editor (label.createEditorComponent());
    CHECK (editor->getPasswordCharacter() == '*');
    CHECK_FALSE (editor->isMultiLine());
}
