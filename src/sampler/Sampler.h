#pragma once

#include "core/controller/ControllerParts.h"

namespace orva
{

/** Lets presets contain the sampler. Once per process, before the first instance is made. */
void registerSampler();

/** Gives a controller the sample pool and the check for missing samples. */
void addSamplerParts (ControllerParts&);

} // namespace orva
