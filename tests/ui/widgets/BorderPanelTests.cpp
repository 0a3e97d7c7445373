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

    /** A component behind the panel that plays drawings. */
    struct Background : public juce::Component
    {
        Background()
        {
            setSize (100, 50);
            addAndMakeVisible (panel);
            panel.setBounds (getLocalBounds());
            panel.setUsesPaintRoutine (true);
        }

        void paint (juce::Graphics& g) override     { g.fillAll (colour); }

        juce::Colour colour = juce::Colours::red;
        DrawActions::Handler handler;
        BorderPanel panel { &handler };
    };

    /** A layer that takes long. */
    struct Layer : public DrawActions::ActionBase
    {
        explicit Layer (bool b = false) : isOverBackground (b) {}

        bool wantsOwnImage() const override         { return true; }
        bool wantsParentSnapshot() const override   { return isOverBackground; }

        void draw (juce::Graphics& g) override
        {
            ++numDrawn;
            g.setColour (juce::Colours::blue);
            g.fillRect (3, 4, 50, 20);
        }

        const bool isOverBackground;
        int numDrawn = 0;
    };
}

TEST_CASE ("a panel plays what was recorded last, and repaints when there is something new")
{
    Background background;
    auto& handler = background.handler;
    auto& panel = background.panel;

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
        panel.setIsOpaque (true);
        CHECK (window.takePicture().getPixelAt (10, 10) == juce::Colours::lime);
    }

    SUBCASE ("an opaque panel without a drawing is black")
    {
        panel.setOpaque (true);
        handler.flush();
        CHECK (window.takePicture().getPixelAt (10, 10) == juce::Colours::black);
    }
}

TEST_CASE ("a layer is computed once for each drawing, zoom and background")
{
    Background background;
    auto& handler = background.handler;
    test::OffscreenWindow window (background);

    for (const auto isOverBackground : { false, true })
    {
        CAPTURE (isOverBackground);
        const juce::ReferenceCountedObjectPtr<Layer> layer (new Layer (isOverBackground));
        handler.addAction (layer.get());
        handler.flush();

        for (const auto scale : { 1.0f, 2.0f, 1.0f })
        {
            const auto picture = window.takePicture (scale);
            const auto isBlue = [&] (float x, float y) { return picture.getPixelAt ((int) (x * scale), (int) (y * scale)) == juce::Colours::blue; };
            CHECK (isBlue (3, 4));
            CHECK (isBlue (52, 23));
            CHECK_FALSE (isBlue (2, 4));
            CHECK_FALSE (isBlue (3, 3));
            CHECK_FALSE (isBlue (53, 23));
            CHECK_FALSE (isBlue (52, 24));
        }

        CHECK (layer->numDrawn == 2);

        background.colour = isOverBackground ? juce::Colours::yellow : juce::Colours::lime;
        CHECK (window.takePicture().getPixelAt (90, 40) == background.colour);
        CHECK (layer->numDrawn == (isOverBackground ? 3 : 2));

        // What lies in the panel, or over it, is no part of the background.
        juce::TextButton inside ("A"), over ("B");
        background.panel.addAndMakeVisible (inside);
        background.addAndMakeVisible (over);
        inside.setBounds (0, 0, 40, 20);
        over.setBounds (0, 20, 40, 20);
        window.takePicture();
        CHECK (layer->numDrawn == (isOverBackground ? 3 : 2));
    }
}

TEST_CASE ("pictures of layers have a limit of memory")
{
    LayerPictures pictures;
    std::vector<juce::ReferenceCountedObjectPtr<Layer>> layers;

    const auto draw = [&] (Layer& layer)
    {
        juce::Image background (juce::Image::ARGB, 1000, 1000, true);       // so that no part can be left out
        juce::Graphics (background).fillAll (juce::Colours::red);
        pictures.get (layer, 1.0f, 1000, 1000, background);
    };

    for (int i = 0; i < 40; ++i)
        draw (*layers.emplace_back (new Layer()));

    for (auto& layer : { layers.back(), layers.front() })
        draw (*layer);

    CHECK (layers.back()->numDrawn == 1);
    CHECK (layers.front()->numDrawn == 2);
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
