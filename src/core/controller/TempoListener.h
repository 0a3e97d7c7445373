#pragma once

#include <juce_core/juce_core.h>
#include "base/threads/WeakReference.h"

namespace orva
{

/** Follows the tempo in force. Register with MainController::addTempoListener. */
class TempoListener
{
public:
    virtual ~TempoListener() = default;

    /** Mostly called on the audio thread, between blocks. */
    virtual void tempoChanged (double newTempo) = 0;

private:
    ORVA_WEAK_REFERENCEABLE
};

} // namespace orva
