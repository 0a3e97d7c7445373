#pragma once

#include "ui/documentation/MarkdownPreview.h"
#include "ui/documentation/TopbarPaths.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace orva
{

/** Hangs below the search field: how often the text stands on the present page, and the items of the documentation that have it. */
class MarkdownPreview::SearchResults : public juce::Component,
                                       private juce::Timer
{
public:
    /** Searches at once. */
    SearchResults (MarkdownPreview&, const juce::String& text);
    ~SearchResults() override;

    /** Searches when no other text comes for a moment. */
    void searchSoon (const juce::String& text);

    /** Goes to a place on the page: 1 the next one, -1 that before. */
    void showNextMatch (int direction);

    /** Marks the next or previous card. */
    void selectNextItem (int direction);
    void openSelectedItem();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    class ItemComponent;

    void timerCallback() override;
    void search();
    void searchPage();
    void searchDatabase();
    void updateLabel();
    int getMatchRowHeight() const       { return matches.isEmpty() ? 0 : 32; }

    MarkdownPreview& preview;
    juce::String searchString;
    juce::RectangleList<float> matches;     // on the page
    int currentMatch = -1, currentItem = -1;

    MarkdownDatabaseHolder::Database database;      // its items are shown
    juce::Viewport viewport;
    juce::Component content;
    juce::OwnedArray<ItemComponent> items;

    const TopbarPaths paths;
    OrvaShapeButton nextButton { "Forward", nullptr, paths }, prevButton { "Back", nullptr, paths };
    juce::Label label;
    juce::DropShadower shadow { juce::DropShadow (juce::Colours::black.withAlpha ((juce::uint8) 0x7f), 10, {}) };
};

} // namespace orva
