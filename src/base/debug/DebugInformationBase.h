#pragma once

#include "base/debug/DebugableObjectBase.h"

namespace orva
{

/** A row of the debugger's list: a named thing with its texts and, where there is one, the object behind it. */
class DebugInformationBase
{
public:
    virtual ~DebugInformationBase() = default;

    virtual int getType() const = 0;
    virtual juce::String getTextForName() const = 0;
    virtual juce::String getTextForType() const = 0;
    virtual juce::String getTextForDataType() const = 0;
    virtual juce::String getTextForValue() const = 0;
    virtual juce::AttributedString getDescription() const = 0;

    /** The text that completion writes into the editor. */
    virtual juce::String getCodeToInsert() const = 0;

    virtual juce::String getCategory() const;
    virtual DebugableObjectBase::Location getLocation() const;

    /** The object that the row shows, or null. Rows that make it on demand have it in the first form only. */
    virtual DebugableObjectBase* getObject()                { return nullptr; }
    virtual const DebugableObjectBase* getObject() const    { return nullptr; }

    /** Hand a click on the row to its object. */
    virtual void forwardPrimaryMouseAction (const juce::MouseEvent&, juce::Component*);
    virtual void forwardSecondaryMouseAction (const juce::MouseEvent&, juce::Component*);
};

} // namespace orva
