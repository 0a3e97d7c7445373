#pragma once

#include <atomic>
#include <memory>
#include <vector>
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"

namespace orva::ApiHelpers
{

/** The settings that one script turns in one module, by itself or through a connected control. The next compilation sets them back, so
    that a line which was deleted does nothing any more. */
class ScriptedSettings
{
public:
    using Ptr = std::shared_ptr<ScriptedSettings>;

    /** Not on the audio thread: remembers the present settings. */
    explicit ScriptedSettings (Processor&);

    Processor* getModule() const noexcept       { return module.get(); }

    /** Any thread: sets an attribute or a Processor::SpecialParameter. */
    void set (int index, float value);

    /** Sets back what the script has set. A value that somebody has turned since stays. */
    void takeBack();

private:
    struct Setting
    {
        int index;
        float before;
        std::atomic<float> byScript {};
        std::atomic<bool> isSet { false };
    };

    const WeakReference<Processor> module;
    std::vector<Setting> settings;      // in the order in which they are set back: what an attribute says of others comes before these

    JUCE_DECLARE_NON_COPYABLE (ScriptedSettings)
};

} // namespace orva::ApiHelpers
