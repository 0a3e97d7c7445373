#include "ui/widgets/analysers/Goniometer.h"

namespace orva
{

juce::Rectangle<int> Goniometer::getSquare() const
{
    const auto size = juce::jmin (getWidth(), getHeight());
    return getLocalBounds().withSizeKeepingCentre (size, size);
}

bool Goniometer::update (const juce::AudioBuffer<float>& stereo, double)
{
    const auto getRoot = [] (float value) { return std::copysign (std::sqrt (std::abs (value)), value); };
    const auto isStill = [this] { return std::all_of (frames.begin(), frames.end(), [this] (const Frame& f) { return f == frames[newest]; }); };

    const auto wasStill = isStill();
    newest = (newest + 1) % numFrames;

    for (size_t i = 0; i < numDots; ++i)
    {
        const auto sample = (int) i * (stereo.getNumSamples() / (int) numDots);
        const auto left = 0.5f - 0.5f * getRoot (stereo.getSample (0, sample)), right = 0.5f + 0.5f * getRoot (stereo.getSample (1, sample));
        frames[newest][i] = { (left + right) * 0.5f, (left + 1.0f - right) * 0.5f };
    }

    return ! (wasStill && isStill());
}

void Goniometer::draw (juce::Graphics& g)
{
    static constexpr juce::uint8 alphas[numFrames] { 0xff, 0x7f, 0x4c, 0x33, 0x19, 0x0c };

    const auto square = getSquare().toFloat();
    g.setColour (findColour (lineColour));
    g.drawLine ({ square.getTopLeft(), square.getBottomRight() }, 1.0f);
    g.drawLine ({ square.getBottomLeft(), square.getTopRight() }, 1.0f);

    for (size_t age = numFrames; age-- > 0;)
    {
        juce::RectangleList<float> dots;

        for (const auto& dot : frames[(newest + numFrames - age) % numFrames])
            dots.addWithoutMerging ({ square.getX() + dot.x * square.getWidth(), square.getY() + dot.y * square.getHeight(), 2.0f, 2.0f });

        g.setColour (findColour (fillColour).withAlpha (alphas[age]));
        g.fillRectList (dots);
    }
}

} // namespace orva
