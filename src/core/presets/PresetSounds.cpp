#include "core/presets/PresetSounds.h"

#include "core/controller/MainController.h"
#include "core/pools/PoolCollection.h"

namespace orva
{

PresetSounds::PresetSounds (MainController& controller) : ControlledObject (&controller, true), juce::Thread ("Sounds of presets")
{
    controller.getLockFreeDispatcher().addSource (this);
}

PresetSounds::~PresetSounds()
{
    controllerIsClosing();
}

void PresetSounds::controllerIsClosing()
{
    stopThread (-1);

    if (auto* controller = getController())
        controller->getLockFreeDispatcher().removeSource (this);
}

std::shared_ptr<const PresetSounds::Job> PresetSounds::getNewest() const
{
    const juce::ScopedLock sl (lock);
    return newest;
}

bool PresetSounds::isReading() const        { return getNewest() != nullptr; }

void PresetSounds::stopReading()
{
    const juce::ScopedLock sl (lock);
    newest = nullptr;
}

void PresetSounds::read (const juce::StringArray& references, std::shared_ptr<Files> files, Dispatchable* target, Dispatchable::Function whenRead)
{
    {
        const juce::ScopedLock sl (lock);
        newest = std::make_shared<Job> (Job { references, std::move (files), target, std::move (whenRead) });
    }

    startThread();
    notify();
}

void PresetSounds::run()
{
    while (! threadShouldExit())
    {
        const auto job = getNewest();

        if (job == nullptr)
        {
            wait (-1);
            continue;
        }

        for (const auto& name : job->references)
            if (getNewest() == job && ! threadShouldExit())
            {
                const PoolHelpers::Reference reference (getController(), name, FileHandlerBase::AudioFiles);
                job->files->push_back (PoolHelpers::getPoolsFor (*getController(), reference).getPool<juce::AudioBuffer<float>>().loadFromReference (reference));
            }

        const juce::ScopedLock sl (lock);

        if (newest != job)
            continue;

        getController()->getLockFreeDispatcher().callLater (job->target, job->whenRead);
        newest = nullptr;
    }
}

} // namespace orva
