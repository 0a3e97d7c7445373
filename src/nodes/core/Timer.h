#pragma once

#include "nodes/algorithm/ModValue.h"
#include "nodes/algorithm/OrvaDspBase.h"
#include "nodes/algorithm/ScriptFunctionManager.h"

namespace scriptnode::core
{

/** Calls a function of the script again and again, at most once a block, and sends what it returns. */
template <int NV>
class TimerNode : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;
    static constexpr bool isModulationSource = true;

    /** In milliseconds. Holds from the next call on. */
    void setInterval (double milliseconds);

    /** On above 0.5. The time starts again. */
    void setActive (double value);

    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    int getExtraWidth() const override                         { return 256; }
    int getExtraHeight() const override                        { return 40; }

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void forgetInput() noexcept {}
    void process (ProcessData&) noexcept;
    bool checkModulationValue (double& value) noexcept         { return voices.get().value.getChanged (value); }

    /** For the display: whether it has called the function since the last time that this was asked. */
    bool hasFired() noexcept                                   { return fired.exchange (false); }

    /** The signal becomes the value. */
    NodePropertyT<bool> fillMode { "FillMode", true };

private:
    struct Voice
    {
        bool active = false;
        void updateInterval (double sampleRate) noexcept
        {
            interval = juce::roundToInt (juce::jlimit (0.0, 1.0e9, milliseconds * 0.001 * sampleRate));
        }

        double milliseconds = 500.0;
        int interval = 22050, numLeft = 22050;
        ModValue value;
    };

    double sampleRate = 44100.0;
    ScriptFunctionManager callback;
    VoiceData<Voice, NV> voices;
    std::atomic<bool> fired { false };
};

} // namespace scriptnode::core
