#pragma once

#include <juce_core/juce_core.h>

namespace snex::test
{

/** Writes random programs as people write C++: with few brackets, and all types of numbers in one expression.

    They have a function "double f (int a)", and compute with small numbers and halves, which no type rounds. */
class PlainProgramGenerator
{
public:
    explicit PlainProgramGenerator (juce::int64 seed) : random (seed) {}

    juce::String create();

private:
    int choose (int numChoices)             { return random.nextInt (numChoices); }
    juce::String chooseFrom (std::initializer_list<const char*> texts)      { return texts.begin()[choose ((int) texts.size())]; }

    juce::String getVariable()              { return chooseFrom ({ "a", "i", "j", "x", "y", "d" }); }
    juce::String getOperand (int depth);
    juce::String getSum (int depth);
    juce::String getCondition (int depth);
    juce::String getStatement (int depth);

    juce::Random random;
};

} // namespace snex::test
