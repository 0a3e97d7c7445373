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

/** What a script reaches by a fixed name. */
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

/** What the functions of those classes hand out. */
namespace ScriptingObjects
{
    class ScriptAudioFile;
    class ScriptSliderPackData;
    class ScriptTableData;
}

} // namespace orva
