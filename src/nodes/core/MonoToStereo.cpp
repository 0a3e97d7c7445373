#include "nodes/core/MonoToStereo.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

NodeForms getMonoToStereo()    { return makeForms<mono2stereo>(); }

} // namespace scriptnode::core
