#include "ui/panels/midi/SimpleMidiViewer.h"
#include "ui/lookandfeel/WidgetColourIds.h"

namespace orva
{

SimpleMidiViewer::SimpleMidiViewer (MidiPlayer& p) : MidiPlayerBaseType (&p)
{
    setColour (WidgetColourIds::bgColourId, juce::Colour (0x7f000000));
    setColour (WidgetColourIds::itemColourId, juce::Colour (0x99000000));
    setColour (WidgetColourIds::itemColour2Id, juce::Colours::white);
    setColour (WidgetColourIds::backgroundColourId, juce::Colour (0x19000000));
    startTimer (50);
}

void SimpleMidiViewer::rebuildNotes()
{
    const auto sequence = getPlayer() != nullptr ? getPlayer()->getCurrentSequence() : nullptr;
    notes.clear();

    if (sequence != nullptr && ! getLocalBounds().isEmpty())
        notes = sequence->getRectangleList (static_cast<float> (getWidth()), static_cast<float> (getHeight()));

    repaint();
}

void SimpleMidiViewer::paint (juce::Graphics& g)
{
    g.fillAll (findColour (WidgetColourIds::backgroundColourId));

    g.setColour (findColour (WidgetColourIds::itemColourId));
    g.fillRectList (notes);
    g.setColour (findColour (WidgetColourIds::bgColourId));

    for (const auto& note : notes)
        g.drawRect (note, 1.0f);

    const auto position = dragPosition != notDragged ? dragPosition
                        : getPlayer() != nullptr     ? getPlayer()->getPlaybackPosition() : 0.0;

    g.setColour (findColour (WidgetColourIds::itemColour2Id));
    g.fillRect (juce::roundToInt (position * getWidth()), 0, 1, getHeight());
}

void SimpleMidiViewer::mouseDown (const juce::MouseEvent& e)
{
    if (auto* player = getPlayer())
    {
        wasPlaying = player->getPlayState() == MidiPlayer::PlayState::Play;
        player->stop (0);
    }

    mouseDrag (e);
}

void SimpleMidiViewer::mouseDrag (const juce::MouseEvent& e)
{
    dragPosition = e.position.x / static_cast<float> (juce::jmax (1, getWidth()));
    repaint();
}

void SimpleMidiViewer::mouseUp (const juce::MouseEvent& e)
{
    mouseDrag (e);

    if (auto* player = getPlayer(); player != nullptr && wasPlaying)
    {
        player->play (0);
        player->setAttribute (MidiPlayer::CurrentPosition, static_cast<float> (dragPosition), juce::sendNotificationAsync);
    }

    dragPosition = notDragged;
}

} // namespace orva
