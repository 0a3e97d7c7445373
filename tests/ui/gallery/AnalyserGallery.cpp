#include "modules/modulators/LfoModulator.h"
#include "tests/ui/gallery/Gallery.h"
#include "ui/widgets/WaveformComponent.h"
#include "ui/widgets/analysers/FFTDisplay.h"
#include "ui/widgets/analysers/Goniometer.h"
#include "ui/widgets/analysers/Oscilloscope.h"

using namespace orva;

/** Two sines, the higher one on the right only. */
static void fillWithSound (AnalyserRingBuffer& buffer, int size)
{
    std::vector<float> left ((size_t) size), right ((size_t) size);

    for (int i = 0; i < size; ++i)
    {
        left[(size_t) i] = 0.5f * std::sin (juce::MathConstants<float>::twoPi * 440.0f / 44100.0f * (float) i);
        right[(size_t) i] = left[(size_t) i] + 0.2f * std::sin (juce::MathConstants<float>::twoPi * 5000.0f / 44100.0f * (float) i);
    }

    buffer.setSize (size);
    buffer.write (left.data(), right.data(), size);
}

TEST_CASE ("gallery: analysers")
{
    test::Gallery gallery (660, 280);
    AnalyserRingBuffer buffer, longBuffer;
    fillWithSound (buffer, 512);
    fillWithSound (longBuffer, 8192);

    const auto getInput = [&] { return AudioAnalyserComponent::Input { &buffer, 44100.0 }; };
    const auto getLongInput = [&] { return AudioAnalyserComponent::Input { &longBuffer, 44100.0 }; };

    auto& goniometer = gallery.add<Goniometer> (juce::Rectangle (20, 20, 110, 110), getInput);
    auto& oscilloscope = gallery.add<Oscilloscope> (juce::Rectangle (150, 20, 200, 110), getInput);
    auto& spectrum = gallery.add<FFTDisplay> (juce::Rectangle (370, 20, 270, 110), getLongInput);

    for (auto* display : { (AudioAnalyserComponent*) &goniometer, (AudioAnalyserComponent*) &oscilloscope, (AudioAnalyserComponent*) &spectrum })
    {
        display->setColour (AudioAnalyserComponent::backgroundColour, juce::Colour (0xff333333));
        display->setColour (AudioAnalyserComponent::fillColour, juce::Colour (0xff888888));
        display->setColour (AudioAnalyserComponent::lineColour, juce::Colour (0xff444444));

        for (int i = 0; i < 10; ++i)
            display->resized();         // each one is a frame
    }

    LfoModulator lfo (&gallery.instance, "Lfo", Modulation::GainMode);
    lfo.prepareToPlay (44100.0, 512);
    gallery.add<WaveformComponent> (juce::Rectangle (20, 150, 200, 110), &lfo).setUseFlatDesign (true);
    gallery.add<WaveformComponent> (juce::Rectangle (240, 150, 200, 110), &lfo);
    gallery.check ("analysers");
}

TEST_CASE ("analysers draw what is much too loud, or no sound at all")
{
    for (const auto level : { 1.0e4f, 1.0e11f, 1.0e13f, 1.0e38f, std::numeric_limits<float>::infinity(), std::numeric_limits<float>::quiet_NaN() })
    {
        std::vector<float> samples (512);
        AnalyserRingBuffer buffer;

        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = level * std::sin (static_cast<float> (i));

        buffer.setSize (512);
        buffer.write (samples.data(), samples.data(), 512);

        const auto draw = [] (AudioAnalyserComponent&& display)
        {
            display.setSize (110, 110);
            display.createComponentSnapshot (display.getLocalBounds());
        };

        const auto getInput = [&] { return AudioAnalyserComponent::Input { &buffer, 44100.0 }; };
        draw (Goniometer (getInput));
        draw (Oscilloscope (getInput));
        draw (FFTDisplay (getInput));
    }
}

TEST_CASE ("a spectrum has its peak where the sound is, and rests with it")
{
    AnalyserRingBuffer buffer;
    fillWithSound (buffer, 8192);
    FFTDisplay display ([&] { return AudioAnalyserComponent::Input { &buffer, 44100.0 }; });
    display.setColour (AudioAnalyserComponent::fillColour, juce::Colours::white);
    display.setColour (AudioAnalyserComponent::lineColour, juce::Colour());
    display.setFrequencyToX ([] (float hertz) { return hertz * 0.01f; });       // 100 Hz a pixel
    display.setSize (220, 100);

    const auto getHeightAt = [&] (int x)
    {
        const auto picture = display.createComponentSnapshot (display.getLocalBounds());
        int height = 0;

        while (height < 100 && picture.getPixelAt (x, 99 - height).getAlpha() > 0x7f)
            ++height;

        return height;
    };

    for (int i = 0; i < 20; ++i)
        display.resized();

    CHECK (getHeightAt (50) > getHeightAt (30) + 15);
    CHECK (getHeightAt (50) > getHeightAt (70) + 15);

    buffer.clear();

    for (int i = 0; i < 60; ++i)
        display.resized();

    CHECK (getHeightAt (50) == 0);
}
