#pragma once

#include <tuple>
#include "base/notices/GroupedTimer.h"
#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"
#include "ui/lookandfeel/PopupLookAndFeel.h"

namespace orva
{

class AudioProcessorDriver;
class MainController;

/** The settings that belong to the player's machine, each of which acts at once. Rows that have nothing to offer hide, such as those of
    the audio device while the instrument plays in a host. */
class CustomSettingsWindow : public juce::Component,
                             private GroupedTimer
{
public:
    explicit CustomSettingsWindow (MainController&);
    ~CustomSettingsWindow() override;

    /** "Driver", "Device" ... "DebugMode", from top to bottom. */
    static juce::StringArray getRowNames();

    bool isRowEnabled (const juce::String& rowName) const;
    void setRowEnabled (const juce::String& rowName, bool shouldBeShown);

    /** The sizes of the interface that are offered, 1 for 100%. What is no list changes nothing. */
    juce::var getScaleFactors() const                   { return scaleFactors; }
    void setScaleFactors (const juce::var& newFactors);

    void setTextStyle (juce::Colour, const juce::Font&);

    int getNeededHeight() const;

    /** Reads all settings again. */
    void refresh();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    using UseBox = std::function<void (juce::ComboBox&)>;

    struct Row
    {
        juce::String name, label;
        std::unique_ptr<juce::Component> control;
        UseBox fill = {};                       ///< of boxes
        int numUnits = 1;                       ///< of height
        bool isEnabled = true;

        juce::ComboBox* getBox() const          { return dynamic_cast<juce::ComboBox*> (control.get()); }
        bool isShown() const                    { return isEnabled && (getBox() == nullptr || getBox()->getNumItems() > 0); }
    };

    void addBox (const char* name, const char* label, UseBox fill, UseBox choose);
    void addButton (const char* name, const char* text, std::function<void()> onClick, int numUnits = 1);
    void addDeviceRows();
    void addPlayerRows();
    void addButtons();
    void updateLooks();
    void chooseSampleFolder();
    void timerCallback() override;
    const Row* findRow (const juce::String& name) const;

    MainController& controller;
    juce::var scaleFactors;
    juce::Colour textColour { 0xffffffff };
    juce::Font font;
    PopupLookAndFeel boxLook;
    BlackTextButtonLookAndFeel buttonLook;
    std::vector<Row> rows;
    std::tuple<double, double, int, int> shownSettings;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (CustomSettingsWindow)
};

} // namespace orva
