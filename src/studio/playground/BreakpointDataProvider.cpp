#include "studio/playground/BreakpointDataProvider.h"

#include "snex/runtime/JitCompiledFunctionClass.h"

namespace snex::jit
{

orva::DebugInformationBase* BreakpointDataProvider::getDebugInformation (int index)
{
    return juce::isPositiveAndBelow (index, getNumDebugObjects()) ? rows[static_cast<size_t> (index)].get() : nullptr;
}

void BreakpointDataProvider::getColourAndLetterForType (int type, juce::Colour& colour, char& letter)
{
    JitObject().getColourAndLetterForType (type, colour, letter);
}

void BreakpointDataProvider::refreshProvider()
{
    rows.clear();

    for (const auto& entry : handler.entries)
    {
        if (! entry.inUse)
            continue;

        auto row = std::make_unique<orva::SettableDebugInfo>();
        row->type = entry.value.getType();
        row->name = entry.symbol.toString();
        row->dataType = entry.marker == 1 ? "global" : "local";
        row->value = entry.value.toString();
        rows.push_back (std::move (row));
    }

    Holder::refreshProvider();
}

} // namespace snex::jit
