/*
 * Keeps a list of named blocks where each name occurs once, as registerItem() looks for the name
 * before it adds one.
 */
#include "snex/runtime/BufferHandler.h"

namespace snex::jit
{

juce::Identifier BufferHandler::getItemId (int index, bool isTable)
{
    return (isTable ? "Table" : "AudioFile") + juce::String (index);
}

void BufferHandler::registerItem (const juce::Identifier& id, const TypedValue& block, juce::ReferenceCountedObject* owner)
{
    for (auto& item : items)
    {
        if (item.id == id)
        {
            item = { id, block, owner };
            return;
        }
    }

    items.push_back ({ id, block, owner });
}

void BufferHandler::refresh()
{
    // Emptied first, so items that are no longer registered disappear and release their owners.
    items.clear();
    registerExternalItems();
}

} // namespace snex::jit
