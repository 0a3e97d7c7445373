#include "tests/support/Messages.h"
#include "tests/ui/gallery/Gallery.h"
#include "ui/widgets/Plotter.h"
#include "ui/widgets/SliderPack.h"
#include "ui/widgets/TableEditor.h"
#include "ui/widgets/VuMeter.h"

using namespace orva;

TEST_CASE ("gallery: curves and slider packs")
{
    test::Gallery gallery (660, 300);
    SampleLookupTable table;

    using Point = Table::GraphPoint;
    table.setGraphPoints ({ Point { 0.0f, 0.2f }, Point { 0.4f, 0.8f, 0.2f }, Point { 0.7f, 0.3f }, Point { 1.0f, 1.0f, 0.9f } });

    for (const auto isFlat : { false, true })
    {
        auto& editor = gallery.add<TableEditor> (juce::Rectangle (isFlat ? 240 : 20, 20, 200, 120), nullptr, &table);
        editor.setTableLookAndFeel (isFlat);
        editor.indexChanged (0.5f);
    }

    gallery.add<TableEditor> (juce::Rectangle (460, 20, 180, 120)).setEditedTable (nullptr);

    SliderPackData positive, bipolar;
    positive.setNumSliders (16);
    bipolar.setRange (-1.0, 1.0, 0.01);
    bipolar.setNumSliders (8);

    for (int i = 0; i < 16; ++i)
        positive.setValue (i, (float) i / 15.0f, juce::dontSendNotification);

    for (int i = 0; i < 8; ++i)
        bipolar.setValue (i, (float) i / 4.0f - 1.0f, juce::dontSendNotification);

    gallery.add<SliderPack> (juce::Rectangle (20, 160, 200, 120), &positive);
    gallery.add<SliderPack> (juce::Rectangle (240, 160, 200, 120), &bipolar);
    gallery.add<SliderPack> (juce::Rectangle (460, 160, 180, 120), &positive).setEnabled (false);
    gallery.check ("curves");
}

TEST_CASE ("gallery: meters")
{
    test::Gallery gallery (440, 170);
    const juce::Rectangle<int> areas[] { { 20, 20, 120, 20 }, { 160, 20, 20, 130 }, { 20, 60, 120, 24 }, { 190, 20, 30, 130 } };

    for (int type = 0; type < 4; ++type)
    {
        auto& meter = gallery.add<VuMeter> (areas[type], (VuMeter::Type) type);
        meter.setColour (VuMeter::ledColour, juce::Colour (0xff90bbb8));
        meter.setColour (VuMeter::outlineColour, juce::Colour (0x45ffffff));
        meter.setPeak (0.7f, 0.1f);
    }

    auto& plotter = gallery.add<Plotter> (juce::Rectangle (240, 20, 180, 130));
    std::vector<float> values (5512);

    for (size_t i = 0; i < values.size(); ++i)
        values[i] = 0.5f + 0.4f * std::sin ((float) i * 0.006f);

    plotter.getBuffer().push (values.data(), (int) values.size());
    test::pumpMessages (60);
    gallery.check ("meters");
}
