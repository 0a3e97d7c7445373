#include "core/factory/FactoryType.h"
#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

FactoryType::FactoryType (Processor* ownerOfChain) : owner (ownerOfChain)
{
}

std::unique_ptr<Processor> FactoryType::createProcessorByType (const juce::Identifier& typeId, const juce::String& id) const
{
    return createProcessor (indexOfType (typeId), id);
}

int FactoryType::indexOfType (const juce::Identifier& typeId) const
{
    const auto& types = getAllTypes();

    for (int i = 0; i < types.size(); ++i)
        if (types.getReference (i).typeId == typeId)
            return i;

    return -1;
}

bool FactoryType::isTypeAllowed (const juce::Identifier& typeId) const
{
    return (constrainer == nullptr || constrainer->allowsType (typeId)) && indexOfType (typeId) >= 0;
}

FactoryType::TypeList FactoryType::getAllowedTypes() const
{
    TypeList allowed;

    for (const auto& type : getAllTypes())
        if (isTypeAllowed (type.typeId))
            allowed.add (type);

    return allowed;
}

int FactoryType::fillTypeMenu (juce::PopupMenu& menu, int firstItemId) const
{
    for (const auto& type : getAllowedTypes())
        menu.addItem (firstItemId++, type.displayName);

    return firstItemId;
}

void FactoryType::setConstrainer (Constrainer* newConstrainer)
{
    constrainer = newConstrainer;
}

void FactoryType::setOwnedConstrainer (std::unique_ptr<Constrainer> newConstrainer)
{
    setConstrainer (newConstrainer.get());
    ownedConstrainer = std::move (newConstrainer);
}

} // namespace orva
