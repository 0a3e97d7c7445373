#pragma once

#include "core/modulation/TimeVariantModulator.h"
#include "core/modulation/VoiceStartModulator.h"
#include "modules/modulators/GlobalModulator.h"

namespace orva
{

/** A global modulator of one kind, which keeps its connection in its tree. */
template <class Kind>
class GlobalModulatorOfKind : public Kind,
                              public GlobalModulator
{
public:
    juce::ValueTree exportAsValueTree() const override
    {
        auto tree = Kind::exportAsValueTree();
        saveToValueTree (tree);
        return tree;
    }

    void restoreFromValueTree (const juce::ValueTree& tree) override
    {
        Kind::restoreFromValueTree (tree);
        loadFromValueTree (tree);
    }

protected:
    template <class... Arguments>
    explicit GlobalModulatorOfKind (const Arguments&... arguments)
        : Modulation (Modulation::GainMode), Kind (arguments...), GlobalModulator (static_cast<Modulator&> (*this))
    {
    }
};

/** Repeats the value that a global modulator had at the latest note on the same key. */
class GlobalVoiceStartModulator : public GlobalModulatorOfKind<VoiceStartModulator>
{
public:
    GlobalVoiceStartModulator (MainController*, const juce::String& id, int numVoices, Mode);

    juce::Identifier getType() const override           { return "GlobalVoiceStartModulator"; }
    juce::String getDescription() const override        { return "A modulator that connects to a global VoiceStartModulator (eg. Velocity)."; }
    ModulatorType getModulatorType() const override     { return VoiceStart; }

    float calculateVoiceStartValue (const OrvaEvent&) override;
};

/** Keeps the value that a global modulator has when the note starts, for the whole note. */
class GlobalStaticTimeVariantModulator : public GlobalModulatorOfKind<VoiceStartModulator>
{
public:
    GlobalStaticTimeVariantModulator (MainController*, const juce::String& id, int numVoices, Mode);

    juce::Identifier getType() const override           { return "GlobalStaticTimeVariantModulator"; }
    juce::String getDescription() const override        { return "A voice start modulator that connects to a global TimeVariantModulator (eg. LFO)."; }
    ModulatorType getModulatorType() const override     { return StaticTimeVariant; }

    float calculateVoiceStartValue (const OrvaEvent&) override;
};

/** Follows a global modulator all the time. */
class GlobalTimeVariantModulator : public GlobalModulatorOfKind<TimeVariantModulator>
{
public:
    GlobalTimeVariantModulator (MainController*, const juce::String& id, Mode);

    juce::Identifier getType() const override           { return "GlobalTimeVariantModulator"; }
    juce::String getDescription() const override        { return "A modulator that connects to a global TimeVariantModulator (eg. LFO)."; }
    ModulatorType getModulatorType() const override     { return TimeVariant; }

    void handleOrvaEvent (const OrvaEvent&) override    {}
    void prepareToPlay (double sampleRate, int samplesPerBlock) override;
    void calculateBlock (int startValue, int numValues) override;

private:
    void followSource (float* values, int startValue, int numValues) noexcept;

    // Audio thread
    std::optional<Setting> lastSetting;
    float lastValue = 1.0f, step = 0.0f;
};

} // namespace orva
