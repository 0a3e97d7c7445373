#include "nodes/routing/MidSide.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/routing/RoutingNodes.h"

namespace scriptnode::routing
{

NodeForms getMsEncoder()    { return makeForms<MsEncoder, void, BypassTime::Fixed>(); }
NodeForms getMsDecoder()    { return makeForms<MsDecoder, void, BypassTime::Fixed>(); }

} // namespace scriptnode::routing
