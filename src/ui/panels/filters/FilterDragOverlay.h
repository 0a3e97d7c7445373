#pragma once

#include "base/notices/GroupedTimer.h"
#include "base/threads/WeakReference.h"
#include "modules/effects/CurveEq.h"
#include "ui/widgets/FilterGraph.h"
#include "ui/widgets/analysers/FFTDisplay.h"

namespace orva
{

/** Edits an equaliser over its spectrum.

    A press on empty space adds a band, a drag moves it, the wheel changes its width, and a right-click opens a menu: for a band
    when there is one, else for all. */
class FilterDragOverlay : public juce::Component,
                          public juce::SettableTooltipClient,
                          private SafeChangeListener,
                          private GroupedTimer
{
public:
    enum ColourIds
    {
        backgroundColourId = 125160,
        handleColourId
    };

    explicit FilterDragOverlay (CurveEq&);
    ~FilterDragOverlay() override;

    void setFont (const juce::Font& newFont)        { font = newFont; }
    FilterGraph& getGraph() noexcept                { return graph; }
    FFTDisplay& getSpectrum() noexcept              { return spectrum; }

    /** The response of the whole equaliser, or of a band, in the form of a filter graph. */
    static std::vector<FilterGraph::Filter> getFilters (const CurveEq&);

    //==============================================================================
    static constexpr int noBand = -1;

    enum MenuItem
    {
        DeleteAllBands = 1,
        EnableSpectrum,
        Cancel,
        FirstType = 8000,
        DeleteBand = 9000,
        EnableBand = 10000
    };

    juce::PopupMenu createMenu (int band);
    void performMenuItem (int item, int band);

    void mouseMove (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;

private:
    struct Setting
    {
        float frequency, gain;
    };

    CurveEq* getEq() const noexcept                 { return dynamic_cast<CurveEq*> (module.get()); }
    Setting getSettingAt (juce::Point<float>) const;
    juce::Rectangle<float> getHandle (int band) const;
    int findBand (juce::Point<float>) const;
    void showNumbers (Setting);
    void setParameter (int band, CurveEq::BandParameter, float value);
    void showMenu (int band);

    void changeListenerCallback (SafeChangeBroadcaster*) override;
    void timerCallback() override;

    const WeakReference<Processor> module;
    FFTDisplay spectrum;
    FilterGraph graph;
    juce::Font font;
    int selectedBand = noBand;
    bool isOff = false;
    juce::Point<float> grabOffset;                  ///< from the mouse to the middle of the handle that it holds

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (FilterDragOverlay)
};

} // namespace orva
