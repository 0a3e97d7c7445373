/*
 * Makes the display that belongs to a node's algorithm, from a waveform icon or a lamp to editors
 * for slider packs, tables and audio files. createNodeDisplay tries the creators in turn; they
 * recognise their algorithm mostly by a dynamic_cast, and the first display that isn't null is
 * taken. Many displays are wrapped in PolledDisplay, whose function fetches the present state from
 * the algorithm at a tick and hands it to the display. Displays of modulation sources can sit in a
 * DisplayWithHandle, which adds the handle to drag. Drawings in slider packs and tables are
 * reported through DataEdits, so that they can be undone.
 */
#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "nodes/algorithm/AudioFileNodeBase.h"
#include "nodes/analyse/Analyser.h"
#include "nodes/core/MidiSource.h"
#include "nodes/core/Oscillator.h"
#include "nodes/core/Sequencer.h"
#include "nodes/core/Smoother.h"
#include "nodes/core/SynthModulation.h"
#include "nodes/core/TableNode.h"
#include "nodes/core/TempoSync.h"
#include "nodes/core/Timer.h"
#include "nodes/filters/CoefficientProvider.h"
#include "nodes/routing/Matrix.h"
#include "nodes/routing/SendReceive.h"
#include "studio/graph/MatrixDisplay.h"
#include "studio/graph/ModulationSourceComponent.h"
#include "studio/graph/NodeViews.h"
#include "studio/graph/SimpleJitComponent.h"
#include "studio/graph/SoulComponent.h"
#include "ui/waveforms/ScriptAudioFileBufferComponent.h"
#include "ui/widgets/FilterGraph.h"
#include "ui/widgets/OutlinedPath.h"
#include "ui/widgets/SliderPack.h"
#include "ui/widgets/TableEditor.h"
#include "ui/widgets/VuMeter.h"
#include "ui/widgets/WaveformIcons.h"
#include "ui/widgets/analysers/FFTDisplay.h"
#include "ui/widgets/analysers/Oscilloscope.h"

/*  The displays under the titles of nodes. Each display has a function here that makes it for its algorithm, and answers null for all others;
    the list at the end names them. The node's view holds the node, and with it the algorithm, for as long as the display lives. */
namespace scriptnode
{

using Display = std::unique_ptr<juce::Component>;

/** Makes a display only show something: clicks go to the node below it. */
static Display leaveMouseToNode (Display display)
{
    // The second false includes the children, so no part of the display takes a click.
    display->setInterceptsMouseClicks (false, false);
    return display;
}

/** A display above the handle of a modulation source. */
class DisplayWithHandle : public juce::Component
{
public:
    DisplayWithHandle (ModulationSourceNode& node, std::unique_ptr<juce::Component> d, int height)
        : display (std::move (d)), displayHeight (height), handle (node)
    {
        // The empty parts of this component let clicks through, while the display and the handle
        // can still receive them.
        setInterceptsMouseClicks (false, true);
        addAndMakeVisible (*display);
        addAndMakeVisible (handle);
    }

    void resized() override
    {
        auto area = getLocalBounds();
        // removeFromTop also shortens the area, so the handle gets what is left: with a height of
        // 100 and a display of 80, that is 20.
        display->setBounds (area.removeFromTop (displayHeight));
        handle.setBounds (area);
    }

private:
    const std::unique_ptr<juce::Component> display;
    const int displayHeight;
    ModulationSourceBaseComponent handle;
};

/** Asks a function for something at every tick. */
template <typename Base>
class PolledDisplay : public Base,
                      private PooledUIUpdater::SimpleTimer
{
public:
    // The arguments after the function go to the constructor of Base. The function receives the
    // PolledDisplay itself, so it can call the public methods of Base directly.
    template <typename... Arguments>
    PolledDisplay (const NodeBase& node, std::function<void (PolledDisplay&)> f, Arguments&&... arguments)
        : Base (std::forward<Arguments> (arguments)...), SimpleTimer (&node.getLink().controller.getUIUpdater()), poll (std::move (f))
    {
    }

private:
    void timerCallback() override       { poll (*this); }

    const std::function<void (PolledDisplay&)> poll;
};

//==============================================================================
class WaveformIcon : public juce::Component
{
public:
    void setWaveform (const juce::String& newName)
    {
        // Called at each tick, so the path is made again only when the name has changed.
        if (std::exchange (name, newName) != newName)
        {
            path = orva::WaveformIcons().createPath (name);
            repaint();
        }
    }

    // The icon is twice as wide as high and centred. In an area of 200 by 30 it takes 60 by 30
    // starting at x = 70, and the path is fitted into the 52 by 22 that remain inside the margin
    // of 4.
    void paint (juce::Graphics& g) override
    {
        const auto width = 2 * getHeight();
        const juce::Graphics::ScopedSaveState state (g);
        // A copy, because the transformation changes the path; the stored one must keep its shape
        // for the next size.
        auto fitted = path;
        g.setOrigin ((getWidth() - width) / 2, 0);
        fitted.applyTransform (path.getTransformToScaleToFit (juce::Rectangle<int> (width, getHeight()).toFloat().reduced (4.0f), true));
        orva::drawOutlinedPath (g, fitted, width, getHeight(), false);
    }

private:
    juce::String name;
    juce::Path path;
};

// Each voice count makes a different algorithm type, and a cast to one doesn't match the other.
// That is why the list in createNodeDisplay names the templates twice, for 1 and for
// numPolyVoices.
template <int NV>
static Display createOscillatorDisplay (WrapperNode& node)
{
    using Oscillator = core::oscillator_impl<NV>;
    auto* oscillator = dynamic_cast<Oscillator*> (&node.getAlgorithm());

    if (oscillator == nullptr)
        return nullptr;

    return leaveMouseToNode (std::make_unique<PolledDisplay<WaveformIcon>> (node, [oscillator] (auto& icon)
    {
        // The name of the mode in lower case is the name of the icon. It is asked for at each
        // tick, so the icon follows a change of mode.
        icon.setWaveform (Oscillator::getModeNames()[static_cast<int> (oscillator->getMode())].toLowerCase());
    }));
}

//==============================================================================
/** A lamp that goes out slowly. */
class Lamp : public juce::Component
{
public:
    void tick (bool isOn)
    {
        // Goes to full brightness at once and then loses 0.1 per tick, so it takes about ten ticks
        // to go out. At 0 the value no longer changes and the repaints stop.
        const auto next = isOn ? 1.0f : juce::jmax (0.0f, brightness - 0.1f);

        if (std::exchange (brightness, next) != next)
            repaint();
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (juce::Colours::white.withAlpha (brightness));
        g.fillEllipse (getLocalBounds().withSizeKeepingCentre (20, 20).toFloat());
    }

private:
    float brightness = 0.0f;
};

template <int NV>
static Display createTimerDisplay (WrapperNode& node)
{
    auto* timer = dynamic_cast<core::TimerNode<NV>*> (&node.getAlgorithm());

    if (timer == nullptr)
        return nullptr;

    // The poll asks hasFired once per tick; a true answer lights the lamp again, even while it is
    // still fading.
    auto lamp = std::make_unique<PolledDisplay<Lamp>> (node, [timer] (auto& l) { l.tick (timer->hasFired()); });
    return std::make_unique<DisplayWithHandle> (node, leaveMouseToNode (std::move (lamp)), 22);
}

template <int NV>
static Display createMidiDisplay (WrapperNode& node)
{
    // The cast only tests the kind of node. The meter reads the last modulation value from the
    // node and not from the algorithm.
    if (dynamic_cast<core::MidiSourceNode<NV>*> (&node.getAlgorithm()) == nullptr)
        return nullptr;

    // Negative values are shown as 0.
    auto meter = std::make_unique<PolledDisplay<VuMeter>> (node, [&node] (auto& m) { m.setPeak (static_cast<float> (juce::jmax (0.0, node.getLastModulationValue()))); });
    meter->setColour (VuMeter::backgroundColour, juce::Colour (0xff333333));
    meter->setColour (VuMeter::outlineColour, juce::Colour (0x45ffffff));
    meter->setColour (VuMeter::ledColour, juce::Colour (0xff808080));
    return std::make_unique<DisplayWithHandle> (node, leaveMouseToNode (std::move (meter)), 18);
}

//==============================================================================
/** The duration stands where other handles say what they are for. */
class TempoDisplay : public ModulationSourceBaseComponent
{
public:
    TempoDisplay (ModulationSourceNode& node, const core::tempo_sync& t) : ModulationSourceBaseComponent (node), tempo (t) {}

    void timerCallback() override
    {
        // The duration starts at 0, so the first tick with another value brings the first repaint.
        // Later ones follow only when the tempo or the setting gives a new duration.
        if (const auto next = tempo.getDuration(); std::exchange (duration, next) != next)
            repaint();
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (juce::Colours::white);
        g.setFont (orva::EmbeddedFonts::getRegularFont (13.0f));
        // The cast drops the fraction: 333.3 is shown as "333 ms".
        g.drawText (juce::String (static_cast<int> (duration)) + " ms", getLocalBounds(), juce::Justification::centred);
    }

private:
    const core::tempo_sync& tempo;
    double duration = 0.0;
};

static Display createTempoDisplay (WrapperNode& node)
{
    const auto* tempo = dynamic_cast<core::tempo_sync*> (&node.getAlgorithm());
    return tempo != nullptr ? std::make_unique<TempoDisplay> (node, *tempo) : nullptr;
}

//==============================================================================
/** Edits what the node reads now, and is empty while the node reads nothing. */
template <typename Subject, typename Editor>
class ReplacedDisplay : public juce::Component
{
public:
    template <typename Create>
    void update (const Subject& newSubject, Create&& create)
    {
        // An unchanged subject keeps its editor, and with it whatever state the editor has.
        // Without this test each tick would replace the editor, even in the middle of a drag.
        if (std::exchange (subject, newSubject) == newSubject)
            return;

        // create() is called only for a subject that isn't null. The old editor is deleted after
        // the new one has been made, and a JUCE component leaves its parent when it is deleted.
        editor = subject != nullptr ? create() : nullptr;

        if (editor != nullptr)
            addAndMakeVisible (*editor);

        // The new editor has no bounds yet, and JUCE calls resized only when the size of this
        // component changes.
        resized();
    }

    void resized() override
    {
        if (editor != nullptr)
            editor->setBounds (getLocalBounds());
    }

private:
    Subject subject = nullptr;
    std::unique_ptr<Editor> editor;
};

/** Makes drawings undoable. They belong to the module, and are saved and taken back as the graph is. */
class DataEdits : private SliderPack::Listener,
                  private TableEditor::Listener,
                  private juce::MouseListener
{
public:
    // Holds the node by a counted pointer, so the node stays alive as long as this listener does.
    explicit DataEdits (NodeBase& n) : node (&n) {}

    template <typename Editor>
    void watch (Editor& editor)
    {
        editor.addListener (this);
        // With true, mouse events of components inside the editor arrive here too.
        editor.addMouseListener (this, true);
    }

private:
    void mouseEnter (const juce::MouseEvent&) override
    {
        // The mouse has to enter the editor before it can draw, so the history is told to watch
        // before the first stroke. The NetworkEdit is declared in the condition and therefore
        // lasts until the call has returned.
        if (const NetworkEdit edit (node->getLink()); auto* network = edit.getNetwork())
            network->getHistory().watchDrawings();
    }

    // The end of a click or drag and the changes during it all lead to recordDrawing, so one
    // stroke can call it many times.
    void mouseUp (const juce::MouseEvent&) override                             { UserEdit::recordDrawing (*node); }
    void sliderPackChanged (SliderPack*, int) override                          { UserEdit::recordDrawing (*node); }
    void pointDragStarted (juce::Point<int>, float, float) override             { UserEdit::recordDrawing (*node); }
    void pointDragEnded() override                                              { UserEdit::recordDrawing (*node); }
    void pointDragged (juce::Point<int>, float, float) override                 { UserEdit::recordDrawing (*node); }
    void curveChanged (juce::Point<int>, float) override                        { UserEdit::recordDrawing (*node); }

    const NodeBase::Ptr node;
};

template <int NV>
static Display createSequencerDisplay (WrapperNode& node)
{
    auto* sequencer = dynamic_cast<seq_impl<NV>*> (&node.getAlgorithm());

    if (sequencer == nullptr)
        return nullptr;

    using PackDisplay = PolledDisplay<ReplacedDisplay<SliderPackData*, SliderPack>>;

    // The listener is shared because std::function needs a callable that can be copied. It belongs
    // to the poll function and serves each editor that is made in turn.
    return std::make_unique<DisplayWithHandle> (node, std::make_unique<PackDisplay> (node, [sequencer, edits = std::make_shared<DataEdits> (node)] (auto& display)
    {
        // Asked for again at each tick, so the display follows when the sequencer gets another
        // pack.
        auto* pack = sequencer->getSliderPack();

        display.update (pack, [&]
        {
            auto editor = std::make_unique<SliderPack> (pack);
            edits->watch (*editor);
            return editor;
        });
    }), 80);
}

// Unlike the slider pack, the table editor is made once and only given another table, so a single
// call of watch is enough.
static Display createTableDisplay (WrapperNode& node)
{
    auto* table = dynamic_cast<TableNode*> (&node.getAlgorithm());

    if (table == nullptr)
        return nullptr;

    const auto edits = std::make_shared<DataEdits> (node);

    auto editor = std::make_unique<PolledDisplay<TableEditor>> (node, [table, edits] (auto& display)
    {
        // Sets the table only when it is a different one, so an unchanged table isn't set anew at
        // each tick.
        if (display.getEditedTable() != table->getTable())
            display.setEditedTable (table->getTable());
    });

    editor->textWithoutTable = "No table: the script makes it with Engine.createAndRegisterTableData (0)";
    edits->watch (*editor);
    return std::make_unique<DisplayWithHandle> (node, std::move (editor), 80);
}

static Display createAudioFileDisplay (WrapperNode& node)
{
    auto* player = dynamic_cast<AudioFileNodeBase*> (&node.getAlgorithm());

    if (player == nullptr)
        return nullptr;

    using FileDisplay = PolledDisplay<ReplacedDisplay<AudioFileNodeBase::AudioFile::Ptr, ScriptAudioFileBufferComponent>>;

    return std::make_unique<FileDisplay> (node, [player, &node] (auto& display)
    {
        // The file is compared with the one shown before, so loading another file makes a new
        // waveform component, and no file leaves the display empty.
        const auto file = player->getAudioFile();

        display.update (file, [&]
        {
            auto waveform = std::make_unique<ScriptAudioFileBufferComponent> (&node.getLink().controller, file);
            // This callback is kept by the waveform and runs later, so it captures the player by
            // value. The enclosing function may capture by reference, since update calls it at
            // once or not at all.
            waveform->onEdit = [player, &node]
            {
                // Must be open before contentEdited is called, so that what this changes counts as
                // an edit by the user.
                const UserEdit edit (node);
                player->contentEdited();
            };
            return waveform;
        });
    });
}

//==============================================================================
template <typename Algorithm, typename Analyser, int numSamples>
static Display createAnalyserDisplay (WrapperNode& node)
{
    auto* provider = dynamic_cast<Algorithm*> (&node.getAlgorithm());

    if (provider == nullptr)
        return nullptr;

    // The buffer gets its size when the display is made: 16384 samples for the FFT and 2048 for
    // the oscilloscope, as the list of creators says.
    provider->getRingBuffer().setSize (numSamples);

    auto display = std::make_unique<Analyser> ([provider, &node]
    {
        // The analyser calls this for its input. A resting node gives a null buffer in place of
        // old samples, and the sample rate is read anew with each call.
        return AudioAnalyserComponent::Input { node.isResting() ? nullptr : &provider->getRingBuffer(), provider->getSampleRate() };
    });

    display->setColour (AudioAnalyserComponent::backgroundColour, juce::Colour (0xff333333));
    display->setColour (AudioAnalyserComponent::fillColour, juce::Colours::white.withAlpha (0.7f));
    display->setColour (AudioAnalyserComponent::lineColour, juce::Colours::white);
    return leaveMouseToNode (std::move (display));
}

//==============================================================================
/** The curve tells the frequency under the mouse; clicks are the node's. */
class FilterCurve : public FilterGraph
{
public:
    // The curve has to take the mouse to follow it, so it passes the press on by hand; a right
    // click on it opens the node's menu. The event keeps its position relative to the curve, which
    // does no harm as NodeComponent::mouseDown looks only at the buttons.
    void mouseDown (const juce::MouseEvent& event) override
    {
        if (auto* view = findParentComponentOfClass<NodeComponent>())
            view->mouseDown (event);
    }
};

static Display createFilterDisplay (WrapperNode& node)
{
    auto* filter = dynamic_cast<filters::CoefficientProvider*> (&node.getAlgorithm());

    if (filter == nullptr)
        return nullptr;

    return std::make_unique<PolledDisplay<FilterCurve>> (node, [filter] (auto& graph)
    {
        // The list with the one filter is built at each tick but handed over only if it differs
        // from what the graph has, so a filter at rest costs just the comparison.
        if (std::vector<FilterGraph::Filter> filters { { filter->getCoefficients(), filter->sampleRate, true } }; filters != graph.getFilters())
            graph.setFilters (std::move (filters));
    });
}

//==============================================================================
static Display createMatrixDisplay (WrapperNode& node)
{
    auto* routing = dynamic_cast<routing::Matrix*> (&node.getAlgorithm());

    if (routing == nullptr)
        return nullptr;

    // The node and the matrix after the function are for the constructor of MatrixDisplay. The
    // display isn't passed through leaveMouseToNode, so it can take clicks itself.
    return std::make_unique<PolledDisplay<MatrixDisplay>> (node, [] (auto& display) { display.update(); }, node, routing->getMatrix());
}

/** A send and its receive have the same one. */
class LinkColour : public juce::Component
{
public:
    void setLink (juce::Colour newColour)
    {
        if (std::exchange (colour, newColour) != newColour)
            repaint();
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (colour);
        g.fillRoundedRectangle (getLocalBounds().toFloat(), 2.5f);
    }

private:
    juce::Colour colour;
};

static Display createSendDisplay (WrapperNode& node)
{
    const auto* link = dynamic_cast<routing::SendBase*> (&node.getAlgorithm());

    if (link == nullptr)
        return nullptr;

    // A default juce::Colour is fully transparent, so nothing is seen while there is no
    // connection. Connecting or disconnecting shows at the next tick.
    return leaveMouseToNode (std::make_unique<PolledDisplay<LinkColour>> (node, [link] (auto& display) { display.setLink (link->isConnected() ? link->getColour() : juce::Colour()); }));
}

//==============================================================================
static Display createFormulaDisplay (WrapperNode& node)
{
    auto* formula = dynamic_cast<core::simple_jit*> (&node.getAlgorithm());
    // The formula display receives the mouse itself, whereas the one for patches below leaves it
    // to the node.
    return formula != nullptr ? std::make_unique<core::SimpleJitComponent> (node, *formula) : nullptr;
}

static Display createPatchDisplay (WrapperNode& node)
{
    auto* patch = dynamic_cast<core::SoulPatch*> (&node.getAlgorithm());
    return patch != nullptr ? leaveMouseToNode (std::make_unique<core::SoulComponent> (node.getLink().controller.getUIUpdater(), *patch)) : nullptr;
}

//==============================================================================
/** All other sources. Those that follow something else need no plot of their own. */
static Display createSourceDisplay (WrapperNode& node)
{
    auto& algorithm = node.getAlgorithm();

    // A source that asks for no extra height has no room for a handle here and gets no display.
    if (! node.isModulationSource() || algorithm.getExtraHeight() == 0)
        return nullptr;

    // The smoother is tested for both voice counts, since these are separate types. Nodes that
    // match get the plain handle and the others the plotter, which is a handle as well.
    const auto isFollower = dynamic_cast<core::smoother_impl<1>*> (&algorithm) != nullptr || dynamic_cast<core::smoother_impl<numPolyVoices>*> (&algorithm) != nullptr
                            || dynamic_cast<core::orva_mod*> (&algorithm) != nullptr;

    if (isFollower)
        return std::make_unique<ModulationSourceBaseComponent> (node);

    return std::make_unique<ModulationSourcePlotter> (node);
}

Display createNodeDisplay (WrapperNode& node)
{
    // The order matters for the last entry: createSourceDisplay takes any modulation source with
    // extra height, so placed earlier it would win over the displays made for particular sources.
    static constexpr Display (*creators[]) (WrapperNode&)
    {
        createOscillatorDisplay<1>, createOscillatorDisplay<numPolyVoices>,
        createTimerDisplay<1>, createTimerDisplay<numPolyVoices>,
        createMidiDisplay<1>, createMidiDisplay<numPolyVoices>,
        createTempoDisplay,
        createSequencerDisplay<1>, createSequencerDisplay<numPolyVoices>,
        createTableDisplay,
        createAudioFileDisplay,
        createFilterDisplay,
        createMatrixDisplay,
        createSendDisplay,
        createAnalyserDisplay<analyse::analyse_base<analyse::FFT>, FFTDisplay, 16384>,
        createAnalyserDisplay<analyse::analyse_base<analyse::Oscilloscope>, Oscilloscope, 2048>,
        createFormulaDisplay,
        createPatchDisplay,
        createSourceDisplay
    };

    for (auto* create : creators)
        if (auto display = create (node))
            return display;

    // Reached when all creators have declined; the node then has no display, which the caller has
    // to expect.
    return nullptr;
}

} // namespace scriptnode
