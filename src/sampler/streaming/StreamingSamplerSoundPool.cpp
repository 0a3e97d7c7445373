#include "sampler/streaming/StreamingSamplerSoundPool.h"
#include "codec/OrvaLosslessAudioFormat.h"

namespace orva
{

StreamingSamplerSoundPool::StreamingSamplerSoundPool()
{
    audioFormats.registerBasicFormats();
    audioFormats.registerFormat (new olac::OrvaLosslessAudioFormat(), false);
}

void StreamingSamplerSoundPool::increaseNumOpenFileHandles()
{
    ++numOpenFileHandles;
}

void StreamingSamplerSoundPool::decreaseNumOpenFileHandles()
{
    auto count = numOpenFileHandles.load();

    while (count > 0 && ! numOpenFileHandles.compare_exchange_weak (count, count - 1)) {}
}

} // namespace orva
