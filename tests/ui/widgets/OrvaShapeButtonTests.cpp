#include "tests/support/OffscreenWindow.h"
#include "ui/documentation/TopbarPaths.h"
#include "ui/widgets/OrvaShapeButton.h"

#include <doctest/doctest.h>

using namespace orva;

TEST_CASE ("an icon button shows its state, whoever changes it")
{
    OrvaShapeButton button ("Sun", nullptr, TopbarPaths(), "Night");
    button.setClickingTogglesState (true);
    button.addListener (&button);
    button.setSize (24, 24);
    test::OffscreenWindow window (button);

    // The sun's middle is green, the moon leaves it free.
    const auto isGreen = [&] { const auto c = window.takePicture().getPixelAt (13, 12); return c.getGreen() > c.getRed() + 40; };

    CHECK_FALSE (isGreen());
    window.click (button, { 12.0f, 12.0f });
    window.moveMouse (button, { 12.0f, 12.0f });
    CHECK (isGreen());
    button.setToggleStateAndUpdateIcon (false);
    CHECK_FALSE (isGreen());
}
