#pragma once

#include "base/threads/WeakReference.h"
#include "modules/midi/MidiPlayer.h"

namespace orva
{

/** Follows a MIDI player on the message thread: base of the components that show one, and of the player's script object. */
class MidiPlayerBaseType : public MidiPlayer::SequenceListener,
                           public SafeChangeListener
{
public:
    /** The player may be null, and may go before this does. */
    explicit MidiPlayerBaseType (MidiPlayer*);
    ~MidiPlayerBaseType() override;

    MidiPlayer* getPlayer() const noexcept          { return dynamic_cast<MidiPlayer*> (player.get()); }

    const juce::Font& getFont() const noexcept      { return font; }
    void setFont (const juce::Font& newFont)        { font = newFont; }

    /** 0 for any height. */
    virtual int getPreferredHeight() const          { return 0; }

    /** Another sequence, or another track, was selected. */
    virtual void sequenceIndexChanged()             {}
    virtual void trackIndexChanged()                {}

    void changeListenerCallback (SafeChangeBroadcaster*) override;

private:
    const WeakReference<Processor> player;
    juce::Font font;
    int lastSequenceValue = -1, lastTrackValue = 0;     // the player's attributes

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (MidiPlayerBaseType)
};

} // namespace orva
