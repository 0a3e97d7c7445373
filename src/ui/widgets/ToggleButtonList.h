#pragma once

#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"

namespace orva
{

/** A column of ticked boxes, as high as it needs to be. */
class ToggleButtonList : public juce::Component
{
public:
    explicit ToggleButtonList (const juce::StringArray& names = {});
    ~ToggleButtonList() override;

    /** Replaces all buttons. */
    void rebuildList (const juce::StringArray& names);

    int getNumButtons() const noexcept                              { return (int) buttons.size(); }
    juce::ToggleButton& getButton (int index) noexcept              { return *buttons[(size_t) index]; }

    /** Called when the user clicks one. */
    std::function<void (int index, bool isOn)> onToggle;

    void setTextStyle (juce::Colour colour, const juce::Font& font);
    void resized() override;

private:
    BlackTextButtonLookAndFeel look;
    std::vector<std::unique_ptr<juce::ToggleButton>> buttons;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ToggleButtonList)
};

} // namespace orva
