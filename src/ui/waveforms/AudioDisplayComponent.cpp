#include "ui/waveforms/AudioDisplayComponent.h"

namespace orva
{

AudioDisplayComponent::AudioDisplayComponent (juce::Colour background, int numAreas)
{
    setColour (bgColour, background);
    setOpaque (true);
    addAndMakeVisible (thumbnail);

    for (int type = 0; type < numAreas; ++type)
        addAndMakeVisible (*areas.emplace_back (std::make_unique<SampleArea> (*this, (AreaTypes) type)));
}

AudioDisplayComponent::~AudioDisplayComponent() = default;

AudioDisplayComponent::SampleArea* AudioDisplayComponent::getSampleArea (int index) const noexcept
{
    return juce::isPositiveAndBelow (index, (int) areas.size()) ? areas[(size_t) index].get() : nullptr;
}

//==============================================================================
int AudioDisplayComponent::getNumSamples() const
{
    return juce::roundToInt (getSampleRate() * thumbnail.getLengthInSeconds());
}

int AudioDisplayComponent::getXForSample (int sample) const
{
    const auto last = getNumSamples() - 1;
    return last > 0 ? juce::roundToInt (getWidth() * juce::jmin (1.0, (double) sample / last)) : 0;
}

int AudioDisplayComponent::getSampleForX (int x) const
{
    return getWidth() > 0 ? (int) (getNumSamples() * ((double) x / getWidth())) : 0;
}

void AudioDisplayComponent::refreshSampleAreaBounds (SampleArea* areaToSkip)
{
    if (getNumSamples() == 0)
        return;

    for (const auto& area : areas)
        if (area.get() != areaToSkip)
            area->updateBounds();

    if (const auto* played = getSampleArea (PlayArea); played != areaToSkip)
        thumbnail.setActiveArea (played->getX(), getWidth() - played->getRight());
}

void AudioDisplayComponent::resized()
{
    thumbnail.setBounds (getLocalBounds());
    refreshSampleAreaBounds();
}

//==============================================================================
std::optional<int> AudioDisplayComponent::getCursorX() const
{
    const auto* played = getSampleArea (PlayArea);

    if (! (playbackPosition > 0.0) || played->getWidth() == 0 || getNumSamples() == 0)
        return {};

    return played->getX() + (int) (juce::jmin (1.0, playbackPosition) * played->getWidth());
}

void AudioDisplayComponent::setPlaybackPosition (double newPosition)
{
    const auto oldX = getCursorX();
    playbackPosition = newPosition;

    if (const auto newX = getCursorX(); newX != oldX)
        for (const auto& x : { oldX, newX })
            if (x)
                repaint (*x - 1, 0, 12, getHeight());
}

void AudioDisplayComponent::paint (juce::Graphics& g)
{
    const auto background = findColour (bgColour);
    g.fillAll (isOpaque() ? juce::Colours::black.overlaidWith (background) : background);
}

void AudioDisplayComponent::paintOverChildren (juce::Graphics& g)
{
    constexpr int shortestDistance = 10;

    if (const auto numSamples = getNumSamples(); numSamples > 0 && getWidth() / numSamples >= shortestDistance)
    {
        g.setColour (juce::Colour (0x0cffffff));

        for (int i = 0; i < numSamples; ++i)
            g.drawVerticalLine (getXForSample (i), 0.0f, (float) getHeight());
    }

    if (const auto x = getCursorX())
    {
        g.setColour (juce::Colour (0x0cd3d3d3));
        g.fillRect (*x, 0, *x == 0 ? 5 : 10, getHeight());
        g.setColour (juce::Colour (0x99ffffff));
        g.drawLine ((float) *x, 0.0f, (float) *x, (float) getHeight(), 0.5f);
    }
}

void AudioDisplayComponent::paintLoop (juce::Graphics& g, juce::Range<int> loop) const
{
    const auto start = (float) getXForSample (loop.getStart()), end = (float) getXForSample (loop.getEnd());

    juce::Path shape;
    shape.addRectangle (start, 0.0f, 1.0f, (float) getHeight());
    shape.addRectangle (end, 0.0f, 1.0f, (float) getHeight());
    shape.addTriangle (start + 1.0f, 0.0f, start + 11.0f, 0.0f, start + 1.0f, 10.0f);
    shape.addTriangle (end, 0.0f, end - 10.0f, 0.0f, end, 10.0f);

    const juce::Rectangle<float> arrow (start + 14.0f, 5.0f, 12.0f, 6.0f);
    juce::Path turn;
    turn.startNewSubPath (arrow.getTopLeft());
    turn.lineTo (arrow.getRight() - 3.0f, arrow.getY());
    turn.quadraticTo (arrow.getTopRight(), { arrow.getRight(), arrow.getCentreY() });
    turn.quadraticTo (arrow.getBottomRight(), { arrow.getRight() - 3.0f, arrow.getBottom() });
    turn.lineTo (arrow.getX() + 3.0f, arrow.getBottom());
    juce::PathStrokeType (1.5f).createStrokedPath (turn, turn);
    shape.addPath (turn);
    shape.addTriangle (arrow.getX(), arrow.getBottom(), arrow.getX() + 5.0f, arrow.getBottom() - 3.0f, arrow.getX() + 5.0f, arrow.getBottom() + 3.0f);

    g.setColour (juce::Colour (0x99ffffff));
    g.fillPath (shape);
}

//==============================================================================
/** The handle of one end. Its area hears the mouse. */
class AudioDisplayComponent::SampleArea::AreaEdge : public juce::Component,
                                                    public juce::SettableTooltipClient
{
public:
    AreaEdge (SampleArea& a, bool isLeft) : area (a), isLeftEdge (isLeft)
    {
        setMouseCursor (juce::MouseCursor::LeftRightResizeCursor);
        setRepaintsOnMouseActivity (true);
        addMouseListener (&area, false);
        area.addAndMakeVisible (*this);
    }

    void paint (juce::Graphics& g) override
    {
        if (isMouseButtonDown())
        {
            g.fillAll (juce::Colour (0x4cffffff));
            g.setColour (juce::Colour (0xb3ffffff));
            g.drawVerticalLine (isLeftEdge ? 0 : getWidth() - 1, 0.0f, (float) getHeight());
        }
        else if (isMouseOver())
        {
            g.fillAll (area.getColour (0x33));
        }
    }

private:
    SampleArea& area;
    const bool isLeftEdge;
};

AudioDisplayComponent::SampleArea::SampleArea (AudioDisplayComponent& d, AreaTypes t)
    : display (d), type (t), leftEdge (std::make_unique<AreaEdge> (*this, true)), rightEdge (std::make_unique<AreaEdge> (*this, false))
{
    setInterceptsMouseClicks (false, true);
    setAreaEnabled (false);
}

AudioDisplayComponent::SampleArea::~SampleArea() = default;

void AudioDisplayComponent::SampleArea::setSampleRange (juce::Range<int> newRange)
{
    sampleRange = newRange;
    leftEdge->setTooltip (juce::String (newRange.getStart()));
    rightEdge->setTooltip (juce::String (newRange.getEnd()));
}

void AudioDisplayComponent::SampleArea::setAreaEnabled (bool shouldBeEnabled)
{
    isAreaEnabled = shouldBeEnabled;
    leftEdge->setInterceptsMouseClicks (shouldBeEnabled, false);
    rightEdge->setInterceptsMouseClicks (shouldBeEnabled, false);
    repaint();
}

void AudioDisplayComponent::SampleArea::setEdgesVisible (bool left, bool right)
{
    leftEdge->setVisible (left);
    rightEdge->setVisible (right);
}

void AudioDisplayComponent::SampleArea::updateBounds()
{
    const auto left = display.getXForSample (sampleRange.getStart());
    setBounds (left, 0, display.getXForSample (sampleRange.getEnd()) - left, display.getHeight());
}

void AudioDisplayComponent::SampleArea::resized()
{
    constexpr int edgeWidth = 5;
    leftEdge->setBounds (0, 0, edgeWidth, getHeight());
    rightEdge->setBounds (getWidth() - edgeWidth, 0, edgeWidth, getHeight());
}

//==============================================================================
bool AudioDisplayComponent::SampleArea::isLeft (const juce::MouseEvent& e) const
{
    return e.eventComponent == leftEdge.get();
}

void AudioDisplayComponent::SampleArea::mouseDown (const juce::MouseEvent&)
{
    boundsWhenPressed = getBounds();
}

void AudioDisplayComponent::SampleArea::mouseDrag (const juce::MouseEvent& e)
{
    constexpr int narrowest = 10;

    if (e.mods.isPopupMenu())       // it asks for the file browser, and the hand isn't still
        return;

    const auto distance = e.getDistanceFromDragStartX();
    const auto limit = [] (int x, juce::Range<int> allowed) { return juce::jlimit (allowed.getStart(), allowed.getEnd(), x); };
    auto left = boundsWhenPressed.getX(), right = boundsWhenPressed.getRight();

    if (isLeft (e))
    {
        left = limits ? limit (left + distance, limits->first) : left + distance;
        left = juce::jlimit (0, juce::jmax (0, right - narrowest), left);
    }
    else
    {
        right = limits ? limit (right + distance, limits->second) : right + distance;
        right = juce::jmin (display.getWidth(), juce::jmax (right, left + narrowest));
    }

    setBounds (left, 0, right - left, getHeight());
    display.refreshSampleAreaBounds (this);
}

void AudioDisplayComponent::SampleArea::mouseUp (const juce::MouseEvent& e)
{
    if (getBounds() == boundsWhenPressed)
        return;

    auto newRange = sampleRange;

    if (isLeft (e))
        newRange.setStart (display.getSampleForX (getX()));
    else
        newRange.setEnd (display.getSampleForX (getRight()));

    setSampleRange (newRange);
    display.listeners.callInReverse ([this] (Listener& l) { l.rangeChanged (&display, type); });
    display.refreshSampleAreaBounds();
}

//==============================================================================
juce::Colour AudioDisplayComponent::SampleArea::getColour (juce::uint8 alpha) const
{
    static constexpr juce::uint32 colours[numAreaTypes] { 0xffffffff, 0xff0000ff, 0xff008000, 0xffffff00 };
    return juce::Colour (colours[type]).withAlpha (alpha);
}

void AudioDisplayComponent::SampleArea::paint (juce::Graphics& g)
{
    constexpr juce::uint8 outlineAlpha = 0x4c;
    const auto width = (float) getWidth(), height = (float) getHeight();

    // A ramp that rises to the right, as the fade does
    if (type == LoopCrossfadeArea)
    {
        juce::Path ramp;
        ramp.addTriangle (0.0f, height, width, 0.0f, width, height);
        g.setColour (getColour (isAreaEnabled ? 0x19 : 0x0c));
        g.fillPath (ramp);
        g.setColour (getColour (outlineAlpha));
        g.strokePath (ramp, juce::PathStrokeType (1.0f));
        return;
    }

    const auto isPlayArea = type == PlayArea;
    g.fillAll (getColour (isPlayArea ? (isAreaEnabled ? 0x19 : 0x05) : (isAreaEnabled ? 0x26 : 0x0f)));
    g.setColour (getColour (outlineAlpha));
    g.drawRect (getLocalBounds(), 1);

    if (! isPlayArea)
    {
        g.setColour (getColour (0xff));
        g.drawVerticalLine (0, 0.0f, height);
        g.drawVerticalLine (getWidth() - 1, 0.0f, height);
    }
}

} // namespace orva
