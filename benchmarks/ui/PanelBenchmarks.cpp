// The time that moving displays add to an open interface while it plays. Everything is drawn, but to memory.

#include "benchmarks/support/OpenWindow.h"
#include "scripting/graphics/PostActions.h"
#include "ui/waveforms/AudioDisplayComponent.h"
#include "ui/widgets/BorderPanel.h"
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

/** Something small that moves in front of a panel with shadows, a mask and a blur, on a fine screen. The layers may begin with what lies
    behind the panel. */
static void cornerOfLayeredPanel (benchmark::State& state, bool isOverBackground)
{
    juce::Path circle;
    circle.addEllipse (100.0f, 50.0f, 600.0f, 400.0f);

    const DrawActions::PostAction effects[] { PostActions::DropShadow { juce::Colours::black, 20 }, PostActions::BoxBlur { 10 }, PostActions::Mask { circle, false } };
    DrawActions::Handler drawing;

    for (const auto& effect : effects)
    {
        drawing.beginLayer (isOverBackground);
        drawing.record ([] (juce::Graphics& g) { g.setColour (juce::Colours::red); g.fillRect (80, 40, 500, 400); });
        drawing.addPostAction (effect);
        drawing.endLayer();
    }

    drawing.flush();
    juce::Component interface;
    BorderPanel panel (&drawing);
    panel.setUsesPaintRoutine (true);
    interface.setSize (920, 560);
    interface.addAndMakeVisible (panel);
    panel.setBounds (interface.getLocalBounds());

    juce::Image screen (juce::Image::ARGB, 1840, 1120, true);

    const auto paint = [&] (juce::Rectangle<int> area)
    {
        juce::Graphics g (screen);
        g.reduceClipRegion (area);
        g.addTransform (juce::AffineTransform::scale (2.0f));
        interface.paintEntireComponent (g, true);
    };

    paint (screen.getBounds());

    for (auto _ : state)
        paint ({ 300, 300, 100, 100 });

    atMost (state, cpuTime, isOverBackground ? 20.0e-3 : 1.0e-3);
}
BENCHMARK_CAPTURE (cornerOfLayeredPanel, alone, false)->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (cornerOfLayeredPanel, over its background, true)->Unit (benchmark::kMillisecond);

} // namespace orva::bench
