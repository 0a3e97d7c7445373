#pragma once

#include <juce_data_structures/juce_data_structures.h>

namespace orva::test
{

/** A value that a preset or project may hold in place of any other. Projects keep types, presets are texts. */
inline juce::var makeHostileValue (juce::Random& random)
{
    switch (random.nextInt (16))
    {
        case 0:     return -1;
        case 1:     return 0;
        case 2:     return std::numeric_limits<int>::max();
        case 3:     return std::numeric_limits<int>::min();
        case 4:     return std::numeric_limits<juce::int64>::max();
        case 5:     return 1.0e30;
        case 6:     return -1.0e-30;
        case 7:     return std::numeric_limits<double>::quiet_NaN();
        case 8:     return std::numeric_limits<double>::infinity();
        case 9:     return "-nan";
        case 10:    return "2147483647.AAAA";
        case 11:    return juce::String::repeatedString ("9,", 3000);
        case 12:    return juce::MemoryBlock (100, true);
        case 13:    return juce::String::repeatedString ("Wide words\n", 10000);
        case 14:    return juce::String::fromUTF8 ("../\xe2\x80\xae&\"\n\1");
        default:    return random.nextInt (300) - 20;
    }
}

inline std::vector<juce::ValueTree> listNodes (const juce::ValueTree& tree)
{
    std::vector<juce::ValueTree> nodes { tree };

    for (const auto& child : tree)
        for (const auto& node : listNodes (child))
            nodes.push_back (node);

    return nodes;
}

/** Copies of copies would soon take all memory. */
inline constexpr int maxNumNodes = 20000;

inline void damageOnce (const juce::ValueTree& tree, juce::Random& random)
{
    const auto nodes = listNodes (tree);
    auto node = nodes[(size_t) random.nextInt ((int) nodes.size())];

    if (node.getNumChildren() > 0 && random.nextInt (5) == 0)
    {
        const auto child = node.getChild (random.nextInt (node.getNumChildren()));

        const auto append = [&] (juce::ValueTree place, const juce::ValueTree& added, int number)
        {
            for (int i = juce::jmin (number, (maxNumNodes - (int) nodes.size()) / (int) listNodes (added).size()); --i >= 0;)
                place.appendChild (added.createCopy(), nullptr);
        };

        switch (random.nextInt (8))
        {
            case 0:     append (node.getChild (0), node, 1); break;
            case 1:     append (node, child, 1 + random.nextInt (1000)); break;
            case 2:
            case 3:     append (node, child, 1); break;
            default:    node.removeChild (child, nullptr); break;
        }
    }
    else if (node.getNumProperties() > 0)
    {
        const auto name = node.getPropertyName (random.nextInt (node.getNumProperties()));

        // The type of a module stays: another one would be refused at once.
        if (name == juce::Identifier ("Type") || random.nextInt (8) == 0)       node.setProperty ("ID", "Sine", nullptr);
        else                                                                    node.setProperty (name, makeHostileValue (random), nullptr);
    }
}

/** Some values become what nobody would save, and some nodes come often, within themselves or not at all. Half of the trees pass XML, as presets do. */
inline void damage (juce::ValueTree& tree, juce::Random& random)
{
    for (int i = random.nextInt (6); i >= 0; --i)
        damageOnce (tree, random);

    if (random.nextBool())
        if (const auto xml = tree.createXml())
            tree = juce::ValueTree::fromXml (*xml);
}

} // namespace orva::test
