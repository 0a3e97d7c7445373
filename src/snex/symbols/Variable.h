#pragma once

#include "snex/types/SymbolRecord.h"

namespace snex::jit
{

/** A variable of a program. All references to it share this object, so the code generator can keep its own data here. */
class Variable final : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Variable>;

    enum class Home
    {
        local,              /**< belongs to one run of a function */
        parameter,          /**< `position` is its place among the function's arguments */
        inlinedParameter,   /**< of a function whose body was copied to the place of a call, see Operations::InlinedArgument */
        loopIterator,       /**< see Operations::Loop */
        classData,          /**< lasts as long as the class. `position` is its offset in the class data */
        member              /**< of the object that a struct's function works on. `position` is its offset there */
    };

    Variable (SymbolRecord s, Home h, size_t p = 0) : symbol (std::move (s)), home (h), position (p) {}

    const TypeDescriptor& getType() const noexcept      { return symbol.type; }

    SymbolRecord symbol;
    const Home home;
    const size_t position;

    /** Free for whoever generates code: where he keeps what he knows of it. */
    int slot = -1;
};

} // namespace snex::jit
