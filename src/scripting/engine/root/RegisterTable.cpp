#include "scripting/engine/root/RegisterTable.h"

namespace orva::script
{

int RegisterTable::getRegisterIndex (const juce::Identifier& name) const noexcept
{
    for (int i = 0; i < numRegisters; ++i)
        if ((*this)[i].name == name)
            return i;

    return -1;
}

int RegisterTable::setRegister (const juce::Identifier& name, const juce::var& value)
{
    for (int i = 0; i < numRegisters; ++i)
    {
        auto& slot = (*this)[i];

        if (slot.name.isNull())
            slot.name = name;

        if (slot.name == name)
        {
            slot.value.set (value);
            return i;
        }
    }

    return -1;
}

int RegisterTable::countUsedRegisters() const noexcept
{
    int n = 0;

    while (n < numRegisters && (*this)[n].name.isValid())
        ++n;

    return n;
}

} // namespace orva::script
