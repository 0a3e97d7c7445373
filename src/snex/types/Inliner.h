#pragma once

#include <functional>
#include <vector>
#include "snex/types/NamespacedIdentifier.h"
#include "snex/types/TypeDescriptor.h"

namespace snex::jit
{

/** An argument between "<" and ">" behind a function's name: a type, or else a number. */
struct TemplateParameter
{
    bool isConstant() const noexcept        { return ! type.isDefinite(); }

    TypeDescriptor type;
    int constant = 0;
};

/** A call, for an inliner. There is one form for each moment at which inliners run:
    ReturnTypeInlineData, SyntaxTreeInlineData and AsmInlineData. */
struct InlineData
{
    virtual ~InlineData() = default;
    virtual bool isHighLevel() const noexcept = 0;

    std::vector<TemplateParameter> templateParameters;
};

/** Replaces the calls of a function by code. */
class Inliner final : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<Inliner>;
    using Function = std::function<juce::Result (InlineData&)>;

    Inliner (const NamespacedIdentifier& function, Function asmFunction, Function highLevelFunction);

    /** An inliner that must have been used before code is generated. */
    static Ptr createHighLevelInliner (const NamespacedIdentifier& function, Function highLevelFunction);

    /** An inliner for the operators of wrap, span and dyn, whose code the code generator knows itself. */
    static Ptr createBuiltInOperator (const NamespacedIdentifier& function)     { return new Inliner (function, {}, {}); }

    /** Runs the form that belongs to the data. */
    juce::Result process (InlineData&) const;

    const NamespacedIdentifier functionName;

    const Function asmInliner;          /**< emits the machine code of a call, from AsmInlineData */
    const Function highLevelInliner;    /**< makes nodes that replace a call, from SyntaxTreeInlineData */
    Function returnTypeInliner;         /**< finds out what a call returns, from ReturnTypeInlineData */
};

} // namespace snex::jit
