#pragma once

#include <array>
#include <juce_core/juce_core.h>

namespace orva
{

/** The properties of a "sample" node in a sample map. */
namespace SampleIds
{
    inline const juce::Identifier ID                 { "ID" };
    inline const juce::Identifier FileName           { "FileName" };
    inline const juce::Identifier Root               { "Root" };
    inline const juce::Identifier HiKey              { "HiKey" };
    inline const juce::Identifier LoKey              { "LoKey" };
    inline const juce::Identifier LoVel              { "LoVel" };
    inline const juce::Identifier HiVel              { "HiVel" };
    inline const juce::Identifier RRGroup            { "RRGroup" };
    inline const juce::Identifier Volume             { "Volume" };              // decibels
    inline const juce::Identifier Pan                { "Pan" };                 // -100 is left
    inline const juce::Identifier Normalized         { "Normalized" };
    inline const juce::Identifier NormalizedPeak     { "NormalizedPeak" };      // the gain that normalises, kept for the next load
    inline const juce::Identifier Pitch              { "Pitch" };               // cents
    inline const juce::Identifier LowerVelocityXFade { "LowerVelocityXFade" };
    inline const juce::Identifier UpperVelocityXFade { "UpperVelocityXFade" };
    inline const juce::Identifier SampleStart        { "SampleStart" };         // these in samples of the source file
    inline const juce::Identifier SampleEnd          { "SampleEnd" };
    inline const juce::Identifier SampleStartMod     { "SampleStartMod" };
    inline const juce::Identifier LoopStart          { "LoopStart" };
    inline const juce::Identifier LoopEnd            { "LoopEnd" };
    inline const juce::Identifier LoopXFade          { "LoopXFade" };
    inline const juce::Identifier LoopEnabled        { "LoopEnabled" };
    inline const juce::Identifier SampleState        { "SampleState" };         // 1 is purged
    inline const juce::Identifier Reversed           { "Reversed" };            // in a reversed sampler it plays forwards
    inline const juce::Identifier Duplicate          { "Duplicate" };           // another sample had loaded its audio already
    inline const juce::Identifier MonolithSplitIndex { "MonolithSplitIndex" };
    inline const juce::Identifier MonolithOffset     { "MonolithOffset" };      // where the packed file has the sample, in samples
    inline const juce::Identifier MonolithLength     { "MonolithLength" };
    inline const juce::Identifier SampleRate         { "SampleRate" };          // of a packed one

    /** The properties that say how the audio of a file is played. With the name of the file, they change what is preloaded: they are applied later,
        with the voices stopped, and all others at once. */
    inline const std::array audioSettings { SampleStart, SampleEnd, SampleStartMod, LoopStart, LoopEnd, LoopXFade, LoopEnabled, SampleState, Reversed };

    inline bool isHeavyweight (const juce::Identifier& id)
    {
        return id == FileName || std::find (audioSettings.begin(), audioSettings.end(), id) != audioSettings.end();
    }
}

} // namespace orva
