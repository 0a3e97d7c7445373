#include "tests/snex/support/PlainProgramGenerator.h"

namespace snex::test
{

juce::String PlainProgramGenerator::create()
{
    juce::String code ("int i = 3;\nint on = 1;\nfloat x = 1.5f;\nfloat y = -2.0f;\ndouble d = 0.5;\nstatic const int N = 3;\n"
                       "static const float Half = 1 / 2.0f;\nint twice (int v) { return v * 2; }\nfloat less (float v) { return v - 1; }\n\n"
                       "double f (int a)\n{\nint j = a - 2;\n");

    for (int n = 3 + choose (4); n >= 0; --n)
        code << getStatement (2);

    return code << "return " << getSum (2) << ";\n}\n";
}

juce::String PlainProgramGenerator::getStatement (int depth)
{
    switch (depth > 0 ? choose (8) : 0)
    {
        case 0:
        case 1:     return getVariable() + " = " + getSum (2) + ";\n";
        case 2:     return getVariable() + chooseFrom ({ " += ", " -= ", " *= " }) + getSum (1) + ";\n";
        case 3:
        {
            const auto condition = getCondition (1);
            return getVariable() + " = " + (choose (2) == 0 ? "(" + condition + ")" : condition) + " ? " + getSum (1) + " : " + getSum (1) + ";\n";
        }

        case 4:     return getVariable() + " /= " + chooseFrom ({ "2", "4", "0.5f", "2.0" }) + ";\n";
        case 5:     return "on = " + chooseFrom ({ "0", "1", "x > y", "a == 3" }) + ";\n";
        default:    return "if (" + getCondition (2) + ")\n{\n" + getStatement (depth - 1) + "}\n" + (choose (2) == 0 ? "else\n{\n" + getStatement (depth - 1) + "}\n" : "");
    }
}

juce::String PlainProgramGenerator::getSum (int depth)
{
    auto text = getOperand (depth);

    for (int n = choose (4); n > 0; --n)
        text << (choose (5) == 0 ? chooseFrom ({ " / 2", " / 4.0f", " / 2.0", " / 4" }) : chooseFrom ({ " + ", " - ", " - ", " * " }) + getOperand (depth));

    return text;
}

juce::String PlainProgramGenerator::getOperand (int depth)
{
    switch (choose (depth > 0 ? 14 : 9))
    {
        default:    return getVariable();
        case 0:     return chooseFrom ({ "1", "2", "3" });
        case 1:     return chooseFrom ({ "0.5f", "2.0f" });
        case 2:     return chooseFrom ({ "0.5", "1.5" });
        case 3:     return chooseFrom ({ "-", "(int)", "(float)", "(double)" }) + getVariable();
        case 4:     return chooseFrom ({ "N", "Half", "on" });
        case 9:     return "(" + getSum (depth - 1) + ")";
        case 10:    return "(" + getCondition (depth - 1) + ")";
        case 11:    return "twice (" + chooseFrom ({ "a", "i - j", "a - i - 1", "3" }) + ")";
        case 12:    return "less (" + chooseFrom ({ "x", "x - y - 1.0f", "y * 0.5f", "2.0f * y" }) + ")";
        case 13:    return "Math.max (" + chooseFrom ({ "x, y", "x - y - x, 2.0f", "x * 0.5f, y" }) + ")";
    }
}

juce::String PlainProgramGenerator::getCondition (int depth)
{
    const auto getPart = [&]() -> juce::String
    {
        const auto brackets = choose (5) == 0;
        return (brackets ? "!(" : "") + getSum (depth - 1) + chooseFrom ({ " < ", " > ", " <= ", " >= ", " == ", " != " }) + getSum (depth - 1) + (brackets ? ")" : "");
    };

    juce::String text;

    for (int n = depth > 0 ? choose (3) : 0; n >= 0; --n)
        text << (choose (5) == 0 ? chooseFrom ({ "on", "!on", "i", "!a" }) : getPart()) << (n > 0 ? chooseFrom ({ " && ", " || " }) : juce::String());

    return text;
}

} // namespace snex::test
