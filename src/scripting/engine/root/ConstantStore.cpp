#include "scripting/engine/root/ConstantStore.h"

namespace orva::script
{

Constant::Cell* Constant::Retired::takeAll() noexcept
{
    const ScopedShortLock scoped (lock);
    return first.exchange (nullptr);
}

void Constant::Retired::giveBack (Cell* cells) noexcept
{
    const ScopedShortLock scoped (lock);

    while (cells != nullptr)
    {
        auto* next = std::exchange (cells->next, first.load());
        first.store (std::exchange (cells, next));
    }
}

void Constant::Retired::deleteAll (Cell* cells) noexcept
{
    while (cells != nullptr)
        delete std::exchange (cells, cells->next);
}

juce::var Constant::getCopy (Retired& retired) const
{
    const ScopedShortLock scoped (retired.lock);
    return get();
}

void Constant::set (const juce::var& newValue, Retired& retired)
{
    auto* newCell = new Cell { newValue };

    const ScopedShortLock scoped (retired.lock);
    auto* old = cell.exchange (newCell, std::memory_order_acq_rel);
    old->next = retired.first.load();
    retired.first.store (old);
}

//==============================================================================
Constant* ConstantStore::find (const juce::Identifier& name) const noexcept
{
    const auto place = places.find (NameIndex::hashOf (name), [&] (int i) { return (*this)[i].name == name; });
    return place >= 0 ? &(*this)[place] : nullptr;
}

Constant& ConstantStore::add (const juce::Identifier& name, const juce::var& initial)
{
    if (auto* existing = find (name))
        return *existing;

    constants.push_back (std::make_unique<Constant> (name, initial));
    places.add (NameIndex::hashOf (name), size() - 1);
    return *constants.back();
}

} // namespace orva::script
