#pragma once

#include <atomic>
#include <deque>
#include <juce_data_structures/juce_data_structures.h>
#include "base/variables/VarSlot.h"

namespace orva::ScriptingApi
{

/** The named properties of one control.

    Any thread may read and write them, the audio thread too. The tree that describes the interface is not touched by that: it
    gets the changes with the next `save`. There, a property that has its default value is left out. */
class ComponentProperties
{
public:
    struct Definition
    {
        juce::Identifier id;
        juce::var defaultValue;
    };

    static constexpr int maxProperties = 64;

    /** The node of the control in the interface's tree. Values that it has win over the defaults. */
    explicit ComponentProperties (juce::ValueTree storedNode);

    //==============================================================================
    // Only while the control is being built

    /** A property is known by its index from then on: the number of those added before. */
    void add (std::initializer_list<Definition>);
    void setDefaults (std::initializer_list<Definition>);

    //==============================================================================
    int size() const noexcept                               { return static_cast<int> (list.size()); }

    /** -1 when there is no such property. */
    int indexOf (const juce::Identifier&) const noexcept;
    int indexOf (juce::StringRef name) const noexcept;

    /** The null identifier outside the list. */
    juce::Identifier getId (int index) const;
    juce::StringArray getNames() const;

    /** Void outside the list. */
    juce::var get (int index) const;

    /** Returns whether the value is another one than before. */
    bool set (int index, const juce::var& newValue);

    /** A stored value, as the control can work with it. Files may hold anything where the default is a number: 0 takes the place of infinity
        and the like. Colours are whole numbers of 64 bits. */
    juce::var clean (int index, const juce::var& stored) const;

    juce::var getDefault (int index) const                  { return exists (index) ? at (index).defaultValue : juce::var(); }

    //==============================================================================
    /** A deactivated property means nothing to this kind of control: scripts don't see it in lists. */
    void setActive (int index, bool shouldBeActive);
    bool isActive (int index) const;

    /** Notes that the script has set the property itself. */
    void markAsScripted (int index);
    void clearScriptedMarks();
    bool isScripted (int index) const;

    //==============================================================================
    /** The control's place in the interface's tree. Hold the tree's lock for this and for `save`. */
    const juce::ValueTree& getNode() const noexcept         { return node; }

    /** Writes what has changed into the node. */
    void save();

private:
    struct Property
    {
        juce::Identifier id;
        juce::var defaultValue;
        VarSlot value;
        std::atomic<bool> active { true }, scripted { false }, unsaved { false };

        bool isPosition() const noexcept;
        bool isDefault (const juce::var&) const;
    };

    bool exists (int index) const noexcept                  { return juce::isPositiveAndBelow (index, size()); }
    Property& at (int index)                                { return list[static_cast<size_t> (index)]; }
    const Property& at (int index) const                    { return list[static_cast<size_t> (index)]; }
    void setDefault (int index, const juce::var&);

    juce::ValueTree node;
    std::deque<Property> list;      // never grows once the control is built

    JUCE_DECLARE_NON_COPYABLE (ComponentProperties)
};

} // namespace orva::ScriptingApi
