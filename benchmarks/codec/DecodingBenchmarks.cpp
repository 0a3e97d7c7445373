/*
 * Measures the decoding of lossless audio, to floats and to 16 bits, against libFLAC on the same
 * signal. getSignal() loads or synthesises mono audio, EncodedAudio encodes it in both formats,
 * and getAudio() keeps that result for all the benchmarks here, so that the encoding happens once
 * and outside the timed loops. The decoders work from memory, which leaves file access out of the
 * times. decodeOlac() also reports how large the encoded data is.
 */
#include "benchmarks/support/Limits.h"
#include "codec/OrvaLosslessAudioFormatReader.h"
#include "codec/OrvaLosslessAudioFormatWriter.h"
#include <FLAC/stream_decoder.h>
#include <numbers>

namespace
{

constexpr auto sampleRate = 44100.0;

/** Notes of an electric piano, from soft to loud: partials that die away, the highest first, over a little noise. */
juce::AudioBuffer<float> makePianoNotes()
{
    struct Partial { double ratio, level, seconds; };
    constexpr Partial partials[] { { 1.0, 0.6, 4.0 }, { 2.0, 0.2, 2.5 }, { 3.0, 0.12, 1.5 }, { 4.0, 0.05, 1.0 }, { 6.27, 0.08, 0.25 }, { 17.5, 0.05, 0.08 } };
    constexpr int notes[] { 28, 40, 47, 52, 60, 64, 69, 76, 88 };
    constexpr auto samplesPerNote = (int) (6 * sampleRate);

    juce::AudioBuffer<float> audio (1, samplesPerNote * (int) std::size (notes));
    auto* sample = audio.getWritePointer (0);
    // The fixed seed gives the same noise in each run, which keeps the sizes and times comparable.
    juce::Random random (1);

    for (size_t note = 0; note < std::size (notes); ++note)
    {
        // Equal temperament around note 69 at 440 Hz: note 28 is 41 semitones lower, about 41.2
        // Hz.
        const auto frequency = 440.0 * std::pow (2.0, (notes[note] - 69) / 12.0);
        const auto velocity = (double) (note % 3 + 1) / 3.0;

        for (int i = 0; i < samplesPerNote; ++i)
        {
            const auto seconds = i / sampleRate;
            auto value = 1.0e-5 * (random.nextDouble() - 0.5);

            // Each partial falls to about 37 percent of its level after its own number of seconds.
            for (const auto& partial : partials)
                value += velocity * partial.level * std::exp (-seconds / partial.seconds)
                            * std::sin (2.0 * std::numbers::pi * frequency * partial.ratio * seconds);

            *sample++ = (float) value;
        }
    }

    return audio;
}

/** Two minutes of the channel files in the folder that ORVA_SAMPLES names, or notes made here when it is not set. */
juce::AudioBuffer<float> getSignal()
{
    const auto folder = juce::SystemStats::getEnvironmentVariable ("ORVA_SAMPLES", {});

    if (folder.isEmpty())
        return makePianoNotes();

    juce::AudioBuffer<float> audio (1, (int) (120 * sampleRate));
    audio.clear();
    int length = 0;

    for (const auto& file : juce::File (folder).findChildFiles (juce::File::findFiles, false, "*.ch*"))
    {
        olac::OrvaLosslessAudioFormatReader reader (file.createInputStream().release());
        // Caps the piece to the room that is left; once the 5292000 samples are full, further
        // files add nothing.
        const auto numSamples = (int) std::min<juce::int64> (reader.lengthInSamples, audio.getNumSamples() - length);
        reader.read (&audio, length, numSamples, 0, true, false);
        length += numSamples;
    }

    // Cuts off the part that was not filled but keeps the content, so that the unused rest is not
    // encoded as silence.
    audio.setSize (1, length, true);
    return audio;
}

/** Leaves out the silence at the ends of samples, which fills their last blocks. */
int countAudibleSamples (const juce::AudioBuffer<float>& audio)
{
    int result = 0;

    for (int start = 0; start < audio.getNumSamples(); start += olac::samplesPerBlock)
    {
        auto length = juce::jmin (olac::samplesPerBlock, audio.getNumSamples() - start);

        // Steps back over zeros from the end of the block. Zeros before the last sound still
        // count, and a block of nothing but zeros counts as 0.
        while (length > 0 && audio.getSample (0, start + length - 1) == 0.0f)
            --length;

        result += length;
    }

    return result;
}

struct EncodedAudio
{
    EncodedAudio()
    {
        const auto audio = getSignal();
        numSamples = audio.getNumSamples();
        numAudibleSamples = countAudibleSamples (audio);

        // Takes the writer by value, so that it is destroyed on return and its output is complete
        // before the block is read.
        const auto encode = [&] (std::unique_ptr<juce::AudioFormatWriter> writer) { writer->writeFromAudioSampleBuffer (audio, 0, numSamples); };
        encode (std::make_unique<olac::OrvaLosslessAudioFormatWriter> (new juce::MemoryOutputStream (olac, false), sampleRate, 1));
        encode (std::unique_ptr<juce::AudioFormatWriter> (juce::FlacAudioFormat().createWriterFor (new juce::MemoryOutputStream (flac, false), sampleRate, 1, 16, {}, 5)));
    }

    int numSamples = 0, numAudibleSamples = 0;
    juce::MemoryBlock olac, flac;
};

const EncodedAudio& getAudio()
{
    static const EncodedAudio audio;
    return audio;
}

//==============================================================================
/** The way the sampler reads: pieces of a mapped file into a voice's buffer */
template <bool isFloat>
void decodeOlac (benchmark::State& state)
{
    const auto& audio = getAudio();
    juce::MemoryInputStream stream (audio.olac, false);
    const olac::FileHeader header (stream);
    olac::MemoryByteSource source (audio.olac.getData(), { 0, (juce::int64) audio.olac.getSize() });
    const olac::BlockDecoder decoder (header, source);
    olac::SampleBuffer buffer (isFloat, 1, 8192);

    for (auto _ : state)
        for (int position = 0; position < audio.numSamples; position += buffer.getNumSamples())
            decoder.decode (buffer, 0, position, buffer.getNumSamples());

    orva::bench::countAudio (state, audio.numSamples, sampleRate);

    // A 16-bit sample takes 2 bytes: with 1000000 audible samples, 1300000 encoded bytes give
    // 0.65, the limit below.
    state.counters["part of the size as 16-bit WAV"] = (double) audio.olac.getSize() / (2.0 * audio.numAudibleSamples);
    state.counters["times the size as FLAC"] = (double) audio.olac.getSize() / (double) audio.flac.getSize();
    orva::bench::amountAtMost (state, "part of the size as 16-bit WAV", 0.65);
}

void decodeFlac (benchmark::State& state)
{
    const auto& audio = getAudio();

    // libFLAC takes plain function pointers, so the lambdas capture nothing and the stream comes
    // in through the last argument.
    const auto read = [] (const FLAC__StreamDecoder*, FLAC__byte* buffer, size_t* numBytes, void* stream)
    {
        *numBytes = (size_t) static_cast<juce::MemoryInputStream*> (stream)->read (buffer, (int) *numBytes);
        return *numBytes > 0 ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    };

    const auto write = [] (const FLAC__StreamDecoder*, const FLAC__Frame*, const FLAC__int32* const* samples, void*)
    {
        // Touches the output without storing it, so copying the samples is not part of the FLAC
        // time.
        benchmark::DoNotOptimize (samples[0][0]);
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
    };

    const auto ignoreError = [] (const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void*) {};

    for (auto _ : state)
    {
        // A new stream starts at the first byte again; creating and deleting the decoder is part
        // of the measured time.
        juce::MemoryInputStream stream (audio.flac, false);
        auto* decoder = FLAC__stream_decoder_new();
        FLAC__stream_decoder_init_stream (decoder, read, nullptr, nullptr, nullptr, nullptr, write, nullptr, ignoreError, &stream);
        FLAC__stream_decoder_process_until_end_of_stream (decoder);
        FLAC__stream_decoder_delete (decoder);
    }

    orva::bench::countAudio (state, audio.numSamples, sampleRate);
}

// The given names replace those of the template instances, and the comparisons below refer to the
// benchmarks by these strings.
BENCHMARK (decodeOlac<true>)->Name ("decodeOlacToFloats");
BENCHMARK (decodeOlac<false>)->Name ("decodeOlacTo16Bits");
BENCHMARK (decodeFlac);

constexpr auto aThird = 1.0 / 3.0;
const orva::bench::Comparison floats ("decodeOlacToFloats", "decodeFlac", aThird);
const orva::bench::Comparison fixed ("decodeOlacTo16Bits", "decodeFlac", aThird);

} // namespace
