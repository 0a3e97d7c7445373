#pragma once

#include "core/factory/FactoryType.h"
#include "core/modulation/ModulationChainBuffer.h"
#include "tests/core/TestModules.h"
#include "tests/support/HeadlessInstance.h"
#include "tests/support/RealtimeGuard.h"

namespace orva::test
{

/** A modulator chain of a module with four voices, at 48 kHz with blocks of 512 samples: 6 control values a millisecond. */
struct TestChain
{
    explicit TestChain (Modulation::Mode m = Modulation::GainMode)
        : mode (m), buffer (std::make_unique<ModulatorChain> (&instance, "Chain", 4, m, &owner))
    {
        buffer.prepareToPlay (48000.0, 512);
    }

    template <class Type>
    Type& add (float intensity = 1.0f)
    {
        std::unique_ptr<Type> modulator;

        if constexpr (std::is_constructible_v<Type, MainController*, juce::String, int, Modulation::Mode>)
            modulator = std::make_unique<Type> (&instance, "Modulator", 4, mode);
        else
            modulator = std::make_unique<Type> (&instance, "Modulator", mode);

        auto& result = *modulator;
        result.setIntensity (intensity);
        buffer.getChain().getHandler()->add (std::move (modulator), nullptr);
        return result;
    }

    void sendEvent (const OrvaEvent& event)
    {
        RealtimeGuard guard ("An event in a modulation chain");
        buffer.handleEvent (event);
    }

    void startVoice (int voice, int velocity = 127, int note = 60)
    {
        sendEvent ({ OrvaEvent::Type::NoteOn, note, velocity });
        RealtimeGuard guard ("Starting a voice");
        buffer.startVoice (voice);
    }

    void stopVoice (int voice, int note = 60)
    {
        sendEvent ({ OrvaEvent::Type::NoteOff, note, 0 });
        buffer.stopVoice (voice);
    }

    /** One range of a voice as its user reads it: a value per sample, or per 8 samples. */
    std::vector<float> render (int voice, int start, int num)
    {
        {
            RealtimeGuard guard ("Computing a modulation chain");
            buffer.getChain().beginBlock();
            buffer.calculateMonophonicValues (start, num);
            buffer.calculateVoiceValues (voice, start, num);
        }

        const auto step = buffer.expandVoiceValues ? 1 : 8;
        std::vector<float> values;

        for (int i = start; i < start + num; i += step)
            values.push_back (buffer.getCurrentValues() != nullptr ? buffer.getCurrentValues()[i / step] : buffer.getConstantValue());

        return values;
    }

    /** Many control values of a voice, in blocks. */
    std::vector<float> renderLong (int voice, int numValues)
    {
        std::vector<float> values;

        while (static_cast<int> (values.size()) < numValues)
        {
            const auto num = juce::jmin (64, numValues - static_cast<int> (values.size()));
            const auto block = render (voice, 0, num * 8);
            values.insert (values.end(), block.begin(), block.end());
        }

        return values;
    }

    HeadlessInstance instance;
    TestModule owner { &instance, "Owner" };
    const Modulation::Mode mode;
    ModulationChainBuffer buffer;
};

} // namespace orva::test
