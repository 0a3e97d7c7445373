#include "scripting/content/ValueTreeUpdateWatcher.h"

#include "scripting/content/PropertyIndex.h"

namespace orva
{

ValueTreeUpdateWatcher::ValueTreeUpdateWatcher (const juce::ValueTree& t, Listener* l) : tree (t), listener (l)
{
    tree.addListener (this);
}

ValueTreeUpdateWatcher::~ValueTreeUpdateWatcher()
{
    tree.removeListener (this);
}

void ValueTreeUpdateWatcher::valueTreePropertyChanged (juce::ValueTree&, const juce::Identifier& property)
{
    if (property == ScriptingApi::PropertyIds::id || property == ScriptingApi::PropertyIds::parentComponent)
        noteChange();
}

void ValueTreeUpdateWatcher::noteChange()
{
    if (isNotifying)
        return;

    isPending = isDelayed;

    if (! isDelayed && listener != nullptr)
    {
        const juce::ScopedValueSetter<bool> svs (isNotifying, true);
        listener->fullRebuild();
    }
}

//==============================================================================
ValueTreeUpdateWatcher::ScopedDelayer::ScopedDelayer (ValueTreeUpdateWatcher* w) : watcher (w)
{
    if (watcher != nullptr)
        watcher->isDelayed = true;
}

ValueTreeUpdateWatcher::ScopedDelayer::~ScopedDelayer()
{
    if (watcher == nullptr)
        return;

    watcher->isDelayed = false;

    if (std::exchange (watcher->isPending, false))
        watcher->noteChange();
}

} // namespace orva
