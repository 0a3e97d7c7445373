#include "ui/panels/filters/FilterDragOverlay.h"

#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "core/tree/ConnectedControls.h"
#include "ui/widgets/MenuOptions.h"

namespace orva
{

static constexpr int overlayMargin = 12;                        // for handles at the edges
static constexpr float highestBandGain = 24.0f, handleSize = 12.0f;

std::vector<FilterGraph::Filter> FilterDragOverlay::getFilters (const CurveEq& eq)
{
    std::vector<FilterGraph::Filter> filters;

    for (int band = 0; band < eq.getNumFilterBands(); ++band)
        filters.push_back ({ eq.getBandCoefficients (band), eq.getSampleRate() > 0.0 ? eq.getSampleRate() : 44100.0,
                             eq.getAttribute (band * CurveEq::BandOffset + CurveEq::Enabled) > 0.5f });

    return filters;
}

/** Empty while the spectrum is off. */
static AudioAnalyserComponent::Input getSpectrumOf (Processor* module)
{
    auto* eq = dynamic_cast<CurveEq*> (module);
    const auto isShown = eq != nullptr && eq->getAnalyserRingBuffer().getSize() > 0 && ! eq->isOff();
    return isShown ? AudioAnalyserComponent::Input { &eq->getAnalyserRingBuffer(), eq->getSampleRate() } : AudioAnalyserComponent::Input();
}

FilterDragOverlay::FilterDragOverlay (CurveEq& eq)
    : module (&eq), spectrum ([weakModule = WeakReference<Processor> (&eq)] { return getSpectrumOf (weakModule); }), font (EmbeddedFonts::getBoldFont (14.0f))
{
    spectrum.setFrequencyToX ([this] (float hertz) { return graph.getXForFrequency (hertz); });
    spectrum.setColour (FFTDisplay::fillColour, juce::Colour (0x26000000));
    spectrum.setColour (FFTDisplay::lineColour, juce::Colour (0x33ffffff));
    spectrum.setInterceptsMouseClicks (false, false);
    addAndMakeVisible (spectrum);

    graph.setFlatColours (true);
    graph.setOpaque (false);
    graph.setColour (FilterGraph::backgroundColourId, juce::Colour());
    graph.setInterceptsMouseClicks (false, false);
    addAndMakeVisible (graph);

    eq.addChangeListener (this);
    changeListenerCallback (&eq);
    startTimer (50);
}

FilterDragOverlay::~FilterDragOverlay() = default;

void FilterDragOverlay::resized()
{
    graph.setBounds (getLocalBounds().reduced (overlayMargin));
    spectrum.setBounds (graph.getBounds());     // asks the graph at once where frequencies lie
}

void FilterDragOverlay::changeListenerCallback (SafeChangeBroadcaster*)
{
    timerCallback();
    repaint();
}

/** Controls and modulators that turn the bands tell nobody. */
void FilterDragOverlay::timerCallback()
{
    if (const auto* eq = getEq())
    {
        constexpr auto paleWhileOff = 0.4f;
        auto filters = getFilters (*eq);

        if (isOff != eq->isOff())
        {
            isOff = ! isOff;
            graph.setAlpha (isOff ? paleWhileOff : 1.0f);
            repaint();
        }

        if (filters != graph.getFilters())
        {
            graph.setFilters (std::move (filters));
            repaint();
        }
    }
}

//==============================================================================
FilterDragOverlay::Setting FilterDragOverlay::getSettingAt (juce::Point<float> position) const
{
    const auto inGraph = position - graph.getPosition().toFloat();
    const auto height = juce::jlimit (0.0f, 1.0f, inGraph.y / (float) juce::jmax (1, graph.getHeight()));
    return { juce::jlimit (20.0f, 20000.0f, graph.getFrequencyForX (inGraph.x)), highestBandGain * (1.0f - 2.0f * height) };
}

juce::Rectangle<float> FilterDragOverlay::getHandle (int band) const
{
    const auto* eq = getEq();
    const auto get = [&] (int parameter) { return eq->getAttribute (band * CurveEq::BandOffset + parameter); };
    const auto height = juce::jlimit (0.0f, 1.0f, 0.5f - get (CurveEq::Gain) / (2.0f * highestBandGain));
    const juce::Point centre (graph.getXForFrequency (get (CurveEq::Freq)), height * (float) graph.getHeight());

    return juce::Rectangle<float> (handleSize, handleSize).withCentre (centre + graph.getPosition().toFloat());
}

int FilterDragOverlay::findBand (juce::Point<float> position) const
{
    const auto* eq = getEq();

    for (int band = eq != nullptr ? eq->getNumFilterBands() : 0; --band >= 0;)
        if (getHandle (band).expanded (handleSize * 0.5f).contains (position))
            return band;

    return noBand;
}

/** Those of the interface that turn the first band, which is the one that they can name: they are saved, too. */
static void tellKnobs (CurveEq& eq)
{
    if (eq.getNumFilterBands() > 0)
        for (int parameter = 0; parameter < CurveEq::BandOffset; ++parameter)
            ConnectedControls::follow (eq, parameter);
}

void FilterDragOverlay::setParameter (int band, CurveEq::BandParameter parameter, float value)
{
    if (auto* eq = getEq(); eq != nullptr && juce::isPositiveAndBelow (band, eq->getNumFilterBands()))
    {
        eq->setAttribute (band * CurveEq::BandOffset + parameter, value, juce::sendNotification);
        tellKnobs (*eq);
    }
}

//==============================================================================
void FilterDragOverlay::showNumbers (Setting setting)
{
    setTooltip (juce::String (setting.gain, 1) + " dB / " + juce::String ((int) setting.frequency) + " Hz");
}

void FilterDragOverlay::mouseMove (const juce::MouseEvent& e)
{
    showNumbers (getSettingAt (e.position));
}

void FilterDragOverlay::mouseDown (const juce::MouseEvent& e)
{
    auto* eq = getEq();

    if (eq == nullptr)
        return;

    selectedBand = findBand (e.position);

    if (e.mods.isRightButtonDown() || e.mods.isCommandDown())
        return showMenu (std::exchange (selectedBand, noBand));

    if (selectedBand == noBand)
    {
        const auto [frequency, gain] = getSettingAt (e.position);
        eq->addFilterBand (frequency, gain);
        tellKnobs (*eq);
        selectedBand = eq->getNumFilterBands() - 1;
        grabOffset = {};
    }
    else
    {
        grabOffset = getHandle (selectedBand).getCentre() - e.position;
    }

    showNumbers (getSettingAt (e.position + grabOffset));
    repaint();
}

void FilterDragOverlay::mouseDrag (const juce::MouseEvent& e)
{
    if (selectedBand != noBand)
    {
        const auto setting = getSettingAt (e.position + grabOffset);
        setParameter (selectedBand, CurveEq::Freq, setting.frequency);
        setParameter (selectedBand, CurveEq::Gain, setting.gain);
        showNumbers (setting);
        timerCallback();
    }
}

void FilterDragOverlay::mouseUp (const juce::MouseEvent&)
{
    selectedBand = noBand;
    repaint();
}

void FilterDragOverlay::mouseWheelMove (const juce::MouseEvent& e, const juce::MouseWheelDetails& wheel)
{
    constexpr float step = 1.3f, narrowest = 8.0f, widest = 0.3f;

    if (const auto band = findBand (e.position); band != noBand)
    {
        const auto q = getEq()->getAttribute (band * CurveEq::BandOffset + CurveEq::Q);
        setParameter (band, CurveEq::Q, wheel.deltaY > 0.0f ? juce::jmin (q * step, narrowest) : juce::jmax (q / step, widest));
    }
    else
    {
        juce::Component::mouseWheelMove (e, wheel);
    }
}

//==============================================================================
static constexpr const char* filterTypeNames[] { "Low Pass", "High Pass", "Low Shelf", "High Shelf", "Peak" };

/** The curve of a type, from left to right. */
static std::unique_ptr<juce::Drawable> createFilterTypeIcon (int type)
{
    juce::Path curve;

    switch (type)
    {
        case 0:     curve.startNewSubPath (0, 4);  curve.lineTo (8, 4);            curve.quadraticTo (13, 4, 16, 14);                             break;
        case 1:     curve.startNewSubPath (0, 14); curve.quadraticTo (3, 4, 8, 4); curve.lineTo (16, 4);                                          break;
        case 2:     curve.startNewSubPath (0, 4);  curve.lineTo (4, 4);            curve.cubicTo (9, 4, 7, 10, 12, 10);  curve.lineTo (16, 10);   break;
        case 3:     curve.startNewSubPath (0, 10); curve.lineTo (4, 10);           curve.cubicTo (9, 10, 7, 4, 12, 4);   curve.lineTo (16, 4);    break;
        default:    curve.startNewSubPath (0, 10); curve.cubicTo (7, 10, 6, 3, 8, 3);                                    curve.cubicTo (10, 3, 9, 10, 16, 10);
    }

    juce::Path outline;
    juce::PathStrokeType (1.5f).createStrokedPath (outline, curve);

    auto icon = std::make_unique<juce::DrawablePath>();
    icon->setPath (outline);
    icon->setFill (juce::Colours::white);
    return icon;
}

juce::PopupMenu FilterDragOverlay::createMenu (int band)
{
    juce::PopupMenu menu;
    auto* eq = getEq();

    if (eq == nullptr)
        return menu;

    menu.setLookAndFeel (eq->getMainController()->getGlobalLookAndFeel());

    if (band == noBand)
    {
        menu.addItem (DeleteAllBands, "Delete all bands");
        menu.addItem (EnableSpectrum, "Enable Spectrum Analyser", true, eq->getAnalyserRingBuffer().getSize() > 0);
    }
    else
    {
        const auto isOn = [&] (int parameter) { return eq->getAttribute (band * CurveEq::BandOffset + parameter) > 0.5f; };
        const auto type = (int) eq->getAttribute (band * CurveEq::BandOffset + CurveEq::Type);

        menu.addItem (DeleteBand, "Delete Band");
        menu.addItem (EnableBand, "Enable Band", true, isOn (CurveEq::Enabled));
        menu.addSeparator();
        menu.addSectionHeader ("Select Type");

        for (int i = 0; i < (int) std::size (filterTypeNames); ++i)
            menu.addItem (FirstType + i, filterTypeNames[i], true, i == type, createFilterTypeIcon (i));

        menu.addSeparator();
    }

    menu.addItem (Cancel, "Cancel");
    return menu;
}

void FilterDragOverlay::performMenuItem (int item, int band)
{
    auto* eq = getEq();

    if (eq == nullptr)
        return;

    if (band == noBand)
    {
        if (item == DeleteAllBands)
            while (eq->getNumFilterBands() > 0)
                eq->removeFilterBand (0);
        else if (item == EnableSpectrum)
            eq->enableSpectrum (eq->getAnalyserRingBuffer().getSize() == 0);
    }
    else if (item == DeleteBand)
    {
        eq->removeFilterBand (band);
        tellKnobs (*eq);
    }
    else if (item == EnableBand)
    {
        setParameter (band, CurveEq::Enabled, eq->getAttribute (band * CurveEq::BandOffset + CurveEq::Enabled) > 0.5f ? 0.0f : 1.0f);
    }
    else if (item >= FirstType)
    {
        setParameter (band, CurveEq::Type, (float) (item - FirstType));
    }
}

void FilterDragOverlay::showMenu (int band)
{
    createMenu (band).showMenuAsync (getMenuOptions (*this),
                                     [self = juce::Component::SafePointer (this), band] (int item)
    {
        if (self != nullptr)
            self->performMenuItem (item, band);
    });
}

//==============================================================================
void FilterDragOverlay::paint (juce::Graphics& g)
{
    g.fillAll (findColour (backgroundColourId));
}

void FilterDragOverlay::paintOverChildren (juce::Graphics& g)
{
    const auto* eq = getEq();

    if (eq == nullptr)
        return;

    const auto colour = findColour (handleColourId).withMultipliedAlpha (graph.getAlpha());
    g.setFont (font);

    for (int band = 0; band < eq->getNumFilterBands(); ++band)
    {
        const auto handle = getHandle (band);
        const auto isEnabled = eq->getAttribute (band * CurveEq::BandOffset + CurveEq::Enabled) > 0.5f;

        g.setColour ((colour.getPerceivedBrightness() >= 0.5f ? juce::Colours::black : juce::Colours::white).withAlpha ((juce::uint8) 0x4c));
        g.fillRoundedRectangle (handle, 3.0f);
        g.setColour (isEnabled ? colour : colour.withMultipliedAlpha (0.3f));
        g.drawRoundedRectangle (handle, 3.0f, band == selectedBand ? 2.0f : 1.0f);
        g.drawText (juce::String (band + 1), handle.expanded (handleSize * 0.5f), juce::Justification::centred, false);
    }
}

} // namespace orva
