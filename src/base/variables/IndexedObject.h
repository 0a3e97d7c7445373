#pragma once

#include <typeinfo>
#include "base/variables/NameIndex.h"

namespace orva
{

/** The object that a script makes with `{}`. It finds a property as quickly among thousands as among ten.

    Its properties stand in getProperties(), as those of any juce::DynamicObject, where native code may read them. To change
    them, use SharedProperties, or the functions of this class. */
class IndexedObject : public juce::DynamicObject
{
public:
    void setProperty (const juce::Identifier&, const juce::var&) override;
    void removeProperty (const juce::Identifier&) override;

private:
    friend class SharedProperties;

    NameIndex places;
    int numIndexed = 0;         // the first ones; the few after them are looked through
};

/** An object without behaviour of its own, as scripts and JSON make it. */
inline bool isPlainObject (const juce::ReferenceCountedObject& object) noexcept
{
    return typeid (object) == typeid (juce::DynamicObject) || typeid (object) == typeid (IndexedObject);
}

/** The object in a value if it is a plain one, or null. */
inline juce::DynamicObject* getPlainObject (const juce::var& value) noexcept
{
    auto* object = value.getDynamicObject();
    return object != nullptr && isPlainObject (*object) ? object : nullptr;
}

} // namespace orva
