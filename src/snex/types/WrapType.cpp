#include "snex/types/WrapType.h"

namespace snex::jit
{

void WrapType::dumpTable (juce::String& text, int&, const void*, const void* data) const
{
    text << TypedValue::readFrom (data, Types::Integer).toString() << "\n";
}

juce::Result WrapType::initialise (void* data, const InitialiserList* list) const
{
    if (list == nullptr || list->size() != 1)
        return juce::Result::fail ("Can't initialise with more than one value");

    TypedValue value;
    list->getValue (0, value);
    const auto number = size > 0 ? (int) ((juce::int64) value.toInt() % size) : 0;
    hasNegativeValues = hasNegativeValues || number < 0;
    TypedValue (number).writeTo (data);
    return juce::Result::ok();
}

FunctionClass::Ptr WrapType::getFunctionClass()
{
    FunctionClass::Ptr result (new FunctionClass (NamespacedIdentifier ("WrapOperators")));

    auto& assign = result->createSpecialFunction (FunctionClass::SpecialFunctionKind::Assign);
    assign.returnType = TypeDescriptor (this, false, true);
    assign.addArgument ("current", assign.returnType);
    assign.addArgument ("newValue", Types::Integer);
    assign.inliner = Inliner::createBuiltInOperator (assign.id);

    auto& cast = result->createSpecialFunction (FunctionClass::SpecialFunctionKind::TypeCast);
    cast.returnType = Types::Integer;
    cast.inliner = Inliner::createBuiltInOperator (cast.id);

    return result;
}

bool WrapType::allowsCastTo (Types::TypeId type, const ComplexType* target) const
{
    return type == Types::Integer || ComplexType::allowsCastTo (type, target);
}

} // namespace snex::jit
