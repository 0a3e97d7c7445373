#include "scripting/engine/parse/PreParser.h"
#include "scripting/engine/parse/BlockCheck.h"
#include "scripting/engine/parse/ExpressionTreeBuilder.h"
#include "scripting/engine/parse/IncludeFile.h"

namespace orva::script
{

using namespace TokenTypes;

void ExpressionTreeBuilder::preprocessNamespaces()
{
    std::vector<IncludeRecord> included;
    PreParser (location.source->text, location.source->fileName, root, included).run();
}

//==============================================================================
PreParser::PreParser (const juce::String& code, const juce::String& externalFile, RootObject& r, std::vector<IncludeRecord>& included)
    : TokenIterator (code, externalFile), root (r), specialData (r.specialData), currentNamespace (&specialData), includedFiles (included)
{
}

void PreParser::run()
{
    checkBlocks (*location.source);

    while (currentType != eof)
    {
        if (matchIf (namespace_))       enterNamespace();
        else if (matchIf (extern_))     skipExternal();
        else if (matchIf (include_))    enterInclude();
        else if (matchIf (const_))      enterConstant();
        else if (matchIf (inline_))     enterInlineFunction();
        else if (matchIf (reg_))        enterRegister();
        else
        {
            if (currentType == openBrace)
                ++braceLevel;

            if (currentType == closeBrace && braceLevel-- == 1)
                currentNamespace = &specialData;

            skip();
        }
    }

    if (currentNamespace != &specialData)
        throwError ("Parsing error (open namespace)");
}

juce::Identifier PreParser::getName() const
{
    return currentType == identifier ? juce::Identifier (currentValue.toString()) : juce::Identifier();
}

void PreParser::enterNamespace()
{
    if (currentNamespace != &specialData)
        throwError ("Nesting of namespaces is not allowed");

    const auto name = getName();

    if (name.isNull())
        match (identifier);

    if (specialData.findNamespace (name) != nullptr)
        throwError ("Duplicate namespace " + name);

    currentNamespace = &specialData.addNamespace (name, getLocation());
}

void PreParser::enterInclude()
{
    match (openParen);

    const IncludeFile file (currentValue.toString());

    if (file.isIn (includedFiles))
        return;

    includedFiles.push_back ({ file.file, file.name, {} });

    if (const auto text = file.loadText (*root.environment); text.has_value())
        PreParser (*text, file.name, root, includedFiles).run();
}

void PreParser::enterConstant()
{
    matchIf (var_);
    const auto name = getName();

    if (currentNamespace == &specialData && braceLevel != 0)
        throwError ("const var declaration must be on global level");

    if (name.isNull())
        throwError ("Expected identifier for const var declaration");

    if (currentNamespace->constants.find (name) != nullptr)
        throwError ("Duplicate const var declaration.");

    currentNamespace->constants.add (name, "undeclared");
    currentNamespace->constantLocations.add (getLocation());
}

void PreParser::enterRegister()
{
    if (const auto name = getName(); name.isValid() && currentNamespace->registers.getRegisterIndex (name) < 0)
    {
        currentNamespace->registers.setRegister (name, juce::var::undefined());
        currentNamespace->registerLocations.add (getLocation());
    }
}

void PreParser::enterInlineFunction()
{
    const auto definition = getLocation();
    match (function_);
    const auto name = getName();
    match (identifier);
    match (openParen);

    std::vector<juce::Identifier> parameters;

    while (currentType != closeParen)
    {
        parameters.push_back (getName());
        match (identifier);

        if (currentType != closeParen)
            match (comma);
    }

    skip();
    currentNamespace->addInlineFunction (new InlineFunction::Object (name, parameters, root, definition));
    matchIf (semicolon);
}

/** Up to the "}" that ends the block. */
void PreParser::skipExternal()
{
    for (int level = braceLevel; currentType != eof && ! (currentType == closeBrace && level == 1); skip())
        level += currentType == openBrace ? 1 : currentType == closeBrace ? -1 : 0;
}

} // namespace orva::script
