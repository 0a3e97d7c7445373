#include <doctest/doctest.h>

#include "core/effects/EffectProcessorChain.h"
#include "modules/effects/CurveEq.h"
#include "tests/support/Messages.h"
#include "tests/support/Pictures.h"
#include "tests/ui/panels/PanelFixture.h"
#include "ui/panels/filters/DraggableFilterPanel.h"
#include "ui/panels/filters/FilterDragOverlay.h"

using namespace orva;

namespace
{
    struct EqInstance : public test::WidgetTestInstance
    {
        EqInstance()
        {
            auto module = std::make_unique<CurveEq> (this, "Eq");
            module->prepareToPlay (44100.0, 512);
            eq = module.get();
            root.getEffectChain().getHandler()->add (std::move (module), nullptr);
        }

        CurveEq* eq;
    };
}

TEST_CASE ("an equaliser is played with the mouse")
{
    test::PanelFixture<DraggableFilterPanel, EqInstance> f ({ 429, 224 }, R"({"Type": "DraggableFilterPanel", "ProcessorId": "Eq"})");
    auto& eq = *f.instance.eq;
    auto& overlay = dynamic_cast<FilterDragOverlay&> (*f.panel().getConnectedContent());

    const auto describe = [&] (int band)
    {
        const auto get = [&] (int parameter) { return juce::String (eq.getAttribute (band * CurveEq::BandOffset + parameter), 1) + " "; };
        return (get (CurveEq::Gain) + get (CurveEq::Freq) + get (CurveEq::Q) + get (CurveEq::Enabled) + get (CurveEq::Type)).toStdString();
    };

    CHECK (eq.getNumFilterBands() == 0);

    // 100 pixels a decade from 20 Hz at 14.5, 200 pixels for 48 dB
    const juce::Point<float> at200 (12.0f + 2.5f + 400.0f / 3.0f, 112.0f), at2000 (12.0f + 2.5f + 800.0f / 3.0f, 62.0f);
    f.window.drag (overlay, at200, at2000);
    REQUIRE (eq.getNumFilterBands() == 1);
    CHECK (eq.getAttribute (CurveEq::Freq) == doctest::Approx (2000.0).epsilon (0.01));
    CHECK (eq.getAttribute (CurveEq::Gain) == doctest::Approx (12.0).epsilon (0.01));
    CHECK (overlay.getGraph().getFilters().front().getMagnitude (2000.0) == doctest::Approx (4.0).epsilon (0.05));

    CHECK (overlay.getTooltip().startsWith ("12.0 dB / "));
    f.window.turnWheel (overlay, at2000, 1.0f);
    CHECK (eq.getAttribute (CurveEq::Q) == doctest::Approx (1.3));

    // A handle that is taken at its edge doesn't jump to the mouse.
    f.window.drag (overlay, at2000.translated (8.0f, 0.0f), at2000.translated (8.0f, 50.0f));
    CHECK (eq.getAttribute (CurveEq::Freq) == doctest::Approx (2000.0).epsilon (0.01));
    CHECK (std::abs (eq.getAttribute (CurveEq::Gain)) < 0.1f);

    f.window.drag (overlay, at2000.translated (0.0f, 50.0f), { -50.0f, 500.0f });
    CHECK (eq.getAttribute (CurveEq::Freq) == 20.0f);
    CHECK (eq.getAttribute (CurveEq::Gain) == -24.0f);

    overlay.performMenuItem (FilterDragOverlay::FirstType + 2, 0);
    overlay.performMenuItem (FilterDragOverlay::EnableBand, 0);
    CHECK (describe (0) == "-24.0 20.0 1.3 0.0 2.0 ");
    CHECK (test::waitUntil ([&] { return ! overlay.getGraph().getFilters().front().isActive; }));

    // It looks as pale while all effects are off.
    f.instance.root.getEffectChain().setBypassed (true, juce::dontSendNotification);
    CHECK (test::waitUntil ([&] { return overlay.getGraph().getAlpha() < 1.0f; }));
    f.instance.root.getEffectChain().setBypassed (false, juce::dontSendNotification);

    f.window.click (overlay, at200);
    overlay.performMenuItem (FilterDragOverlay::DeleteBand, 0);
    overlay.performMenuItem (FilterDragOverlay::DeleteBand, 7);
    CHECK (eq.getNumFilterBands() == 1);
    overlay.performMenuItem (FilterDragOverlay::DeleteAllBands, FilterDragOverlay::noBand);
    CHECK (eq.getNumFilterBands() == 0);
    f.window.takePicture();
}

TEST_CASE ("the spectrum behind an equaliser keeps to its scale when the window grows")
{
    test::PanelFixture<DraggableFilterPanel, EqInstance> f ({ 429, 224 }, R"({"Type": "DraggableFilterPanel", "ProcessorId": "Eq"})");
    f.instance.eq->enableSpectrum (true);

    const auto takePictureAfter = [&] (int otherWidth)
    {
        f.tile.setSize (otherWidth, 224);
        f.tile.setSize (429, 224);
        return f.window.takePicture();
    };

    test::checkSamePicture (takePictureAfter (200), takePictureAfter (800));
}
