// Runs a script file without an instrument, or all scripts of an instrument, and prints what they print and what their errors say.

#include <iostream>
#include "base/system/WindowManagerNames.h"
#include "scripting/engine/OrvaJavascriptEngine.h"
#include "base/debug/ScriptComplaint.h"
#include "tools/script/Instrument.h"

namespace
{

/** Included scripts stand beside the script itself. */
struct FileEnvironment : public orva::ScriptEnvironment
{
    explicit FileEnvironment (const juce::File& f) : folder (f) {}

    orva::script::Lane getCurrentLane() const override                          { return orva::script::Lane::background; }
    void report (const juce::String& text) const override                       { std::cerr << text << std::endl; }

    std::optional<juce::String> getEmbeddedScript (const juce::String& name) const override
    {
        const auto file = folder.getChildFile (name);
        return file.existsAsFile() ? std::optional (file.loadFileAsString()) : std::nullopt;
    }

    const juce::File folder;
};

/** Console.print (value) */
class ConsoleApi : public orva::ApiClass
{
public:
    ConsoleApi() : ApiClass (0)                        { addFunction ("print", orva::api<&ConsoleApi::print>); }
    juce::Identifier getObjectName() const override     { return "Console"; }

private:
    void print (const juce::var& value)
    {
        std::cout << (value.isObject() ? orva::DebugableObjectBase::getTextForValue (value) : value.toString()) << std::endl;
    }
};

int report (const juce::Result& result)
{
    if (result.failed())
        std::cerr << result.getErrorMessage().trimEnd() << std::endl;

    return result.failed() ? 1 : 0;
}

} // namespace

int main (int argc, char** argv)
{
    orva::registerWindowManagerNames();     // instruments may show messages
    const juce::ScopedJuceInitialiser_GUI juce;
    orva::ScriptComplaint::listen();

    if (argc < 2)
    {
        std::cout << "orva_script <file or instrument> [expression...]\n\n"
                     "Runs the script, then prints the value of each expression. A script prints with Console.print (value).\n"
                     "Of an instrument, such as the folder product, it runs all scripts and plays a note; expressions are\n"
                     "evaluated in the script of the interface.\n";
        return 2;
    }

    const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (juce::CharPointer_UTF8 (argv[1]));

    if (file.isDirectory())
    {
        juce::StringArray expressions;

        for (int i = 2; i < argc; ++i)
            expressions.add (juce::CharPointer_UTF8 (argv[i]));

        return runInstrument (file, expressions);
    }

    if (! file.existsAsFile())
        return report (juce::Result::fail ("No such file: " + file.getFullPathName()));

    orva::OrvaJavascriptEngine engine (nullptr, std::make_shared<FileEnvironment> (file.getParentDirectory()));
    engine.registerApiClass (new ConsoleApi());
    engine.setGlobals (new orva::VariableObject());

    auto exitCode = report (engine.execute (file.loadFileAsString(), true, "onInit"));

    for (int i = 2; i < argc && exitCode == 0; ++i)
        exitCode = report (engine.execute ("Console.print (" + juce::String (juce::CharPointer_UTF8 (argv[i])) + ");", false, "onInit"));

    return exitCode;
}
