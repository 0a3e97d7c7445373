#include "nodes/analyse/Analyser.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/analyse/AnalyseNodes.h"

namespace scriptnode::analyse
{

NodeForms getFft()             { return makeForms<analyse_base<FFT>, void, BypassTime::Fixed>(); }
NodeForms getOscilloscope()    { return makeForms<analyse_base<Oscilloscope>, void, BypassTime::Fixed>(); }

} // namespace scriptnode::analyse
