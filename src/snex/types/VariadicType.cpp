#include "snex/types/VariadicType.h"

#include "snex/nodes/FunctionCall.h"

namespace snex::jit
{

VariadicTypeBase* VariadicTypeBase::getFromInlineData (InlineData& data)
{
    const Operations::Expression* object = nullptr;

    if (auto* const call = dynamic_cast<SyntaxTreeInlineData*> (&data))
        object = call->expression.getObject();
    else if (const auto* const question = dynamic_cast<ReturnTypeInlineData*> (&data))
        object = question->object.get();

    return object != nullptr ? object->getType().as<VariadicTypeBase>() : nullptr;
}

size_t VariadicTypeBase::getOffset (int index) const
{
    size_t offset = 0;

    for (int i = 0; i < juce::jmin (index, types.size()); ++i)
        offset += juce::jmin (types.getUnchecked (i)->getRequiredByteSize(), maxObjectSize);

    return offset;
}

size_t VariadicTypeBase::getRequiredAlignment() const
{
    return types.isEmpty() ? 0 : types.getFirst()->getRequiredAlignment();
}

void VariadicTypeBase::finaliseAlignment()
{
    for (auto* const type : types)
        type->finaliseAlignment();

    ComplexType::finaliseAlignment();
}

void VariadicTypeBase::dumpTable (juce::String& text, int& indentation, const void* blockStart, const void* data) const
{
    text << "variadic template " << toString() << "\n";
    ++indentation;

    for (int i = 0; i < types.size(); ++i)
        types.getUnchecked (i)->dumpTable (text, indentation, blockStart, (const char*) data + getOffset (i));

    --indentation;
}

juce::Result VariadicTypeBase::initialise (void* data, const InitialiserList* list) const
{
    if (list == nullptr || list->size() != types.size())
        return juce::Result::fail ("initialiser amount mismatch.");

    for (int i = 0; i < types.size(); ++i)
        if (const auto result = types.getUnchecked (i)->initialise ((char*) data + getOffset (i), list->getChildList (i).get()); result.failed())
            return result;

    return juce::Result::ok();
}

InitialiserList::Ptr VariadicTypeBase::makeDefaultInitialiserList() const
{
    InitialiserList::Ptr list (new InitialiserList());

    for (const auto* const type : types)
        list->addChildList (*type->makeDefaultInitialiserList());

    return list;
}

bool VariadicTypeBase::visitInstances (const Visitor& visitor, const ComplexType& type, void* data)
{
    if (&type == this)
        return visitor (*this, data);

    for (int i = 0; i < types.size(); ++i)
        if (types.getUnchecked (i)->visitInstances (visitor, type, (char*) data + getOffset (i)))
            return true;

    return false;
}

FunctionClass::Ptr VariadicTypeBase::getFunctionClass()
{
    FunctionClass::Ptr result (new FunctionClass (description->variadicId));

    for (const auto& function : description->functions)
        result->addFunction (std::make_unique<FunctionEntry> (function));

    return result;
}

juce::String VariadicTypeBase::appendTypeName() const
{
    juce::StringArray names;

    for (const auto* const type : types)
        names.add (type->toString());

    return description->variadicId.toString() + "<" + names.joinIntoString (",") + ">";
}

} // namespace snex::jit
