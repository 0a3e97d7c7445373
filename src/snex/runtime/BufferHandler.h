#pragma once

#include "snex/types/TypedValue.h"

namespace snex::jit
{

/** The audio files and tables that programs may use, by name. */
class BufferHandler
{
public:
    struct Item
    {
        juce::Identifier id;
        TypedValue block;
        juce::ReferenceCountedObjectPtr<juce::ReferenceCountedObject> owner;        /**< keeps the samples alive */
    };

    virtual ~BufferHandler() = default;

    /** "Table3" or "AudioFile0" */
    static juce::Identifier getItemId (int index, bool isTable);

    /** Adds a block, or gives the item of that name the new one. */
    void registerItem (const juce::Identifier&, const TypedValue& block, juce::ReferenceCountedObject* owner);

    /** Asks for all items anew. Each compile does that. */
    void refresh();

    const std::vector<Item>& getItems() const noexcept      { return items; }

protected:
    /** Registers what lies outside of the program. */
    virtual void registerExternalItems() {}

private:
    std::vector<Item> items;
};

} // namespace snex::jit
