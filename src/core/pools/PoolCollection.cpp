#include "core/pools/PoolCollection.h"

#include "core/controller/MainController.h"

namespace orva
{

PoolCollection::PoolCollection (MainController* controller, FileHandlerBase* parent) : ControlledObject (controller)
{
    const auto add = [&] (auto pool) { pools[(size_t) pool->getKind()] = std::move (pool); };

    add (std::make_unique<SharedPoolBase<juce::AudioBuffer<float>>> (controller, parent));
    add (std::make_unique<SharedPoolBase<juce::Image>> (controller, parent));
    add (std::make_unique<SharedPoolBase<juce::ValueTree>> (controller, parent));
    add (std::make_unique<SharedPoolBase<MidiFileReference>> (controller, parent));
    add (std::make_unique<SharedPoolBase<TextFileReference>> (controller, parent));

    if (const auto& createSamplePool = controller->getParts().createSamplePool)
        pools[FileHandlerBase::Samples] = createSamplePool (*controller, *parent);

    getPool<juce::Image>().setUseSharedCache (true);
}

PoolCollection::~PoolCollection()
{
    for (auto& pool : pools)
        pool.reset();
}

} // namespace orva
