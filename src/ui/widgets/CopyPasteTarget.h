#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "base/threads/WeakReference.h"

namespace orva
{

/** A second base of components whose contents can be copied to the clipboard and pasted from it. */
class CopyPasteTarget
{
public:
    virtual ~CopyPasteTarget() = default;

    /** The user's name for the contents, such as "Table Data". */
    virtual juce::String getCopyPasteTypeName() const = 0;

    virtual void copySelection() = 0;
    virtual void pasteOverSelection() = 0;

    void setSelected (bool shouldBeSelected) noexcept       { isSelected = shouldBeSelected; }

    /** Frames the component if it is the one that is selected. */
    void drawSelectionOutline (juce::Graphics& g, const juce::Component& self) const
    {
        if (isSelected)
        {
            g.setColour (juce::Colour (0x4c90ffb1));
            g.drawRect (self.getLocalBounds(), 1);
        }
    }

private:
    bool isSelected = false;

    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
