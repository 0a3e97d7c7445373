#include "base/debug/ManualDebugObject.h"
#include "base/debug/SettableDebugInfo.h"
#include "snex/runtime/ClassScope.h"
#include "snex/runtime/GlobalScope.h"

namespace snex::jit
{

namespace
{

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

/** The functions that give a program its tables and audio files. */
struct BufferHelp final : orva::ManualDebugObject
{
    struct Function { const char* name; const char* code; const char* description; };

    static constexpr Function functions[]
    {
        { "create", "Buffer.create(int size)", "Creates a empty buffer with the given size" },
        { "getAudioFile", "Buffer.getAudioFile(int fileIndex)", "returns a wrapped block for the given audio file" },
        { "getTableData", "Buffer.getTableData(int tableIndex)", "returns a wrapped block for the given look up table" }
    };

    juce::Identifier getObjectName() const override         { return "Buffer"; }
    juce::String getCategory() const override               { return "API call"; }
    int getTypeNumber() const override                      { return objectRow; }

    void getAllConstantNames (juce::Array<juce::Identifier>& names) const override
    {
        for (const auto& function : functions)
            names.add (function.name);
    }

    std::unique_ptr<orva::DebugInformationBase> getDebugInformationForProperty (const juce::Identifier& id) override
    {
        for (const auto& function : functions)
            if (id == juce::Identifier (function.name))
                return createHelp (Types::Block, "API call", function.code, function.code, function.description);

        return nullptr;
    }
};

} // namespace

void ClassScope::createHelpEntries (std::vector<std::unique_ptr<orva::DebugInformationBase>>& entries)
{
    struct BasicType { const char* name; Types::TypeId type; const char* description; };
    struct Template { const char* name; const char* code; const char* description; };

    static constexpr BasicType types[]
    {
        { "int", Types::Integer, "A 32bit integer type" },
        { "bool", Types::Integer, "A boolean type (true | false)" },
        { "float", Types::Float, "A 32bit floating point type" },
        { "sfloat", Types::Float, "A smoothed floating point value " },
        { "double", Types::Double, "A 64bit floating point type" },
        { "sdouble", Types::Double, "A smoothed 64bit floating point value" },
        { "block", Types::Block, "A wrapper around a array of float numbers" }
    };

    static constexpr Template templates[]
    {
        { "processChannel", "void processChannel(block channel, int channelIndex)\n{\n\t\n}\n", "Block based channel processing" },
        { "processSample", "float processSample(float input)\n{\n\treturn input;\n}\n", "Mono (or stateless) sample processing" },
        { "setParameter", "void setParameterX(double value)\n{\n\t\n}\n", "Parameter callback template" },
        { "processFrame", "void processFrame(block frame)\n{\n\t\n}\n", "Interleaved frame processing callback" },
        { "for-loop", "for (auto& s : channel)\n\t{\n\t\t\n\t}\n\t", "A range based for loop over a block" }
    };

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

    if (parent != nullptr && parent->scopeType == ScopeType::Global)
        entries.push_back (std::make_unique<orva::ObjectDebugInformation> (getGlobalScope().findObjectClass (NamespacedIdentifier ("Console")), objectRow));

    entries.push_back (std::make_unique<orva::ManualDebugObject::Holder> (std::make_unique<BufferHelp>()));
}

} // namespace snex::jit
