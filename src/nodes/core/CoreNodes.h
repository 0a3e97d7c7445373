#pragma once

#include "nodes/algorithm/NodeFactory.h"

/** The nodes of this folder, each from its own file. */
namespace scriptnode::core
{

NodeForms getFilePlayer();
NodeForms getFixDelay();
NodeForms getFm();
NodeForms getGain();
NodeForms getMidiSource();
NodeForms getMonoToStereo();
NodeForms getOscillator();
NodeForms getPeak();
NodeForms getRamp();
NodeForms getRampEnvelope();
NodeForms getSequencer();
NodeForms getSmoother();
NodeForms getSynthModulation();
NodeForms getTable();
NodeForms getTempoSync();
NodeForms getTimer();

} // namespace scriptnode::core
