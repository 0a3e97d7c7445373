#include "studio/playground/BreakpointDataProvider.h"

namespace snex::jit
{

orva::DebugInformationBase* BreakpointDataProvider::getDebugInformation (int index)
{
    return juce::isPositiveAndBelow (index, getNumDebugObjects()) ? rows[static_cast<size_t> (index)].get() : nullptr;
}

void BreakpointDataProvider::getColourAndLetterForType (int type, juce::Colour& colour, char& letter)
{
    struct Badge { int type; char letter; juce::uint32 colour; };

    static constexpr Badge badges[]
    {
        { Types::Void, 'v', 0xffffffff }, { Types::Float, 'f', 0xff7559a4 }, { Types::Double, 'd', 0xff7559a4 }, { Types::Block, 'b', 0xff7559a4 },
        { Types::Integer, 'i', 0xffbe952c }, { Types::Pointer, 'p', 0xff00ffff }, { 9000, 'F', 0xff1e90ff }, { 9001, 'A', 0xff00ffff },
        { 9002, 'T', 0xffffffb3 }, { 9003, 'C', 0xffffebcd }, { 9004, 'T', 0xffffffff }
    };

    for (const auto& badge : badges)
    {
        if (badge.type == type)
        {
            letter = badge.letter;
            colour = juce::Colour (badge.colour);
            return;
        }
    }

    if (type < Types::Dynamic)
    {
        letter = 'u';
        colour = juce::Colours::transparentBlack;
    }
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
