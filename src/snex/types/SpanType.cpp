/*
 * Lays out, fills, prints and walks an array whose elements may be scalars or complex types
 * themselves. Each walk steps by the element's stride and hands complex elements on to their own
 * type, so nested types are handled by recursion. Strides are right only once the element has its
 * layout, so finaliseAlignment comes before the methods that touch memory. The default list holds
 * a single entry and relies on initialise to spread it.
 */
#include "snex/types/SpanType.h"

#include "snex/nodes/FunctionCall.h"
#include "snex/nodes/Immediate.h"

namespace snex::jit
{

void SpanType::finaliseAlignment()
{
    // The stride depends on the element's layout. In a struct of two floats that has none yet,
    // both lie at 0, so the stride would be 4 instead of 8.
    if (elementType.isComplex())
        elementType.complexType->finaliseAlignment();

    ComplexType::finaliseAlignment();
}

void SpanType::dumpTable (juce::String& text, int& indentation, const void* blockStart, const void* data) const
{
    ++indentation;
    const auto stride = elementType.getStride();

    dumpElements (text, size, [&] (juce::String& line, int i)
    {
        const auto index = "[" + juce::String (i) + "]";
        const auto* const element = (const char*) data + (size_t) i * stride;

        if (elementType.isComplex())
        {
            line << juce::String::repeatedString ("  ", indentation) << (aliasId.isEmpty() ? juce::String ("Span") : aliasId.toString()) << index << ": \n";
            elementType.complexType->dumpTable (line, indentation, blockStart, element);
        }
        else
        {
            dumpItem (line, indentation, index, blockStart, element, stride, elementType.typeId);
        }
    });

    // The counter is the caller's, so it must leave here as it came.
    --indentation;
}

juce::Result SpanType::initialise (void* data, const InitialiserList* list) const
{
    const auto listSize = list != nullptr ? list->size() : 0;

    // Takes one value, or exactly one for each element: with a size of 4, {1} and {1, 2, 3, 4}
    // pass and {1, 2} fails. A null list counts as 0 values, which only an empty span accepts.
    if (listSize != 1 && listSize != size)
        return juce::Result::fail ("initialiser list size mismatch. Expected: " + juce::String (size) + ", Actual: " + juce::String (listSize));

    const auto stride = elementType.getStride();
    // One value for 4 elements gives 1 here. The second loop then copies element 0 to 1, 2 and 3,
    // in whole strides with their padding.
    const auto numToRead = juce::jmin (listSize, size);

    for (int i = 0; i < numToRead; ++i)
    {
        auto* const element = (char*) data + (size_t) i * stride;
        const auto result = elementType.isComplex()
            ? elementType.complexType->initialise (element, list->getChildList (i).get())
            : writeValue (element, elementType, *list, i, "type mismatch at index " + juce::String (i) + ": " + getTypeNameOfValue (*list, i));

        // The elements before this one stay written.
        if (result.failed())
            return result;
    }

    // A single value fills the whole span.
    for (int i = numToRead; i < size; ++i)
        std::memcpy ((char*) data + (size_t) i * stride, data, stride);

    return juce::Result::ok();
}

juce::String SpanType::getTypeNameOfValue (const InitialiserList& list, int index)
{
    TypedValue value;
    list.getValue (index, value);
    return Types::getTypeName (value.getType());
}

InitialiserList::Ptr SpanType::makeDefaultInitialiserList() const
{
    if (! elementType.isComplex())
        return new InitialiserList (TypedValue (0).convertedTo (elementType.typeId));

    InitialiserList::Ptr list (new InitialiserList());
    list->addChildList (*elementType.complexType->makeDefaultInitialiserList());
    return list;
}

bool SpanType::visitInstances (const Visitor& visitor, const ComplexType& type, void* data)
{
    // True from the visitor ends the walk and is passed up through the enclosing types.
    if (elementType.isComplex())
        for (int i = 0; i < size; ++i)
            if (elementType.complexType->visitInstances (visitor, type, (char*) data + (size_t) i * elementType.getStride()))
                return true;

    return false;
}

FunctionClass::Ptr SpanType::getFunctionClass()
{
    FunctionClass::Ptr result (new FunctionClass (NamespacedIdentifier ("SpanFunctions")));

    auto& subscript = result->createSpecialFunction (FunctionClass::SpecialFunctionKind::Subscript);
    subscript.returnType = elementType;
    subscript.addArgument ("index", Types::Dynamic);
    subscript.inliner = Inliner::createBuiltInOperator (subscript.id);

    auto sizeFunction = std::make_unique<FunctionEntry>();
    sizeFunction->id = NamespacedIdentifier ("size");
    sizeFunction->returnType = Types::Integer;
    // The size is captured by value, so the inliner doesn't need the span to live on. The call
    // becomes a constant and reads no memory.
    sizeFunction->inliner = Inliner::createHighLevelInliner (result->classSymbol.getChildId ("size"), [number = size] (InlineData& data)
    {
        auto& call = static_cast<SyntaxTreeInlineData&> (data);
        call.target = new Operations::Immediate (call.location, TypedValue (number));
        return juce::Result::ok();
    });

    result->addFunction (std::move (sizeFunction));
    return result;
}

juce::String SpanType::appendTypeName() const
{
    // The length is part of the name, so span<float, 4> and span<float, 8> are told apart by it.
    return "span<" + elementType.toString() + ", " + juce::String (size) + ">";
}

} // namespace snex::jit
