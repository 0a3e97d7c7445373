#pragma once

#include <array>
#include <memory>
#include "core/logging/DebugLogger.h"
#include "scripting/dsp/DspBaseObject.h"
#include "scripting/engine/api/AssignableObject.h"
#include "scripting/engine/api/BufferProcessor.h"
#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva
{

/** A DSP module in the hands of a script:

        const var filter = Libraries.load ("core").createModule ("biquad");
        filter.prepareToPlay (sampleRate, blockSize);
        filter[filter.Frequency] = 400;
        filter >> channels;

    Any thread may use it; calls that change the module wait for each other. A built-in module begins anew with each preparation, behind a bypass,
    and whenever the effect whose script this is has fallen silent. */
class DspInstance : public ConstScriptingObject,
                    public AssignableObject,
                    public BufferProcessor
{
public:
    DspInstance (ProcessorWithScriptingContent*, const juce::String& moduleName, std::shared_ptr<DspBaseObject>);
    ~DspInstance() override;

    juce::Identifier getObjectName() const override     { return "DspModule"; }
    juce::String getDebugName() const override          { return "DSP object"; }
    juce::String getDebugValue() const override         { return moduleName; }
    bool objectExists() const override                  { return true; }

    /** Processes a buffer, or an array of up to 16 buffers of one length.
        @throws juce::String for anything else, before the module is prepared, and for blocks longer than that. */
    void processBlock (const juce::var& bufferOrArray) override;

    void prepareToPlay (double sampleRate, int samplesPerBlock);

    void setParameter (int index, float newValue);
    float getParameter (int index) const;
    void setStringParameter (int index, const juce::String& text);
    juce::String getStringParameter (int index) const;
    int getNumParameters() const;

    /** Fades within the next block. An array has to have two channels then. */
    void setBypassed (bool shouldBeBypassed);
    bool isBypassed() const noexcept                    { return bypassed; }

    juce::String getInfo() const;
    int getNumModuleConstants() const;
    juce::var getConstant (int index) const;
    juce::String getConstantId (int index) const;

    int indexForKey (const juce::var& key) const override                   { return static_cast<int> (key); }
    juce::var readAtIndex (int index) const override                        { return getParameter (index); }
    void writeAtIndex (int index, const juce::var& newValue) override       { setParameter (index, static_cast<float> (newValue)); }

private:
    static constexpr int maxConstants = 48, maxChannels = 16;

    struct Channels
    {
        std::array<float*, maxChannels> data;
        int count = 0, numSamples = 0;
    };

    using Lock = juce::SpinLock::ScopedLockType;

    void addConstants();
    void resetModule() const noexcept;
    void forgetOldSound() const noexcept;
    void refreshBufferConstants();
    Channels readChannels (const juce::var& bufferOrArray) const;
    void processWithFade (Channels&);
    void sanitise (const Channels&) const noexcept;
    void checkForLog (DebugLogger&, const Channels&, DebugLogger::Location) const;

    const juce::String moduleName;
    const std::shared_ptr<DspBaseObject> module;

    mutable juce::SpinLock lock;
    std::atomic<bool> bypassed { false };
    bool wasBypassed = false;       // in the last block
    juce::AudioBuffer<float> dryBuffer { 2, 0 };        // its length is that of the longest block
    bool prepared = false;
    mutable int numSilences = 0;        // of the effect, as far as the module knows
};

} // namespace orva
