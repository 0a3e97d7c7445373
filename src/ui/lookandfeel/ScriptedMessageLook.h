#pragma once

#include "ui/dialogs/MessageWithIcon.h"

namespace orva
{

class MainController;

/** Lets the instance's script choose the icons and the text style of messages, with its functions "drawAlertWindowIcon" and
    "getAlertWindowMarkdownStyleData". */
class ScriptedMessageLook : public MessageWithIcon::LookAndFeelMethods
{
public:
    explicit ScriptedMessageLook (MainController& mc) : controller (mc) {}

    MarkdownStyleData getMessageTextStyle() override;
    juce::Image createIconImage (MessageWithIcon::Icon) override;

private:
    MainController& controller;
};

} // namespace orva
