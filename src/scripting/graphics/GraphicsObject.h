#pragma once

#include "scripting/engine/api/ConstScriptingObject.h"
#include "scripting/graphics/DrawActions.h"

namespace orva::ScriptingObjects
{

/** The object with which a paint routine draws:

        panel.setPaintRoutine (function (g)
        {
            g.setColour (0xFF202020);
            g.fillRoundedRectangle ([0, 0, this.getWidth(), this.getHeight()], 5);
        });

    It draws nothing itself but records every call; see DrawActions. Areas are arrays [x, y, width, height]. Arguments that make no
    sense draw nothing, or nothing visible: there are no errors. */
class GraphicsObject : public ConstScriptingObject
{
public:
    /** Where `drawImage` finds pictures. */
    struct ImageSource
    {
        virtual ~ImageSource() = default;
        virtual juce::Image findLoadedImage (const juce::String& prettyName) const = 0;
    };

    /** Without a source `drawImage` does nothing. */
    GraphicsObject (ProcessorWithScriptingContent*, const ImageSource*);

    juce::Identifier getObjectName() const override     { return "Graphics"; }
    bool objectExists() const override                  { return true; }

    /** The source is about to go: a script may keep this object for longer. */
    void forgetImages() noexcept                        { images = nullptr; }

    DrawActions::Handler& getHandler() noexcept         { return handler; }

private:
    using Var = const juce::var&;

    void fillAll (Var colour);
    void setColour (Var colour);
    void setOpacity (double opacity);
    void setFont (const juce::String& fontName, Var size);
    void setGradientFill (Var data);

    void drawRect (Var area, Var thickness);
    void fillRect (Var area);
    void drawRoundedRectangle (Var area, Var cornerSize, Var thickness);
    void fillRoundedRectangle (Var area, Var cornerSize);
    void drawLine (Var x1, Var x2, Var y1, Var y2, Var thickness);
    void drawHorizontalLine (int y, Var left, Var right);
    void drawEllipse (Var area, Var thickness);
    void fillEllipse (Var area);
    void drawTriangle (Var area, Var angle, Var thickness);
    void fillTriangle (Var area, Var angle);
    void drawPath (Var path, Var area, Var thickness);
    void fillPath (Var path, Var area);

    void drawText (const juce::String& text, Var area);
    void drawAlignedText (const juce::String& text, Var area, const juce::String& alignment);

    void drawImage (const juce::String& prettyName, Var area, Var xOffset, int yOffset);
    void drawPlaceholder (Var area);
    void drawDropShadow (Var area, Var colour, int radius);
    void addDropShadowFromAlpha (Var colour, int radius);

    void rotate (Var angle, Var centre);

    void beginLayer (bool drawOnParent)                 { handler.beginLayer (drawOnParent); }
    void endLayer()                                     { handler.endLayer(); }
    void gaussianBlur (int radius);
    void boxBlur (int radius);
    void desaturate();
    void addNoise (double amount);
    void applyMask (Var path, Var area, bool invert);

    const ImageSource* images;
    DrawActions::Handler handler;
};

} // namespace orva::ScriptingObjects
