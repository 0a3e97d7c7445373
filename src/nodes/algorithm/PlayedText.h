#pragma once

#include <optional>
#include "nodes/network/PropertyIds.h"

namespace orva { class MainController; }

namespace scriptnode
{

/** A text in a graph's tree that is compiled to be played.

    While it is wrong, the last right one plays on. That one then stands beside it in the tree, so that a graph sounds after it was
    loaded as it did when it was saved. */
class PlayedText
{
public:
    /** Call it when the text has changed. `play` compiles a text and lets it play, or says what is wrong with it.
        @returns what is wrong with the present text, or nothing */
    juce::String update (juce::ValueTree, const juce::Identifier& id, const std::function<juce::String (const juce::String&)>& play);

    /** Tells who makes an instrument what may be meant otherwise in a text that plays. Nobody else hears of it, and it is no error. */
    static void warn (orva::MainController&, const juce::ValueTree&, const juce::StringArray& warnings);

    /** The text that plays: the present one if it is right. */
    static juce::String get (const juce::ValueTree&, const juce::Identifier& id);

private:
    std::optional<juce::String> text;       // none until one is right
};

} // namespace scriptnode
