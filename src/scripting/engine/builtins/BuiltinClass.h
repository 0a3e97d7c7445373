#pragma once

#include <span>
#include "base/variables/VariableObject.h"

namespace orva::script
{

/** A method that scripts call on a value, which is then the thisObject. */
struct NativeMethod
{
    using Call = juce::var (*) (const juce::var::NativeFunctionArgs&);

    const char* name;
    Call call;
};

/** A class such as "String", "Array", "Object", "JSON" or "Integer" in a script.

    Calls of its methods on a text or array go straight to the C++ function, as long as no script has changed the object. */
class BuiltinClass : public juce::DynamicObject
{
public:
    using Methods = std::span<const NativeMethod>;

    explicit BuiltinClass (Methods);

    void setProperty (const juce::Identifier&, const juce::var&) override;
    void removeProperty (const juce::Identifier&) override;

    bool wasChanged() const noexcept        { return changed.load (std::memory_order_relaxed); }

    static NativeMethod::Call find (Methods, const juce::Identifier& name) noexcept;

private:
    std::atomic<bool> changed { false };
};

/** Gives an argument that was not written the value void. */
inline const juce::var& getArgument (const juce::var::NativeFunctionArgs& args, int index) noexcept
{
    static const juce::var none;
    return index < args.numArguments ? args.arguments[index] : none;
}

//==============================================================================
BuiltinClass::Methods getStringMethods() noexcept;
BuiltinClass::Methods getArrayMethods() noexcept;
BuiltinClass::Methods getObjectMethods() noexcept;
BuiltinClass::Methods getJsonMethods() noexcept;
BuiltinClass::Methods getIntegerMethods() noexcept;

/** "exec", "eval", "trace", "charToInt", "parseInt" and "typeof". */
BuiltinClass::Methods getGlobalFunctions() noexcept;

/** The built-in classes of one root object. */
class Builtins
{
public:
    /** A class as a variable of the root, which scripts may overwrite. */
    class Class
    {
    public:
        Class (VariableObject& root, const juce::Identifier& name, BuiltinClass::Methods);

        /** True while scripts see nothing but the original methods. */
        bool isOriginal() const noexcept    { return slot.getVersion() == originalVersion && ! object->wasChanged(); }

        juce::var get() const               { return slot.get(); }

    private:
        const juce::ReferenceCountedObjectPtr<BuiltinClass> object;
        VarSlot& slot;
        const std::uint32_t originalVersion;
    };

    /** Also makes the global functions. */
    explicit Builtins (VariableObject& root);

    const Class object, array, string;

    /** True for the variable of a global function that no script has overwritten. */
    bool isOriginal (const VarSlot& globalFunction) const noexcept  { return globalFunction.getVersion() == versionOfFunctions; }

private:
    std::uint32_t versionOfFunctions = 0;
};

} // namespace orva::script
