#include "studio/playground/SnexTokenisers.h"

namespace snex::jit
{

using ColourScheme = juce::CodeEditorComponent::ColourScheme;

static ColourScheme createScheme (std::initializer_list<std::pair<const char*, juce::uint32>> types)
{
    ColourScheme scheme;

    for (const auto& [name, colour] : types)
        scheme.set (name, juce::Colour (colour));

    return scheme;
}

int CompilerLogTokeniser::readNextToken (juce::CodeDocument::Iterator& source)
{
    enum TokenType { error, warning, pass, process, verboseProcess };

    switch (source.nextChar())
    {
        case 'E':   source.skipToEndOfLine(); return error;
        case 'W':   source.skipToEndOfLine(); return warning;
        case 'P':   source.skipToEndOfLine(); return pass;
        case '-':   break;
        default:    return process;
    }

    const auto isVerbose = source.nextChar() == '-';
    source.skipToEndOfLine();
    return isVerbose ? verboseProcess : process;
}

ColourScheme CompilerLogTokeniser::getDefaultColourScheme()
{
    return createScheme ({ { "Error", 0xffcc6666 }, { "Warning", 0xffffff66 }, { "Pass", 0xff66aa66 }, { "Process", 0xffffffff },
                           { "VerboseProcess", 0xffd3d3d3 }, { "AsmJit", 0xff808080 } });
}

int AssemblyTokeniser::readNextToken (juce::CodeDocument::Iterator& source)
{
    enum TokenType { unknown, comment, location, number, label, instruction };

    const auto c = source.nextChar();

    if (c == ';')
    {
        source.skipToEndOfLine();
        return comment;
    }

    const auto type = juce::CharacterFunctions::isDigit (c) ? number
                    : c == '[' || c == 'L' ? location
                    : juce::CharacterFunctions::toUpperCase (c) != c ? instruction
                    : c == '.' ? label : unknown;

    if (type != unknown)
        while (! source.isEOF() && ! juce::CharacterFunctions::isWhitespace (source.nextChar())) {}

    return type;
}

ColourScheme AssemblyTokeniser::getDefaultColourScheme()
{
    return createScheme ({ { "Unknown", 0xffbbbbbb }, { "Comment", 0xff88cc88 }, { "Location", 0xffddbb77 }, { "Number", 0xffffbbbb },
                           { "Label", 0xffffffff }, { "Instruction", 0xffbbbbff } });
}

/** A wave between two braces */
static juce::Path createSnexIcon()
{
    juce::Path lines, icon;
    lines.startNewSubPath (22.0f, 5.0f);
    lines.quadraticTo (10.0f, 5.0f, 12.0f, 18.0f);
    lines.quadraticTo (14.0f, 30.0f, 4.0f, 30.0f);
    lines.quadraticTo (14.0f, 30.0f, 12.0f, 42.0f);
    lines.quadraticTo (10.0f, 55.0f, 22.0f, 55.0f);

    auto right = lines;
    right.applyTransform (juce::AffineTransform::scale (-1.0f, 1.0f).translated (110.0f, 0.0f));
    lines.addPath (right);

    lines.startNewSubPath (30.0f, 30.0f);
    lines.cubicTo (40.0f, 0.0f, 45.0f, 10.0f, 55.0f, 30.0f);
    lines.cubicTo (65.0f, 50.0f, 70.0f, 60.0f, 80.0f, 30.0f);
    juce::PathStrokeType (6.0f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded).createStrokedPath (icon, lines);
    return icon;
}

juce::Path SnexPathFactory::createPath (const juce::String& name) const
{
    static constexpr Icon icons[] { { "snex", createSnexIcon } };
    return createFrom (icons, name);
}

} // namespace snex::jit
