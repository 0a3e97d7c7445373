#include <doctest/doctest.h>

#include "core/controller/BlockRenderer.h"
#include "core/controller/CodeHandler.h"
#include "core/controller/SampleManager.h"
#include "core/pools/FrontendHandler.h"
#include "tests/support/Audio.h"
#include "tests/support/Messages.h"
#include "tests/support/TestHome.h"
#include "tests/ui/panels/PanelFixture.h"
#include "ui/pools/PoolTable.h"
#include "ui/widgets/RLottieDevComponent.h"

using namespace orva;
using namespace orva::test;

static juce::Image preview (juce::Image image, float width)
{
    return PoolHelpers::makePreviewImage (std::make_shared<const juce::Image> (std::move (image)), width);
}

TEST_CASE ("Pool previews: pictures keep their proportions, filmstrips show their top")
{
    struct Case { int width, height, newWidth, newHeight; };

    for (const auto& c : { Case { 3000, 1000, 256, 85 }, { 100, 2000, 100, 200 }, { 200, 800, 125, 500 }, { 200, 300, 200, 300 } })
    {
        CAPTURE (c.width);
        const auto image = preview (juce::Image (juce::Image::ARGB, c.width, c.height, true), 256.0f);
        CHECK (image.getWidth() == c.newWidth);
        CHECK (image.getHeight() == c.newHeight);
    }

    CHECK (PoolHelpers::makePreviewImage (std::shared_ptr<const juce::Image>(), 256.0f).getHeight() == 150);
}

TEST_CASE ("Pool previews: sample maps, notes and waveforms")
{
    juce::ValueTree map ("samplemap");
    map.appendChild (juce::ValueTree ("sample", { { "LoKey", 60 }, { "HiKey", 60 }, { "LoVel", 0 }, { "HiVel", 127 } }), nullptr);
    const auto keys = PoolHelpers::makePreviewImage (std::make_shared<const juce::ValueTree> (map), 256.0f);
    CHECK (keys.getPixelAt (120, 60).getAlpha() > 0);
    CHECK (keys.getPixelAt (121, 60).getAlpha() > 0);
    CHECK (keys.getPixelAt (122, 60).getAlpha() == 0);
    CHECK (keys.getPixelAt (119, 60).getAlpha() == 0);

    MidiFileReference midi;
    midi.getFile().setTicksPerQuarterNote (960);
    CHECK (PoolHelpers::makePreviewImage (std::make_shared<const MidiFileReference> (midi), 120.7f).getBounds() == juce::Rectangle<int> (120, 200));

    juce::MidiMessageSequence track;
    track.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0.0);
    track.addEvent (juce::MidiMessage::noteOff (1, 60), 3840.0);
    midi.getFile().addTrack (track);
    const auto notes = PoolHelpers::makePreviewImage (std::make_shared<const MidiFileReference> (midi), 120.0f);
    CHECK (notes.getPixelAt (60, 105) == juce::Colours::white);

    juce::AudioBuffer<float> loud (1, 1000);

    for (int i = 0; i < 1000; ++i)
        loud.setSample (0, i, i % 2 == 0 ? 1.0f : -1.0f);

    const auto waveform = PoolHelpers::makePreviewImage (std::make_shared<const juce::AudioBuffer<float>> (loud), 200.0f);
    CHECK (waveform.getBounds() == juce::Rectangle<int> (200, 150));
    CHECK (waveform.getPixelAt (100, 75) != waveform.getPixelAt (100, 0));
}

TEST_CASE ("Pool table: follows the pool, and writes references into the code editor")
{
    using Images = ExternalFileTableBase<juce::Image>;
    PanelFixture<Images> f ({ 400, 300 }, R"({"Type": "ImagePool"})");
    auto& pool = f.instance.getSampleManager().getFileHandler().getPoolCollection().getPool<juce::Image>();
    pool.setUseSharedCache (false);
    CHECK (f.panel().getTotalText() == "Size: 0 (0.00 MB)");
    CHECK (f.panel().getDragSourceDescription ({}).isVoid());

    const auto file = testHome().getChildFile ("Knob.png");
    {
        juce::FileOutputStream stream (file);
        REQUIRE (juce::PNGImageFormat().writeImageToStream (juce::Image (juce::Image::ARGB, 512, 1024, true), stream));
    }

    const auto handle = pool.loadFromReference (PoolHelpers::Reference (&f.instance, file.getFullPathName(), FileHandlerBase::Images));
    REQUIRE (handle.isValid());
    CHECK (waitUntil ([&] { return f.panel().getNumRows() == 1; }));
    CHECK (f.panel().getTotalText() == "Size: 1 (2.00 MB)");

    juce::SparseSet<int> rows;
    rows.addRange ({ 0, 1 });
    CHECK (PoolHelpers::Reference::fromDragDescription (f.panel().getDragSourceDescription (rows)) == handle.getReference());

    const auto text = PoolEntryInfo::createText (handle.getReference(), juce::JSON::fromString (R"({"A": 1, "B": "x"})"));
    CHECK (text.contains ("### Metadata  \n**A**: 1  \n**B**: x  \n### Preview"));

    juce::CodeDocument document;
    auto editor = std::make_unique<juce::CodeEditorComponent> (document, nullptr);
    f.instance.getCodeHandler().lastActiveEditor = editor.get();
    const auto now = juce::Time();
    const juce::MouseEvent event (juce::Desktop::getInstance().getMainMouseSource(), {}, {}, 0, 0, 0, 0, 0, &f.panel(), &f.panel(), now, {}, now, 2, false);
    f.panel().cellDoubleClicked (0, 1, event);
    CHECK (document.getAllContent() == file.getFullPathName());
    editor.reset();
    f.panel().cellDoubleClicked (0, 1, event);
}

TEST_CASE ("Pool table: an audio file is heard at its own pitch as long as its preview is open")
{
    PanelFixture<ExternalFileTableBase<juce::AudioBuffer<float>>> f ({ 600, 400 }, R"({"Type": "AudioFilePool"})");
    const auto file = testHome().getChildFile ("Ramp.wav");
    juce::AudioBuffer<float> ramp (1, 24000);

    for (int i = 0; i < ramp.getNumSamples(); ++i)
        ramp.setSample (0, i, (float) i / 24000.0f);

    writeWav (file, ramp, 24000.0);

    const auto handle = f.instance.getSampleManager().getFileHandler().getPoolCollection().getPool<juce::AudioBuffer<float>>()
                            .loadFromReference (PoolHelpers::Reference (&f.instance, file.getFullPathName(), FileHandlerBase::AudioFiles));
    REQUIRE (handle.isValid());
    pumpMessages (50);

    juce::AudioBuffer<float> audio (2, 480);
    juce::MidiBuffer midi;
    f.instance.getBlockRenderer().setMinimumSampleRate (96000.0);
    f.instance.prepareForPlayback (48000.0, audio.getNumSamples());

    const auto playHalfASecond = [&]
    {
        for (int i = 0; i < 50; ++i)
            f.instance.renderBlock (audio, midi);

        return audio.getSample (1, 479);
    };

    const juce::Point<float> previewButton { 580.0f, 16.0f }, firstRow { 100.0f, 65.0f };
    f.window.click (f.panel(), previewButton);
    CHECK (playHalfASecond() == 0.0f);

    f.window.click (f.panel(), firstRow);
    f.window.click (f.panel(), previewButton);
    CHECK (playHalfASecond() == doctest::Approx (0.5).epsilon (0.01));

    f.window.click (f.window, { 5.0f, 395.0f });
    pumpMessages (100);
    playHalfASecond();
    playHalfASecond();
    CHECK (playHalfASecond() == 0.0f);
}

TEST_CASE ("Animation tool: what it compresses it reads again")
{
    RLottieDevComponent tool (nullptr);
    tool.loadAnimation (R"({"fr": 30, "layers": []})");
    const auto json = tool.getText();
    CHECK (json.contains ("\"fr\": 30"));
    tool.compress();
    tool.compress();
    CHECK_FALSE (tool.getText().startsWithChar ('{'));
    tool.loadAnimation (tool.getText());
    CHECK (tool.getText() == json);

    // A mistake can still be corrected after "Apply changes" and "Compress".
    const juce::String mistake (R"({"fr": 30, "layers": [})");
    dynamic_cast<juce::CodeEditorComponent&> (*tool.getChildComponent (1)).loadContent (mistake);
    dynamic_cast<juce::TextButton&> (*tool.getChildComponent (3)).onClick();
    tool.compress();
    CHECK (tool.getText() == mistake);
}
