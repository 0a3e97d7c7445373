#include "scripting/api/Synth.h"
#include "core/synth/ModulatorSynth.h"
#include "scripting/processors/JavascriptMidiProcessor.h"

namespace orva::ScriptingApi
{

Synth::Synth (ProcessorWithScriptingContent* p, ModulatorSynth* ownerSynth)
    : ScriptingObject (p, p->asProcessor()),
      ApiClass (0),
      owner (ownerSynth),
      parentMidiProcessor (dynamic_cast<ScriptBaseMidiProcessor*> (p)),
      scriptMidiProcessor (dynamic_cast<JavascriptMidiProcessor*> (p))
{
    addFunction ("getNumChildSynths", api<&Synth::getNumChildSynths>);
    addFunction ("addToFront", api<&Synth::addToFront>);
    addFunction ("deferCallbacks", api<&Synth::deferCallbacks>);
    addFunction ("noteOff", api<&Synth::noteOff>);
    addFunction ("noteOffByEventId", api<&Synth::noteOffByEventId>);
    addFunction ("noteOffDelayedByEventId", api<&Synth::noteOffDelayedByEventId>);
    addFunction ("playNote", api<&Synth::playNote>);
    addFunction ("playNoteWithStartOffset", api<&Synth::playNoteWithStartOffset>);
    addFunction ("setAttribute", api<&Synth::setAttribute>);
    addFunction ("getAttribute", api<&Synth::getAttribute>);
    addFunction ("addNoteOn", api<&Synth::addNoteOn>);
    addFunction ("addNoteOff", api<&Synth::addNoteOff>);
    addFunction ("addVolumeFade", api<&Synth::addVolumeFade>);
    addFunction ("addPitchFade", api<&Synth::addPitchFade>);
    addFunction ("addController", api<&Synth::addController>);
    addFunction ("addMessageFromHolder", api<&Synth::addMessageFromHolder>);
    addFunction ("setVoiceGainValue", api<&Synth::setVoiceGainValue>);
    addFunction ("setVoicePitchValue", api<&Synth::setVoicePitchValue>);
    addFunction ("startTimer", api<&Synth::startTimer>);
    addFunction ("stopTimer", api<&Synth::stopTimer>);
    addFunction ("isTimerRunning", api<&Synth::isTimerRunning>);
    addFunction ("getTimerInterval", api<&Synth::getTimerInterval>);
    addFunction ("setMacroControl", api<&Synth::setMacroControl>);
    addFunction ("sendController", api<&Synth::sendController>);
    addFunction ("sendControllerToChildSynths", api<&Synth::sendController>);
    addFunction ("setModulatorAttribute", api<&Synth::setModulatorAttribute>);
    addFunction ("addModulator", api<&Synth::addModulator>, Runs::offAudioThread);
    addFunction ("addEffect", api<&Synth::addEffect>, Runs::offAudioThread);
    addFunction ("removeEffect", api<&Synth::removeEffect>, Runs::offAudioThread);
    addFunction ("removeModulator", api<&Synth::removeModulator>, Runs::offAudioThread);
    addFunction ("getModulator", api<&Synth::getModulator>);
    addFunction ("getEffect", api<&Synth::getEffect>);
    addFunction ("getAllEffects", api<&Synth::getAllEffects>);
    addFunction ("getMidiProcessor", api<&Synth::getMidiProcessor>);
    addFunction ("getAudioSampleProcessor", api<&Synth::getAudioSampleProcessor>);
    addFunction ("getSampler", api<&Synth::getSampler>);
    addFunction ("getTableProcessor", api<&Synth::getTableProcessor>);
    addFunction ("getMidiPlayer", api<&Synth::getMidiPlayer>);
    addFunction ("getSlotFX", api<&Synth::getSlotFX>);
    addFunction ("getRoutingMatrix", api<&Synth::getRoutingMatrix>);
    addFunction ("getChildSynth", api<&Synth::getChildSynth>);
    addFunction ("getChildSynthByIndex", api<&Synth::getChildSynthByIndex>);
    addFunction ("getIdList", api<&Synth::getIdList>);
    addFunction ("getModulatorIndex", api<&Synth::getModulatorIndex>);
    addFunction ("getAllModulators", api<&Synth::getAllModulators>);
    addFunction ("getNumPressedKeys", api<&Synth::getNumPressedKeys>);
    addFunction ("isLegatoInterval", api<&Synth::isLegatoInterval>);
    addFunction ("isSustainPedalDown", api<&Synth::isSustainPedalDown>);
    addFunction ("isKeyDown", api<&Synth::isKeyDown>);
    addFunction ("setClockSpeed", api<&Synth::setClockSpeed>);
    addFunction ("setShouldKillRetriggeredNote", api<&Synth::setShouldKillRetriggeredNote>);
}

bool Synth::check (bool isRight, const char* message) noexcept
{
    if (! isRight)
        reportObjectError ([=] { return message; });

    return isRight;
}

} // namespace orva::ScriptingApi
