#include "core/midi/MidiProcessorFactoryType.h"
#include <juce_gui_basics/juce_gui_basics.h>

#include "core/factory/ModuleRegistry.h"
#include "core/midi/MidiProcessor.h"
#include "core/synth/ModulatorSynth.h"

namespace orva
{

/** This type and those behind it are scripts in C++, which have a menu of their own. */
static const juce::Identifier firstHardcodedType ("LegatoWithRetrigger");

const FactoryType::TypeList& MidiProcessorFactoryType::getAllTypes() const
{
    static const TypeList types (std::initializer_list<TypeEntry> {
        { "ScriptProcessor", "Script Processor" },
        { "Transposer", "Transposer" },
        { "MidiPlayer", "MIDI Player" },
        { "LegatoWithRetrigger", "Legato with Retrigger" },
        { "CCSwapper", "CC Swapper" },
        { "ReleaseTrigger", "Release Trigger" },
        { "CC2Note", "MIDI CC to Note Generator" },
        { "ChannelFilter", "MIDI Channel Filter" },
        { "ChannelSetter", "MIDI Channel Setter" },
        { "MidiMuter", "MidiMuter" },
        { "Arpeggiator", "Arpeggiator" }
    });

    return types;
}

std::unique_ptr<Processor> MidiProcessorFactoryType::createProcessor (int typeIndex, const juce::String& id) const
{
    if (owner == nullptr || ! juce::isPositiveAndBelow (typeIndex, getAllTypes().size()))
        return nullptr;

    auto processor = ModuleRegistry::create (getAllTypes().getReference (typeIndex).typeId, { owner->getMainController(), id });

    if (auto* midiProcessor = dynamic_cast<MidiProcessor*> (processor.get()))
        midiProcessor->setOwnerSynth (dynamic_cast<ModulatorSynth*> (owner.get()));

    return processor;
}

int MidiProcessorFactoryType::fillTypeMenu (juce::PopupMenu& menu, int firstItemId) const
{
    juce::PopupMenu hardcodedScripts;
    auto itemId = firstItemId;

    for (const auto& type : getAllowedTypes())
    {
        const auto isHardcoded = indexOfType (type.typeId) >= indexOfType (firstHardcodedType);
        (isHardcoded ? hardcodedScripts : menu).addItem (itemId++, type.displayName);
    }

    menu.addSubMenu ("Hardcoded Scripts", hardcodedScripts);
    return itemId;
}

} // namespace orva
