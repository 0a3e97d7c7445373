#pragma once

/** The classes of signal graphs, for headers that only need their names. */
namespace orva
{
class MainController;
}

namespace scriptnode
{

using namespace orva;

class DspNetwork;
class NetworkEdit;

class NodeBase;
class NodeContainer;
class NodeParameter;
class MacroParameter;
class ModulationSourceNode;
class ModulationTarget;
class ConnectionBase;
class WrapperNode;

class OrvaDspBase;
class HardcodedNode;
class RestorableNode;
class NodeProperty;
class NodeFactory;

struct PrepareSpecs;
struct ProcessData;

} // namespace scriptnode
