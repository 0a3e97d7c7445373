#pragma once

#include "base/notices/LockfreeAsyncUpdater.h"
#include "plugin/ScriptedControlAudioParameter.h"

namespace orva
{

/** The parameters of the host: the controls of the instrument's interface that ask for it. */
class HostControls : private ProcessorWithScriptingContent::HostLink,
                     private LockfreeAsyncUpdater
{
public:
    /** Adds them to the processor, once the scripts have declared their interfaces. */
    HostControls (MainController&, juce::AudioProcessor&);
    ~HostControls() override;

    /** Audio thread, before each block: sets the controls as the host wants them. */
    void applyInBlock();

    /** The same for other threads, when no block may come any more. */
    void applyNow();

private:
    struct Entry
    {
        ScriptedControlAudioParameter* parameter;       // belongs to the processor
        std::unique_ptr<std::atomic<bool>> hasChanged;
    };

    /** Null for a control that is none of the host's business. */
    Entry* find (const ScriptingApi::ScriptComponent&);

    void controlChanged (const ScriptingApi::ScriptComponent&) override;
    void controlHeld (const ScriptingApi::ScriptComponent&, bool isHeld) override;
    void handleAsyncUpdate() override;

    MainController& controller;
    std::vector<juce::WeakReference<Processor>> modules;
    std::vector<Entry> entries;
    NameIndex places;       // of the entries, by the names of their controls
};

} // namespace orva
