#include "base/icons/ChainBarPathFactory.h"

#include <doctest/doctest.h>

using namespace orva;

TEST_CASE ("names of icons and pages become ids")
{
    const std::pair<const char*, const char*> cases[] {
        { "Low Pass", "low-pass" },
        { "delete", "delete" },
        { "http://Some Where/(x)", "http://Some Where/(x)" },
        { "Folder\\Page.md/", "folder/page" },
        { "01 Getting started", "getting-started" },
        { "Guide/02 Setup", "guide/setup" },
        { "A/01 B/01 C", "a/b/c" },
        { "A/01 B/02 C", "a/b/02-c" },
        { "12 3", "" },
        { "What [is]: this?", "what-is-this" },
        { "#\xc3\x9c" "ben: (I)", "#\xc3\xbc" "ben-i" },
    };

    for (auto& [name, id] : cases)
        CHECK (PathFactory::normaliseUrlToId (juce::String::fromUTF8 (name)) == juce::String::fromUTF8 (id));
}

TEST_CASE ("the chain bar has a symbol for each of its ids")
{
    const ChainBarPathFactory factory;
    CHECK (factory.createPath ("unknown").isEmpty());
    CHECK (factory.createPath ("http://envelope").isEmpty());
    CHECK_FALSE (factory.createPath ("Voice Start Modulator").isEmpty());

    CHECK (factory.getKnownIds().size() == 13);
    CHECK (factory.getKnownIds()[12] == "envelope");

    for (auto& id : factory.getKnownIds())
    {
        const auto bounds = factory.createPath (id).getBounds();
        CAPTURE (id.toStdString());
        CHECK (juce::Rectangle<float> (100.0f, 100.0f).expanded (0.5f).contains (bounds));
        CHECK (bounds.getWidth() > 50.0f);
    }
}
