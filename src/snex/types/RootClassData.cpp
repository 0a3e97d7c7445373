/*
 * Lays out a program's variables in one block of memory and prepares the start values for further
 * blocks. addEntry() and reserve() hand out offsets, allocate() creates the block, the init
 * methods fill it, and finish() keeps a copy, from which initialiseBlock() starts other blocks.
 * Views contain absolute addresses, so they are stored as pairs of offsets and written separately
 * into each block.
 */
#include "snex/types/RootClassData.h"

#include <algorithm>
#include "snex/types/DynType.h"
#include "snex/types/SpanType.h"

namespace snex::jit
{

RootClassData::RootClassData() : FunctionClass (NamespacedIdentifier())
{
}

RootClassData::~RootClassData() = default;

juce::Result RootClassData::addEntry (const SymbolRecord& symbol)
{
    if (findVariable (symbol.id) != nullptr)
        return juce::Result::fail (symbol.id.toString() + " is already defined");

    members.add (new Variable (symbol, Variable::Home::classData, reserve (symbol.type.getSize(), symbol.type.getAlignment())));
    return juce::Result::ok();
}

size_t RootClassData::reserve (size_t numBytes, size_t alignment)
{
    // With 5 bytes in use, 4 bytes aligned to 4 go to offset 8, and the size becomes 12. Space
    // reserved after allocate() needs another allocate() before it is used.
    const auto offset = alignUp (size, alignment);
    size = offset + numBytes;
    return offset;
}

size_t RootClassData::getSpareCell()
{
    // One cell serves all callers: the first call reserves it, later ones get the same offset.
    if (! spareCell.has_value())
        spareCell = reserve (sizeof (float), sizeof (float));

    return *spareCell;
}

juce::Result RootClassData::allocate()
{
    // An empty program still gets 16 bytes, so there is a block to point at; 40 bytes become 48.
    const auto newSize = alignUp (juce::jmax (size, (size_t) 1), 16);

    // Tested before anything changes, so on failure the old block and its contents remain.
    if (newSize > maxSize)
        return juce::Result::fail ("The variables need more than 64 MB");

    // The new block starts zeroed and takes over the old contents, so variables added since then
    // begin as zero. The old block is freed, and pointers from getDataPointer() must be fetched
    // again.
    juce::HeapBlock<char> block (newSize, true);
    std::copy_n (data.get(), allocatedSize, block.get());
    data = std::move (block);
    allocatedSize = size = newSize;
    return juce::Result::ok();
}

//==============================================================================
juce::Result RootClassData::initData (const SymbolRecord& symbol, const InitialiserList& list)
{
    const auto* const member = findVariable (symbol.id);

    if (member == nullptr)
        return juce::Result::fail ("not found");

    auto* const address = data + member->position;

    if (member->getType().isComplex())
        return member->getType().complexType->initialise (address, &list);

    TypedValue value;
    // The result can be ignored: without a value, `value` stays void and fails the type test
    // below. Nothing is converted, so an integer for a float member is a mismatch too.
    list.getValue (0, value);

    if (value.getType() != member->getType().typeId)
        return juce::Result::fail ("type mismatch");

    value.writeTo (address);
    return juce::Result::ok();
}

void RootClassData::initSubClassMembers (const ComplexType& type, const juce::Identifier& memberName, const InitialiserList& list)
{
    const auto write = [&] (ComplexType& instance, void* address)
    {
        const auto* const structType = dynamic_cast<const StructType*> (&instance);
        const auto* const member = structType != nullptr ? structType->findMember (memberName) : nullptr;

        // A type that isn't a struct takes the list as a whole, and `memberName` is ignored. In a
        // struct, an unknown member or a value of another type is skipped without an error.
        if (structType == nullptr)
            instance.initialise (address, &list);
        else if (member != nullptr && member->type.isComplex())
            member->type.complexType->initialise ((char*) address + member->getPosition(), &list);
        else if (TypedValue value; member != nullptr && list.getValue (0, value).wasOk() && value.getType() == member->type.typeId)
            value.writeTo ((char*) address + member->getPosition());

        return false;
    };

    for (const auto* const member : members)
        if (member->getType().isComplex())
            member->getType().complexType->visitInstances (write, type, data + member->position);
}

void RootClassData::initView (const Variable& dyn, const Variable& span)
{
    // `span` must be of a SpanType, as its size is read without a test. The addresses follow in
    // writeViews(), once a block is known.
    views.push_back ({ dyn.position, span.position, span.getType().as<SpanType>()->size });
}

void RootClassData::finish()
{
    // The copy is taken before the views are written, so it holds none of the addresses that
    // writeViews() puts into this block. Call this after allocate() and the init methods; values
    // set later don't reach new blocks.
    initialSize = allocatedSize;
    initialData.malloc (initialSize);
    std::copy_n (data.get(), initialSize, initialData.get());
    writeViews (data);

    for (const auto& function : functions)
    {
        // call() passes this pointer ahead of the arguments. Another allocate() would free the
        // block it points to, so the layout must be final by now.
        function->object = data;
        function->inliner = nullptr;        // it holds the function's syntax tree
    }
}

//==============================================================================
bool RootClassData::hasFunction (const NamespacedIdentifier& id) const
{
    // Compares full ids, where the base class would accept only names directly below its own,
    // which is empty here. That way functions inside namespaces or structs are found as well.
    // Sub-classes are not searched.
    return std::any_of (functions.begin(), functions.end(), [&] (const auto& function) { return function->id == id; });
}

void RootClassData::addMatchingFunctions (std::vector<FunctionEntry>& matches, const NamespacedIdentifier& id) const
{
    for (const auto& function : functions)
        if (function->id == id)
            matches.push_back (*function);
}

Variable* RootClassData::findVariable (const NamespacedIdentifier& id) const noexcept
{
    for (auto* const member : members)
        if (member->symbol.id == id)
            return member;

    return nullptr;
}

void* RootClassData::getDataPointer (const NamespacedIdentifier& id) const
{
    if (const auto* const member = findVariable (id))
        return data + member->position;

    // Otherwise the last part may be a member of a struct variable: for a::b, with `a` at 32 and
    // `b` at 8 within it, the address is 40 bytes into the block. Just one level is resolved.
    if (const auto* const owner = findVariable (id.getParent()))
        if (const auto* const type = owner->getType().as<StructType>())
            if (const auto* const member = type->findMember (id.id))
                return data + owner->position + member->getPosition();

    return nullptr;
}

void RootClassData::initialiseBlock (void* emptyBlock) const
{
    constexpr size_t pageSize = 4096;

    for (size_t start = 0; start < initialSize; start += pageSize)
    {
        const auto* const page = initialData + start;
        const auto numBytes = juce::jmin (pageSize, initialSize - start);

        // Pages of zeros are skipped, which is why the block must arrive zeroed and hold at least
        // `initialSize` bytes. A size of 10000 is handled as 4096, 4096 and 1808 bytes.
        if (std::any_of (page, page + numBytes, [] (char c) { return c != 0; }))
            std::copy_n (page, numBytes, (char*) emptyBlock + start);
    }

    // This must follow the copying, which would otherwise overwrite views on the copied pages.
    writeViews ((char*) emptyBlock);
}

void RootClassData::writeViews (char* block) const
{
    // The address is relative to the block passed in: a span at offset 32 is viewed at `block` +
    // 32, so no block refers to the data of another.
    for (const auto& view : views)
        *(DynType::Value*) (block + view.dynOffset) = { 0, view.numElements, block + view.spanOffset };
}

} // namespace snex::jit
