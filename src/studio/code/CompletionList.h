#pragma once

#include "base/debug/ApiProviderBase.h"

namespace orva
{

/** The suggestions of completion for a name: the rows of the holder's provider, and the methods, members and constants of its objects. Where a control is asked
    for a property, as in `knob.set ("te`, these are its properties. */
class CompletionList
{
public:
    struct RowInfo
    {
        juce::AttributedString description;
        juce::String codeToInsert, name, dataType, value, category, className;
        int type = 0;

        // The badge, as the provider gave it
        juce::Colour colour;
        char letter = 'U';
    };

    /** Collects everything for a name anew. After a dot these are the parts of one object. `control` is whose property is named, if one is. */
    void rebuild (ApiProviderBase::Holder*, const juce::String& token, const juce::String& control = {});

    /** The object whose parts complete a name, with its dot; empty without one. */
    static juce::String getObjectPart (const juce::String& token)       { return token.substring (0, token.lastIndexOfChar ('.') + 1); }

    /** Leaves only the rows whose name contains the token, in either case and without its quotes. */
    void refilter (const juce::String& token);

    const juce::String& getToken() const noexcept       { return currentToken; }
    int getNumRows() const noexcept                     { return static_cast<int> (visibleRows.size()); }

    /** Null outside. */
    const RowInfo* getRow (int index) const noexcept;

private:
    void addProperties (ApiProviderBase&, const juce::String& control);
    void addObjects (ApiProviderBase&, const juce::ValueTree& apiTree);
    void addApiClassRows (ApiProviderBase&, DebugableObjectBase&, const juce::String& prefix, const juce::ValueTree& apiTree);
    void addMembers (ApiProviderBase&, DebugableObjectBase&, const juce::String& prefix);
    void add (ApiProviderBase&, RowInfo);

    juce::String currentToken;
    std::vector<RowInfo> allRows;
    std::vector<size_t> visibleRows;
};

} // namespace orva
