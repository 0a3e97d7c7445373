#pragma once

#include "snex/symbols/Variable.h"
#include "snex/types/StructType.h"

namespace snex::jit
{

/** The memory of a compiled class and its functions.

    Compiled code knows only offsets and gets the address of the block with each call. So one class can have a block for each voice. */
class RootClassData final : public FunctionClass
{
public:
    /** Programs come with presets, and there may be a block for each of 256 voices. */
    static constexpr size_t maxSize = 64 << 20;

    RootClassData();
    ~RootClassData() override;

    //==============================================================================
    // While the class is laid out

    /** Gives a member its place. Fails when there is one of that name, which stays. */
    juce::Result addEntry (const SymbolRecord&);

    /** Finds room for something without a name, such as a span within a function. @returns its offset */
    size_t reserve (size_t size, size_t alignment);

    /** Where a float lies that stands for all those outside of a block. */
    size_t getSpareCell();

    /** Makes a block that holds everything so far. Its old content stays. */
    juce::Result allocate();

    //==============================================================================
    // Initial values

    juce::Result initData (const SymbolRecord&, const InitialiserList&);

    /** Writes a member of a struct into all its objects. */
    void initSubClassMembers (const ComplexType&, const juce::Identifier& member, const InitialiserList&);

    /** Lets a dyn view a span. In each block it will be the block's own one. */
    void initView (const Variable& dyn, const Variable& span);

    /** Makes the functions use the block. Call it when all of them are compiled. */
    void finish();

    //==============================================================================
    /** These want full names: functions may lie in namespaces. */
    bool hasFunction (const NamespacedIdentifier&) const override;
    void addMatchingFunctions (std::vector<FunctionEntry>& matches, const NamespacedIdentifier&) const override;

    Variable* findVariable (const NamespacedIdentifier&) const noexcept;

    /** The address of a member in the class's own block, or of a member of a struct there, or null. */
    void* getDataPointer (const NamespacedIdentifier&) const;

    char* getData() const noexcept                      { return data.get(); }
    size_t getDataSize() const noexcept                 { return size; }

    /** Call it for each block before a program works on other samples: it would hear what it has written beside the last ones. */
    void clearSpareCell (void* block) const noexcept
    {
        if (spareCell.has_value())
            *reinterpret_cast<float*> (static_cast<char*> (block) + *spareCell) = 0.0f;
    }

    /** Writes the initial values into another block of that size, which must be empty. What is zero isn't touched. */
    void initialiseBlock (void* emptyBlock) const;

    const juce::ReferenceCountedArray<Variable>& getMembers() const noexcept       { return members; }

private:
    struct View
    {
        size_t dynOffset, spanOffset;
        int numElements;
    };

    void writeViews (char* block) const;

    juce::ReferenceCountedArray<Variable> members;
    std::vector<View> views;
    juce::HeapBlock<char> data, initialData;
    size_t size = 0, allocatedSize = 0, initialSize = 0;
    std::optional<size_t> spareCell;
};

} // namespace snex::jit
