#pragma once

#include "base/threads/WeakReference.h"
#include "core/macros/MPEData.h"
#include "ui/panels/mpe/MPEPanelLookAndFeel.h"
#include "ui/tiles/FloatingTileContent.h"
#include "ui/widgets/TableEditor.h"

namespace orva
{

class Plotter;

/** Switches per-note expression on and off, and connects its modulators. The one that is selected shows its curve and what it does. */
class MPEPanel : public FloatingTileContent,
                 public juce::Component,
                 private MPEData::Listener,
                 private juce::ListBoxModel,
                 private juce::Timer
{
public:
    explicit MPEPanel (FloatingTile* parent);
    ~MPEPanel() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "MPEPanel"; }
    void settingsLoaded (const juce::var&) override;

    /** That of the selected row. */
    Processor* getEditedModulator() const noexcept                  { return editedModulator.get(); }

    void connectModulator (const juce::String& id);
    void disconnectModulator (Processor*);

    enum MenuItem
    {
        Reset = 1,
        CopyCurve,
        PasteCurve,
        CopyValues,
        PasteValues
    };

    juce::PopupMenu createMenu();
    void performMenuItem (int item, Processor* modulator);

    bool keyPressed (const juce::KeyPress&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    struct Layout
    {
        juce::Rectangle<int> button, header, list, titles, curve;
    };

    Layout getLayout();
    MPEData& getData() const;
    Processor* getModulator (int row) const;
    void applyColours();
    void showUnconnectedModulators();
    void pasteValues (Processor&);
    void changeConnections (Processor&, bool shouldBeConnected);

    // The MPE data may call these on any thread.
    void mpeModeChanged (bool) override                             { refreshPending = true; }
    void mpeModulatorAssigned (MpeModule*, bool) override           { refreshPending = true; }
    void mpeDataReloaded() override                                 { refreshPending = true; }
    void mpeConnectionsChanged() override                           { refreshPending = true; }
    void timerCallback() override;

    int getNumRows() override;
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool isSelected) override;
    juce::Component* refreshComponentForRow (int row, bool isSelected, juce::Component* existing) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override;
    void deleteKeyPressed (int row) override;
    void selectedRowsChanged (int row) override;

    MPEPanelLookAndFeel look;
    WeakReference<Processor> editedModulator;
    juce::String modulatorToSelect;             ///< the one that was added last, until it is connected
    std::atomic<bool> refreshPending { true };
    juce::ListBox list;
    juce::TextButton enableButton { "Enable MPE Mode" };
    TableEditor curve;
    std::unique_ptr<Plotter> plotter;
};

} // namespace orva
