#include "sampler/AsyncPurger.h"

#include "core/controller/MainController.h"
#include "core/controller/SampleManager.h"
#include "sampler/ModulatorSampler.h"

namespace orva
{

AsyncPurger::~AsyncPurger()
{
    cancelPendingUpdate();
}

void AsyncPurger::handleAsyncUpdate()
{
    if (sampler.getMainController()->getSampleManager().isPreloading())
        startTimer (100);
    else
        sampler.refreshPreloadSizes();
}

void AsyncPurger::timerCallback()
{
    stopTimer();
    triggerAsyncUpdate();
}

} // namespace orva
