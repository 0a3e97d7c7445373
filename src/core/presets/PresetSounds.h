#pragma once

#include "core/controller/ControlledObject.h"
#include "core/pools/SharedPoolBase.h"
#include "core/threads/LockFreeDispatcher.h"

namespace orva
{

/** Reads the sounds that people have put into the next preset, while the present one plays on: long ones take seconds. Only those of the preset that was
    asked for last are read, since a few minutes of sound on each of many pads take a gigabyte. */
class PresetSounds : private ControlledObject,
                     private juce::Thread,
                     private LockFreeDispatcher::Source
{
public:
    explicit PresetSounds (MainController&);
    ~PresetSounds() override;

    /** They stay in the pool as long as somebody holds them. */
    using Files = std::vector<PooledAudioFile>;

    /** Any thread. The job runs on the message thread when all files have been read that can be, unless others are wanted until then. */
    void read (const juce::StringArray& references, std::shared_ptr<Files>, Dispatchable* target, Dispatchable::Function whenRead);

    bool isReading() const;
    void stopReading();

private:
    struct Job
    {
        juce::StringArray references;
        std::shared_ptr<Files> files;
        Dispatchable* target;
        Dispatchable::Function whenRead;
    };

    std::shared_ptr<const Job> getNewest() const;
    void controllerIsClosing() override;
    void run() override;
    bool hasRequests() const noexcept override      { return isReading(); }
    void deliver() override                         {}

    juce::CriticalSection lock;
    std::shared_ptr<const Job> newest;              // until it is done
};

} // namespace orva
