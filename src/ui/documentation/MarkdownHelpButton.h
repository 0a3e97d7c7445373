#pragma once

#include "markdown/renderer/MarkdownRenderer.h"

namespace orva
{

/** A question mark at the edge of another control, which explains it in a call-out. It follows that control and goes with it. */
class MarkdownHelpButton : public juce::ShapeButton,
                           private juce::ComponentListener
{
public:
    enum class AttachmentType
    {
        Centred,
        InsideLeft,
        InsideRight,
        AboveRight,
        TopLeft
    };

    MarkdownHelpButton();
    ~MarkdownHelpButton() override;

    /** Makes a button that the control's parent shows and that deletes itself with the control. */
    static MarkdownHelpButton& addTo (juce::Component& control, AttachmentType, const juce::String& markdown);

    /** The button belongs to its control from then on. */
    void attachTo (juce::Component*, AttachmentType);

    void setHelpText (const juce::String& markdown)         { renderer.setNewText (markdown); }
    void setPopupWidth (int newWidth) noexcept              { popupWidth = newWidth; }

    void clicked() override;

private:
    class MarkdownHelp;

    void componentMovedOrResized (juce::Component&, bool wasMoved, bool wasResized) override;
    void componentVisibilityChanged (juce::Component&) override;
    void componentBeingDeleted (juce::Component&) override;
    void componentParentHierarchyChanged (juce::Component&) override;

    MarkdownRenderer renderer;
    juce::Component::SafePointer<juce::CallOutBox> currentPopup;
    juce::Component::SafePointer<juce::Component> owner;
    AttachmentType attachmentType = AttachmentType::Centred;
    int popupWidth = 400;
};

} // namespace orva
