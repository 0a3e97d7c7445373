/*
 * Writes and removes properties of script objects while keeping their name index in step with the
 * list.
 */
#include "base/variables/IndexedObject.h"
#include "base/variables/SharedProperties.h"

namespace orva
{

void IndexedObject::setProperty (const juce::Identifier& name, const juce::var& value)
{
    SharedProperties (*this).write (name, value);
}

void IndexedObject::removeProperty (const juce::Identifier& name)
{
    // Old values are destroyed after the lock was left.
    std::unique_ptr<NameIndex::Table> oldPlaces;
    juce::var oldValue;

    const ContainerLock lock (this);
    oldValue = getProperty (name);
    // Removal moves later properties down by one, so the indexed places would be wrong; the index
    // starts again empty.
    oldPlaces = places.take();
    numIndexed = 0;
    DynamicObject::removeProperty (name);
}

} // namespace orva
