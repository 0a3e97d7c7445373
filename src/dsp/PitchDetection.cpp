#include "dsp/PitchDetection.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace orva
{

namespace
{
    constexpr int maxPitchLevels = 6, numComparedPeaks = 3;
    constexpr double maxPitchFrequency = 3000.0, peakThreshold = 0.75;

    /** The positions of the highest points of the half-waves above the threshold, at least some samples apart. */
    std::vector<int> findPeaks (const std::vector<double>& samples, double sign, double mean, double threshold, int minDistance)
    {
        std::vector<int> peaks;
        auto isSearching = false;
        const auto get = [&] (size_t i) { return sign * (samples[i] - mean); };

        for (size_t i = 2; i < samples.size(); ++i)
        {
            if (get (i - 1) <= 0.0 && get (i) > 0.0)
                isSearching = true;
            else if (get (i) < 0.0)
                isSearching = false;

            const auto position = static_cast<int> (i) - 1;

            if (isSearching && get (i - 1) >= threshold && get (i - 1) > get (i - 2) && get (i) <= get (i - 1)
                && (peaks.empty() || position > peaks.back() + minDistance))
            {
                peaks.push_back (position);
                isSearching = false;
            }
        }

        return peaks;
    }

    /** The most frequent distance between neighbouring peaks, where a tolerance counts as equal. 0 without any. */
    double findCommonDistance (std::vector<int> distances, int tolerance)
    {
        struct Candidate
        {
            std::vector<int>::const_iterator first, last;
            auto count() const    { return last - first; }
        };

        std::sort (distances.begin(), distances.end());
        std::vector<Candidate> candidates;

        for (auto next = distances.cbegin(); next != distances.cend(); next = std::upper_bound (next, distances.cend(), *next))
            candidates.push_back ({ std::lower_bound (distances.cbegin(), distances.cend(), *next - tolerance),
                                    std::upper_bound (distances.cbegin(), distances.cend(), *next + tolerance) });

        if (candidates.empty())
            return 0.0;

        // Multiples of the period occur nearly as often: the shortest one counts.
        const auto largest = std::max_element (candidates.begin(), candidates.end(), [] (auto& a, auto& b) { return a.count() < b.count(); })->count();
        const auto best = std::find_if (candidates.begin(), candidates.end(), [=] (auto& c) { return 10 * c.count() >= 9 * largest; });
        return std::accumulate (best->first, best->last, 0.0) / static_cast<double> (best->count());
    }

    void halveResolution (std::vector<double>& samples)
    {
        for (size_t i = 0; i < samples.size() / 2; ++i)
            samples[i] = 0.5 * (samples[2 * i] + samples[2 * i + 1]);

        samples.resize (samples.size() / 2);
    }

    double detectPitchOfStretch (std::vector<double> samples, double sampleRate)
    {
        const auto mean = std::accumulate (samples.begin(), samples.end(), 0.0) / static_cast<double> (samples.size());
        const auto [lowest, highest] = std::minmax_element (samples.begin(), samples.end());
        const auto threshold = peakThreshold * std::max (*highest - mean, mean - *lowest);
        auto previousDistance = 0.0;

        for (int level = 0; level < maxPitchLevels && samples.size() > 2; ++level)
        {
            const auto minDistance = static_cast<int> (sampleRate / std::ldexp (maxPitchFrequency, level));
            std::vector<int> distances;

            for (const auto sign : { 1.0, -1.0 })
            {
                const auto peaks = findPeaks (samples, sign, mean, threshold, minDistance);

                for (size_t i = 0; i < peaks.size(); ++i)
                    for (size_t j = i + 1; j < std::min (peaks.size(), i + 1 + numComparedPeaks); ++j)
                        distances.push_back (peaks[j] - peaks[i]);
            }

            const auto distance = findCommonDistance (std::move (distances), minDistance);

            if (distance <= 0.0)
                return 0.0;

            if (previousDistance > 0.0 && std::abs (2.0 * distance - previousDistance) <= 2.0 * minDistance)
                return sampleRate / std::ldexp (previousDistance, level - 1);

            previousDistance = distance;
            halveResolution (samples);
        }

        return 0.0;
    }
}

/** Each stretch of the sound is asked for itself, since its attack is louder and less clear than the rest. */
double detectPitch (std::span<const double> samples, double sampleRate)
{
    const auto length = std::min (samples.size(), static_cast<size_t> (0.2 * sampleRate));
    std::vector<double> found;

    for (auto rest = samples; length > 0 && rest.size() >= length && found.size() < 9; rest = rest.subspan (length))
    {
        const auto stretch = rest.first (length);

        if (const auto frequency = detectPitchOfStretch ({ stretch.begin(), stretch.end() }, sampleRate); frequency > 0.0)
            found.push_back (frequency);
    }

    const auto countSupporters = [&] (double frequency)
    {
        return std::count_if (found.begin(), found.end(), [=] (double other) { return std::abs (other / frequency - 1.0) < 0.03; });
    };

    const auto best = std::max_element (found.begin(), found.end(), [&] (double a, double b) { return countSupporters (a) < countSupporters (b); });
    return best != found.end() ? *best : 0.0;
}

} // namespace orva
