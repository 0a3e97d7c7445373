#pragma once

#include "nodes/algorithm/ModValue.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace orva
{
class JavascriptSynthesiser;
}

namespace scriptnode::core
{

/** Sends what modulates the voices of the synthesiser that the graph plays in. Always has a state for each voice. */
class orva_mod : public OrvaDspBase
{
public:
    static constexpr bool isPolyphonic = true;
    static constexpr bool isModulationSource = true;

    /** 0 for the pitch, 1 and 2 for the extra chains. */
    void setIndex (double index);

    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    int getExtraHeight() const override                        { return 30; }

    void prepare (const PrepareSpecs&);
    void reset() noexcept;
    void forgetInput() noexcept {}
    void process (ProcessData&) noexcept;
    bool checkModulationValue (double& value) noexcept;

private:
    struct Voice
    {
        ModValue value;
        double position = 0.0;          // in the synthesiser's block
        unsigned rangeNumber = 0;
    };

    bool isRenderingVoice() const noexcept;

    JavascriptSynthesiser* synth = nullptr;
    ModulationSourceNode* source = nullptr;
    const VoiceIndex* voiceIndex = nullptr;
    int chain = 1;
    double samplesOfSynth = 1.0;        // for each sample of the graph
    VoiceData<Voice, numPolyVoices> voices;
};

} // namespace scriptnode::core
