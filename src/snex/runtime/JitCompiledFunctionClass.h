#pragma once

#include "base/debug/ApiProviderBase.h"
#include "snex/runtime/ClassScope.h"

namespace snex::jit
{

/** The result of a compile: functions, their code and their data. */
class JitCompiledFunctionClass final : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<JitCompiledFunctionClass>;

    JitCompiledFunctionClass (BaseScope& enclosing, const NamespacedIdentifier&);

    /** The first function of that name that stands in no namespace, or an empty record. The id's own path doesn't matter. The record may be called as long as this object
        exists; it has the class's own data. Allocates. */
    FunctionEntry getFunction (const NamespacedIdentifier&) const;

    /** In their order. */
    std::vector<FunctionEntry> getFunctions() const;

    RootClassData& getData() const noexcept             { return *classScope.rootData; }

    ClassScope classScope;

    /** Help for the code editor. */
    std::vector<std::unique_ptr<orva::DebugInformationBase>> debugEntries;
};

/** A handle on the result of a compile, or on none. */
class JitObject final : public orva::ApiProviderBase
{
public:
    JitObject() = default;
    explicit JitObject (JitCompiledFunctionClass::Ptr c) : functionClass (std::move (c)) {}

    FunctionEntry getFunction (const juce::Identifier& name) const;

    explicit operator bool() const noexcept             { return functionClass != nullptr; }
    JitCompiledFunctionClass* operator->() const noexcept       { return functionClass.get(); }

    int getNumDebugObjects() const override;
    orva::DebugInformationBase* getDebugInformation (int index) override;

    /** Also finds the classes of the language, such as "Math". */
    orva::DebugableObjectBase* getDebugObject (const juce::String& token) override;

    /** Knows the types of the language, and what help entries are. */
    void getColourAndLetterForType (int type, juce::Colour&, char& letter) override;

private:
    JitCompiledFunctionClass::Ptr functionClass;
};

} // namespace snex::jit
