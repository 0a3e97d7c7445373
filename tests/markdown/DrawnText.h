#pragma once

#include "markdown/elements/Element.h"
#include "markdown/renderer/MarkdownRenderer.h"

namespace orva::test
{

/** The text that a reader of a page sees: its characters in their order, without blanks. */
class DrawnText
{
public:
    DrawnText (MarkdownRenderer& page, float width)
    {
        auto y = 0.0f;

        for (auto* element : page.getElements())
        {
            const auto height = element->getHeightForWidth (width);
            const auto top = y + (float) element->getTopMargin();
            Recorder recorder ({ 0, 0, (int) width, (int) (top + height) + 1000 });
            juce::Graphics g (recorder);

            if (auto* component = element->createComponent ((int) width))
            {
                g.setOrigin (0, (int) top);
                component->paintEntireComponent (g, true);
            }
            else
            {
                element->draw (g, { 0.0f, top, width, height });
            }

            // Its lines stand in its own part of the page.
            if (! recorder.lines.isEmpty() && (recorder.lines.getStart() < y || recorder.lines.getEnd() > top + height + 1.0f))
                problems << "the text from " << recorder.lines.getStart() << " to " << recorder.lines.getEnd() << " belongs between " << y << " and " << top + height << ": "
                         << recorder.text.substring (0, 60) << "\n";

            text << recorder.text;
            y = top + height;
        }
    }

    juce::String text, problems;

private:
    /** Takes the characters within its clip. The glyphs of our typefaces have their numbers. */
    struct Recorder : public juce::LowLevelGraphicsContext
    {
        struct State
        {
            juce::Point<int> origin;
            juce::Rectangle<int> clip;      // from the top left of the page
            juce::Font font;
        };

        explicit Recorder (juce::Rectangle<int> area)       { states.push_back ({ {}, area, {} }); }

        void drawGlyph (int glyph, const juce::AffineTransform& t) override
        {
            const auto position = juce::Point<float> (t.getTranslationX(), t.getTranslationY()) + now().origin.toFloat();

            if (glyph <= ' ' || ! now().clip.toFloat().contains (position.translated (1.0f, -1.0f)))
                return;

            text << juce::String::charToString ((juce::juce_wchar) glyph);
            lines = lines.isEmpty() ? juce::Range<float> (position.y, position.y + 0.1f) : lines.getUnionWith (position.y);
        }

        State& now()                                                                { return states.back(); }
        bool isVectorDevice() const override                                        { return false; }
        void setOrigin (juce::Point<int> o) override                                { now().origin += o; }
        void addTransform (const juce::AffineTransform& t) override                 { now().origin += juce::Point<float> (t.getTranslationX(), t.getTranslationY()).toInt(); }
        float getPhysicalPixelScaleFactor() override                                { return 1.0f; }
        bool clipToRectangle (const juce::Rectangle<int>& r) override               { now().clip = now().clip.getIntersection (r + now().origin); return ! now().clip.isEmpty(); }
        bool clipToRectangleList (const juce::RectangleList<int>& r) override       { return clipToRectangle (r.getBounds()); }
        void excludeClipRectangle (const juce::Rectangle<int>&) override            {}
        void clipToPath (const juce::Path&, const juce::AffineTransform&) override  {}
        void clipToImageAlpha (const juce::Image&, const juce::AffineTransform&) override   {}
        bool clipRegionIntersects (const juce::Rectangle<int>& r) override          { return now().clip.intersects (r + now().origin); }
        juce::Rectangle<int> getClipBounds() const override                         { return states.back().clip - states.back().origin; }
        bool isClipEmpty() const override                                           { return states.back().clip.isEmpty(); }
        void saveState() override                                                   { states.push_back (State (now())); }
        void restoreState() override                                                { states.pop_back(); }
        void beginTransparencyLayer (float) override                                { saveState(); }
        void endTransparencyLayer() override                                        { restoreState(); }
        void setFill (const juce::FillType&) override                               {}
        void setOpacity (float) override                                            {}
        void setInterpolationQuality (juce::Graphics::ResamplingQuality) override   {}
        void fillRect (const juce::Rectangle<int>&, bool) override                  {}
        void fillRect (const juce::Rectangle<float>&) override                      {}
        void fillRectList (const juce::RectangleList<float>&) override              {}
        void fillPath (const juce::Path&, const juce::AffineTransform&) override    {}
        void drawImage (const juce::Image&, const juce::AffineTransform&) override  {}
        void drawLine (const juce::Line<float>&) override                           {}
        void setFont (const juce::Font& font) override                              { now().font = font; }
        const juce::Font& getFont() override                                        { return now().font; }

        std::vector<State> states;
        juce::String text;
        juce::Range<float> lines;       // that text stands on
    };
};

} // namespace orva::test
