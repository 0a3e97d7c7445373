/*
 * Implements a type whose values hold a size and a pointer to elements that lie elsewhere.
 * initialise() writes such a value, makeDefaultInitialiserList() supplies the list for an empty
 * one, and dumpTable() follows the pointer to print the elements. addView() works on types alone:
 * it decides which spans fit and remembers the largest. getFunctionClass() declares assignment and
 * size without giving either a code pointer.
 */
#include "snex/types/DynType.h"
#include "snex/types/SpanType.h"

namespace snex::jit
{

bool DynType::addView (const TypeDescriptor& viewed)
{
    const auto* const span = viewed.as<SpanType>();

    if (span == nullptr || ! span->elementType.isSameTypeAs (elementType))
        return false;

    // The maximum only grows: after spans of 64 and then 16 elements it is still 64.
    maxNumElements = juce::jmax (maxNumElements, span->size);
    return true;
}

void DynType::dumpTable (juce::String& text, int& indentation, const void* blockStart, const void* data) const
{
    const auto& value = *(const Value*) data;
    text << "size: " << value.size << "\t Absolute: " << juce::String ((juce::uint64) &value.size) << "\n"
         << "data: " << juce::String ((juce::uint64) value.data) << "\t Absolute: " << juce::String ((juce::uint64) &value.data) << "\n";

    ++indentation;

    dumpElements (text, value.size, [&] (juce::String& line, int i)
    {
        // Steps by stride rather than size, so padding between elements is skipped: with a stride
        // of 16, element 3 starts 48 bytes in.
        const auto* const element = (const char*) value.data + (size_t) i * elementType.getStride();

        if (elementType.isComplex())
            elementType.complexType->dumpTable (line, indentation, blockStart, element);
        else
            dumpItem (line, indentation, "[" + juce::String (i) + "]", blockStart, element, elementType.getSize(), elementType.typeId);
    });

    --indentation;
}

juce::Result DynType::initialise (void* data, const InitialiserList* list) const
{
    Value result;
    TypedValue pointer, size;

    // A missing list, a missing item or a null pointer leaves `result` at size 0 and null, and the
    // method still reports success. A negative size becomes 0.
    if (list != nullptr && list->getValue (0, pointer).wasOk() && list->getValue (1, size).wasOk() && pointer.toPointer() != nullptr)
    {
        result.data = pointer.toPointer();
        result.size = juce::jmax (0, size.toInt());
    }

    *(Value*) data = result;
    return juce::Result::ok();
}

InitialiserList::Ptr DynType::makeDefaultInitialiserList() const
{
    // The null pointer makes initialise() write the empty value.
    InitialiserList::Ptr list (new InitialiserList (TypedValue ((void*) nullptr)));
    list->addImmediateValue (TypedValue (0));
    return list;
}

FunctionClass::Ptr DynType::getFunctionClass()
{
    FunctionClass::Ptr result (new FunctionClass (NamespacedIdentifier ("DynFunctions")));

    auto& assign = result->createSpecialFunction (FunctionClass::SpecialFunctionKind::Assign);
    assign.returnType = TypeDescriptor (this, false, true);
    assign.addArgument ("this", assign.returnType);
    assign.addArgument ("other", TypeDescriptor (Types::Pointer, true));
    // A built-in operator holds no inliner functions, so process() fails on it, but its presence
    // makes isCallable() true although `function` is null.
    assign.inliner = Inliner::createBuiltInOperator (assign.id);

    auto size = std::make_unique<FunctionEntry>();
    size->id = result->classSymbol.getChildId ("size");
    size->returnType = Types::Integer;
    size->inliner = Inliner::createBuiltInOperator (size->id);
    result->addFunction (std::move (size));

    return result;
}

} // namespace snex::jit
