#pragma once

#include "base/prompts/UserPrompt.h"
#include "markdown/renderer/MarkdownRenderer.h"

namespace orva
{

/** The inside of a message window: a text, and an icon that tells what kind of message it is. */
class MessageWithIcon : public juce::Component
{
public:
    using Icon = UserPrompt::Icon;

    /** For the look of the window around it */
    class LookAndFeelMethods
    {
    public:
        virtual ~LookAndFeelMethods() = default;

        virtual void drawMessageWithIcon (MessageWithIcon&, juce::Graphics&);
        virtual MarkdownStyleData getMessageTextStyle();

        /** Null for a message without an icon */
        virtual juce::Image createIconImage (Icon);
    };

    /** Takes the size that the text needs, which is at most 600 wide. */
    MessageWithIcon (Icon, juce::LookAndFeel&, const UserPrompt::Text&);

    void paint (juce::Graphics&) override;

private:
    MarkdownRenderer renderer;
    LookAndFeelMethods defaultLook;
    juce::Image image;
};

} // namespace orva
