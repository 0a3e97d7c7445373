#include "nodes/core/Peak.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"

namespace scriptnode::core
{

NodeForms getPeak()    { return makeForms<peak>(); }

} // namespace scriptnode::core
