#pragma once

#include "base/threads/WeakReference.h"
#include "core/macros/MPEData.h"
#include "core/modulation/Modulation.h"
#include "ui/panels/mpe/MPEPanelLookAndFeel.h"
#include "ui/widgets/OvComboBox.h"
#include "ui/widgets/OvSlider.h"
#include "ui/widgets/TableEditor.h"

namespace orva
{

/** Edits one modulator for per-note expression. */
class MPEPanelRow : public juce::Component,
                    private SafeChangeListener,
                    private juce::Timer
{
public:
    /** The attributes of such a modulator. */
    enum Attributes
    {
        Monophonic = 0,
        Retrigger,
        GestureCC,
        SmoothingTime,
        DefaultValue,
        SmoothedIntensity
    };

    /** The widths of the columns, also for their titles. The delete button takes the rest. */
    struct Column
    {
        const char* title;
        int width;
    };

    static constexpr Column columns[] { { "Target", 100 }, { "Gesture", 80 }, { "Mode", 100 }, { "Curve", 50 },
                                        { "Intensity", 100 }, { "Smoothing", 100 }, { "Default", 100 }, { "Meter", 80 } };

    MPEPanelRow (Processor& modulator, MPEPanelLookAndFeel&, std::function<void()> onDelete);
    ~MPEPanelRow() override;

    /** Lets the pitch go both ways from the middle, or only up, as the gesture does: notes without one would be out of tune. */
    static void keepInTune (Processor& modulator);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void setUpSlider (OvSlider&, int attribute, const juce::String& name);
    void setUpRanges();
    void modeWasChosen();
    Modulation::Mode getModulationMode() const;
    void changeListenerCallback (SafeChangeBroadcaster*) override;
    void timerCallback() override;

    const WeakReference<Processor> modulator;
    MPEPanelLookAndFeel& look;
    OvComboBox gestureBox { "Gesture" };
    ChoiceBox modeBox;
    TableEditor curve;
    OvSlider intensitySlider { "Intensity" }, smoothingSlider { "Smoothing" }, defaultSlider { "Default" };
    juce::Slider meter;
    juce::ShapeButton deleteButton;
};

} // namespace orva
