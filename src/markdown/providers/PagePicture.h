#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A picture that a page shows. It is decoded once; what is seen of it is as sharp as the screen. */
class PagePicture
{
public:
    /** None */
    PagePicture() = default;

    /** Is never shown larger than it is. */
    static PagePicture fromImage (juce::Image);

    /** Takes all the width that it gets. */
    static PagePicture fromDrawing (std::shared_ptr<const juce::Drawable>);

    /** A square */
    static PagePicture fromIcon (const juce::Path&, juce::Colour);

    /** A grey box, in place of one that nobody has */
    static PagePicture createMissing();

    bool isValid() const noexcept       { return draw != nullptr; }

    /** Gives it its size.
        @param sizeText     the end of its link: "50%" of the width, "300px" and "300" are pixels, and an empty text is the whole width */
    void layOut (float pageWidth, const juce::String& sizeText = {});

    /** 0 before the layout */
    int getWidth() const noexcept       { return width; }
    int getHeight() const noexcept      { return height; }

    void drawAt (juce::Graphics&, juce::Point<int>) const;

    /** The picture for a screen with that many pixels in each direction for a pixel of the page */
    juce::Image createImage (float scale = 1.0f) const;

    /** "50%" gives -0.5. */
    static double parseSize (const juce::String&);

private:
    using Size = juce::Point<float>;

    std::function<Size (float width)> getSize;
    std::function<void (juce::Graphics&, juce::Rectangle<float>)> draw;
    juce::Image image;                  // if it is one
    int width = 0, height = 0;

    mutable juce::Image shown;          // for the present size and screen
    mutable float shownScale = 0.0f;
};

} // namespace orva
