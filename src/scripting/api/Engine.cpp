#include "scripting/api/Engine.h"
#include "core/controller/MainController.h"
#include "scripting/processors/ScriptBaseMidiProcessor.h"

namespace orva::ScriptingApi
{

Engine::Engine (ProcessorWithScriptingContent* p)
    : ScriptingObject (p, p->asProcessor()),
      ApiClass (0),
      midiProcessor (dynamic_cast<ScriptBaseMidiProcessor*> (p))
{
    addFunction ("allNotesOff", api<&Engine::allNotesOff>);
    addFunction ("getUptime", api<&Engine::getUptime>);
    addFunction ("getHostBpm", api<&Engine::getHostBpm>);
    addFunction ("setHostBpm", api<&Engine::setHostBpm>);
    addFunction ("getCpuUsage", api<&Engine::getCpuUsage>);
    addFunction ("getNumVoices", api<&Engine::getNumVoices>);
    addFunction ("getMemoryUsage", api<&Engine::getMemoryUsage>);
    addFunction ("getMilliSecondsForTempo", api<&Engine::getMilliSecondsForTempo>);
    addFunction ("getSamplesForMilliSeconds", api<&Engine::getSamplesForMilliSeconds>);
    addFunction ("getMilliSecondsForSamples", api<&Engine::getMilliSecondsForSamples>);
    addFunction ("getQuarterBeatsForMilliSeconds", api<&Engine::getQuarterBeatsForMilliSeconds>);
    addFunction ("getQuarterBeatsForSamples", api<&Engine::getQuarterBeatsForSamples>);
    addFunction ("getSamplesForQuarterBeats", api<&Engine::getSamplesForQuarterBeats>);
    addFunction ("getMilliSecondsForQuarterBeats", api<&Engine::getMilliSecondsForQuarterBeats>);
    addFunction ("getQuarterBeatsForMilliSecondsWithTempo", api<&Engine::getQuarterBeatsForMilliSecondsWithTempo>);
    addFunction ("getQuarterBeatsForSamplesWithTempo", api<&Engine::getQuarterBeatsForSamplesWithTempo>);
    addFunction ("getSamplesForQuarterBeatsWithTempo", api<&Engine::getSamplesForQuarterBeatsWithTempo>);
    addFunction ("getMilliSecondsForQuarterBeatsWithTempo", api<&Engine::getMilliSecondsForQuarterBeatsWithTempo>);
    addFunction ("getGainFactorForDecibels", api<&Engine::getGainFactorForDecibels>);
    addFunction ("getDecibelsForGainFactor", api<&Engine::getDecibelsForGainFactor>);
    addFunction ("getFrequencyForMidiNoteNumber", api<&Engine::getFrequencyForMidiNoteNumber>);
    addFunction ("getPitchRatioFromSemitones", api<&Engine::getPitchRatioFromSemitones>);
    addFunction ("getSemitonesFromPitchRatio", api<&Engine::getSemitonesFromPitchRatio>);
    addFunction ("addModuleStateToUserPreset", api<&Engine::addModuleStateToUserPreset>, Runs::offAudioThread);
    addFunction ("getSampleRate", api<&Engine::getSampleRate>);
    addFunction ("setMinimumSampleRate", api<&Engine::setMinimumSampleRate>);
    addFunction ("getMidiNoteName", api<&Engine::getMidiNoteName>);
    addFunction ("getMidiNoteFromName", api<&Engine::getMidiNoteFromName>);
    addFunction ("getMacroName", api<&Engine::getMacroName>);
    addFunction ("setFrontendMacros", api<&Engine::setFrontendMacros>);
    addFunction ("setKeyColour", api<&Engine::setKeyColour>);
    addFunction ("showErrorMessage", api<&Engine::showErrorMessage>, Runs::offAudioThread);
    addFunction ("showMessage", api<&Engine::showMessage>, Runs::offAudioThread);
    addFunction ("setLowestKeyToDisplay", api<&Engine::setLowestKeyToDisplay>);
    addFunction ("openWebsite", api<&Engine::openWebsite>, Runs::offAudioThread);
    addFunction ("loadNextUserPreset", api<&Engine::loadNextUserPreset>, Runs::offAudioThread);
    addFunction ("loadPreviousUserPreset", api<&Engine::loadPreviousUserPreset>, Runs::offAudioThread);
    addFunction ("getExpansionList", api<&Engine::getExpansionList>);
    addFunction ("setCurrentExpansion", api<&Engine::setCurrentExpansion>, Runs::offAudioThread);
    addFunction ("setUserPresetTagList", api<&Engine::setUserPresetTagList>);
    addFunction ("getCurrentUserPresetName", api<&Engine::getCurrentUserPresetName>);
    addFunction ("saveUserPreset", api<&Engine::saveUserPreset>, Runs::offAudioThread);
    addFunction ("loadUserPreset", api<&Engine::loadUserPreset>, Runs::offAudioThread);
    addFunction ("getUserPresetList", api<&Engine::getUserPresetList>);
    addFunction ("isMpeEnabled", api<&Engine::isMpeEnabled>);
    addFunction ("createMidiList", api<&Engine::createMidiList>);
    addFunction ("getPlayHead", api<&Engine::getPlayHead>);
    addFunction ("dumpAsJSON", api<&Engine::dumpAsJSON>, Runs::offAudioThread);
    addFunction ("loadFromJSON", api<&Engine::loadFromJSON>);
    addFunction ("matchesRegex", api<&Engine::matchesRegex>);
    addFunction ("getRegexMatches", api<&Engine::getRegexMatches>);
    addFunction ("doubleToString", api<&Engine::doubleToString>);
    addFunction ("getMasterPeakLevel", api<&Engine::getMasterPeakLevel>);
    addFunction ("getOS", api<&Engine::getOS>);
    addFunction ("getDeviceType", api<&Engine::getDeviceType>);
    addFunction ("getDeviceResolution", api<&Engine::getDeviceResolution>);
    addFunction ("isPlugin", api<&Engine::isPlugin>);
    addFunction ("getPreloadProgress", api<&Engine::getPreloadProgress>);
    addFunction ("getPreloadMessage", api<&Engine::getPreloadMessage>);
    addFunction ("getZoomLevel", api<&Engine::getZoomLevel>);
    addFunction ("getVersion", api<&Engine::getVersion>);
    addFunction ("getName", api<&Engine::getName>);
    addFunction ("getFilterModeList", api<&Engine::getFilterModeList>);
    addFunction ("sortWithFunction", api<&Engine::sortWithFunction>);
    addFunction ("setAllowDuplicateSamples", api<&Engine::setAllowDuplicateSamples>);
    addFunction ("isControllerUsedByAutomation", api<&Engine::isControllerUsedByAutomation>);
    addFunction ("getSettingsWindowObject", api<&Engine::getSettingsWindowObject>);
    addFunction ("createTimerObject", api<&Engine::createTimerObject>);
    addFunction ("createExpansionHandler", api<&Engine::createExpansionHandler>);
    addFunction ("createGlobalScriptLookAndFeel", api<&Engine::createGlobalScriptLookAndFeel>);
    addFunction ("createMessageHolder", api<&Engine::createMessageHolder>);
    addFunction ("createSliderPackData", api<&Engine::createSliderPackData>);
    addFunction ("createAndRegisterSliderPackData", api<&Engine::createAndRegisterSliderPackData>);
    addFunction ("createAndRegisterTableData", api<&Engine::createAndRegisterTableData>);
    addFunction ("createAndRegisterAudioFile", api<&Engine::createAndRegisterAudioFile>);
    addFunction ("createDspNetwork", api<&Engine::createDspNetwork>);
    addFunction ("getDspNetworkReference", api<&Engine::getDspNetworkReference>);
    addFunction ("loadFont", api<&Engine::loadFont>);
    addFunction ("loadFontAs", api<&Engine::loadFontAs>);
    addFunction ("setGlobalFont", api<&Engine::setGlobalFont>, Runs::offAudioThread);
    addFunction ("extendTimeOut", api<&Engine::extendTimeOut>);
    addFunction ("getControlRateDownsamplingFactor", api<&Engine::getControlRateDownsamplingFactor>);
    addFunction ("undo", api<&Engine::undo>, Runs::offAudioThread);
    addFunction ("redo", api<&Engine::redo>, Runs::offAudioThread);
    addFunction ("setLatencySamples", api<&Engine::setLatencySamples>);
    addFunction ("getLatencySamples", api<&Engine::getLatencySamples>);
    addFunction ("showYesNoWindow", api<&Engine::showYesNoWindow>, Runs::offAudioThread);

    // Work for the authors of an instrument: a finished one has its resources built in.
    addFunction ("loadAudioFilesIntoPool", api<&Engine::doNothing>);
    addFunction ("clearMidiFilePool", api<&Engine::doNothing>);
    addFunction ("clearSampleMapPool", api<&Engine::doNothing>);
    addFunction ("rebuildCachedPools", api<&Engine::doNothing>);
    addFunction ("loadImageIntoPool", api<&Engine::ignoreText>);
    addFunction ("setCompileProgress", api<&Engine::ignoreNumber>);
    addFunction ("getSampleFilesFromDirectory", api<&Engine::findNoSampleFiles>);
}

MainController& Engine::getController() const noexcept
{
    return *getScriptProcessor()->getController();
}

bool Engine::isOnAudioThread() const noexcept
{
    return getController().getKillStateHandler().isOnAudioThread();
}

} // namespace orva::ScriptingApi
