#pragma once

#include <juce_data_structures/juce_data_structures.h>
#include <string>

namespace orva
{

/** The text of an instrument's preset.xml. Changes the lines of one module and leaves all others, with their comments and
    their layout, as its maker wrote them. */
class PresetXml
{
public:
    explicit PresetXml (const juce::String& fileContent) : text (fileContent.toStdString()) {}

    /** These fail when there isn't exactly one module of that id. */
    juce::Result setScript (const juce::String& moduleId, const juce::String& script)     { return setAttribute (moduleId, "Script", script); }
    juce::Result setAttribute (const juce::String& moduleId, const juce::String& name, const juce::String& value);

    /** Takes from a module's tree what is drawn below the nodes of its graphs. */
    juce::Result setData (const juce::String& moduleId, const juce::ValueTree& module);

    /** Takes the "Networks" tree of the module. An invalid one removes the element. */
    juce::Result setNetworks (const juce::String& moduleId, const juce::ValueTree& networks);

    juce::String toString() const       { return juce::String::fromUTF8 (text.data(), static_cast<int> (text.size())); }

private:
    /** The places of an element: "<" of its first tag, behind the ">" of that, and behind the ">" of the last one. */
    struct Element
    {
        size_t start = 0, content = 0, end = 0;
        bool isEmptyTag = false;
    };

    struct Tag;
    bool readTag (size_t& position, Tag&) const;
    juce::Result findModule (const juce::String& id, Element& module, Element& networks) const;
    std::string getIndentation (size_t position) const;

    std::string text;
};

} // namespace orva
