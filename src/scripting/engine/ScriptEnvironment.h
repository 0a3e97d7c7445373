#pragma once

#include <memory>
#include <optional>
#include <juce_core/juce_core.h>
#include "scripting/engine/api/ApiClass.h"
#include "scripting/engine/run/Lane.h"

namespace orva
{

/** The instance in which a script runs, as its engine sees it. The engine shares its ownership. */
class ScriptEnvironment
{
public:
    using Ptr = std::shared_ptr<const ScriptEnvironment>;

    virtual ~ScriptEnvironment() = default;

    /** The lane of the calling thread. `background` means that the thread holds the script lock. */
    virtual script::Lane getCurrentLane() const = 0;

    /** The text of a script that is embedded in the project, if there is such a script. */
    virtual std::optional<juce::String> getEmbeddedScript (const juce::String& name) const = 0;

    /** Audio lane: has a function called soon on another thread. Takes no lock. The place in the script is only told to who makes
        instruments. */
    virtual void callLater (ApiClass&, ApiClass::Slot, const juce::var* /*arguments*/, const juce::String& /*place*/) const {}

    /** Tells the maker of a script of something that is wrong but doesn't stop it. */
    virtual void report (const juce::String& text) const = 0;

    /** The same for what may be meant so. */
    virtual void warn (const juce::String& text) const      { report (text); }
};

} // namespace orva
