#pragma once

#include "scripting/engine/run/Scope.h"
#include "scripting/engine/run/Value.h"

namespace orva::script
{

/** How a statement ended. Anything but `normal` ends the blocks around it, up to the loop or call that it is meant for. */
enum class StatementResult { normal, returned, breakRequested, continueRequested };

/** A node of a parsed script. Nodes never change while they run: several lanes run the same tree. */
class Statement
{
public:
    explicit Statement (const CodeLocation& l) : location (l) {}
    virtual ~Statement() = default;

    /** `returnedValue` receives the value of a return statement; null where none is possible. This one does nothing. */
    virtual StatementResult perform (Scope&, juce::var* /*returnedValue*/)     { return StatementResult::normal; }

    const CodeLocation location;

private:
    JUCE_DECLARE_NON_COPYABLE (Statement)
};

using StatementPtr = std::unique_ptr<Statement>;

} // namespace orva::script
