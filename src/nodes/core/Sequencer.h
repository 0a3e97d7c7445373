#pragma once

#include "base/data/SliderPackData.h"
#include "nodes/algorithm/ModValue.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace orva
{
class SliderPackProcessor;
}

namespace scriptnode
{

/** Reads a slider pack of the module: the peak of the signal, from 0 to 1, says where. The signal becomes the slider's value. */
template <int NV>
class seq_impl : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = NV > 1;
    static constexpr bool isModulationSource = true;

    /** The number of a slider pack, which the script may register later. */
    void setSliderPack (double index);

    /** For displays: that of the knob, not what a note has chosen for itself. */
    SliderPackData* getSliderPack() noexcept           { return findSliderPack (voices.getAll().back().packIndex); }

    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    int getExtraWidth() const override                 { return 512; }
    int getExtraHeight() const override                { return 100; }

    void prepare (const PrepareSpecs& specs)           { voices.prepare (specs); }
    void reset() noexcept;
    void process (ProcessData&) noexcept;
    bool checkModulationValue (double& value) noexcept { return voices.get().value.getChanged (value); }

private:
    struct Voice
    {
        Relaxed<int> packIndex = -1;
        SliderPackData* pack = nullptr;
        int step = -1;
        ModValue value;
    };

    SliderPackData* findSliderPack (int index) const noexcept;

    SliderPackProcessor* owner = nullptr;
    VoiceData<Voice, NV> voices;
};

} // namespace scriptnode
