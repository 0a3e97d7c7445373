#include <doctest/doctest.h>

#include "base/compression/ZCompressor.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/Mouse.h"
#include "tests/support/OffscreenWindow.h"
#include "ui/widgets/BorderPanel.h"
#include "ui/widgets/RLottieDevComponent.h"

using namespace orva;

/** A blue square that fills the left half in the first frame and has moved to the right half in the last one. */
static const juce::String movingSquare = R"({"v":"5.5.2","fr":25,"ip":0,"op":50,"w":100,"h":100,"layers":[{"ty":4,"ip":0,"op":50,"st":0,
    "ks":{"o":{"a":0,"k":100},"r":{"a":0,"k":0},"a":{"a":0,"k":[0,0,0]},"s":{"a":0,"k":[100,100,100]},
          "p":{"a":1,"k":[{"t":0,"s":[25,50,0],"e":[75,50,0],"i":{"x":1,"y":1},"o":{"x":0,"y":0}},{"t":49,"s":[75,50,0]}]}},
    "shapes":[{"ty":"gr","it":[{"ty":"rc","p":{"a":0,"k":[0,0]},"s":{"a":0,"k":[50,100]},"r":{"a":0,"k":0}},
                               {"ty":"fl","c":{"a":0,"k":[0,0,1,1]},"o":{"a":0,"k":100}},
                               {"ty":"tr","p":{"a":0,"k":[0,0]},"a":{"a":0,"k":[0,0]},"s":{"a":0,"k":[100,100]},"r":{"a":0,"k":0},"o":{"a":0,"k":100}}]}]}]})";

TEST_CASE ("a vector animation plays in a loop")
{
    test::HeadlessInstance instance;
    const auto manager = RLottieManager::getOrCreate (&instance);
    REQUIRE (manager->getErrorMessage().toStdString() == "");

    // As scripts hold it.
    juce::MemoryBlock compressed;
    REQUIRE (zstd::PlainCompressor().compress (movingSquare, compressed).wasOk());

    for (const auto& text : { movingSquare, compressed.toBase64Encoding() })
    {
        RLottieComponent component (manager);
        component.setSize (60, 60);
        component.loadAnimation (text);
        CHECK (component.getAnimation()->getNumFrames() == 50);
        CHECK (component.getAnimation()->getFrameRate() == 25.0);

        CHECK (test::takePicture (component).getPixelAt (10, 30) == juce::Colours::blue);
        CHECK (test::takePicture (component).getPixelAt (50, 30) == juce::Colours::black);

        component.setFrame (48);
        component.timerCallback();
        CHECK (test::takePicture (component).getPixelAt (50, 30) == juce::Colours::blue);
        component.timerCallback();
        CHECK (component.getFrame() == 0);
    }
}

TEST_CASE ("an animation in an opaque panel leaves no trail")
{
    test::HeadlessInstance instance;
    const RLottieAnimation::Ptr animation (new RLottieAnimation (RLottieManager::getOrCreate (&instance).get(), movingSquare));
    BorderPanel panel (nullptr);
    panel.setSize (60, 60);
    panel.setUsesPaintRoutine (true);
    panel.setIsOpaque (true);
    panel.setAnimation (animation);
    test::OffscreenWindow window (panel);
    CHECK (window.takePicture().getPixelAt (10, 30) == juce::Colours::blue);

    animation->setFrame (48);
    panel.repaint();
    CHECK (window.takePicture().getPixelAt (10, 30) == juce::Colours::black);
}

TEST_CASE ("the animation tool plays on with what is loaded or changed, at its speed")
{
    test::HeadlessInstance instance;
    RLottieDevComponent tool (RLottieManager::getOrCreate (&instance));
    auto& preview = dynamic_cast<RLottieComponent&> (*tool.getChildComponent (0));
    dynamic_cast<juce::Button&> (*tool.getChildComponent (4)).setToggleState (true, juce::sendNotificationSync);

    for (const auto framesPerSecond : { 25, 50 })
    {
        tool.loadAnimation (movingSquare.replace ("\"fr\":25", "\"fr\":" + juce::String (framesPerSecond)));
        CHECK (preview.getTimerInterval() == 1000 / framesPerSecond);
    }
}

TEST_CASE ("what is no animation shows nothing")
{
    test::HeadlessInstance instance;

    for (const auto* text : { "", "{", "{}", "[1]", "99999999999.AAAA", "-1.A", "8.AAAAAAAAAAA" })
    {
        RLottieAnimation animation (RLottieManager::getOrCreate (&instance).get(), text);
        CHECK (animation.getNumFrames() == 0);
    }

    CHECK (RLottieAnimation::decodeAnimationText ("{no json").toStdString() == "{no json");
}

TEST_CASE ("the compressed text of an animation can come from other programs")
{
    // zstd's own program made it, with the final zero byte that belongs to it.
    const auto text = "93.nT6K8CxVkJ..BTjDa.5pw7+5+Gjora5a+RRVtVrZDGkz82HH0+mwF.bcXj6RQvJj3oNTwAKKVbt23rbpD4N0o5DdN0fbGh4TGb4dTxotq8Zuy8osBH..qjJRqxS.";
    CHECK (RLottieAnimation::decodeAnimationText (text).toStdString() == "{\"v\": \"5.5.2\", \"fr\": 24, \"ip\": 0, \"op\": 12, \"w\": 8, \"h\": 8, \"nm\": \"Kl\xc3\xa4nge\", \"layers\": []}");
}
