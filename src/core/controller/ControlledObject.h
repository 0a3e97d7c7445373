#pragma once

#include <juce_core/juce_core.h>
#include "base/threads/WeakReference.h"

namespace orva
{

class MainController;

/** Base of every object that needs the controller of its instance. */
class ControlledObject
{
public:
    /** A registered object is told when the controller goes, and outlives it safely. Not on the audio thread. */
    explicit ControlledObject (MainController* controller, bool registerWithController = false);
    virtual ~ControlledObject();

    /** Never null, except in a registered object that has outlived its controller. */
    MainController* getController() const noexcept    { return controller; }

    /** Called on registered objects when the controller begins its teardown; all its threads and services still run. */
    virtual void controllerIsClosing() {}

private:
    friend class MainController;

    MainController* controller;
    const bool registered;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (ControlledObject)
};

} // namespace orva
