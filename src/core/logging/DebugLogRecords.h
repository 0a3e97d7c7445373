#pragma once

#include "base/events/OrvaEvent.h"
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

#include <variant>

/** The Markdown that the debug logger writes. */
namespace orva::debuglog
{

/** The log is read in any editor, so its lines end as on every system. */
inline constexpr const char* newLine = "\r\n";

/** The places in the code that are measured and checked. */
enum class Location : uint8_t
{
    Empty,
    MainRenderCallback,
    SynthChainRendering,
    SynthPreVoiceRendering,
    SynthPostVoiceRenderingGainMod,
    SynthPostVoiceRendering,
    SynthRendering,
    TimerCallback,
    SynthVoiceRendering,
    MultiMicSampleRendering,
    SampleRendering,
    SampleLoaderPreFillVoiceBufferRead,
    SampleLoaderPreFillVoiceBufferWrite,
    SampleLoaderPostFillVoiceBuffer,
    SampleLoaderPostFillVoiceBufferWrapped,
    SampleVoiceBufferFill,
    SampleVoiceBufferFillPost,
    SampleLoaderReadOperation,
    MasterEffectRendering,
    ConvolutionRendering,
    VoiceEffectRendering,
    ScriptFXRendering,
    ScriptFXRenderingPost,
    ModulatorChainVoiceRendering,
    ModulatorChainTimeVariantRendering,
    DspInstanceRendering,
    DspInstanceRenderingPost,
    NoteOnCallback,
    NoteOffCallback,
    ScriptMidiEventCallback,
    SampleStart,
    DeleteOneSample,
    DeleteAllSamples,
    AddOneSample,
    AddMultipleSamples,
    SampleMapLoading,
    SampleMapLoadingFromFile,
    SamplePreloadThread,
    numLocations
};

enum class FailureKind : uint8_t
{
    Empty,
    SampleRateChange,
    Assertion,
    BufferSizeChange,
    PerformanceWarning,
    BurstLeft,
    BurstRight,
    ClickLeft,
    ClickRight,
    AudioThreadWasLocked,
    Discontinuity,
    PriorityInversion,
    SampleLoadingError,
    StreamingFailure,
    SoftBypassFailure,
    numFailureTypes
};

juce::String getLocationName (Location);
juce::String getFailureName (FailureKind);

//==============================================================================
/** When and where something happened. */
struct Message
{
    juce::String getTimeLine() const;
    juce::String getLocationLine() const;

    int callbackIndex = 0;
    double time = 0.0; ///< in seconds since logging was started
    Location location = Location::Empty;
    WeakReference<Processor> processor;
    juce::String text; ///< a name that tells more about the location
};

struct PerformanceWarning : Message
{
    juce::String toMarkdown() const;

    int voiceAmount = 0;
    float peak = 0.0f, average = 0.0f; ///< in percent of a block's duration
    float limit = 0.0f;                ///< as a share of it
};

struct Event : Message
{
    juce::String toMarkdown() const;

    OrvaEvent event;
};

struct Failure : Message
{
    juce::String toMarkdown() const;
    bool hasStackTrace() const noexcept { return kind == FailureKind::PriorityInversion; }

    FailureKind kind = FailureKind::Empty;
    double value = 0.0;
};

struct StringMessage : Message
{
    juce::String toMarkdown() const;

    juce::String message;
};

struct AudioSettingChange : Message
{
    juce::String toMarkdown() const;

    FailureKind kind = FailureKind::SampleRateChange;
    double oldValue = 0.0, newValue = 0.0;
};

/** A control that was turned: the text of the message is its name. */
struct ParameterChange : Message
{
    juce::String toMarkdown() const;

    juce::var value;
};

/** In the order in which the kinds are written. */
using Record = std::variant<PerformanceWarning, Event, Failure, StringMessage, AudioSettingChange, ParameterChange>;

} // namespace orva::debuglog
