#pragma once

#include <map>
#include "base/debug/DebugInformationBase.h"
#include "base/variables/VariableObject.h"
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/root/Callback.h"
#include "scripting/engine/root/JavascriptNamespace.h"

namespace orva
{
class JavascriptProcessor;
}

namespace orva::script
{

class CycleBreaker;

/** A file that the script includes, and why it could not be parsed. */
struct IncludeRecord
{
    juce::File file;                    /**< only for a name that is a path */
    juce::String scriptName;
    juce::String errorMessage;          /**< empty when it was parsed */
};

/** The root namespace of a script, and everything else that its names are bound to while it is parsed. */
class OrvaSpecialData : public JavascriptNamespace
{
public:
    OrvaSpecialData (RootObject&, Constant::Retired&);
    ~OrvaSpecialData() override;

    /** "root" is this namespace itself. Null when there is none of that name. */
    JavascriptNamespace* findNamespace (const juce::Identifier&) noexcept;
    JavascriptNamespace& addNamespace (const juce::Identifier&, const Location&);

    /** The first one that was registered under the name, or null. */
    ApiClass* findApiClass (const juce::Identifier&) const noexcept;
    Callback* findCallback (const juce::Identifier&) const noexcept;

    /** The constants and registers of all namespaces. */
    void addValuesTo (CycleBreaker&) const;

    /** Releases everything that may refer back to the engine, in the order in which that is safe. */
    void clear();

    juce::Identifier getObjectName() const override     { static const juce::Identifier name ("RootNamespace"); return name; }

    void prepareForCheck() override;
    bool checkOwnReferences (ThreadData&, const juce::Identifier& path) override;

    //==============================================================================
    RootObject& root;
    JavascriptProcessor* owner = nullptr;

    /** The file that holds the script itself, if there is one: reports name it. */
    juce::String scriptName;

    juce::ReferenceCountedArray<ApiClass> apiClasses;
    juce::Array<juce::Identifier> apiClassNames;
    juce::ReferenceCountedArray<JavascriptNamespace> namespaces;
    juce::ReferenceCountedArray<Callback> callbacks;

    /** The variables that all scripts of the instance share. */
    VariableObject::Ptr globals;

    /** Where each lane keeps what its functions borrow of the script's variables; see BorrowedVariables. */
    std::map<juce::Identifier, Place> placesInLanes;

    std::vector<IncludeRecord> includedFiles;

    /** Guards the rows of the debugger. */
    juce::CriticalSection debugLock;
    std::vector<std::unique_ptr<DebugInformationBase>> debugRows;

    /** Selects the longer form of error texts. */
    std::atomic<bool> callStackEnabled { false };

private:
    NameIndex namespacePlaces;
};

} // namespace orva::script
