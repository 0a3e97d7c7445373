#include "core/logging/DebugLogRecords.h"
#include "core/factory/ValueText.h"

namespace orva::debuglog
{

using juce::String;

namespace
{

/** "- Label: **value**  " and a line break. */
String boldLine (const char* label, const String& value)
{
    return "- " + String (label) + ": **" + value + "**  " + newLine;
}

String code (const String& text)    { return "`" + text + "`"; }
} // namespace

String getLocationName (Location location)
{
    static constexpr const char* names[] {
        "Empty", "MainRenderCallback", "SynthChainRendering", "SynthPreVoiceRendering", "SynthPostVoiceRenderingGainMod",
        "SynthPostVoiceRendering", "SynthRendering", "TimerCallback", "SynthVoiceRendering", "MultiMicSampleRendering",
        "SampleRendering", "SampleLoaderPreFillVoiceBufferRead", "SampleLoaderPreFillVoiceBufferWrite",
        "SampleLoaderPostFillVoiceBuffer", "SampleLoaderPostFillVoiceBufferWrapped", "SampleVoiceBufferFill",
        "SampleVoiceBufferFillPost", "SampleLoaderReadOperation", "MasterEffectRendering", "ConvolutionRendering",
        "VoiceEffectRendering", "ScriptFXRendering", "ScriptFXRenderingPost", "ModulatorChainVoiceRendering",
        "ModulatorChainTimeVariantRendering", "DspInstanceRendering", "DspInstanceRenderingPost", "NoteOnCallback",
        "NoteOffCallback", "ScriptMidiEventCallback", "SampleStart", "DeleteOneSample", "DeleteAllSamples", "AddOneSample",
        "AddMultipleSamples", "SampleMapLoading", "SampleMapLoadingFromFile", "SamplePreloadThread", "numLocations"
    };

    return (size_t) location < std::size (names) ? names[(size_t) location] : "Unknown Location";
}

String getFailureName (FailureKind kind)
{
    static constexpr const char* names[] {
        "Empty", "SampleRateChange", "Assertion", "BufferSizeChange", "PerformanceWarning", "BurstLeft", "BurstRight",
        "ClickLeft", "ClickRight", "AudioThreadWasLocked", "Discontinuity", "PriorityInversion", "SampleLoadingError",
        "StreamingFailure", "SoftBypassFailure", "numFailureTypes"
    };

    return (size_t) kind < std::size (names) ? names[(size_t) kind] : "Unknown failure";
}

//==============================================================================
String Message::getTimeLine() const
{
    return "- Time: **" + String (time, 2) + "**   / CallbackIndex: **" + String (callbackIndex) + "**  " + newLine;
}

String Message::getLocationLine() const
{
    String place;

    if (processor != nullptr)
        place << processor->getId() << "::";

    if (text.isNotEmpty())
        place << text << "::";

    return "- Location: " + code (place + getLocationName (location)) + "  " + newLine;
}

String PerformanceWarning::toMarkdown() const
{
    return "### PerformanceWarning" + String (newLine) + getTimeLine() + getLocationLine()
         + boldLine ("Voice Amount", String (voiceAmount))
         + "- Limit: " + code (String (limit * 100.0f, 1) + "%") + " Avg: " + code (String (average, 2) + "%")
         + ", Peak: " + code (String (peak, 1) + "%") + "  ";
}

String Event::toMarkdown() const
{
    const auto number = event.isNoteOnOrOff() ? getNoteName (event.getNoteNumber()) : String (event.getNoteNumber());

    return "**" + String (OrvaEvent::getTypeString (event.getType())) + "** CI: " + code (String (callbackIndex))
         + " ID: " + code (String (event.getEventId())) + " TS: " + code (String (event.getTimeStamp()))
         + " V1: " + code (number) + ", V2: " + code (String (event.getVelocity())) + ", Ch: " + code (String (event.getChannel())) + "  ";
}

String Failure::toMarkdown() const
{
    if (kind == FailureKind::Empty)
        return "All OK";

    return "### " + getFailureName (kind) + newLine + getTimeLine() + getLocationLine()
         + (value != 0.0 ? boldLine ("AdditionalInfo", String (value, 3)) : String()) + newLine;
}

String StringMessage::toMarkdown() const
{
    return message + "(CI: " + code (String (callbackIndex)) + ")  ";
}

String AudioSettingChange::toMarkdown() const
{
    return "### " + getFailureName (kind) + newLine + getTimeLine()
         + boldLine ("Old", String (oldValue)) + boldLine ("New", String (newValue)) + newLine;
}

String ParameterChange::toMarkdown() const
{
    return "**Parameter Change** ID: " + code (text) + " value: " + code (value.toString()) + "  CI: " + code (String (callbackIndex)) + "  ";
}

} // namespace orva::debuglog
