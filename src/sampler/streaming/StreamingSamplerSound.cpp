#include "sampler/streaming/StreamingSamplerSound.h"

namespace orva
{

StreamingSamplerSound::StreamingSamplerSound (const juce::String& path, StreamingSamplerSoundPool& pool)
    : file (pool, path)
{
}

StreamingSamplerSound::StreamingSamplerSound (OlacMonolithInfo::Ptr monolith, int channelIndex, int sampleIndex)
    : file (monolith, channelIndex, sampleIndex),
      preloadBuffer (false), crossfadeBuffer (false), loopCopy (false)
{
}

void StreamingSamplerSound::removeVoiceUse() noexcept
{
    auto uses = voiceUses.load();

    while (uses > 0 && ! voiceUses.compare_exchange_weak (uses, uses - 1)) {}
}

void StreamingSamplerSound::closeUnusedFile()
{
    const juce::ScopedLock sl (lock);

    if (voiceUses == 0 && ! file.isMonolithic())
        file.close();
}

void StreamingSamplerSound::updateMemoryUsage() noexcept
{
    juce::int64 numSamples = 0;

    for (const auto* buffer : { &preloadBuffer, &loopCopy })
        numSamples += (juce::int64) buffer->getNumSamples() * buffer->getNumChannels();

    memoryUsage = numSamples * (preloadBuffer.isFloatingPoint() ? 4 : 2);
}

std::optional<float> StreamingSamplerSound::measurePeak()
{
    constexpr auto blockSize = 8192;
    const juce::ScopedLock sl (lock);

    if (! readFileProperties())
        return {};

    juce::AudioBuffer<float> floats (2, blockSize);
    float peak = 0.0f;

    for (int position = sampleStart; position < sampleEnd; position += blockSize)
    {
        const auto length = juce::jmin (blockSize, sampleEnd - position);
        auto block = makeBuffer (length);

        if (! read (block, 0, length, position))
            return {};

        if (! block.isFloatingPoint())
            block.convertToFloatWithNormalisation (floats.getArrayOfWritePointers(), 2, 0, length);

        peak = juce::jmax (peak, (block.isFloatingPoint() ? block.getFloatStorage() : floats).getMagnitude (0, length));
    }

    closeUnusedFile();
    return peak;
}

//==============================================================================
void StreamingSamplerSound::setPurged (bool shouldBePurged)
{
    const juce::ScopedLock sl (lock);
    purged = shouldBePurged;

    if (purged)
        freePreload();
}

void StreamingSamplerSound::setSampleRange (int start, int end, int largestStartOffset)
{
    const juce::ScopedLock sl (lock);
    sampleStart = juce::jmax (0, start);
    sampleEnd = juce::jmax (sampleStart, end);
    startModulation = juce::jmax (0, largestStartOffset);
    rebuildLoopData();
}

void StreamingSamplerSound::setLoop (bool enabled, int start, int end, int newCrossfadeLength)
{
    const juce::ScopedLock sl (lock);
    loopEnabled = enabled;
    loopStart = start;
    loopEnd = end;
    crossfadeLength = juce::jmax (0, newCrossfadeLength);
    rebuildLoopData();
}

void StreamingSamplerSound::setReversed (bool shouldBeReversed)
{
    const juce::ScopedLock sl (lock);

    if (reversed == shouldBeReversed)
        return;

    reversed = shouldBeReversed;
    rebuildLoopData();
}

bool StreamingSamplerSound::readFileProperties()
{
    if (sampleRate > 0.0)
        return true;

    if (! file.open())
        return false;

    sampleRate = file.getSampleRate();
    limitRanges();
    buildCrossfade();       // the loop may have been set while the file was missing
    return true;
}

void StreamingSamplerSound::limitRanges()
{
    const auto fileLength = sampleRate > 0.0 ? file.getLength() : unknown;
    sampleStart = juce::jmin (sampleStart, fileLength);
    sampleEnd = juce::jlimit (sampleStart, fileLength, sampleEnd);
    loopStart = juce::jlimit (0, sampleEnd, loopStart);
    loopEnd = juce::jlimit (loopStart, sampleEnd, loopEnd);
}

void StreamingSamplerSound::rebuildLoopData()
{
    readFileProperties();
    limitRanges();
    buildCrossfade();
    applyPreloadSize (preloadSize, true);
}

//==============================================================================
olac::SampleBuffer StreamingSamplerSound::makeBuffer (int numSamples) const
{
    olac::SampleBuffer buffer (! file.isMonolithic(), file.isStereo() ? 2 : 1, numSamples);

    if (numSamples > 0 && ! buffer.hasSamples())
        throw std::bad_alloc();

    return buffer;
}

olac::SampleBuffer StreamingSamplerSound::readFaded (int filePosition, int length, float startGain, float endGain)
{
    auto buffer = makeBuffer (length);

    if (! read (buffer, 0, length, filePosition))
    {
        crossfadeFailed = true;
        return makeBuffer (0);
    }

    buffer.flattenNormalisation();

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        buffer.applyGainRamp (channel, length, startGain, endGain);

    return buffer;
}

static void addSamples (olac::SampleBuffer& target, const olac::SampleBuffer& source)
{
    const auto numSamples = target.getNumSamples();

    for (int channel = 0; channel < target.getNumChannels(); ++channel)
    {
        if (target.isFloatingPoint())
        {
            juce::FloatVectorOperations::add (target.getFloatSamples (channel), source.getFloatSamples (channel), numSamples);
            continue;
        }

        auto* to = target.getFixedSamples (channel);
        const auto* from = source.getFixedSamples (channel);

        for (int i = 0; i < numSamples; ++i)
            to[i] = (int16_t) juce::jlimit (-32768, 32767, to[i] + from[i]);
    }
}

void StreamingSamplerSound::buildCrossfade()
{
    crossfadeArea = {};
    crossfadeBuffer = makeBuffer (0);
    crossfadeFailed = false;

    // A longer one than the loop would begin before it, and jump at every turn.
    const auto length = juce::jmin (crossfadeLength, loopEnd - loopStart, loopStart);

    if (! isLooping() || sampleRate <= 0.0 || length == 0)
        return;

    auto intoLoop = readFaded (loopStart - length, length, 0.0f, 1.0f);
    const auto outOfLoop = readFaded (loopEnd - length, length, 1.0f, 0.0f);

    if (! intoLoop.hasSamples() || ! outOfLoop.hasSamples())
        return;

    addSamples (intoLoop, outOfLoop);
    crossfadeBuffer = std::move (intoLoop);
    crossfadeArea = { loopEnd - length, loopEnd };
}

//==============================================================================
void StreamingSamplerSound::freePreload()
{
    preloadSize = loadedLength = 0;
    wholeSampleLoaded = false;
    preloadBuffer = makeBuffer (0);
    sharedPreload = nullptr;
    loopCopy = makeBuffer (0);
    updateMemoryUsage();
}

int StreamingSamplerSound::findLargestPreload() const noexcept
{
    return wantedPreloadSizes.empty() ? 0 : *wantedPreloadSizes.begin() < 0 ? -1 : *wantedPreloadSizes.rbegin();
}

void StreamingSamplerSound::forgetPreloadSize (const void* user)
{
    if (const auto known = users.find (user); known != users.end())
    {
        wantedPreloadSizes.erase (known->second);
        users.erase (known);
    }
}

void StreamingSamplerSound::setPreloadSize (const void* user, int samples, bool forceReload)
{
    const juce::ScopedLock sl (lock);
    forgetPreloadSize (user);
    users[user] = wantedPreloadSizes.insert (samples);
    applyPreloadSize (findLargestPreload(), forceReload);
}

/** Without any user the sound goes soon, unless the next sample map wants it. */
void StreamingSamplerSound::removeUser (const void* user)
{
    const juce::ScopedLock sl (lock);
    forgetPreloadSize (user);

    if (! users.empty() && voiceUses == 0)
        applyPreloadSize (findLargestPreload(), false);
}

void StreamingSamplerSound::applyPreloadSize (int samples, bool forceReload)
{
    const juce::ScopedLock sl (lock);

    if (! forceReload && (samples == preloadSize || (samples == -1 && wholeSampleLoaded)))
        return;

    if (samples == 0 || purged || ! readFileProperties())
    {
        failedToLoad = samples != 0 && ! purged;        // the file is missing or no audio, or the disk fails
        freePreload();
        closeUnusedFile();
        return;
    }

    preloadSize = samples;
    loadPreload();
    closeUnusedFile();
}

void StreamingSamplerSound::loadPreload()
{
    try
    {
        if (crossfadeFailed)
            buildCrossfade();

        failedToLoad = crossfadeFailed;
        choosePreloadLength();
        fillPreload();
        keepShortLoop();
    }
    catch (const std::bad_alloc&)
    {
        freePreload();
        failedToLoad = true;        // until the map is chosen again
        throw LoadingError { file.getFileName(), "Preload error (max memory exceeded)." };
    }

    if (failedToLoad)
        return freePreload();

    updateMemoryUsage();
}

void StreamingSamplerSound::choosePreloadLength()
{
    constexpr auto shortest = 2048, longest = 28000;    // beyond this, streaming the rest isn't worth it
    const auto length = getSampleLength();
    const auto wanted = juce::jmax ((juce::int64) shortest, (juce::int64) startModulation + preloadSize);

    if (! reversed && preloadSize >= 0 && wanted < length && wanted <= longest)
        loadedLength = (int) wanted;
    else if (isLooping() && wanted <= longest)
        loadedLength = juce::jmax ((int) wanted, length);   // a short loop is written out, to leave the disk its time
    else
        loadedLength = juce::jmax (shortest, length);

    wholeSampleLoaded = loadedLength >= length && ! isLooping();
}

juce::String StreamingSamplerSound::getPreloadKey() const
{
    juce::StringArray key (file.getKey());

    for (const auto number : { sampleStart, sampleEnd, loadedLength, (int) reversed, (int) isLooping(), loopStart, loopEnd, crossfadeLength })
        key.add (juce::String (number));

    return key.joinIntoString ("|");
}

void StreamingSamplerSound::fillPreload()
{
    file.open();
    const auto key = getPreloadKey();

    if (auto known = SharedPreloads::find (key))
        return sharePreload (std::move (known));

    preloadBuffer = makeBuffer (loadedLength);
    sharedPreload = nullptr;
    readPreload();

    if (! failedToLoad)
        sharePreload (SharedPreloads::add (key, std::move (preloadBuffer)));
}

void StreamingSamplerSound::sharePreload (SharedPreloads::Ptr shared)
{
    preloadBuffer = olac::SampleBuffer::referTo (*shared);
    sharedPreload = std::move (shared);
}

void StreamingSamplerSound::readPreload()
{
    preloadBuffer.clear();
    preloadBuffer.prepareNormalisation();

    const auto end = isLooping() ? loopEnd : sampleEnd;

    if (! readWithCrossfade (preloadBuffer, 0, juce::jmin (loadedLength, end - sampleStart), sampleStart))
        failedToLoad = true;

    if (isLooping())
        repeatLoopInPreload();

    if (reversed && ! failedToLoad)
        reversePreload();
}

void StreamingSamplerSound::repeatLoopInPreload()
{
    const auto firstEnd = loopEnd - sampleStart, loopLength = loopEnd - loopStart;

    if (firstEnd >= loadedLength)
        return;

    auto loop = makeBuffer (loopLength);

    if (loopStart >= sampleStart)
        olac::SampleBuffer::copy (loop, preloadBuffer, 0, loopStart - sampleStart, loopLength);
    else if (! readWithCrossfade (loop, 0, loopLength, loopStart))
        failedToLoad = true;

    for (int i = firstEnd; i < loadedLength; i += loopLength)
        olac::SampleBuffer::copy (preloadBuffer, loop, i, 0, juce::jmin (loopLength, loadedLength - i));
}

void StreamingSamplerSound::keepShortLoop()
{
    constexpr auto tooLong = 8192;
    const auto loopLength = loopEnd - loopStart;
    loopCopy = makeBuffer (0);

    if (! isLooping() || loopEnd - sampleStart <= loadedLength || loopLength >= tooLong)
        return;

    loopCopy = makeBuffer (loopLength);

    if (! readWithCrossfade (loopCopy, 0, loopLength, loopStart))
        failedToLoad = true;
}

/** A sample mostly begins at once, so what is now its end is faded out. */
void StreamingSamplerSound::reversePreload()
{
    const auto length = juce::jmin (getSampleLength(), loadedLength);
    const auto fadeLength = juce::jmin (500, length);
    preloadBuffer.flattenNormalisation();

    for (int channel = 0; fadeLength > 0 && channel < preloadBuffer.getNumChannels(); ++channel)
    {
        preloadBuffer.applyGainRamp (channel, fadeLength, 0.0f, 1.0f);

        const auto reverse = [length] (auto* samples) { std::reverse (samples, samples + length); };

        if (preloadBuffer.isFloatingPoint())
            reverse (preloadBuffer.getFloatSamples (channel));
        else
            reverse (preloadBuffer.getFixedSamples (channel));
    }
}

//==============================================================================
bool StreamingSamplerSound::fillBuffer (olac::SampleBuffer& target, int numSamples, juce::int64 position)
{
    const juce::ScopedLock sl (lock);
    const auto end = isLooping() ? loopEnd : sampleEnd;

    for (int done = 0; done < numSamples;)
    {
        auto filePosition = sampleStart + position + done;

        if (isLooping() && filePosition >= loopEnd)
            filePosition = loopStart + (filePosition - loopStart) % (loopEnd - loopStart);

        const auto length = (int) juce::jmin<juce::int64> (numSamples - done, end - filePosition);

        if (length <= 0 || voiceUses == 0)
        {
            target.clear (done, numSamples - done);
            return true;
        }

        if (! copyRange (target, done, length, (int) filePosition))
            return false;

        done += length;
    }

    return true;
}

bool StreamingSamplerSound::copyRange (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition)
{
    if (loopCopy.hasSamples() && filePosition >= loopStart)
        olac::SampleBuffer::copy (target, loopCopy, targetStart, filePosition - loopStart, numSamples);
    else if (filePosition >= sampleStart && filePosition - sampleStart + numSamples <= loadedLength)
        olac::SampleBuffer::copy (target, preloadBuffer, targetStart, filePosition - sampleStart, numSamples);
    else
        return readWithCrossfade (target, targetStart, numSamples, filePosition);

    return true;
}

/** In pieces: an instance that closes waits for the one that is under way. */
bool StreamingSamplerSound::read (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition)
{
    constexpr auto longestPiece = 65536;

    for (int done = 0; done < numSamples; done += longestPiece)
        if (juce::Thread::currentThreadShouldExit() || ! file.read (target, targetStart + done, juce::jmin (longestPiece, numSamples - done), filePosition + done))
            return false;

    return true;
}

bool StreamingSamplerSound::readWithCrossfade (olac::SampleBuffer& target, int targetStart, int numSamples, int filePosition)
{
    const auto wasRead = read (target, targetStart, numSamples, filePosition);

    const auto faded = crossfadeArea.getIntersectionWith ({ filePosition, filePosition + numSamples });

    if (! faded.isEmpty())
        olac::SampleBuffer::copy (target, crossfadeBuffer, targetStart + faded.getStart() - filePosition,
                                  faded.getStart() - crossfadeArea.getStart(), faded.getLength());

    return wasRead;
}

} // namespace orva
