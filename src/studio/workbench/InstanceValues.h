#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva
{

class MainController;

/** What somebody has turned, drawn or loaded in an instance since it was made. All else is as the files say. Any thread: it may take as long as the
    callbacks of the controls. */
class InstanceValues
{
public:
    /** When the instance stands. */
    explicit InstanceValues (MainController&);

    /** Goes on with those of a former instance, as when a project is opened. False when they are as the last time. */
    bool takeFrom (const InstanceValues& former);

    /** Before the instance goes: what somebody has played until now is there, too. */
    void endRecordings();

private:
    juce::ValueTree copy() const;

    MainController& instance;
    const juce::ValueTree start;
    juce::ValueTree taken;

    JUCE_DECLARE_NON_COPYABLE (InstanceValues)
};

} // namespace orva
