#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

namespace orva
{

/** A counted pointer to file data that all holders share. There always is an object behind it. */
template <typename DataType>
class SharedFileReference
{
public:
    struct SharedObject : juce::ReferenceCountedObject
    {
        DataType data;
        juce::String id;
    };

    SharedFileReference() : object (new SharedObject()) {}

    DataType& getFile() const noexcept                  { return object->data; }
    const juce::String& getId() const noexcept          { return object->id; }

private:
    juce::ReferenceCountedObjectPtr<SharedObject> object;
};

using MidiFileReference = SharedFileReference<juce::MidiFile>;
using TextFileReference = SharedFileReference<juce::String>;

} // namespace orva
