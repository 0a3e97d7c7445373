#pragma once

/** The classes of the script modules, for headers that only need their names. */
namespace orva
{

class ComplexDataHolder;
class JavascriptMidiProcessor;
class JavascriptProcessor;
class NetworkHolder;
class OrvaJavascriptEngine;
class ProcessorWithScriptingContent;
class ScriptBaseMidiProcessor;
class ScriptNetwork;

/** Classes that scripts reach by a fixed name. */
namespace ScriptingApi
{
    class Colours;
    class Console;
    class Content;
    class Engine;
    class FileSystem;
    class Message;
    class ModuleIds;
    class Sampler;
    class ScriptComponent;
    class Server;
    class Synth;
}

/** Objects that the functions of those classes return. */
namespace ScriptingObjects
{
    class ScriptAudioFile;
    class ScriptSliderPackData;
    class ScriptTableData;
}

} // namespace orva
