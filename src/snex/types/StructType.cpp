/*
 * Gives named members their places in one object, and fills, prints and searches such objects by
 * going through the members in order. The places come from one of two sources: finaliseAlignment
 * works them out for members added with addMember, while addExternalMember is told them and marks
 * the layout as finished. Everything that touches memory relies on getPosition, so the layout must
 * be complete by then. Members of complex types are passed on to their own type.
 */
#include "snex/types/StructType.h"

#include "snex/symbols/NamespaceHandler.h"

namespace snex::jit
{

void StructType::addExternalMember (const juce::Identifier& name, const TypeDescriptor& type, size_t position, const TypedValue& defaultValue)
{
    // This must be read before the new member is pushed, as it is the end of the last one. Behind
    // a float at 0, a double at position 8 gets an offset of 4 and a padding of 4.
    const auto offset = getRequiredByteSize();
    members.push_back ({ name, type, offset, position - offset, new InitialiserList (defaultValue) });
    externalDefinition = finalised = true;
}

void StructType::addExternalFunction (FunctionEntry function)
{
    memberFunctions.push_back (std::move (function));
    externalDefinition = finalised = true;
}

// The pointer goes into the vector, so adding another member may make it dangle.
const StructType::Member* StructType::findMember (const juce::Identifier& name) const noexcept
{
    for (const auto& member : members)
        if (member.id == name)
            return &member;

    return nullptr;
}

void StructType::setDefaultList (const juce::Identifier& name, InitialiserList::Ptr list)
{
    for (auto& member : members)
        if (member.id == name)
            member.defaultList = std::move (list);
}

size_t StructType::getRequiredByteSize() const
{
    // Padding behind the last member isn't included; TypeDescriptor::getStride adds it where
    // objects lie in a row.
    return members.empty() ? 0 : members.back().getPosition() + members.back().type.getSize();
}

void StructType::finaliseAlignment()
{
    // This keeps the places that native code gave. It also means that a member added after the
    // layout stays at position 0.
    if (finalised)
        return;

    finalised = true;
    size_t end = 0;

    for (auto& member : members)
    {
        // Its size and alignment are needed just below, so the inner type comes first.
        if (member.type.isComplex())
            member.type.complexType->finaliseAlignment();

        // For a float and then a double, the double gets an offset of 4 and a padding of 4, so it
        // lies at 8 and the end moves to 16.
        member.offset = end;
        member.padding = alignUp (end, member.type.getAlignment()) - end;
        end = member.getPosition() + member.type.getSize();
    }
}

void StructType::dumpTable (juce::String& text, int& indentation, const void* blockStart, const void* data) const
{
    ++indentation;

    for (const auto& member : members)
    {
        const auto* const address = (const char*) data + member.getPosition();

        if (member.type.isComplex())
        {
            text << juce::String::repeatedString ("  ", indentation) << id.toString() << " " << member.id << "\n";
            member.type.complexType->dumpTable (text, indentation, blockStart, address);
        }
        else
        {
            dumpItem (text, indentation, id.getChildId (member.id).toString(), blockStart, address, member.type.getSize(), member.type.typeId);
        }
    }

    --indentation;
}

juce::Result StructType::initialise (void* data, const InitialiserList* list) const
{
    // Members without a value keep what is in memory, and surplus values are ignored. A null list
    // writes nothing and succeeds.
    const auto numValues = list != nullptr ? juce::jmin (list->size(), (int) members.size()) : 0;

    for (int i = 0; i < numValues; ++i)
    {
        const auto& member = members[(size_t) i];
        auto* const address = (char*) data + member.getPosition();

        TypedValue value;
        list->getValue (i, value);
        const auto hint = describeOtherNumber (member.id, member.type.typeId, value);

        const auto result = member.type.isComplex()
            ? member.type.complexType->initialise (address, list->getChildList (i).get())
            : writeValue (address, member.type, *list, i, hint.isNotEmpty() ? hint : "type mismatch at index " + juce::String (i));

        // Members before this one stay written.
        if (result.failed())
            return result;
    }

    return juce::Result::ok();
}

InitialiserList::Ptr StructType::makeDefaultInitialiserList() const
{
    InitialiserList::Ptr list (new InitialiserList());

    for (const auto& member : members)
    {
        // The entries must follow the order of the members, since initialise matches them by
        // index. A member's own default goes before that of its type, and a scalar without either
        // gets zero.
        if (member.defaultList != nullptr)
            list->addChildList (*member.defaultList);
        else if (member.type.isComplex())
            list->addChildList (*member.type.complexType->makeDefaultInitialiserList());
        else
            list->addImmediateValue (TypedValue (0).convertedTo (member.type.typeId));
    }

    return list;
}

void StructType::registerAtNamespaceHandler (NamespaceHandler& handler)
{
    // A type that several others contain is registered once.
    if (auto name = id; handler.getComplexType (name) != nullptr)
        return;

    if (externalDefinition)
    {
        // The descriptor holds a counted pointer to this object, so the struct must already be
        // owned by one; otherwise it would be deleted with the descriptor.
        handler.addSymbol (id, TypeDescriptor (this, false, true), SymbolKind::Struct);
        const NamespaceHandler::ScopedNamespace inside (handler, id);

        // Nested structs are registered while this one's namespace is open, and before the symbols
        // of the members that have their types.
        for (const auto& member : members)
            if (auto* const type = member.type.as<StructType>())
                type->registerAtNamespaceHandler (handler);

        for (const auto& member : members)
            handler.addSymbol (id.getChildId (member.id), member.type, SymbolKind::Variable);

        // A function's id is used as it stands, so it must already be the full name, unlike that
        // of a member.
        for (const auto& function : memberFunctions)
            handler.addSymbol (function.id, function.returnType, SymbolKind::Function);
    }

    ComplexType::registerAtNamespaceHandler (handler);
}

bool StructType::visitInstances (const Visitor& visitor, const ComplexType& type, void* data)
{
    // Types are compared by address, not by name. There is no need to look further inside, as a
    // struct can't contain itself.
    if (&type == this)
        return visitor (*this, data);

    for (const auto& member : members)
        if (member.type.isComplex() && member.type.complexType->visitInstances (visitor, type, (char*) data + member.getPosition()))
            return true;

    return false;
}

FunctionClass::Ptr StructType::getFunctionClass()
{
    FunctionClass::Ptr result (new FunctionClass (id));

    // Functions added to the struct later are missing from a class that was made before.
    for (const auto& function : memberFunctions)
        result->addFunction (std::make_unique<FunctionEntry> (function));

    return result;
}

} // namespace snex::jit
