#pragma once

#include "base/threads/WeakReference.h"
#include "core/data/LookupTableProcessor.h"
#include "core/modulation/Modulator.h"
#include "modules/synths/GlobalModulatorContainer.h"

namespace orva
{

/** The part that all global modulators have: they say what a modulator of a GlobalModulatorContainer says, on request through
    a curve and upside down. */
class GlobalModulator : public LookupTableProcessor,
                        private Chain::Handler::Listener
{
public:
    enum ModulatorType
    {
        VoiceStart = 0,
        TimeVariant,
        StaticTimeVariant
    };

    enum SpecialParameters
    {
        UseTable = 0,
        Inverted
    };

    ~GlobalModulator() override;

    virtual ModulatorType getModulatorType() const = 0;

    /** The ids of a container and of a modulator in it, joined by a colon. What isn't there changes nothing. */
    void connectToGlobalModulator (const juce::String& connection);

    /** A container that stands behind its readers in the tree is filled after they were restored: then it calls this. */
    void connectAwaited();

    GlobalModulatorContainer* getConnectedContainer() const    { return connectedContainer.get(); }
    Modulator* getTargetModulator() const                      { return dynamic_cast<Modulator*> (targetModulator.get()); }

    Table* getTable (int) const override                       { return &table; }

protected:
    /** The module whose part this is. */
    explicit GlobalModulator (Modulator&);

    /** The attributes of each of these modules. */
    template <class Module>
    static constexpr Attribute attributesOf[]
    {
        { UseTable, "UseTable", 1.0f, attribute::custom<Module> ([] (auto& m) { return m.useTable ? 1.0f : 0.0f; },
                                                                 [] (auto& m, float value) { m.useTable = m.getModulatorType() == StaticTimeVariant ? value > 0.5f : value != 0.0f; }) },
        { Inverted, "Inverted", 1.0f, attribute::custom<Module> ([] (auto& m) { return m.inverted ? 1.0f : 0.0f; },
                                                                 [] (auto& m, float value) { m.inverted = value > 0.5f; }) }
    };

    void saveToValueTree (juce::ValueTree&) const;
    void loadFromValueTree (const juce::ValueTree&);

    // Audio thread

    /** Null while there is no modulator to follow. */
    const GlobalModulatorContainer::SharedValues* getSource() const noexcept    { return source != nullptr && source->isInUse() ? source.get() : nullptr; }

    /** Whatever may change what the module says at once. */
    struct Setting
    {
        bool operator== (const Setting&) const noexcept = default;

        const GlobalModulatorContainer::SharedValues* source;
        bool isMuted, useTable, inverted;
    };

    Setting getSetting() const noexcept
    {
        const auto* present = getSource();
        return { present, present != nullptr && present->isMuted(), useTable, inverted };
    }

    /** What the module says for a value of its source: through the curve and upside down, as the attributes say. */
    float follow (GlobalModulatorContainer::SharedValue, const Modulation& reader) const noexcept;
    float followForNote (GlobalModulatorContainer::SharedValue, const Modulation& reader) noexcept;

    /** Where its editor marks the curve. */
    void showTablePosition (float);

private:
    float shape (float) const noexcept;
    void processorChanged (EventType, Processor*) override;
    Converter createValueTextConverter() const;

    Modulator& module;
    mutable MidiTable table;
    Relaxed<bool> useTable { false }, inverted { false };

    WeakReference<GlobalModulatorContainer, Processor> connectedContainer;
    WeakReference<Processor> targetModulator;
    juce::String awaitedConnection;
    std::shared_ptr<const GlobalModulatorContainer::SharedValues> source;    // changed with the audio lock held
    std::vector<WeakReference<GlobalModulatorContainer, Processor>> watchedContainers;
};

} // namespace orva
