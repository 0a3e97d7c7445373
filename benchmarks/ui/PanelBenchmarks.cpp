// What displays that move add to an open interface while it plays. Everything is drawn, but to memory.

#include "benchmarks/support/OpenWindow.h"
#include "ui/waveforms/AudioDisplayComponent.h"
#include "ui/widgets/VuMeter.h"
#include "ui/widgets/analysers/FFTDisplay.h"

namespace orva::bench
{

/** A second of sound with a cursor. */
struct PlayedWaveform : public AudioDisplayComponent
{
    PlayedWaveform() : AudioDisplayComponent (juce::Colours::black, 1)
    {
        const auto buffer = std::make_shared<juce::AudioBuffer<float>> (2, 44100);

        for (int channel = 0; channel < 2; ++channel)
            for (int i = 0; i < buffer->getNumSamples(); ++i)
                buffer->setSample (channel, i, std::sin ((float) i * 0.05f) * std::sin ((float) i * 0.0007f));

        thumbnail.setBuffer (buffer);
        updateRanges (nullptr);
    }

    void updateRanges (SampleArea*) override        { getSampleArea (PlayArea)->setSampleRange ({ 0, 44100 }); }
    double getSampleRate() const override           { return 44100.0; }
};

static void movingDisplays (benchmark::State& state)
{
    AnalyserRingBuffer buffer;
    buffer.setSize (8192);

    FFTDisplay analyser ([&] { return AudioAnalyserComponent::Input { &buffer, 44100.0 }; });
    VuMeter meters[] { VuMeter (VuMeter::StereoVertical), VuMeter (VuMeter::StereoVertical) };
    PlayedWaveform waveform;

    juce::Component interface;
    interface.setSize (600, 300);
    interface.addAndMakeVisible (analyser);
    interface.addAndMakeVisible (waveform);
    analyser.setBounds (0, 0, 400, 150);
    waveform.setBounds (0, 150, 400, 150);

    for (int i = 0; i < 2; ++i)
    {
        interface.addAndMakeVisible (meters[i]);
        meters[i].setBounds (420 + 40 * i, 0, 20, 300);
    }

    test::OffscreenWindow window (interface);
    juce::Random random (1);
    std::vector<float> block (44100 / 50);
    int frame = 0;

    runWindow (state, window, 0.03, [&]
    {
        for (auto& sample : block)
            sample = random.nextFloat() - 0.5f;

        buffer.write (block.data(), block.data(), (int) block.size());

        // Meters and cursors follow timers with 30 ms.
        if (++frame % 3 != 0)
        {
            for (auto& meter : meters)
                meter.setPeak (random.nextFloat(), random.nextFloat());

            waveform.setPlaybackPosition ((double) (frame % 50) / 50.0);
        }
    });
}
BENCHMARK (movingDisplays)->Iterations (5)->Unit (benchmark::kMillisecond);

} // namespace orva::bench
