/*
 * Fills a list with rows of help: basic types, templates of code to insert, and the Console
 * object. Two constant tables hold the texts, and createHelp() makes a row of each of their
 * entries. The type of a row is either a Types::TypeId or a number from RowType, and
 * JitObject::getColourAndLetterForType() looks up a colour and a letter by it.
 */
#include "base/debug/ObjectDebugInformation.h"
#include "base/debug/SettableDebugInfo.h"
#include "snex/runtime/ClassScope.h"
#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

namespace
{

// The badge table in JitObject::getColourAndLetterForType() repeats these numbers as bare values,
// so change them in both places. They share a field with Types::TypeId and must differ from its
// values.
enum RowType { objectRow = 9001, templateRow = 9002 };

std::unique_ptr<orva::SettableDebugInfo> createHelp (int type, const char* category, const juce::String& name, const juce::String& code, const juce::String& description)
{
    auto row = std::make_unique<orva::SettableDebugInfo>();
    row->type = type;
    row->category = category;
    row->name = name;
    row->codeToInsert = code;
    row->description.append ("\n" + description, juce::Font (14.0f), juce::Colours::black);
    return row;
}

} // namespace

void ClassScope::createHelpEntries (std::vector<std::unique_ptr<orva::DebugInformationBase>>& entries)
{
    struct BasicType { const char* name; Types::TypeId type; const char* description; };
    struct Template { const char* name; const char* code; const char* description; };

    static constexpr BasicType types[]
    {
        { "int", Types::Integer, "A 32bit integer type" },
        { "float", Types::Float, "A 32bit floating point type" },
        { "sfloat", Types::Float, "A smoothed floating point value " },
        { "double", Types::Double, "A 64bit floating point type" },
        { "sdouble", Types::Double, "A smoothed 64bit floating point value" },
        { "block", Types::Block, "A wrapper around a array of float numbers" },
        { "OrvaEvent", Types::Pointer, "What handleEvent gets: getNoteNumber(), getVelocity(), getChannel(), and dword1 % 256 for its type" }
    };

    // The loop has a tab on each line but its first, which suits a place that is already indented
    // by one, and it expects a block named channel, as processChannel has it. In handleEvent, %
    // 256 takes the lowest byte of dword1: type 1 on channel 2 makes 1 + 2 * 256 = 513 in the
    // lower two bytes, and 513 % 256 is 1.
    static constexpr Template templates[]
    {
        { "prepare", "void prepare(double sampleRate, int blockSize, int numChannels)\n{\n\t\n}\n", "Called before anything sounds, and when one of the three changes" },
        { "reset", "void reset()\n{\n\t\n}\n", "Called before each note of a voice, and when the sound begins anew" },
        { "handleEvent", "void handleEvent(OrvaEvent& event)\n{\n\tconst int type = event.dword1 % 256;\n\t\n\tif (type == 1)\n\t{\n\t\t\n\t}\n}\n",
          "Called with each event. Its type is 1 for a key that goes down, 2 for one that comes up, 3 for a controller and 4 for the pitch wheel. "
          "getNoteNumber() is the key or the controller, getVelocity() the velocity or the value. They are the bytes of dword1: type, channel, number, value" },
        { "processChannel", "void processChannel(block channel, int channelIndex)\n{\n\t\n}\n", "Block based channel processing" },
        { "processSample", "float processSample(float input)\n{\n\treturn input;\n}\n", "Mono (or stateless) sample processing" },
        { "setParameter", "void setParameterX(double value)\n{\n\t\n}\n", "Parameter callback template" },
        { "processFrame", "void processFrame(block frame)\n{\n\t\n}\n", "Interleaved frame processing callback" },
        { "for-loop", "for (auto& s : channel)\n\t{\n\t\t\n\t}\n\t", "A range based for loop over a block" }
    };

    // Another call with the same list replaces the rows instead of adding them twice.
    entries.clear();

    for (const auto& t : types)
    {
        auto row = createHelp (t.type, "Basic Type", t.name, t.name, t.description);
        row->dataType = t.name;
        entries.push_back (std::move (row));
    }

    for (const auto& t : templates)
    {
        auto row = createHelp (templateRow, "Template", t.name, t.code, t.description);

        if (row->name == "for-loop")
            row->dataType = "float";

        entries.push_back (std::move (row));
    }

    // A class scope lists the console if it lies directly below the global scope. The name has to
    // equal the classSymbol of the object, or findObjectClass() returns null.
    if (parent != nullptr && parent->scopeType == ScopeType::Global)
        entries.push_back (std::make_unique<orva::ObjectDebugInformation> (getGlobalScope().findObjectClass (NamespacedIdentifier ("Console")), objectRow));
}

} // namespace snex::jit
