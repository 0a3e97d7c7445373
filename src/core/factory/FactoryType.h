#pragma once

#include <functional>
#include <memory>
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace juce { class PopupMenu; }

namespace orva
{

/** Knows which module types a chain may hold, and makes them. Every chain owns one. */
class FactoryType
{
public:
    struct TypeEntry
    {
        juce::Identifier typeId;     // what the module reports as its type
        juce::String displayName;    // for menus only
    };

    using TypeList = juce::Array<TypeEntry>;

    /** Refuses some types of a list. It decides what is offered, but doesn't stop a listed type from being made. */
    class Constrainer
    {
    public:
        virtual ~Constrainer() = default;

        virtual bool allowsType (const juce::Identifier& typeId) const = 0;

        /** Names the rule in a few words. */
        virtual juce::String getDescription() const = 0;
    };

    /** The owner holds the chain; a factory that only lists types needs none. */
    explicit FactoryType (Processor* owner);
    virtual ~FactoryType() = default;

    //==============================================================================
    virtual const TypeList& getAllTypes() const = 0;

    /** Makes a module of the type at a position of `getAllTypes`; none for other positions and for types whose module
        isn't in this program. */
    virtual std::unique_ptr<Processor> createProcessor (int typeIndex, const juce::String& id) const = 0;
    std::unique_ptr<Processor> createProcessorByType (const juce::Identifier& typeId, const juce::String& id) const;

    /** -1 for a type that isn't listed. */
    int indexOfType (const juce::Identifier& typeId) const;

    //==============================================================================
    bool isTypeAllowed (const juce::Identifier& typeId) const;
    TypeList getAllowedTypes() const;
    int getNumAllowedTypes() const    { return getAllowedTypes().size(); }

    /** One item for each allowed type, numbered from the first id on. Returns the next free id. */
    virtual int fillTypeMenu (juce::PopupMenu&, int firstItemId) const;

    //==============================================================================
    /** The constrainer must outlive all factories that it is given to. */
    virtual void setConstrainer (Constrainer*);
    void setOwnedConstrainer (std::unique_ptr<Constrainer>);
    Constrainer* getConstrainer() const noexcept    { return constrainer; }

protected:
    WeakReference<Processor> owner;

private:
    std::unique_ptr<Constrainer> ownedConstrainer;
    Constrainer* constrainer = nullptr;

    JUCE_DECLARE_NON_COPYABLE (FactoryType)
};

} // namespace orva
