#include "ui/pools/PoolPreviews.h"

#include "core/pools/PoolCollection.h"
#include "modules/midi/OrvaMidiSequence.h"
#include "sampler/sounds/SampleProperties.h"
#include "ui/waveforms/OrvaAudioThumbnail.h"

namespace orva
{

static constexpr int placeholderHeight = 150;

juce::Image PoolHelpers::makePreviewImage (const std::shared_ptr<const juce::AudioBuffer<float>>& audio, float width)
{
    if (audio == nullptr)
        return getEmptyImage ((int) width, placeholderHeight);

    OrvaAudioThumbnail waveform;
    waveform.setSize ((int) width, 150);
    waveform.setBuffer (audio);
    waveform.loadNow();
    return waveform.createComponentSnapshot (waveform.getLocalBounds());
}

juce::Image PoolHelpers::makePreviewImage (const std::shared_ptr<const MidiFileReference>& midiFile, float width)
{
    if (midiFile == nullptr)
        return getEmptyImage ((int) width, placeholderHeight);

    OrvaMidiSequence sequence;
    sequence.loadFrom (midiFile->getFile());

    juce::Image image (juce::Image::ARGB, juce::jmax (1, (int) width), 200, true);
    juce::Graphics g (image);
    g.setColour (juce::Colours::white);

    if (midiFile->getFile().getNumTracks() > 0)
        for (const auto& note : sequence.getRectangleList (width, 200.0f))
            g.fillRect (note);

    return image;
}

juce::Image PoolHelpers::makePreviewImage (const std::shared_ptr<const juce::ValueTree>& sampleMap, float requestedWidth)
{
    const auto width = (int) requestedWidth;

    if (sampleMap == nullptr || ! sampleMap->isValid() || width < 1)
        return getEmptyImage (width, placeholderHeight);

    juce::Image image (juce::Image::ARGB, width, 128, true);
    juce::Graphics g (image);
    g.setColour (juce::Colour (0x33ffffff));
    g.drawRect (image.getBounds());

    for (const auto& sample : *sampleMap)
    {
        const auto get = [&] (const juce::Identifier& id) { return juce::jlimit (0, 127, (int) sample[id]); };
        const auto lowKey = get (SampleIds::LoKey), highKey = get (SampleIds::HiKey), lowVelocity = get (SampleIds::LoVel), highVelocity = get (SampleIds::HiVel);

        const juce::Rectangle<int> area (lowKey * width / 128, 128 - highVelocity, (highKey - lowKey + 1) * width / 128, (highVelocity - lowVelocity + 1) * 127 / 128);
        g.fillRect (area);
        g.drawRect (area);
    }

    return image;
}

juce::Image PoolHelpers::makePreviewImage (const std::shared_ptr<const juce::Image>& image, float width)
{
    if (image == nullptr)
        return getEmptyImage ((int) width, placeholderHeight);

    if (image->isNull())
        return {};

    const auto ratio = (float) image->getWidth() / (float) image->getHeight();

    if ((float) image->getWidth() > width)
        return image->rescaled (juce::jmax (1, (int) width), juce::jmax (1, (int) (width / ratio)));

    if (image->getHeight() >= 1600)
        return image->getClippedImage ({ 0, 0, image->getWidth(), 2 * image->getWidth() });

    const auto height = juce::jmin (image->getHeight(), 500);
    return image->rescaled (juce::jmax (1, (int) (ratio * (float) height)), height);
}

} // namespace orva
