// Writes random programs as C++ into a file, for the test that compares what they compute.

#include "snex/runtime/Compiler.h"
#include "snex/runtime/GlobalScope.h"
#include "snex/types/DynType.h"
#include "tests/snex/support/PlainProgramGenerator.h"
#include "tests/snex/support/ProgramGenerator.h"

int main (int numArguments, char** arguments)
{
    using namespace snex::jit;

    if (numArguments != 2)
        return 2;

    juce::String programs, list;

    for (int seed = 1; seed <= 150; ++seed)
    {
        const auto code = snex::test::ProgramGenerator (seed).create();
        GlobalScope scope;
        Compiler compiler (scope);
        const auto program = compiler.compileToFunctionClass (code);
        const auto text = Compiler (scope).writeAsCpp (code);

        if (text.isEmpty())
        {
            std::cerr << "Can't compile program " << seed << ": " << compiler.getCompileResult().getErrorMessage() << "\n" << code;
            return 1;
        }

        const auto name = "p" + juce::String (seed);
        programs << "namespace " << name << "\n{\n" << text << "}\n\n";
        list << "    { " << seed << ", " << name << "::f, {";

        // Views have addresses in them.
        for (const auto* const member : program->getData().getMembers())
            if (member->getType().as<DynType>() == nullptr)
                list << " &" << name << "::" << member->symbol.id.id.toString() << ",";

        list << " } },\n";
    }

    juce::String plainList;

    for (int seed = 1; seed <= 400; ++seed)
    {
        const auto name = "q" + juce::String (seed);
        programs << "namespace " << name << "\n{\n" << snex::test::PlainProgramGenerator (seed).create() << "}\n\n";
        plainList << "    { " << seed << ", " << name << "::f },\n";
    }

    const auto text = "#include <climits>\n#include \"tests/snex/both/RandomPrograms.h\"\n#include \"tests/snex/both/Types.h\"\n\nusing namespace cplusplus;\n\n"
                      + programs + "const std::vector<RandomProgram> randomPrograms\n{\n" + list + "};\n\n"
                      + "const std::vector<PlainProgram> plainPrograms\n{\n" + plainList + "};\n";
    return juce::File (arguments[1]).replaceWithText (text) ? 0 : 1;
}
