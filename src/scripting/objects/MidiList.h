#pragma once

#include <array>
#include "base/threads/Relaxed.h"
#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/AssignableObject.h"
#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva::ScriptingObjects
{

/** A number for each of the 128 MIDI notes or controllers; -1 stands for none. Made for note callbacks: only the functions for texts
    allocate. Scripts may also write `list[60] = 1`. */
class MidiList : public ConstScriptingObject,
                 public AssignableObject
{
public:
    explicit MidiList (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "MidiList"; }

    void fill (int value);
    void clear()                                        { fill (none); }

    int getValue (Within<0, 127> index) const;
    void setValue (Within<0, 127> index, int value);

    /** How many entries have that value; 0 for every value while the list is empty. */
    int getValueAmount (int value) const;

    /** The first entry with that value; -1 without one, and for every value while the list is empty. */
    int getIndex (int value) const;

    bool isEmpty() const                                { return numSetValues == 0; }
    int getNumSetValues() const                         { return numSetValues; }

    /** All entries as text. A text that breaks off restores the entries that it holds. */
    juce::String getBase64String() const;
    void restoreFromBase64String (const juce::String&);

    int indexForKey (const juce::var& key) const override                   { return toInt (key); }
    juce::var readAtIndex (int index) const override                        { return getValue (index); }
    void writeAtIndex (int index, const juce::var& newValue) override       { setValue (index, toInt (newValue)); }

private:
    static constexpr int none = -1;

    // Callbacks on several threads may use the same list.
    std::array<Relaxed<int>, 128> values;
    Relaxed<int> numSetValues { 0 };
};

} // namespace orva::ScriptingObjects
