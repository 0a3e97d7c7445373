#pragma once

#include <juce_core/juce_core.h>

namespace snex::test
{

/** Writes random programs in which every value is well defined: the same whatever optimisations there are.

    They have a function "int f (int a)". */
class ProgramGenerator
{
public:
    explicit ProgramGenerator (juce::int64 seed) : random (seed) {}

    juce::String create();

private:
    struct Variable
    {
        juce::String name, type;
        bool isWritable = true;
    };

    struct Function
    {
        juce::String name, type;
        juce::StringArray arguments;        // "int&" for references
    };

    int choose (int numChoices)             { return random.nextInt (numChoices); }
    juce::String chooseType()               { return juce::StringArray ("int", "float", "double")[choose (3)]; }
    juce::String getName()                  { return "v" + juce::String (++numNames); }

    juce::String getNumber (const juce::String& type);
    juce::String getExpression (const juce::String& type, int depth);
    juce::String getOperand (const juce::String& type, int depth);
    juce::String getCondition (int depth);
    juce::String getCall (const juce::String& type, int depth);
    juce::String getVariable (const juce::String& type, bool mustBeWritable);

    void addVariable (const juce::String& name, const juce::String& type);
    void addLoop (const juce::String& container, const juce::String& elementType, int depth);
    void addFunction (const juce::String& type, const juce::String& name);
    void addBlock (int depth, bool isInLoop);
    void addStatement (int depth, bool isInLoop);
    void addAssignment();

    /** The first variables, which nothing but their names can reach. */
    static constexpr int numSingleNumbers = 4;

    juce::Random random;
    juce::String code, returnType;
    std::vector<Variable> variables;
    std::vector<Function> functions;
    int numNames = 0;
};

} // namespace snex::test
