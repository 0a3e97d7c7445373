#pragma once

#include <optional>
#include "core/effects/EffectProcessor.h"
#include "core/effects/RoutableProcessor.h"

namespace orva
{

class OrvaEventBuffer;

/** Processes the sum of its synthesiser once per block: the stereo pair that its routing matrix selects.

    Bypassing fades between the processed and the dry signal within 100 ms. Modulation chains have one value per sample for
    the whole block: `modChains[i].getCurrentValues()`, or the constant when that is null. */
class MasterEffectProcessor : public EffectProcessor,
                              public RoutableProcessor
{
public:
    MasterEffectProcessor (MainController*, const juce::String& id);

    /** Processes two channels in place: always the whole block. */
    virtual void processStereo (juce::AudioBuffer<float>& stereoBuffer, int startSample, int numSamples) = 0;

    /** An effect may rest while it hears nothing, if it tells its longest echo: input and output have then been silent for that many
        seconds. */
    virtual std::optional<double> getLongestEcho() const    { return {}; }

    /** The effect is off and has faded out: its old echoes mustn't come back with it. */
    virtual void forgetInput()                              { clearTail(); }

    /** Any thread: the instrument is silent. */
    virtual void rest() noexcept                            { wasSilenced = true; }

    /** Routes, fades and meters around `processStereo`. */
    virtual void renderMasterBuffer (juce::AudioBuffer<float>&);

    /** In its place while the effect is off. */
    virtual void skipBlock (int /*numSamples*/)             {}

    void beginBlock() noexcept override;
    void processSubBlock (juce::AudioBuffer<float>&, int startSample, int numSamples) override;

    //==============================================================================
    enum class SoftBypassState
    {
        Active = 0,
        Pending,    ///< fading in or out
        Bypassed
    };

    SoftBypassState getSoftBypassState() const noexcept    { return softBypassState; }
    bool isFadingOut() const noexcept;

    /** A bypassed effect runs until it has faded out. */
    bool isRunning() const noexcept override               { return softBypassState != SoftBypassState::Bypassed; }

    /** Any thread: while the effect is rendered, it takes effect with the next block. */
    virtual void setSoftBypass (bool shouldBeSoftBypassed, bool useRamp);

    /** Follows the bypass state: in with a fade, out at once. */
    virtual void updateSoftBypassState();

    void setBypassed (bool shouldBeBypassed, juce::NotificationType) override;

    //==============================================================================
    /** A note begins, while others sound or as the first. */
    virtual void startMonoVoice (bool isFirst);
    virtual void stopMonoVoice();
    virtual void resetMonoVoice();

    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    juce::ValueTree exportAsValueTree() const override;
    void restoreFromValueTree (const juce::ValueTree&) override;
    juce::Path getSymbol() const override;

    void sourceChannelCountChanged() override         {}
    void destinationChannelCountChanged() override    {}

    /** Given by the effect chain that holds the effect: room for the dry signal, and the events of the block. */
    juce::AudioBuffer<float>* dryBuffer = nullptr;
    const OrvaEventBuffer* parentEventBuffer = nullptr;

protected:
    /** For scripts that ask the matrix: whoever overrides renderMasterBuffer calls it there. */
    void updateMeters (const juce::AudioBuffer<float>&) noexcept;

private:
    enum class SoftBypassRequest
    {
        None,
        FadeIn,
        FadeOut,
        SwitchOn,
        SwitchOff
    };

    void serveSoftBypassRequest (bool isSilent) noexcept;
    using ChannelPair = std::pair<int, int>;

    void followRouting (int numChannels) noexcept;
    void render (juce::AudioBuffer<float>& stereoBuffer);
    void renderWithFade (juce::AudioBuffer<float>& stereoBuffer, int numChannels);
    static void softenStart (juce::AudioBuffer<float>&, int numChannels, LinearRamp<float> fade) noexcept;
    void endFade();

    std::atomic<SoftBypassRequest> softBypassRequest { SoftBypassRequest::None };
    std::atomic<SoftBypassState> softBypassState { SoftBypassState::Active };
    LinearRamp<float> wetGain { 1.0f };
    ChannelPair playedPair { -1, -1 };      // another one takes over while nothing is heard
    bool isSwitchedOff = false;
    int fadeLength = 0;    // in samples
    std::atomic<bool> wasSilenced { false };
    int silentSamples = 0;
    bool isResting = false;
};

} // namespace orva
