#include "ui/widgets/Plotter.h"

#include "base/text/EmbeddedFonts.h"
#include "core/modulation/Modulation.h"
#include "core/tree/Processor.h"
#include "ui/widgets/MenuOptions.h"

namespace orva
{

static constexpr int plotInterval = 30, plotValuesPerSecond = 5512;     // the rate of modulation at 44.1 kHz

/** The values of one modulation, which writes them only once, for all plots that show it. */
class Plotter::Feed
{
public:
    static std::shared_ptr<Feed> get (Modulation& modulation)
    {
        static std::vector<std::pair<WeakReference<Processor>, std::weak_ptr<Feed>>> feeds;
        std::erase_if (feeds, [] (auto& entry) { return entry.first == nullptr || entry.second.expired(); });

        for (auto& [module, feed] : feeds)
            if (module == modulation.getProcessor())
                return feed.lock();

        const auto feed = std::make_shared<Feed>();
        modulation.setPlotter (feed->buffer);
        feeds.emplace_back (modulation.getProcessor(), feed);
        return feed;
    }

    /** Calls the function with each value that has come since then. */
    template <typename Function>
    void read (juce::uint64& numRead, Function&& useValue)
    {
        buffer->drain ([this] (float value) { values[numValues++ % values.size()] = value; });

        for (numRead = juce::jmax (numRead, numValues - juce::jmin (numValues, (juce::uint64) values.size())); numRead < numValues; ++numRead)
            useValue (values[numRead % values.size()]);
    }

    juce::uint64 getNumValues() const noexcept      { return numValues; }

    const std::shared_ptr<PlotBuffer> buffer = std::make_shared<PlotBuffer>();

private:
    std::vector<float> values = std::vector<float> (PlotBuffer::capacity);
    juce::uint64 numValues = 0;
};

void Plotter::setModulation (Modulation& modulation)
{
    feed = Feed::get (modulation);
    numRead = feed->getNumValues();
}

PlotBuffer& Plotter::getBuffer() const noexcept
{
    return *feed->buffer;
}

//==============================================================================
Plotter::Plotter() : feed (std::make_shared<Feed>()), font (EmbeddedFonts::getBoldFont (14.0f))
{
    setName ("Plotter");
    setColour (backgroundColourId, juce::Colour());
    setColour (topColourId, juce::Colour (0x88ffffff));
    setColour (bottomColourId, juce::Colour (0x44ffffff));
    setColour (textColourId, juce::Colours::white);

    setHistoryLength (1);
    setSize (380, 200);
    startTimer (plotInterval);
}

Plotter::~Plotter() = default;

void Plotter::setHistoryLength (int seconds)
{
    history.assign ((size_t) (seconds * plotValuesPerSecond), 0.0f);
    writePosition = 0;
    updatePath();
}

int Plotter::getHistoryLength() const noexcept
{
    return (int) history.size() / plotValuesPerSecond;
}

void Plotter::timerCallback()
{
    auto hasNewValues = false;

    feed->read (numRead, [&] (float value)
    {
        history[writePosition] = value;
        writePosition = (writePosition + 1) % history.size();
        hasNewValues = true;
    });

    if (hasNewValues)
        updatePath();
}

//==============================================================================
/** Where a value stands on the vertical axis, 0 to 1. */
float Plotter::getProportion (float value) const
{
    if (getBuffer().mode == Modulation::PitchMode)
        value = (std::log2 (value) + 1.0f) * 0.5f;
    else if (getBuffer().mode == Modulation::PanMode)
        value = (value + 1.0f) * 0.5f;

    return std::isnormal (value) ? juce::jlimit (0.0f, 1.0f, value) : 0.0f;
}

void Plotter::updatePath()
{
    constexpr int step = 2;

    const auto width = (float) getWidth(), height = (float) getHeight();
    path.clear();

    if (! getLocalBounds().isEmpty())
    {
        const auto numValues = history.size();
        const auto valuesPerPixel = (double) numValues / width;
        const auto numAveraged = (size_t) juce::jmax (1, juce::roundToInt (valuesPerPixel * step));

        path.preallocateSpace (3 * (getWidth() / step + 4));
        path.startNewSubPath (0.0f, height);

        for (int x = 0; x < getWidth(); x += step)
        {
            const auto first = juce::jmin (numValues - 1, (size_t) (valuesPerPixel * x)), end = juce::jmin (numValues, first + numAveraged);
            auto sum = 0.0f;

            for (auto i = first; i < end; ++i)
                sum += history[(writePosition + i) % numValues];

            path.lineTo ((float) x, height * (1.0f - getProportion (sum / (float) (end - first))));
        }

        path.lineTo (width, height);
        path.closeSubPath();
    }

    repaint();
}

//==============================================================================
juce::String Plotter::getText (float value) const
{
    return getBuffer().valueToText != nullptr ? getBuffer().valueToText (value) : juce::String (juce::roundToInt (value * 100.0f)) + "%";
}

void Plotter::paint (juce::Graphics& g)
{
    g.fillAll (findColour (backgroundColourId));

    const auto isBipolar = getBuffer().mode != Modulation::GainMode;
    const auto valueText = getHoveredText();
    const auto valueBox = getValueBox (valueText);

    // The value hides the end of the range that it would cover.
    const auto drawEnd = [&] (float value, juce::Justification place)
    {
        const auto text = getText (value);
        const juce::Rectangle<int> size ((int) std::ceil (font.getStringWidthFloat (text)), (int) font.getHeight());

        if (! place.appliedToRectangle (size, getLocalBounds()).intersects (valueBox))
            g.drawText (text, getLocalBounds(), place);
    };

    g.setFont (font);
    g.setColour (findColour (textColourId));
    drawEnd (1.0f, juce::Justification::topRight);
    drawEnd (isBipolar ? -1.0f : 0.0f, juce::Justification::bottomRight);

    if (isBipolar)
        g.drawHorizontalLine (getHeight() / 2, 0.0f, (float) getWidth());

    g.setGradientFill ({ findColour (topColourId), 0.0f, 0.0f, findColour (bottomColourId), 0.0f, (float) getHeight(), false });
    g.fillPath (path);

    g.setColour (findColour (topColourId));
    g.fillRect (valueBox);
    g.setColour (findColour (textColourId));
    g.drawText (valueText, valueBox, juce::Justification::centred);
}

/** The value at the height of the mouse; empty while it is elsewhere. */
juce::String Plotter::getHoveredText() const
{
    if (hoverPosition.isOrigin() || getHeight() == 0)
        return {};

    const auto proportion = (float) hoverPosition.y / (float) getHeight();
    return getText (getBuffer().mode != Modulation::GainMode ? 1.0f - 2.0f * proportion : 1.0f - proportion);
}

juce::Rectangle<int> Plotter::getValueBox (const juce::String& text) const
{
    if (text.isEmpty())
        return {};

    const auto width = (int) std::ceil (font.getStringWidthFloat (text)) + 20, height = (int) font.getHeight() + 4;
    return juce::Rectangle<int> (hoverPosition.x - width / 2, hoverPosition.y - height - 10, width, height).constrainedWithin (getLocalBounds());
}

//==============================================================================
void Plotter::mouseMove (const juce::MouseEvent& e)
{
    if (! isHoverLocked)
    {
        hoverPosition = e.getPosition();
        repaint();
    }
}

void Plotter::mouseExit (const juce::MouseEvent&)
{
    if (! isHoverLocked)
    {
        hoverPosition = {};
        repaint();
    }
}

void Plotter::mouseDown (const juce::MouseEvent& e)
{
    if (! e.mods.isRightButtonDown())
    {
        isHoverLocked = ! isHoverLocked;
        return;
    }

    createMenu().showMenuAsync (getMenuOptions (*this),
                                [self = juce::Component::SafePointer (this)] (int item)
    {
        if (self != nullptr)
            self->performMenuItem (item);
    });
}

juce::PopupMenu Plotter::createMenu()
{
    juce::PopupMenu menu;
    menu.setLookAndFeel (&menuLook);
    menu.addItem (Freeze, "Freeze", true, ! isTimerRunning());

    for (const auto& [seconds, text] : { std::pair (OneSecond, "1 Second"), std::pair (TwoSeconds, "2 Seconds"), std::pair (FourSeconds, "4 Seconds") })
        menu.addItem (seconds, text, true, getHistoryLength() == seconds);

    return menu;
}

void Plotter::performMenuItem (int item)
{
    if (item == Freeze)
    {
        if (isTimerRunning())
            stopTimer();
        else
            startTimer (plotInterval);
    }
    else if (item != 0)
    {
        setHistoryLength (item);
    }
}

} // namespace orva
