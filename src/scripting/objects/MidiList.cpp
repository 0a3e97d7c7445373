#include "scripting/objects/MidiList.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

MidiList::MidiList (ProcessorWithScriptingContent* p)
    : ConstScriptingObject (p, p->asProcessor(), 0)
{
    clear();

    addFunction ("fill", api<&MidiList::fill>);
    addFunction ("clear", api<&MidiList::clear>);
    addFunction ("getValue", api<&MidiList::getValue>);
    addFunction ("getValueAmount", api<&MidiList::getValueAmount>);
    addFunction ("getIndex", api<&MidiList::getIndex>);
    addFunction ("isEmpty", api<&MidiList::isEmpty>);
    addFunction ("getNumSetValues", api<&MidiList::getNumSetValues>);
    addFunction ("setValue", api<&MidiList::setValue>);
    addFunction ("restoreFromBase64String", api<&MidiList::restoreFromBase64String>);
    addFunction ("getBase64String", api<&MidiList::getBase64String>);
}

void MidiList::fill (int value)
{
    values.fill (value);
    numSetValues = value == none ? 0 : static_cast<int> (values.size());
}

int MidiList::getValue (Within<0, 127> index) const
{
    return juce::isPositiveAndBelow (index.number, static_cast<int> (values.size())) ? values[static_cast<size_t> (index.number)].get() : none;
}

void MidiList::setValue (Within<0, 127> index, int value)
{
    if (! juce::isPositiveAndBelow (index.number, static_cast<int> (values.size())))
        return;

    const int previous = std::exchange (values[static_cast<size_t> (index.number)], value);
    numSetValues = numSetValues + (value != none) - (previous != none);
}

int MidiList::getValueAmount (int value) const
{
    return isEmpty() ? 0 : static_cast<int> (std::count (values.begin(), values.end(), value));
}

int MidiList::getIndex (int value) const
{
    const auto found = isEmpty() ? values.end() : std::find (values.begin(), values.end(), value);
    return found != values.end() ? static_cast<int> (found - values.begin()) : -1;
}

//==============================================================================
// The text holds the entries as 32-bit numbers, the lowest byte first, as they stand in memory.

juce::String MidiList::getBase64String() const
{
    const std::vector<int> copy (values.begin(), values.end());
    return juce::Base64::toBase64 (copy.data(), copy.size() * sizeof (int));
}

void MidiList::restoreFromBase64String (const juce::String& text)
{
    std::vector<int> restored (values.begin(), values.end());
    juce::MemoryOutputStream decoded (restored.data(), restored.size() * sizeof (int));

    if (! juce::Base64::convertFromBase64 (decoded, text))
        reportObjectError ([] { return "This text holds no list"; });

    std::copy (restored.begin(), restored.end(), values.begin());
    numSetValues = static_cast<int> (values.size() - static_cast<size_t> (std::count (values.begin(), values.end(), none)));
}

} // namespace orva::ScriptingObjects
