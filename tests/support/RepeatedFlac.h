#pragma once

#include <juce_core/juce_core.h>

namespace orva::test
{

/** A FLAC file of equal frames. Each has 32 values and says that these go on, so its 86 bytes stand for 130 kB of audio that packs badly in other formats. */
inline juce::MemoryBlock makeRepeatedFlac (int numFrames)
{
    constexpr juce::int64 samplesPerFrame = 65535, rate = 48000, bits = 16;
    juce::MemoryBlock frame;
    frame.loadFromHexString ("fff87a0800fffee47e44cb204f82983c5ffda9e623f1cac25c6b7f300ef9c80e83c795dd930114e409885c"
                             "75203457a2860fa90b6d0d0704b6c32d6ee6d81f0ede7181e032fddb775610000000000000000081e099f9");

    juce::MemoryOutputStream file;
    file.write ("fLaC\x80\0\0\x22\xff\xff\xff\xff", 12);
    file.writeRepeatedByte (0, 6);
    file.writeInt64BigEndian (rate << 44 | (bits - 1) << 36 | samplesPerFrame * numFrames);
    file.writeRepeatedByte (0, 16);

    for (int i = 0; i < numFrames; ++i)
        file << frame;

    return file.getMemoryBlock();
}

} // namespace orva::test
