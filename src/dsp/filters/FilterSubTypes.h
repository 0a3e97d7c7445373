#pragma once

// All algorithms for MultiChannelFilter

#include "dsp/filters/LadderSubType.h"
#include "dsp/filters/LinkwitzRiley.h"
#include "dsp/filters/MoogFilterSubType.h"
#include "dsp/filters/PhaseAllpassSubType.h"
#include "dsp/filters/RingmodFilterSubType.h"
#include "dsp/filters/SimpleOnePoleSubType.h"
#include "dsp/filters/StateVariableEqSubType.h"
#include "dsp/filters/StateVariableFilterSubType.h"
#include "dsp/filters/StaticBiquadSubType.h"
