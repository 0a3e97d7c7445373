// Handles on other modules, and an audio file of the script's own.

const var slot = Synth.getSlotFX ("SlotFX");
const var slotEffect = slot.getCurrentEffect();
const var slotChannels = Synth.getRoutingMatrix ("SlotFX");
reg slotLevel = slotChannels.getSourceGainValue (0);

const var envelopeCurve = Synth.getTableProcessor ("TableEnvelope");
envelopeCurve.restoreFromBase64 (0, envelopeCurve.exportAsBase64 (0));

const var looper = Synth.getAudioSampleProcessor ("AudioLooper");
reg looperLength = looper.getSampleLength();

const var room = Engine.createAndRegisterAudioFile (0);
room.loadFile ("{PROJECT_FOLDER}Room.wav");
