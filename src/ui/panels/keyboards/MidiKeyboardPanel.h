#pragma once

#include "core/macros/MPEData.h"
#include "ui/panels/keyboards/KeyboardBase.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** The on-screen keyboard of an interface: a piano, or the one for expression when the layout asks for it and the instrument
    plays with per-note expression. */
class MidiKeyboardPanel : public FloatingTileContent,
                          public juce::Component,
                          public ComponentWithKeyboard,
                          private MPEData::Listener,
                          private SafeChangeListener,
                          private juce::AsyncUpdater
{
public:
    explicit MidiKeyboardPanel (FloatingTile* parent);
    ~MidiKeyboardPanel() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "Keyboard"; }
    bool showTitleInPresentationMode() const override               { return false; }
    int getFixedHeight() const override                             { return defaultAppearance ? defaultHeight : 0; }

    juce::Component* getKeyboardComponent() override                { return dynamic_cast<juce::Component*> (keyboard.get()); }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    static constexpr int defaultHeight = 72, largestWidth = 868;

    void mpeModeChanged (bool isEnabled) override;
    void mpeModulatorAssigned (MpeModule*, bool) override           {}
    void mpeDataReloaded() override                                 {}
    void handleAsyncUpdate() override;
    void changeListenerCallback (SafeChangeBroadcaster*) override   { updateRange(); }

    void settingsLoaded (const juce::var& layout) override;
    void applySettings();
    void applyColours();
    void updateRange();
    void showKeyboard (bool withExpression);

    juce::var settings;
    std::atomic<bool> mpeEnabled { false };
    bool mpeKeyboardWanted = false, defaultAppearance = true, showsAllChannels = true;
    int mpeStartChannel = 2, mpeEndChannel = 16;
    std::unique_ptr<KeyboardBase> keyboard;
};

} // namespace orva
