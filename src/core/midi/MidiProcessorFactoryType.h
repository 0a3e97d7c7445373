#pragma once

#include "core/factory/FactoryType.h"

namespace orva
{

/** The MIDI processors that a synthesiser may hold: the script processor, the transposer, the player, and the built-in
    scripted ones. The factory's owner is the synthesiser; it becomes the owner of all that is made here. */
class MidiProcessorFactoryType : public FactoryType
{
public:
    explicit MidiProcessorFactoryType (Processor* owner) : FactoryType (owner) {}

    const TypeList& getAllTypes() const override;
    std::unique_ptr<Processor> createProcessor (int typeIndex, const juce::String& id) const override;

    /** Scripts in C++ stand in a sub-menu, "Hardcoded Scripts". */
    int fillTypeMenu (juce::PopupMenu&, int firstItemId) const override;
};

} // namespace orva
