#pragma once

#include "snex/codegen/CodeBuilder.h"
#include "snex/types/ComplexType.h"

namespace snex::jit
{

/** For an inliner that emits a call's code. */
struct AsmInlineData final : public InlineData
{
    explicit AsmInlineData (CodeBuilder& b) : gen (b) {}

    bool isHighLevel() const noexcept override      { return false; }

    CodeBuilder& gen;

    /** Where the object of a member function lies. */
    CodeBuilder::Mem object;
    ComplexType* objectType = nullptr;

    /** Numbers, or the addresses of what is passed by reference. */
    std::vector<Value> args;

    /** The result of the call. The inliner sets it if the function returns something. */
    Value target;
};

} // namespace snex::jit
