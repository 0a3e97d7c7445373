#pragma once

#include "tests/scripting/ScriptInstance.h"
#include "tests/scripting/engine/ScriptFixture.h"

namespace orva::test
{

/** Runs code that leaves its outcome in the variable r, in "onInit", and compares what `describe` says about it, or the error
    message without its place. */
inline void checkApi (ScriptInstance& instance, std::initializer_list<ScriptCase> cases)
{
    for (auto& c : cases)
    {
        CAPTURE (std::string (c.code));
        const auto error = instance.compile ("var r; " + juce::String (c.code));
        const auto outcome = error.isEmpty() ? describe (instance.get ("r")) : error.fromFirstOccurrenceOf (": ", false, false).trimEnd();
        CHECK (outcome.toStdString() == std::string (c.expected));
    }
}

} // namespace orva::test
