/*
 * Runs each generated program twice, as compiled C++ and through the signal language, and compares
 * results and variables bit by bit. The seed ties the two together: it recreates the source whose
 * C++ form is f. Both sides keep their variables from one argument to the next, so they have to be
 * called in step, and an invalid operation ends the whole program's turn, not just that argument.
 */
#include <cfenv>
#include "snex/types/DynType.h"
#include "tests/snex/both/RandomPrograms.h"
#include "tests/snex/support/ProgramGenerator.h"
#include "tests/snex/support/Programs.h"

using snex::jit::TypedValue;

static juce::String toHex (const void* data, size_t size)     { return juce::String::toHexString (data, (int) size, 4); }

TEST_CASE ("Signal language: random programs give the same bits as C++")
{
    int numCompared = 0;

    for (const auto& [seed, f, members] : randomPrograms)
    {
        const auto code = snex::test::ProgramGenerator (seed).create();
        snex::test::Program program (code, { "ConstantFolding", "DeadCodeElimination", "Inlining" });
        const auto& data = program.functionClass->getData();

        for (const auto argument : { 0, 3, -7, 1000000 })
        {
            INFO ("seed ", seed, ", argument ", argument, "\n", code);
            std::feclearexcept (FE_INVALID);
            const auto expected = f (argument);

            // C++ promises nothing about what is no number, or too large for one.
            if (std::fetestexcept (FE_INVALID) != 0)
                break;

            REQUIRE (program.call ("f", { TypedValue (argument) }).toInt() == expected);
            ++numCompared;

            // The index moves on only for members that are compared, so members has no entry for a
            // DynType.
            for (size_t i = 0; const auto* const member : data.getMembers())
                if (const auto size = member->getType().getSize(); member->getType().as<snex::jit::DynType>() == nullptr)
                    REQUIRE_MESSAGE (toHex (data.getData() + member->position, size) == toHex (members[i++], size), member->symbol.id.toString());
        }
    }

    // Guards against a run in which invalid operations end nearly every program before anything is
    // compared.
    CHECK (numCompared > (int) randomPrograms.size());
}
