#include "modules/effects/MdaLimiterEffect.h"
#include "dsp/mda/MdaLimiter.h"

namespace orva
{

const Attribute MdaLimiterEffect::attributes[]
{
    Attribute { mdaLimiter::Threshold, "Threshhold", 1.0f, parameterAccess<mdaLimiter::Threshold> }.savedAs ("Thresh"),
    Attribute { mdaLimiter::Output,    "Output",     1.0f, parameterAccess<mdaLimiter::Output> },
    Attribute { mdaLimiter::Release,   "Attack",     1.0f, parameterAccess<mdaLimiter::Release> }.savedAs ("Release"),
    Attribute { mdaLimiter::Attack,    "Release",    1.0f, parameterAccess<mdaLimiter::Attack> }.savedAs ("Attack"),
    Attribute { mdaLimiter::Knee,      "Knee",       1.0f, parameterAccess<mdaLimiter::Knee> }
};

MdaLimiterEffect::MdaLimiterEffect (MainController* controller, const juce::String& id)
    : MdaEffectWrapper (controller, id, std::make_unique<mdaLimiter>())
{
    addAttributes (attributes, 0.0f);
    modChains.finalise();
}

} // namespace orva
