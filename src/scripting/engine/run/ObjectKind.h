#pragma once

#include "base/data/VariantBuffer.h"
#include "base/variables/VirtualTableCache.h"
#include "scripting/engine/api/AssignableObject.h"
#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/engine/root/FunctionObject.h"
#include "scripting/engine/root/InlineFunction.h"

namespace orva::script
{

/** The kinds of objects in values that the interpreter treats differently. */
class ObjectKind
{
public:
    /** A value without an object, and an array, is nothing of all this. */
    explicit ObjectKind (const juce::var& value) noexcept
        : object (isObject (value) ? bitsOf (value).object : nullptr),
          bits (object != nullptr ? classBitsOf<classify> (*object) : std::uint16_t (0))
    {
    }

    juce::DynamicObject* getDynamicObject() const noexcept          { return get<juce::DynamicObject> (dynamicObject); }
    juce::VariantBuffer* getBuffer() const noexcept                 { return get<juce::VariantBuffer> (buffer); }
    ApiClass* getApiClass() const noexcept                          { return get<ApiClass> (apiClass); }
    FunctionObject* getFunction() const noexcept                    { return get<FunctionObject> (function); }
    InlineFunction::Object* getInlineFunction() const noexcept      { return get<InlineFunction::Object> (inlineFunction); }

    ConstScriptingObject* getScriptingObject() const noexcept
    {
        return (bits & scriptingObject) != 0 ? static_cast<ConstScriptingObject*> (static_cast<ApiClass*> (object)) : nullptr;
    }

    AssignableObject* getAssignable() const noexcept
    {
        return (bits & assignable) != 0 ? dynamic_cast<AssignableObject*> (object) : nullptr;
    }

private:
    enum Bits : std::uint16_t
    {
        dynamicObject = 1, buffer = 2, apiClass = 4, scriptingObject = 8, assignable = 16, function = 32, inlineFunction = 64
    };

    template <typename Class>
    Class* get (Bits kind) const noexcept       { return (bits & kind) != 0 ? static_cast<Class*> (object) : nullptr; }

    static std::uint16_t classify (const juce::ReferenceCountedObject&);

    juce::ReferenceCountedObject* const object;
    const std::uint16_t bits;
};

/** What `typeof` tells. */
juce::String getTypeName (const juce::var&);

} // namespace orva::script
