#include "snex/library/SnexObjectDatabase.h"

#include "snex/library/ContainerChain.h"
#include "snex/library/EventWrapper.h"
#include "snex/library/NativeStruct.h"
#include "snex/library/Ramp.h"
#include "snex/runtime/Compiler.h"
#include "snex/text/TokenIterator.h"

namespace snex
{

static void registerThose (jit::Compiler& compiler, const std::function<bool (const char* name, bool isNeeded)>& isWanted)
{
    auto& handler = compiler.getNamespaceHandler();
    const jit::NamespaceHandler::ScopedNamespace root (handler, jit::NamespacedIdentifier());
    const auto hasChain = isWanted ("container", false) && handler.variadicTemplates.isEmpty();

    if (isWanted ("sfloat", false))
        handler.registerComplexType (sfloat::createComplexType ("sfloat"));

    if (isWanted ("sdouble", false))
        handler.registerComplexType (sdouble::createComplexType ("sdouble"));

    if (isWanted ("PrepareSpecs", hasChain))
    {
        jit::NativeStruct specs ("PrepareSpecs");
        specs.addMember<double> ("sampleRate", offsetof (PrepareSpecs, sampleRate));
        specs.addMember<int> ("blockSize", offsetof (PrepareSpecs, blockSize));
        specs.addMember<int> ("numChannels", offsetof (PrepareSpecs, numChannels));
        handler.registerComplexType (specs.get());
    }

    if (isWanted ("OrvaEvent", false))
        handler.registerComplexType (EventWrapper::createComplexType ("OrvaEvent"));

    if (hasChain)
        handler.variadicTemplates.add (jit::createContainerChain (handler));
}

/** Whether a name stands behind a type or a word that defines it: "struct OrvaEvent", "float sfloat". */
static bool isDefinedBy (const juce::String& program, const juce::String& name)
{
    using jit::Token;

    // Mistakes in the text are told by the compiler.
    try
    {
        jit::ParserHelpers::TokenIterator token { jit::CodeLocation (program) };
        auto previous = Token::eof;

        while (token.currentType != Token::eof)
        {
            const auto current = token.currentType;
            const auto isName = current == Token::identifier && juce::String (token.location.location).startsWith (name);

            if (! isName || token.parseIdentifier().toString() != name)
            {
                if (! isName)
                    token.skip();

                previous = current;
                continue;
            }

            const auto isBehindType = (previous >= Token::floatType && previous <= Token::autoType) || previous == Token::blockType
                                      || previous == Token::identifier || previous == Token::bitwiseAnd || previous == Token::greaterThan;

            if (previous == Token::structKeyword || previous == Token::usingKeyword || previous == Token::namespaceKeyword
                || (isBehindType && token.currentType != Token::identifier && token.currentType != Token::bitwiseAnd))
                return true;

            previous = current;
        }
    }
    catch (const jit::CodeLocation::Error&) {}

    return false;
}

void SnexObjectDatabase::registerObjectsFor (jit::Compiler& compiler, const juce::String& program)
{
    registerThose (compiler, [&] (const char* name, bool isNeeded) { return (isNeeded || program.contains (name)) && ! isDefinedBy (program, name); });
}

void SnexObjectDatabase::registerObjects (jit::Compiler& compiler)
{
    registerThose (compiler, [] (auto*, bool) { return true; });
}

} // namespace snex
