#pragma once

#include <memory>
#include <juce_gui_basics/juce_gui_basics.h>
#include "base/threads/WeakReference.h"

namespace orva
{

class DebugInformationBase;

/** Something that the debugger, completion and hover help of the code editors can describe.

    Weak references to it read null once it is deleted. */
class DebugableObjectBase
{
public:
    /** Where something is defined: the file (empty for the main script) and the position of its name in that text. */
    struct Location
    {
        juce::String fileName;
        int charPosition = 0;
    };

    DebugableObjectBase() = default;
    virtual ~DebugableObjectBase() = default;

    /** The kind of object, such as "MidiList"; for an API class the name that scripts write. */
    virtual juce::Identifier getObjectName() const = 0;

    /** The name of this very object; its kind unless it has one of its own. */
    virtual juce::Identifier getInstanceName() const    { return getObjectName(); }

    virtual juce::String getDebugValue() const          { return {}; }
    virtual juce::String getDebugName() const           { return getInstanceName().toString(); }
    virtual juce::String getDebugDataType() const       { return getDebugName(); }
    virtual juce::AttributedString getDescription() const { return {}; }
    virtual juce::String getCategory() const            { return {}; }
    virtual Location getLocation() const                { return {}; }

    /** Selects the letter and colour of its row, see ApiProviderBase::getColourAndLetterForType. */
    virtual int getTypeNumber() const                   { return 0; }

    /** Keeps the object out of look-ups by name and out of completion. */
    virtual bool isHiddenFromLookup() const             { return false; }

    //==============================================================================
    /** Append the names of what can be called and read on the object. */
    virtual void getAllFunctionNames (juce::Array<juce::Identifier>&) const {}
    virtual void getAllConstantNames (juce::Array<juce::Identifier>&) const {}

    /** The value behind the name at that index of getAllConstantNames. */
    virtual juce::var getConstantValue (int) const      { return juce::var::undefined(); }

    /** A row for one member, or null. */
    virtual std::unique_ptr<DebugInformationBase> getDebugInformationForProperty (const juce::Identifier&);

    //==============================================================================
    /** The object's row was double-clicked, or clicked with the right button. */
    virtual void primaryMouseAction (const juce::MouseEvent&, juce::Component*) {}
    virtual void secondaryMouseAction (const juce::MouseEvent&, juce::Component*) {}

    //==============================================================================
    /** The text of an array: its first four elements in brackets. */
    static juce::String getTextForArray (const juce::var& array);

    /** The text of any value, as rows and hover help show it. */
    static juce::String getTextForValue (const juce::var& value);

    /** The type name of any value, such as "int", "Array" or an object's own. */
    static juce::String getVarTypeName (const juce::var& value);

private:
    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (DebugableObjectBase)
};

/** The name under which script functions, callbacks and namespaces derive from it. */
using DebugableObject = DebugableObjectBase;

} // namespace orva
