#pragma once

#include "base/data/Table.h"
#include "nodes/algorithm/ModValue.h"
#include "nodes/algorithm/OrvaDspBase.h"

namespace orva
{
class LookupTableProcessor;
}

namespace scriptnode
{

/** Looks the peak of the signal up in a table of the module. The signal becomes what it finds. */
class TableNode : public OrvaDspBase
{
public:
    static constexpr bool hasState = false;
    static constexpr bool isModulationSource = true;

    TableNode()                                        { reset(); }

    /** The number of a table, which the script may register later. */
    void setTableIndex (double index);

    /** For displays: that of the knob, not what a note has chosen for itself. */
    SampleLookupTable* getTable() noexcept             { return findTable (voices.getAll().back().tableIndex); }

    void createParameters (ParameterList&) override;
    void initialise (NodeBase&) override;
    int getExtraWidth() const override                 { return 512; }
    int getExtraHeight() const override                { return 100; }

    void prepare (const PrepareSpecs& specs)           { voices.prepare (specs); }
    void reset() noexcept;
    void process (ProcessData&) noexcept;
    bool checkModulationValue (double& v) noexcept     { return voices.get().value.getChanged (v); }

private:
    struct Voice
    {
        Relaxed<int> tableIndex = -1;
        SampleLookupTable* table = nullptr;
        ModValue value;
    };

    SampleLookupTable* findTable (int index) const noexcept;

    LookupTableProcessor* owner = nullptr;
    VoiceData<Voice, numPolyVoices> voices;
};

} // namespace scriptnode
