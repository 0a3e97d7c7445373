#pragma once

#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_gui_basics/juce_gui_basics.h>

namespace snex::jit
{

/** Shows the test signal of the playground, and lets the user choose it. */
class Graph final : public juce::Component
{
public:
    Graph();

    /** Copies the signal. */
    void setSignal (const juce::AudioBuffer<float>&);

    /** Marks the sample at which a program is halted. 0 is none. */
    void setPosition (int sampleIndex);

    void paint (juce::Graphics&) override;
    void resized() override;

    juce::ComboBox testSignalSelector { "TestSignal" }, channelModeSelector { "ChannelMode" }, bufferSizeSelector, processingSelector;

private:
    /** The curves. Wheel and a modifier key widen them. */
    class InternalGraph final : public juce::Component,
                                private juce::Timer
    {
    public:
        void rebuildPath (const juce::AudioBuffer<float>&);

        void paint (juce::Graphics&) override;
        void resized() override         { rebuildPath (lastData); }
        void mouseMove (const juce::MouseEvent&) override;
        void mouseExit (const juce::MouseEvent&) override;
        void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

        std::array<juce::Range<float>, 2> peaks;
        bool stereo = false;
        float zoomFactor = 1.0f;
        int currentPosition = 0;

    private:
        juce::Path createChannelPath (const juce::AudioBuffer<float>&, int channel, juce::Rectangle<int> area);
        int getX (int sampleIndex) const;
        void drawReadOut (juce::Graphics&) const;
        void drawValue (juce::Graphics&, int sampleIndex) const;
        void timerCallback() override;

        juce::AudioBuffer<float> lastData;
        std::array<juce::Path, 2> paths;
        float pixelsPerSample = 1.0f;
        juce::Point<int> hoverPosition;
    };

    void addSelector (juce::ComboBox&, const char* textWhenEmpty, std::initializer_list<const char*> items);

    InternalGraph internalGraph;
    juce::Viewport viewport;
};

} // namespace snex::jit
