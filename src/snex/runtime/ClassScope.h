#pragma once

#include "snex/symbols/BaseScope.h"
#include "snex/types/RootClassData.h"

namespace snex::jit
{

class MachineCode;

/** A class that is or was compiled. That of a whole program owns its data and its machine code; that of a struct has a type. */
class ClassScope final : public BaseScope
{
public:
    ClassScope (BaseScope& enclosing, const NamespacedIdentifier&, StructType* typeOfStruct = nullptr);
    ~ClassScope() override;

    Variable* findVariable (const NamespacedIdentifier&) override;

    /** Fills the list with what the code editor offers besides the program's own names: types, callbacks to begin with, objects. */
    void createHelpEntries (std::vector<std::unique_ptr<orva::DebugInformationBase>>&);

    /** Null in the class of a whole program. */
    StructType* const structType;

    /** These two are only in the class of a whole program. */
    const juce::ReferenceCountedObjectPtr<RootClassData> rootData;
    const std::unique_ptr<MachineCode> machineCode;

private:
    juce::ReferenceCountedArray<Variable> members;      // of the struct, as its functions see them
};

} // namespace snex::jit
