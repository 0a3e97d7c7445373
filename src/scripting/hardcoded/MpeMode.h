#pragma once

#include "core/controller/MainController.h"
#include "core/macros/MacroManager.h"
#include "core/macros/MidiControllerAutomationHandler.h"

namespace orva
{

/** Whether the instrument is in MPE mode, for processors that ask at each note. */
class MpeMode : private MPEData::Listener
{
public:
    explicit MpeMode (MainController& c)
        : data (c.getMacroManager().getMidiControlAutomationHandler().getMPEData())
    {
        data.addListener (this);
        enabled = data.isMpeEnabled();
    }

    ~MpeMode() override                                     { data.removeListener (this); }

    operator bool() const noexcept                          { return enabled; }

private:
    void mpeModeChanged (bool isEnabled) override           { enabled = isEnabled; }
    void mpeModulatorAssigned (MpeModule*, bool) override   {}
    void mpeDataReloaded() override                         {}

    MPEData& data;
    Relaxed<bool> enabled { false };
};

} // namespace orva
