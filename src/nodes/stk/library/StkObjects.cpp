#include "nodes/stk/library/StkObject.h"
#include "dsp/RateFactor.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <random>
#include <vector>

#include <stk/Chorus.h>
#include <stk/DelayA.h>
#include <stk/DelayL.h>
#include <stk/FormSwep.h>
#include <stk/Guitar.h>
#include <stk/JCRev.h>
#include <stk/PRCRev.h>
#include <stk/Plucked.h>

/*  STK has one sample rate and one list of objects for the whole process, and neither has a lock. So objects are made and deleted one at a
    time, under a rate that is switched for that moment. What STK would compute from its rate later is computed here, from the object's
    own. Values that STK would refuse never reach it, since it writes its warnings into one text for all threads. */
namespace scriptnode::stk
{

namespace
{
    std::mutex libraryMutex;

    struct ScopedSampleRate
    {
        explicit ScopedSampleRate (double rate)    { ::stk::Stk::setSampleRate (rate); }
        ~ScopedSampleRate()                        { ::stk::Stk::setSampleRate (previous); }

        const double previous = ::stk::Stk::sampleRate();
    };

    /** STK begins the random numbers of the whole process anew when it makes a guitar. While this lives, that concerns others. */
    struct ScopedRandomNumbers
    {
        ~ScopedRandomNumbers()    { setstate (previous); }

        std::array<char, 128> numbers {};
        char* const previous = initstate (1, numbers.data(), numbers.size());
    };

    //==============================================================================
    template <typename Line>
    struct Delay : Line
    {
        /** 10 ms, also where 4095 samples are shorter. */
        Delay()    { this->setMaximumDelay (static_cast<unsigned long> (::stk::Stk::sampleRate() * 0.01) + 1); }

        /** In milliseconds. */
        void setParameter (int, double value, double sampleRate)
        {
            this->setDelay (std::clamp (value * 0.001 * sampleRate, 0.5, static_cast<double> (this->getMaximumDelay())));
        }

        void process (float* const* channels, int, int numSamples)
        {
            for (int i = 0; i < numSamples; ++i)
                channels[0][i] = static_cast<float> (this->tick (channels[0][i]));
        }
    };

    /** Both channels go through the same object, one after the other. */
    template <typename Effect>
    void processStereo (Effect& effect, float* const* channels, int numChannels, int numSamples)
    {
        for (int i = 0; i < numSamples; ++i)
            for (int c = 0; c < std::min (2, numChannels); ++c)
                channels[c][i] = static_cast<float> (effect.tickChannel (channels[c][i], static_cast<unsigned int> (c)));
    }

    template <typename Type>
    struct Reverb : Type
    {
        explicit Reverb (int hostFactor)
        {
            // The filters in the lines take as much of high tones at any rate; at 44.1 and 48 kHz their pole is 0.2
            if constexpr (requires { this->combFilters_; })
                for (auto& filter : this->combFilters_)
                {
                    const auto x = 1.0 + 1.6 / (hostFactor * hostFactor);
                    filter.setPole (x - std::sqrt (x * x - 1.0));
                }
        }

        /** The time in which it decays by 60 dB. 0, with which each node begins, is a second. */
        void setParameter (int, double value, double sampleRate)
        {
            const auto seconds = value > 0.0 ? value : 1.0;

            for (size_t i = 0; i < std::size (this->combCoefficient_); ++i)
                this->combCoefficient_[i] = std::pow (10.0, -3.0 * static_cast<double> (this->combDelays_[i].getDelay()) / (seconds * sampleRate));
        }

        void clear()
        {
            Type::clear();

            if constexpr (requires { this->combFilters_; })
                for (auto& filter : this->combFilters_)
                    filter.clear();
        }

        double tickChannel (double input, unsigned int channel)    { return this->tick (input, channel); }
        void process (float* const* channels, int numChannels, int numSamples)    { processStereo (*this, channels, numChannels, numSamples); }
    };

    struct Chorus : ::stk::Chorus
    {
        explicit Chorus (int hostFactor) : ::stk::Chorus (6000.0 * hostFactor)
        {
            for (auto& sine : mods_)
                sine.ignoreSampleRateChange();
        }

        void setParameter (int index, double value, double sampleRate)
        {
            if (index == 0 && value >= 0.0 && value <= 1.0)
                modDepth_ = value;

            // A sine finds its place in the table by subtracting the table's length, which would take for ever from a huge number
            if (index == 1)
                for (size_t i = 0; i < 2; ++i)
                    mods_[i].setRate (static_cast<double> (TABLE_SIZE) * std::clamp (value / sampleRate, -0.5, 0.5) * (i == 0 ? 1.0 : 1.1111));
        }

        double tickChannel (double input, unsigned int channel)    { return tick (input, channel); }
        void process (float* const* channels, int numChannels, int numSamples)    { processStereo (*this, channels, numChannels, numSamples); }
    };

    struct FormSwep : ::stk::FormSwep
    {
        explicit FormSwep (int factor) : hostFactor (factor) {}

        /** The frequency, and the radius of the poles at 44.1 and 48 kHz. */
        void setParameter (int index, double value, double sampleRate)
        {
            (index == 0 ? frequency_ : radius_) = value;

            const auto radius = std::pow (std::clamp (radius_, 0.0, 0.9999), 1.0 / hostFactor);     // from 1 on it would grow for ever
            const auto square = 1.0 + radius * radius, cosine = 2.0 * radius * std::cos (::stk::TWO_PI * frequency_ / sampleRate);
            level = 0.25 * (square + cosine);
            step = std::sqrt ((square - cosine) / (square + cosine));
            inputGain = 0.5 * (2.0 - square) / (level * step);
        }

        void clear()    { band = low = 0.0; }

        /** The same filter as STK's, in a form that doesn't bang when its frequency jumps. */
        double tickChannel (double input, unsigned int)
        {
            const auto output = level * (band + step * (inputGain * input - low));
            band = 2.0 * output - band;
            low += 2.0 * step * output;
            return output;
        }

        void process (float* const* channels, int numChannels, int numSamples)    { processStereo (*this, channels, numChannels, numSamples); }

        const int hostFactor;
        double level = 0.0, step = 0.0, inputGain = 0.0, band = 0.0, low = 0.0;
    };

    //==============================================================================
    /** Opens what a delay line keeps to itself. */
    struct LineMembers : ::stk::DelayA
    {
        static constexpr auto coefficient = &LineMembers::coeff_;
    };

    /** Gives the line of a string the length at which one period goes round, and returns it. 0 for a frequency that doesn't fit: then the
        line stays as it is. */
    double tuneString (::stk::DelayA& line, double frequency, double sampleRate, int hostFactor)
    {
        // The filter behind the line takes half a sample, or more, and the way back into it a whole one
        const auto length = frequency > 0.0 ? sampleRate / frequency - 0.5 * hostFactor - 1.0 : 0.0;

        if (length < 0.5 || length > static_cast<double> (line.getMaximumDelay()))
            return 0.0;

        // The last sample of the line is an allpass that takes what is left. STK's own one does so for low notes only.
        const auto whole = std::floor (length + 0.5), rest = 1.0 + length - whole, angle = ::stk::PI * frequency / sampleRate;
        line.setDelay (whole);
        line.*LineMembers::coefficient = std::clamp (std::sin ((1.0 - rest) * angle) / std::sin ((1.0 + rest) * angle), -0.6, 0.6);
        return length;
    }

    /** The filter in a string: the mean of two samples, which are as far apart as at 44.1 and 48 kHz. */
    void setLoopFilter (::stk::Fir& filter, int hostFactor)
    {
        std::vector<double> taps (static_cast<size_t> (hostFactor) + 1);
        taps.front() = taps.back() = 0.5;
        filter.setCoefficients (taps);
    }

    /** In oversampled graphs that filter takes less of each period. This is what it would have taken elsewhere: high notes end there, too. */
    double getLoss (double frequency, double sampleRate, int hostFactor)
    {
        const auto angle = ::stk::PI * frequency / sampleRate;
        return std::clamp (std::cos (angle * orva::getRateFactor (sampleRate)) / std::cos (angle * hostFactor), 0.0, 1.0);
    }

    struct Plucked : ::stk::Plucked
    {
        explicit Plucked (int factor) : hostFactor (factor)    { setLoopFilter (loopFilter, factor); }

        void setParameter (int index, double value, double sampleRate)
        {
            if (index == 1)
                release = std::clamp (value, 0.0, 1.0);
            else if (tuneString (delayLine_, value, sampleRate, hostFactor) > 0.0)
                loopGain_ = std::min (0.99999, 0.995 + value * 0.000005) * getLoss (value, sampleRate, hostFactor);
        }

        void startNote (double frequency, double amplitude, double sampleRate)
        {
            setParameter (0, frequency, sampleRate);

            // STK's own noise takes a lock
            amplitude = std::min (amplitude, 1.0);
            pickFilter_.setPole (0.999 - amplitude * 0.15);
            pickFilter_.setGain (amplitude * 0.5);

            const auto length = static_cast<unsigned long> (delayLine_.getDelay()) + 1;
            auto sum = 0.0;

            for (unsigned long i = 0; i < length; ++i)
            {
                if (i % static_cast<unsigned long> (hostFactor) == 0)
                    pickFilter_.tick (std::uniform_real_distribution (-1.0, 1.0) (noise));

                const auto sample = 0.6 * delayLine_.lastOut() + pickFilter_.lastOut();
                delayLine_.tick (sample);
                sum += sample;
            }

            // High notes would keep an offset
            for (unsigned long i = 0; i < length; ++i)
                delayLine_.tapIn (delayLine_.tapOut (i) - sum / static_cast<double> (length), i);
        }

        /** Never swings longer than it would have done with the key down: low notes would hang for minutes. */
        void endNote()    { loopGain_ = std::min (loopGain_, 1.0 - release); }

        void process (float* const* channels, int, int numSamples)
        {
            for (int i = 0; i < numSamples; ++i)
                channels[0][i] = static_cast<float> (channels[0][i] + 3.0 * delayLine_.tick (loopFilter.tick (delayLine_.lastOut() * loopGain_)));
        }

        void clear()
        {
            ::stk::Plucked::clear();
            loopFilter.clear();
        }

        const int hostFactor;
        ::stk::Fir loopFilter;
        double release = 0.0;
        std::minstd_rand noise;
    };

    /** Opens what a string keeps to itself. */
    struct StringMembers : ::stk::Twang
    {
        static constexpr auto filter = &StringMembers::loopFilter_;
        static constexpr auto line = &StringMembers::delayLine_;
        static constexpr auto comb = &StringMembers::combDelay_;
        static constexpr auto frequency = &StringMembers::frequency_;
        static constexpr auto loopGain = &StringMembers::loopGain_;
        static constexpr auto position = &StringMembers::pluckPosition_;
    };

    struct Guitar : ::stk::Guitar
    {
        /** One string of six: the others would be silent, but take their memory. It is plucked with the same noise each time; STK would draw
            another one. */
        explicit Guitar (int factor) : ::stk::Guitar (1), hostFactor (factor)
        {
            couplingGain_ /= 6.0;       // the bridge goes on moving the weight of all
            strings_[0].setLowestFrequency (20.0);
            setLoopFilter (strings_[0].*StringMembers::filter, hostFactor);

            const auto numSamples = excitation_.frames(), numFading = numSamples / 5;
            std::minstd_rand noise;
            auto sample = 0.0, sum = 0.0;

            for (unsigned int i = 0; i < numSamples; ++i)
            {
                const auto distance = std::min (i, numSamples - 1 - i);
                const auto level = distance < numFading ? 0.5 - 0.5 * std::cos (distance * ::stk::PI / (numFading - 1)) : 1.0;
                sample = 0.9 * sample + 0.1 * level * std::uniform_real_distribution (-1.0, 1.0) (noise);
                excitation_[i] = sample;
                sum += sample;
            }

            const auto pluck = excitation_;
            excitation_.resize (numSamples * static_cast<size_t> (hostFactor), 1);

            for (unsigned int i = 0; i < excitation_.frames(); ++i)
                excitation_[i] = pluck[i / static_cast<unsigned int> (hostFactor)] - sum / numSamples;
        }

        void setParameter (int index, double value, double sampleRate)
        {
            if (index == 1)
                release = std::clamp (value, 0.0, 1.0);
            else
                tune (value, sampleRate);
        }

        void startNote (double frequency, double amplitude, double sampleRate)
        {
            strings_[0].setLoopGain (0.995);
            tune (frequency, sampleRate);
            stringState_[0] = 2;
            filePointer_[0] = 0;
            pluckGains_[0] = amplitude;
        }

        void endNote()    { noteOff (release); }

        void process (float* const* channels, int, int numSamples)
        {
            for (int i = 0; i < numSamples; ++i)
                channels[0][i] = static_cast<float> (channels[0][i] + tick());
        }

        const int hostFactor;
        double release = 0.0;

    private:
        void tune (double frequency, double sampleRate)
        {
            auto& string = strings_[0];
            const auto length = tuneString (string.*StringMembers::line, frequency, sampleRate, hostFactor);

            if (length == 0.0)
                return;

            string.*StringMembers::frequency = frequency;
            (string.*StringMembers::comb).setDelay (0.5 * string.*StringMembers::position * length);
            string.setLoopGain (string.*StringMembers::loopGain);

            auto& filter = string.*StringMembers::filter;
            filter.setGain (filter.getGain() * getLoss (frequency, sampleRate, hostFactor));
        }
    };

    //==============================================================================
    template <typename Type>
    class Object final : public StkObject
    {
    public:
        Object (double rate, int hostFactor) : sampleRate (rate)
        {
            const std::lock_guard lock (libraryMutex);
            const ScopedSampleRate scope (rate);
            const ScopedRandomNumbers numbers;

            if constexpr (requires { Type (hostFactor); })
                object = std::make_unique<Type> (hostFactor);
            else
                object = std::make_unique<Type>();

            object->ignoreSampleRateChange();
        }

        ~Object() override
        {
            const std::lock_guard lock (libraryMutex);
            object.reset();
        }

        void setParameter (int index, double value) noexcept override    { object->setParameter (index, value, sampleRate); }
        void clear() noexcept override                                   { object->clear(); }

        void noteOn (double frequency, double amplitude) noexcept override
        {
            if constexpr (requires { object->endNote(); })
                object->startNote (frequency, amplitude, sampleRate);
        }

        void noteOff() noexcept override
        {
            if constexpr (requires { object->endNote(); })
                object->endNote();
        }

        void process (float* const* channels, int numChannels, int numSamples) noexcept override
        {
            object->process (channels, numChannels, numSamples);

            // Samples that are no numbers would go round for ever
            for (int i = 0; i < std::min (2, numChannels); ++i)
                if (numSamples > 0 && ! std::isfinite (channels[i][numSamples - 1]))
                    object->clear();
        }

    private:
        const double sampleRate;
        std::unique_ptr<Type> object;
    };
}

extern "C" [[gnu::visibility ("default")]] StkObject* createStkObject (StkType type, double sampleRate, int hostFactor)
{
    switch (type)
    {
        case StkType::DelayA:   return new Object<Delay<::stk::DelayA>> (sampleRate, hostFactor);
        case StkType::DelayL:   return new Object<Delay<::stk::DelayL>> (sampleRate, hostFactor);
        case StkType::JCRev:    return new Object<Reverb<::stk::JCRev>> (sampleRate, hostFactor);
        case StkType::PRCRev:   return new Object<Reverb<::stk::PRCRev>> (sampleRate, hostFactor);
        case StkType::Chorus:   return new Object<Chorus> (sampleRate, hostFactor);
        case StkType::FormSwep: return new Object<FormSwep> (sampleRate, hostFactor);
        case StkType::Plucked:  return new Object<Plucked> (sampleRate, hostFactor);
        case StkType::Guitar:   return new Object<Guitar> (sampleRate, hostFactor);
    }

    return nullptr;
}

} // namespace scriptnode::stk
