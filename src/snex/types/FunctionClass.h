#pragma once

#include "base/debug/DebugableObjectBase.h"
#include "base/threads/WeakReference.h"
#include "snex/types/FunctionEntry.h"

namespace snex::jit
{

/** Functions and constants under one name, such as Math, or the functions of a struct. */
class FunctionClass : public orva::DebugableObjectBase,
                      public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<FunctionClass>;

    /** The operators of complex types as functions. */
    enum class SpecialFunctionKind
    {
        Assign,         /**< operator= */
        TypeCast,       /**< type_cast */
        Subscript       /**< operator[] */
    };

    struct Constant
    {
        juce::Identifier id;
        TypedValue value;
    };

    explicit FunctionClass (const NamespacedIdentifier& classId);
    ~FunctionClass() override;

    /** A function without a path gets that of the class. */
    void addFunction (std::unique_ptr<FunctionEntry>);

    /** Adds an empty function for an operator. */
    FunctionEntry& createSpecialFunction (SpecialFunctionKind);

    void addSubClass (Ptr);
    void addConstant (const juce::Identifier&, const TypedValue&);

    /** Also true for the name of the class. */
    virtual bool hasFunction (const NamespacedIdentifier&) const;

    /** Appends copies of all functions of that name. */
    virtual void addMatchingFunctions (std::vector<FunctionEntry>& matches, const NamespacedIdentifier&) const;

    /** The operator for these types, or an empty function. */
    FunctionEntry getSpecialFunction (SpecialFunctionKind, const TypeDescriptor& returnType, const std::vector<TypeDescriptor>& argumentTypes) const;

    /** The constant of that full name, here or in a sub-class, or a void value. */
    TypedValue getConstantValue (const NamespacedIdentifier&) const;
    bool hasConstant (const NamespacedIdentifier& id) const     { return ! getConstantValue (id).isVoid(); }

    /** Looks for the code of a function: only one that takes exactly the same types will do. @returns whether there is one */
    bool fillJitFunctionPointer (FunctionEntry&) const;

    //==============================================================================
    juce::Identifier getObjectName() const override;
    juce::String getDebugName() const override          { return classSymbol.toString(); }
    juce::String getDebugDataType() const override      { return "Class"; }
    juce::String getCategory() const override           { return "API call"; }
    std::unique_ptr<orva::DebugInformationBase> getDebugInformationForProperty (const juce::Identifier&) override;
    void getAllFunctionNames (juce::Array<juce::Identifier>&) const override;
    void getAllConstantNames (juce::Array<juce::Identifier>&) const override;
    juce::var getConstantValue (int index) const override;

    const NamespacedIdentifier classSymbol;

    juce::ReferenceCountedArray<FunctionClass> subClasses;      /**< searched behind the class's own functions */
    std::vector<std::unique_ptr<FunctionEntry>> functions;
    std::vector<Constant> constants;

private:
    ORVA_WEAK_REFERENCEABLE
};

} // namespace snex::jit
