#include <doctest/doctest.h>

#include "plugin/FrontendFactory.h"
#include "plugin/FrontendProcessorEditor.h"
#include "tests/support/Messages.h"

namespace orva::test
{

static std::unique_ptr<FrontendProcessorEditor> openEditor (FrontendProcessor& processor)
{
    return std::unique_ptr<FrontendProcessorEditor> (dynamic_cast<FrontendProcessorEditor*> (processor.createEditor()));
}

TEST_CASE ("the editor zooms its whole content")
{
    const auto processor = createFrontendProcessor();
    const auto editor = openEditor (*processor);
    const auto width = editor->getWidth(), height = editor->getHeight();
    REQUIRE (width > 0);

    editor->applyScaleFactor (1.5f);
    CHECK (editor->getWidth() == (int) ((float) width * 1.5f));
    CHECK (editor->getRootFloatingTile().getBounds() == juce::Rectangle<int> (width, height));
    CHECK (editor->getRootFloatingTile().getParentComponent()->getBoundsInParent().getWidth() == editor->getWidth());

    editor->applyScaleFactor (0.1f);
    CHECK (editor->getWidth() == (int) ((float) width * 1.5f));

    for (const auto scale : { 0.85f, 1.1f, 1.15f, 1.25f })      // nothing black at the edge
    {
        CAPTURE (scale);
        editor->applyScaleFactor (scale);
        CHECK (editor->getRootFloatingTile().getBounds() == juce::Rectangle<int> (width, height));
    }
}

TEST_CASE ("an open editor shows messages of the instrument")
{
    const auto processor = createFrontendProcessor();
    const auto editor = openEditor (*processor);
    const auto& content = *editor->getRootFloatingTile().getParentComponent();
    const auto getOverlay = [&]
    {
        for (auto* child : content.getChildren())
            if (auto* overlay = dynamic_cast<DeactiveOverlay*> (child))
                return overlay;

        return static_cast<DeactiveOverlay*> (nullptr);
    };

    REQUIRE (getOverlay() != nullptr);
    processor->postOverlayMessage (OverlayMessageBroadcaster::CustomInformation, "Hello");
    CHECK (waitUntil ([&] { return getOverlay()->isActive (OverlayMessageBroadcaster::CustomInformation); }));
    CHECK (getOverlay()->isVisible());
}

} // namespace orva::test
