#pragma once

#include <juce_core/juce_core.h>

namespace orva::script
{

/** Compared by address. The text is the token itself; the three types that begin with "$" stand for many tokens. */
using TokenType = const char*;

namespace TokenTypes
{
    inline constexpr char eof[] = "$eof", literal[] = "$literal", identifier[] = "$identifier";

    // Keywords
    inline constexpr char if_[] = "if", do_[] = "do", in_[] = "in", var_[] = "var", for_[] = "for", new_[] = "new", reg_[] = "reg",
                          else_[] = "else", null_[] = "null", true_[] = "true", case_[] = "case", while_[] = "while",
                          break_[] = "break", false_[] = "false", const_[] = "const", local_[] = "local", return_[] = "return",
                          typeof_[] = "typeof", switch_[] = "switch", inline_[] = "inline", global_[] = "global",
                          extern_[] = "extern", default_[] = "default", include_[] = "include", continue_[] = "continue",
                          function_[] = "function", readLock_[] = "readLock", undefined_[] = "undefined",
                          writeLock_[] = "writeLock", namespace_[] = "namespace", isDefined_[] = "isDefined",
                          loadJITModule_[] = "loadJITModule";

    // Operators and punctuators
    inline constexpr char semicolon[] = ";", dot[] = ".", comma[] = ",", openParen[] = "(", closeParen[] = ")",
                          openBrace[] = "{", closeBrace[] = "}", openBracket[] = "[", closeBracket[] = "]", colon[] = ":",
                          question[] = "?", typeEquals[] = "===", equals[] = "==", assign[] = "=", typeNotEquals[] = "!==",
                          notEquals[] = "!=", logicalNot[] = "!", plusEquals[] = "+=", plusplus[] = "++", plus[] = "+",
                          minusEquals[] = "-=", minusminus[] = "--", minus[] = "-", timesEquals[] = "*=", times[] = "*",
                          divideEquals[] = "/=", divide[] = "/", moduloEquals[] = "%=", modulo[] = "%", xorEquals[] = "^=",
                          bitwiseXor[] = "^", andEquals[] = "&=", logicalAnd[] = "&&", bitwiseAnd[] = "&", orEquals[] = "|=",
                          logicalOr[] = "||", bitwiseOr[] = "|", leftShiftEquals[] = "<<=", lessThanOrEqual[] = "<=",
                          leftShift[] = "<<", lessThan[] = "<", rightShiftUnsigned[] = ">>>", rightShiftEquals[] = ">>=",
                          rightShift[] = ">>", greaterThanOrEqual[] = ">=", greaterThan[] = ">", hash[] = "#";

    inline constexpr TokenType keywords[] =
    {
        if_, do_, in_, var_, for_, new_, reg_, else_, null_, true_, case_, while_, break_, false_, const_, local_, return_,
        typeof_, switch_, inline_, global_, extern_, default_, include_, continue_, function_, readLock_, undefined_,
        writeLock_, namespace_, isDefined_, loadJITModule_
    };

    /** In the order in which they are tried: a longer one stands before those that it begins with. */
    inline constexpr TokenType operators[] =
    {
        semicolon, dot, comma, openParen, closeParen, openBrace, closeBrace, openBracket, closeBracket, colon, question,
        typeEquals, equals, assign, typeNotEquals, notEquals, logicalNot, plusEquals, plusplus, plus, minusEquals, minusminus,
        minus, timesEquals, times, divideEquals, divide, moduloEquals, modulo, xorEquals, bitwiseXor, andEquals, logicalAnd,
        bitwiseAnd, orEquals, logicalOr, bitwiseOr, leftShiftEquals, lessThanOrEqual, leftShift, lessThan, rightShiftUnsigned,
        rightShiftEquals, rightShift, greaterThanOrEqual, greaterThan, hash
    };
}

/** As error messages write it: literal, identifier, or the token in single quotes. */
inline juce::String getTokenName (TokenType type)
{
    return type[0] == '$' ? juce::String (type + 1) : "'" + juce::String (type) + "'";
}

} // namespace orva::script
