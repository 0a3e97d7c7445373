#include "modules/midi/MidiPlayerBaseType.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

MidiPlayerBaseType::MidiPlayerBaseType (MidiPlayer* p) : player (p), font (EmbeddedFonts::getBoldFont (14.0f))
{
    if (p == nullptr)
        return;

    p->addSequenceListener (this);
    p->addChangeListener (this);
}

MidiPlayerBaseType::~MidiPlayerBaseType()
{
    if (auto* p = getPlayer())
    {
        p->removeSequenceListener (this);
        p->removeChangeListener (this);
    }
}

void MidiPlayerBaseType::changeListenerCallback (SafeChangeBroadcaster*)
{
    const auto* p = getPlayer();

    if (p == nullptr)
        return;

    const auto hasChanged = [p] (int& last, MidiPlayer::AttributeIndex attribute)
    {
        const auto value = static_cast<int> (p->getAttribute (attribute));
        return std::exchange (last, value) != value;
    };

    if (hasChanged (lastSequenceValue, MidiPlayer::CurrentSequence))
        sequenceIndexChanged();

    if (hasChanged (lastTrackValue, MidiPlayer::CurrentTrack))
        trackIndexChanged();
}

} // namespace orva
