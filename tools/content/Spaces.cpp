#include "Spaces.h"

#include <algorithm>
#include <array>
#include <complex>

namespace
{

using Point = std::array<double, 3>;        // metres: from left to right, from front to back, upwards
using Stereo = std::array<Signal, 2>;

Stereo silence (double seconds)
{
    const Signal channel ((size_t) (seconds * contentSampleRate));
    return { channel, channel };
}

/** Adds a sample between two others. */
void addAt (Signal& signal, double position, double value)
{
    const auto index = (size_t) position;
    const auto fraction = position - (double) index;

    if (index + 1 < signal.size())
    {
        signal[index] += (float) (value * (1.0 - fraction));
        signal[index + 1] += (float) (value * fraction);
    }
}

//==============================================================================
struct Room
{
    const char* name;
    Point size, speaker, listener;
    double decay;               // seconds until the middle has faded by 60 dB
    double reflection;          // what a wall gives back
    double wallCutOff;          // Hz, above which it gives back less
    double tailLevel;
    std::array<double, 5> decayOfBands;     // in parts of `decay`, from the lows to the highs
};

constexpr double speedOfSound = 343.0;
constexpr int highestOrder = 5;

/** The walls as mirrors: each picture of the loudspeaker sends one echo to two microphones that look to the left and to the right. Each
    wall on its way takes some of the highs. */
Stereo renderEarlyReflections (const Room& room)
{
    std::array<Stereo, highestOrder + 1> echoes;        // by the number of walls
    echoes.fill (silence (0.12));

    const auto mirror = [] (double place, double length, int count) { return count % 2 == 0 ? count * length + place : (count + 1) * length - place; };
    const auto distanceOf = [] (double x, double y, double z) { return std::sqrt (x * x + y * y + z * z); };
    const auto direct = distanceOf (room.speaker[0] - room.listener[0], room.speaker[1] - room.listener[1], room.speaker[2] - room.listener[2]);

    for (int i = -highestOrder; i <= highestOrder; ++i)
        for (int j = -highestOrder; j <= highestOrder; ++j)
            for (int k = -highestOrder; k <= highestOrder; ++k)
            {
                const auto order = std::abs (i) + std::abs (j) + std::abs (k);

                if (order == 0 || order > highestOrder)
                    continue;       // the direct sound is that of the instrument itself

                for (int side = 0; side < 2; ++side)
                {
                    const auto sign = side == 0 ? -1.0 : 1.0;
                    const auto x = mirror (room.speaker[0], room.size[0], i) - room.listener[0] - 0.15 * sign;
                    const auto y = mirror (room.speaker[1], room.size[1], j) - room.listener[1];
                    const auto z = mirror (room.speaker[2], room.size[2], k) - room.listener[2];
                    const auto distance = distanceOf (x, y, z);
                    const auto towards = (0.82 * sign * x - 0.57 * y) / distance;       // 55 degrees off the middle
                    const auto level = (0.6 + 0.4 * towards) * std::pow (room.reflection, order) * direct / distance;
                    addAt (echoes[(size_t) order][(size_t) side], std::max (0.0, distance - direct) / speedOfSound * contentSampleRate, level);
                }
            }

    // From the last order inwards, so that each echo passes as many walls as it has met.
    Stereo sum = silence (0.12);

    for (size_t order = highestOrder; order > 0; --order)
        for (size_t side = 0; side < 2; ++side)
        {
            auto wall = Biquad::lowPass (room.wallCutOff, 0.5, contentSampleRate);

            for (size_t i = 0; i < sum[side].size(); ++i)
                sum[side][i] = (float) wall.process (sum[side][i] + echoes[order][side][i]);
        }

    return sum;
}

/** The late part of a room's sound, where echoes can't be told apart any more: noise in five bands, each with a decay of its own. The lows
    are alike on both sides. */
Stereo renderTail (const Room& room, double fadeInSeconds)
{
    constexpr std::array<double, 6> borders { 40.0, 250.0, 1000.0, 3500.0, 8000.0, 20000.0 };
    auto tail = silence (room.decay * 1.15);

    for (size_t band = 0; band < room.decayOfBands.size(); ++band)
        for (uint32_t side = 0; side < 2; ++side)
        {
            Noise common ((uint32_t) band * 5 + 77), own ((uint32_t) band * 5 + 1234 + side);
            const auto commonPart = band == 0 ? 0.8 : 0.0;
            std::array<Biquad, 4> filters { Biquad::highPass (borders[band], 0.54, contentSampleRate), Biquad::highPass (borders[band], 1.31, contentSampleRate),
                                            Biquad::lowPass (borders[band + 1], 0.54, contentSampleRate), Biquad::lowPass (borders[band + 1], 1.31, contentSampleRate) };
            auto level = room.tailLevel;
            const auto decay = std::pow (10.0, -3.0 / (room.decay * room.decayOfBands[band] * contentSampleRate));

            for (size_t i = 0; i < tail[side].size(); ++i, level *= decay)
            {
                auto value = commonPart * common.next() + (1.0 - commonPart) * own.next();

                for (auto& filter : filters)
                    value = filter.process (value);

                const auto fade = std::min (1.0, (double) i / (std::max (0.002, fadeInSeconds) * contentSampleRate));
                tail[side][i] += (float) (level * fade * fade * value);
            }
        }

    return tail;
}

Impulse renderRoom (const Room& room)
{
    const auto hasWalls = room.size[0] > 0.0;
    auto sum = renderTail (room, (room.size[0] + room.size[1]) / speedOfSound);
    const auto early = hasWalls ? renderEarlyReflections (room) : silence (0.0);

    for (size_t side = 0; side < 2; ++side)
    {
        auto floor = Biquad::highPass (110.0, 0.7, contentSampleRate);      // lows would only blur the left hand

        for (size_t i = 0; i < sum[side].size(); ++i)
            sum[side][i] = (float) floor.process (sum[side][i] + (i < early[side].size() ? early[side][i] : 0.0f));
    }

    return { room.name, { sum[0], sum[1] } };
}

//==============================================================================
struct Cabinet
{
    const char* name;
    double lowest, highest;             // Hz
    double boxTone, coneTone;           // Hz, where box and cone help
    double coneGain;                    // dB
    double roughness;                   // dB, of the cone's own modes
    uint32_t seed;
};

/** A cone in a box, heard by a microphone on each side. */
Impulse renderCabinet (const Cabinet& cabinet)
{
    Impulse result { cabinet.name, {} };

    for (uint32_t side = 0; side < 2; ++side)
    {
        Signal signal ((size_t) (0.06 * contentSampleRate));
        signal[0] = 1.0f;
        addAt (signal, (0.0011 + 0.0002 * side) * contentSampleRate, 0.22);       // the edge of the box
        addAt (signal, (0.0037 + 0.0004 * side) * contentSampleRate, -0.16);      // the floor

        std::vector<Biquad> filters { Biquad::highPass (cabinet.lowest, 1.0, contentSampleRate), Biquad::bell (cabinet.boxTone, 1.2, 3.0, contentSampleRate),
                                      Biquad::bell (430.0, 0.8, -2.5, contentSampleRate), Biquad::bell (cabinet.coneTone, 1.1, cabinet.coneGain, contentSampleRate),
                                      Biquad::lowPass (cabinet.highest, 0.9, contentSampleRate), Biquad::lowPass (cabinet.highest * 1.15, 0.6, contentSampleRate) };
        Noise modes (cabinet.seed), ownModes (cabinet.seed + 1 + side);

        for (double frequency = 700.0; frequency < cabinet.highest; frequency *= 1.27)
            filters.push_back (Biquad::bell (frequency * (1.0 + 0.08 * modes.next()), 5.0, cabinet.roughness * (0.85 * modes.next() + 0.15 * ownModes.next()), contentSampleRate));

        for (auto& x : signal)
        {
            auto value = (double) x;

            for (auto& filter : filters)
                value = filter.process (value);

            x = (float) value;
        }

        const auto fade = signal.size() / 2;

        for (size_t i = 0; i < fade; ++i)
            signal[signal.size() - 1 - i] *= (float) i / (float) fade;

        result.channels.push_back (std::move (signal));
    }

    return result;
}

//==============================================================================
/** The mean power of both sides where an electric piano has most of its sound. */
double powerOf (const Impulse& impulse)
{
    auto sum = 0.0;
    int count = 0;

    for (double frequency = 110.0; frequency < 900.0; frequency *= 1.05)
        for (const auto& channel : impulse.channels)
        {
            const auto turn = std::polar (1.0, -2.0 * M_PI * frequency / contentSampleRate);
            std::complex<double> phase = 1.0, value;

            for (auto x : channel)
            {
                value += phase * (double) x;
                phase *= turn;
            }

            sum += std::norm (value);
            ++count;
        }

    return sum / count;
}

} // namespace

std::vector<Impulse> renderSpaces()
{
    std::vector<Impulse> impulses
    {
        renderCabinet ({ "Suitcase Speaker", 62.0, 6200.0, 115.0, 2600.0, 3.5, 2.5, 5 }),
        renderCabinet ({ "Combo Speaker", 95.0, 4300.0, 150.0, 1900.0, 6.0, 4.0, 9 }),

        renderRoom ({ "Studio", { 6.4, 5.1, 2.9 }, { 2.2, 1.1, 0.8 }, { 3.5, 3.6, 1.5 }, 0.45, 0.72, 6500.0, 0.05, { 1.1, 1.0, 0.85, 0.6, 0.4 } }),
        renderRoom ({ "Club", { 13.0, 9.5, 4.1 }, { 4.6, 1.7, 1.0 }, { 7.2, 5.8, 1.5 }, 1.0, 0.76, 5200.0, 0.045, { 1.15, 1.0, 0.8, 0.5, 0.3 } }),
        renderRoom ({ "Hall", { 27.0, 38.0, 14.0 }, { 11.0, 5.0, 2.0 }, { 14.6, 15.0, 2.6 }, 2.6, 0.82, 5600.0, 0.04, { 1.15, 1.0, 0.75, 0.42, 0.22 } }),
        renderRoom ({ "Plate", {}, {}, {}, 1.9, 0.0, 0.0, 0.05, { 0.8, 1.0, 1.0, 0.75, 0.5 } })
    };

    for (auto& impulse : impulses)
    {
        const auto gain = (float) (impulseGain / std::sqrt (powerOf (impulse)));

        for (auto& channel : impulse.channels)
            for (auto& x : channel)
                x *= gain;

        trimTail (impulse.channels, contentSampleRate);
    }

    return impulses;
}
