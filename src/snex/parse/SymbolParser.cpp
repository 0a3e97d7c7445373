/*
 * Reads names and types for a parser by running ahead of it on a token position of its own. The
 * parent moves on only through advanceToPositionOf(), so it keeps its place when a type isn't
 * matched or a name can't be resolved. TypeParser in turn acts as the parent of the SymbolParsers
 * that it makes, which then move it and not the parser outside. A type travels in
 * `currentTypeInfo`: matchType() leaves it in the parent and parseNewSymbol() takes it from there,
 * so the type must be matched before the name is read.
 */
#include "snex/parse/SymbolParser.h"

#include "snex/parse/UnknownNames.h"
#include "snex/types/DynType.h"
#include "snex/types/SpanType.h"
#include "snex/types/WrapType.h"

namespace snex::jit
{

NamespacedIdentifier SymbolParser::parseNamespacedIdentifier()
{
    auto name = readName();
    parent.advanceToPositionOf (*this);
    return name;
}

NamespacedIdentifier SymbolParser::readName()
{
    const auto first = parseIdentifier();

    // In a namespace "a", the single name "gain" becomes a::gain. With "::" behind the first part,
    // the current namespace plays no role.
    if (currentType != Token::doubleColon)
        return handler.getCurrentId().getChildId (first);

    NamespacedIdentifier name (first);

    while (matchIf (Token::doubleColon))
        name.push (parseIdentifier());

    return name;
}

SymbolRecord SymbolParser::parseNewSymbol (SymbolKind kind)
{
    const auto type = parent.currentTypeInfo;
    const SymbolRecord symbol (parseNamespacedIdentifier(), type);

    // None gives the caller a record without registering anything. The check for auto below holds
    // for it all the same, and only an alias gets past that.
    if (kind != SymbolKind::None)
        handler.addSymbol (symbol.id, type, kind);

    if (kind != SymbolKind::TypeAlias && type.isDynamic())
        throwError ("Can't use auto here: write the type of " + symbol.id.id + ", such as float");

    return symbol;
}

SymbolRecord SymbolParser::lookUpSymbol (bool mustHaveType)
{
    auto name = readName();

    if (const auto result = handler.resolve (name, false); result.failed())
    {
        // A hint about a C++ name tells more than the handler's error, so it goes first. The
        // parent still stands before the name at this point.
        const auto message = getMessageForCppName (name);
        throwError (message.isNotEmpty() ? message : result.getErrorMessage());
    }

    parent.advanceToPositionOf (*this);
    // Structs and aliases aren't among these kinds. A caller that passes false for mustHaveType
    // has to look at `resolved` itself.
    SymbolRecord symbol (name, handler.findSymbol (name, { SymbolKind::Variable, SymbolKind::Constant, SymbolKind::Function }));

    if (mustHaveType && ! symbol.resolved)
        throwError ("Can't resolve symbol type");

    return symbol;
}

//==============================================================================
bool TypeParser::matchType()
{
    if (! readType())
        return false;

    parent.currentTypeInfo = currentTypeInfo;
    parent.advanceToPositionOf (*this);
    return true;
}

bool TypeParser::readType()
{
    // An element type comes back here through parseBuiltInTemplate(), so there is one guard for
    // each level: span<span<float, 4>, 8> has two below the outermost call's own type.
    const Nesting nesting (*this);
    const auto isConst = matchIf (Token::constKeyword);

    const auto start = location.location;

    if (! readNamedType())
    {
        // In "inline float", readNamedType() fails but has moved behind "inline", so the text from
        // the start to the end of that token is the skipped word. It is noted only once a scalar
        // type has followed, since otherwise there is no type at all.
        const auto word = location.location != start ? juce::String (start, juce::CharPointer_UTF8 (getEndOfPreviousToken())) : juce::String();

        if (! readScalarType())
            return false;

        if (word.isNotEmpty())
            skippedWords.add (word);
    }

    // A block is a reference by itself.
    const auto isRef = matchIf (Token::bitwiseAnd) && currentTypeInfo.typeId != Types::Block;
    // The ampersand is consumed before the type is tested, so "block&" is read to its end and gets
    // no reference flag.
    currentTypeInfo = currentTypeInfo.withFlags (isConst, isRef);
    return true;
}

bool TypeParser::readScalarType()
{
    switch (currentType)
    {
        case Token::floatType:      currentTypeInfo = Types::Float;     break;
        case Token::intType:        currentTypeInfo = Types::Integer;   break;
        case Token::doubleType:     currentTypeInfo = Types::Double;    break;
        case Token::blockType:      currentTypeInfo = Types::Block;     break;
        case Token::voidType:       currentTypeInfo = Types::Void;      break;
        case Token::autoType:       currentTypeInfo = Types::Dynamic;   break;
        default:                    return false;
    }

    skip();
    return true;
}

/** Structs, aliases and templates. What is no type leaves this parser behind its name: stored programs have words such as "inline" there. */
bool TypeParser::readNamedType()
{
    // These three are keywords with a grammar of their own, so they are handled before any lookup
    // by name. The keyword is copied because skip() replaces `currentType`.
    if (currentType == Token::span || currentType == Token::dyn || currentType == Token::wrap)
    {
        const auto keyword = currentType;
        skip();
        currentTypeInfo = TypeDescriptor (parseBuiltInTemplate (keyword), false, true);
        return true;
    }

    if (currentType != Token::identifier)
        return false;

    auto name = SymbolParser (*this, handler).parseNamespacedIdentifier();

    if (const auto result = handler.resolve (name, true); result.failed())
        throwError (result.getErrorMessage());

    if (auto type = handler.findSymbol (name, { SymbolKind::Struct, SymbolKind::TypeAlias }); type.isDefinite())
    {
        currentTypeInfo = std::move (type);
        return true;
    }

    // A template counts only when "<" follows its name. In all other cases the name can still be
    // that of a complex type, and null then means that it is no type.
    auto type = currentType == Token::lessThan ? handler.getVariadicTemplate (name) : nullptr;
    auto complexType = type != nullptr ? readVariadicType (std::move (type)) : handler.getComplexType (name);

    if (complexType == nullptr)
        return false;

    currentTypeInfo = TypeDescriptor (std::move (complexType), false, true);
    return true;
}

ComplexType::Ptr TypeParser::readVariadicType (VariadicSubType::Ptr description)
{
    juce::ReferenceCountedArray<ComplexType> types;
    match (Token::lessThan);

    while (currentType == Token::identifier)
    {
        const Nesting nesting (*this);

        if (! readNamedType() || ! currentTypeInfo.isComplex())
            throwError ("Can't use non-complex types as variadic argument");

        // Taken at once, because the next argument overwrites `currentTypeInfo`.
        types.add (currentTypeInfo.complexType);
        matchIf (Token::comma);
    }

    // Two lists that end together, as in a<b<c>>, give one ">>" token. The inner list takes its
    // half here and leaves the other to the outer one.
    if (currentType == Token::rightShift)
        splitRightShift();
    else
        match (Token::greaterThan);

    return handler.registerComplexType (new VariadicTypeBase (std::move (description), std::move (types)));
}

ComplexType::Ptr TypeParser::parseBuiltInTemplate (Token keyword)
{
    ComplexType::Ptr type;
    match (Token::lessThan);

    if (keyword == Token::wrap)
    {
        // A negative size becomes 0 here, while a span with less than 1 is an error.
        type = new WrapType (juce::jmax (0, readSize()));
        type->finaliseAlignment();
    }
    else
    {
        const auto isSpan = keyword == Token::span;

        if (! readType())
            throwError (isSpan ? "Expected type for span element" : "Expected type");

        const auto element = currentTypeInfo;

        if (! element.isDefinite())
            throwError ("Can't use " + element.toString() + " as element");

        if (isSpan)
        {
            match (Token::comma);
            // Noted before readSize() moves past the name, as the message below has a hint for
            // names only.
            const auto hasName = currentType == Token::identifier;
            const auto size = readSize();

            if (size < 1)
                throwError ("Span size must be at least 1" + juce::String (hasName ? ", and a constant: write static const int" : ""));

            type = new SpanType (element, size);

            // Only spans of simple elements are finalised at this point. Members of structs get
            // their places in a pass of their own, Pass::completeTypes.
            if (! element.isComplex())
                type->finaliseAlignment();
        }
        else
        {
            type = new DynType (element);
        }
    }

    match (Token::greaterThan);
    // The handler's pointer is the result, and not the object made above, so that callers use the
    // type as it is registered.
    return handler.registerComplexType (type);
}

int TypeParser::readSize()
{
    const auto size = currentType == Token::identifier
        ? handler.getConstantOfSymbol (SymbolParser (*this, handler).lookUpSymbol (true).id).toInt()
        : parseLiteral().toInt();

    // The limit itself is allowed: 1048576 passes and 1048577 throws. The lower end is left to the
    // caller.
    if (size > 1 << 20)
        throwError ("Span size can't exceed 1M");

    return size;
}

} // namespace snex::jit
