#include "sampler/Sampler.h"

#include "core/factory/ModuleRegistry.h"
#include "sampler/ModulatorSampler.h"
#include "sampler/maps/SampleMap.h"

namespace orva
{

void registerSampler()
{
    ModuleRegistry::add ("StreamingSampler", [] (const ModuleArguments& a) -> std::unique_ptr<Processor>
    {
        return std::make_unique<ModulatorSampler> (a.controller, a.id, a.numVoices);
    });
}

void addSamplerParts (ControllerParts& parts)
{
    parts.createSamplePool = [] (MainController& controller, FileHandlerBase& fileHandler)
    {
        return std::make_unique<ModulatorSamplerSoundPool> (&controller, &fileHandler);
    };

    parts.findMissingSample = SampleMap::getFirstMissingSample;
}

} // namespace orva
