#include "tests/units/Table.h"

#include <cmath>
#include <doctest/doctest.h>

namespace orva::units
{

namespace
{
    struct Number
    {
        bool operator== (double heard) const    { return std::abs (heard - value) <= unit.absolute + unit.part * std::abs (value); }

        friend std::ostream& operator<< (std::ostream& stream, const Number& e)    { return stream << e.value << " " << e.unit.name; }

        double value;
        Unit unit;
    };

    /** Something else was heard before, and has died away. */
    void turn (Player& player, const Row& row, double value, double expected)
    {
        const auto hum = [] (int i) { return 0.1f * std::sin (0.03f * static_cast<float> (i)); };

        player.on();
        player.play (100.0, hum);
        player.set (row.setting, value);
        player.play (100.0, hum);
        player.send (juce::MidiMessage::allSoundOff (1));
        player.play (row.unit.name == milliseconds.name ? 500.0 + 1.2 * expected : 500.0);
    }
}

//==============================================================================
std::vector<float> Player::play (double milliseconds, const Signal& input)
{
    const auto numSamples = juce::jmax (1, juce::roundToInt (milliseconds * 0.001 * rate / 8.0)) * 8;
    std::vector<float> heard;
    heard.reserve (static_cast<size_t> (numSamples));
    juce::AudioBuffer<float> block;

    for (int start = 0; start < numSamples; start += blockSize)
    {
        block.setSize (2, juce::jmin (blockSize, numSamples - start), false, false, true);

        for (int i = 0; i < block.getNumSamples(); ++i)
            for (int c = 0; c < 2; ++c)
                block.setSample (c, i, input (start + i));

        const juce::ScopedNoDenormals noDenormals;
        process (block);
        const auto* samples = block.getReadPointer (measuredChannel);
        heard.insert (heard.end(), samples, samples + block.getNumSamples());
    }

    return heard;
}

void hear (const std::vector<Row>& rows, const juce::String& place, const MakePlayer& makePlayer)
{
    const auto chosen = juce::SystemStats::getEnvironmentVariable ("ORVA_UNITS", {});

    for (const auto& row : rows)
    {
        const auto name = row.type + "." + row.setting;

        if (! name.contains (chosen) || row.notIn.contains (place))
            continue;

        for (const auto value : row.values)
            for (const auto rate : { 44100.0, 96000.0 })
                for (const auto blockSize : { 64, 512 })
                    for (const auto isTurned : { false, true })
                    {
                        const auto player = makePlayer (row.type, rate, blockSize);

                        for (const auto& [setting, other] : row.others)
                            player->set (setting, other);

                        const auto expected = row.expected (value, *player);

                        if (isTurned)
                            turn (*player, row, value, expected);
                        else
                            player->set (row.setting, value);

                        INFO (name, " = ", value, ", ", place, juce::String (isTurned ? ", turned, " : ", "), rate, " Hz in blocks of ", blockSize);
                        CHECK (Number { expected, row.unit } == row.measure (*player, expected));
                    }
    }
}

} // namespace orva::units
