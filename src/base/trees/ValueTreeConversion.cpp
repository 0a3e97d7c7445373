/*
 * Turns dynamic objects into value trees and back by recursion. Both directions add to a target
 * that the caller has made, and return without effect if it can't be filled. A tree also becomes
 * text by way of JUCE's binary form, GZIP and Base64, and reading undoes these steps in reverse.
 */
#include "base/trees/ValueTreeConversion.h"
#include "base/checked/CheckedInput.h"

namespace orva
{

void convertDynamicObjectToValueTree (juce::ValueTree tree, const juce::var& object)
{
    const auto* source = object.getDynamicObject();

    if (source == nullptr || ! tree.isValid())
        return;

    for (auto& [name, value] : const_cast<juce::DynamicObject*> (source)->getProperties())
    {
        if (value.isObject() || value.isArray())
        {
            juce::ValueTree child (name);
            // For an array this call finds no dynamic object and returns at once, which leaves the
            // child empty.
            convertDynamicObjectToValueTree (child, value);
            tree.appendChild (child, nullptr);
        }
        else
        {
            tree.setProperty (name, value, nullptr);
        }
    }
}

void convertValueTreeToDynamicObject (juce::var& object, const juce::ValueTree& tree)
{
    auto* target = object.getDynamicObject();

    if (target == nullptr)
        return;

    for (int i = 0; i < tree.getNumProperties(); ++i)
        target->setProperty (tree.getPropertyName (i), tree[tree.getPropertyName (i)]);

    // Children come after the properties, so a child whose type equals a property's name replaces
    // that value.
    for (const auto& child : tree)
    {
        juce::var converted (new juce::DynamicObject());
        convertValueTreeToDynamicObject (converted, child);
        target->setProperty (child.getType(), converted);
    }
}

juce::String compressValueTree (const juce::ValueTree& tree)
{
    juce::MemoryOutputStream compressed;

    {
        // The block ends the compressor before the text is made: its destructor flushes the last
        // bytes.
        juce::GZIPCompressorOutputStream compressor (compressed, 9);
        tree.writeToStream (compressor);
    }

    return compressed.getMemoryBlock().toBase64Encoding();
}

juce::ValueTree readCompressedValueTree (const juce::String& text)
{
    juce::MemoryBlock data;
    return checked::decodeBase64 (text, data) ? checked::readCompressedValueTree (data.getData(), data.getSize()) : juce::ValueTree();
}

} // namespace orva
