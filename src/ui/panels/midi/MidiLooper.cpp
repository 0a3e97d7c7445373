#include "ui/panels/midi/MidiLooper.h"
#include "core/controller/MainController.h"
#include "ui/lookandfeel/WidgetColourIds.h"

namespace orva
{

MidiLooper::MidiLooper (MidiPlayer& p) : MidiPlayerBaseType (&p)
{
    setColour (WidgetColourIds::backgroundColourId, juce::Colour (0x4c000000));
    setColour (WidgetColourIds::textColourId, juce::Colours::white);
    setColour (WidgetColourIds::itemColourId, juce::Colours::white);
    setColour (WidgetColourIds::itemColour2Id, juce::Colours::red);

    lengthSelector.addItem ("1 Bar", 1);
    lengthSelector.addItem ("2 Bars", 2);
    lengthSelector.addItem ("4 Bars", 4);
    lengthSelector.setSelectedId (1, juce::dontSendNotification);
    lengthSelector.setLookAndFeel (p.getMainController()->getGlobalLookAndFeel());
    lengthSelector.setColour (WidgetColourIds::backgroundColourId, juce::Colours::transparentBlack);
    lengthSelector.setColour (WidgetColourIds::itemColourId, juce::Colour (0x66333333));
    lengthSelector.setColour (WidgetColourIds::itemColour2Id, juce::Colour (0xfb111111));
    lengthSelector.setColour (WidgetColourIds::bgColourId, juce::Colour (0x4cffffff));
    lengthSelector.setColour (WidgetColourIds::textColourId, juce::Colours::white);
    addAndMakeVisible (lengthSelector);

    for (auto* button : { &clearButton, &addButton, &undoButton })
    {
        button->setLookAndFeel (&buttonLook);
        addAndMakeVisible (*button);
    }

    lengthSelector.onChange = [this]
    {
        auto* player = getPlayer();

        if (const auto sequence = player != nullptr ? player->getCurrentSequence() : nullptr)
        {
            applyLength (*sequence);
            player->sendSequenceUpdateMessage();
        }
    };

    addButton.onClick = [this] { addLoop(); };
    clearButton.onClick = [this] { clearLoop(); };
    undoButton.onClick = [this] { if (auto* player = getPlayer()) player->undo(); };

    startTimer (30);
}

MidiLooper::~MidiLooper()
{
    for (juce::Component* control : { static_cast<juce::Component*> (&lengthSelector), static_cast<juce::Component*> (&clearButton),
                                      static_cast<juce::Component*> (&addButton), static_cast<juce::Component*> (&undoButton) })
        control->setLookAndFeel (nullptr);
}

//==============================================================================
void MidiLooper::applyLength (OrvaMidiSequence& sequence) const
{
    auto signature = sequence.getTimeSignature();
    signature.numBars = lengthSelector.getSelectedId();
    sequence.setTimeSignature (signature);
}

void MidiLooper::addLoop()
{
    auto* player = getPlayer();

    if (player == nullptr)
        return;

    OrvaMidiSequence::Ptr loop = new OrvaMidiSequence();
    loop->setId ("Loop " + juce::String (nextLoopNumber++));
    loop->createEmptyTrack();
    applyLength (*loop);
    player->addSequence (loop, true);
}

void MidiLooper::clearLoop()
{
    if (auto* player = getPlayer())
    {
        player->clearRecordedEvents();
        player->flushEdit ({});
    }
}

//==============================================================================
void MidiLooper::timerCallback()
{
    if (const auto* player = getPlayer(); player != nullptr && player->getPlayState() != MidiPlayer::PlayState::Stop && player->getCurrentSequence() != nullptr)
        repaint();
}

void MidiLooper::resized()
{
    constexpr int selectorWidth = 128, buttonWidth = 70;

    auto strip = getLocalBounds().removeFromTop (getStripHeight());
    lengthSelector.setBounds (strip.removeFromLeft (selectorWidth));

    for (auto* button : { &addButton, &clearButton, &undoButton })
        button->setBounds (strip.removeFromLeft (buttonWidth));
}

void MidiLooper::paint (juce::Graphics& g)
{
    g.fillAll (findColour (WidgetColourIds::backgroundColourId));

    auto* player = getPlayer();
    const auto area = getLocalBounds().withTrimmedTop (getStripHeight()).toFloat();

    if (player == nullptr || area.isEmpty())
        return;

    g.setOrigin (0, getStripHeight());

    if (const auto sequence = player->getCurrentSequence())
    {
        const auto notes = sequence->getRectangleList (area.getWidth(), area.getHeight());
        juce::RectangleList<float> recorded;

        for (const auto& note : player->getRecordedSequence()->getRectangleList (area.getWidth(), area.getHeight()))
            if (notes.containsRectangle (note))
                recorded.addWithoutMerging (note);

        g.setColour (findColour (WidgetColourIds::itemColourId));
        g.fillRectList (notes);
        g.setColour (findColour (WidgetColourIds::itemColour2Id));
        g.fillRectList (recorded);
    }

    const auto x = area.getWidth() * static_cast<float> (player->getPlaybackPosition());
    g.setColour (findColour (WidgetColourIds::itemColourId));
    g.drawLine (x, 0.0f, x, area.getHeight(), 2.0f);
}

} // namespace orva
