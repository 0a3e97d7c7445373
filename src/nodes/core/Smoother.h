#pragma once

#include "dsp/ControlSmoother.h"
#include "nodes/algorithm/ModValue.h"
#include "nodes/algorithm/NodeProperty.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace scriptnode::core
{

/** Follows the first channel slowly and sends that. Blocks pass as they are; in containers that play sample by sample it takes the channel's place. */
template <int NV>
class smoother_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;
    static constexpr bool isModulationSource = true;

    /** Where it starts. */
    void setDefaultValue (double value);

    /** In milliseconds; 0 keeps the value where it is. */
    void setSmoothingTime (double milliseconds);

    void createParameters (ParameterList&) override;
    void initialise (NodeBase& node) override              { useMidi.initialise (&node, this); }
    int getExtraHeight() const override                    { return 25; }

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void handleOrvaEvent (const OrvaEvent&) noexcept;
    void process (ProcessData&) noexcept;
    bool checkModulationValue (double& value) noexcept     { return voices.get().value.getChanged (value); }

    /** Note-ons start it again. */
    NodePropertyT<bool> useMidi { "UseMidi", true };

private:
    struct Voice
    {
        void setTime (double milliseconds) noexcept;
        void sendCurrent() noexcept;

        bool isActive = true;
        ControlSmoother smoother;
        ModValue value;
    };

    bool isInFrames = false;
    double smoothingTime = 100.0;
    float defaultValue = 0.0f;
    VoiceData<Voice, NV> voices;
};

} // namespace scriptnode::core
