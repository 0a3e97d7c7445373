#include "tests/support/Pictures.h"
#include "tests/ui/wrappers/ScriptedInterface.h"
#include "ui/dialogs/MessageWithIcon.h"
#include "ui/lookandfeel/AlertWindowLookAndFeel.h"
#include "ui/lookandfeel/ScriptedWidgetLookAndFeel.h"

#include <doctest/doctest.h>

using namespace orva;
using Icon = UserPrompt::Icon;

TEST_CASE ("a message is as large as its text needs, and at most 600 wide")
{
    AlertWindowLookAndFeel look;
    const auto textWidth = look.getAlertWindowFont().getStringWidthFloat ("Saved");
    const auto iconWidth = MessageWithIcon::LookAndFeelMethods().createIconImage (Icon::error).getWidth();

    CHECK (MessageWithIcon (Icon::none, look, "Saved").getWidth() == (int) (textWidth + 30.0f));
    CHECK (MessageWithIcon (Icon::error, look, "Saved").getWidth() == (int) (textWidth + 30.0f) + iconWidth);

    MessageWithIcon longMessage (Icon::warning, look, "The preset *my* [x](y) can't be saved, since the disk is full.\n\n- Delete something\n- or choose another folder in "
                                                      "the settings, which is then used for everything that you save from now on");
    CHECK (longMessage.getWidth() == 600 + iconWidth);

    juce::Image picture (juce::Image::ARGB, longMessage.getWidth(), longMessage.getHeight(), true);
    juce::Graphics g (picture);
    g.fillAll (look.dark);
    longMessage.paintEntireComponent (g, true);
    test::checkPicture (picture, "ui/data/message.png");
}

TEST_CASE ("a script chooses the icon and the text of messages")
{
    test::ScriptedInterface f (R"(
        const var laf = Engine.createGlobalScriptLookAndFeel();
        laf.registerFunction ("drawAlertWindowIcon", function (g, obj)
        {
            g.fillAll (0xFF00FF00);

            if (obj.type == "Info")
                obj.type = -1;
        });
        laf.registerFunction ("getAlertWindowMarkdownStyleData", function (obj)
        {
            obj.textColour = 0xFFFF0000;
            return obj;
        });
    )");

    ScriptedWidgetLookAndFeel look (&f);
    CHECK (look.createIconImage (Icon::information).isNull());
    CHECK (look.createIconImage (Icon::error).getPixelAt (5, 5) == juce::Colours::lime);
    CHECK (look.getMessageTextStyle().textColour == juce::Colours::red);
    CHECK (look.getMessageTextStyle().fontSize == 14.0f);
}
