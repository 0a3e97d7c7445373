/*
 * Turns the drawing calls of a script into recorded steps that are played later. Arguments are
 * converted at the call, and the steps hold finished colours, numbers, fonts, paths and images, so
 * what the script does to its arrays or objects afterwards has no effect on them. Colour, font and
 * transform carry over to later steps, so the order of calls matters. Blurs, noise, masks and the
 * like go to the innermost open layer as post actions, which work on its finished pixels.
 */
#include "scripting/graphics/GraphicsObject.h"

#include "base/debug/ScriptComplaint.h"
#include "core/controller/MainController.h"
#include "scripting/content/PathObject.h"
#include "scripting/graphics/ApiHelpers.h"
#include "scripting/graphics/PostActions.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

using namespace ApiHelpers;

GraphicsObject::GraphicsObject (ProcessorWithScriptingContent* p, const ImageSource* source)
    : ConstScriptingObject (p, p->asProcessor(), 0), images (source)
{
    // Scripts find a method by the name given here, so a new one needs its own line.
    addFunction ("fillAll", api<&GraphicsObject::fillAll>);
    addFunction ("setColour", api<&GraphicsObject::setColour>);
    addFunction ("setOpacity", api<&GraphicsObject::setOpacity>);
    addFunction ("drawRect", api<&GraphicsObject::drawRect>);
    addFunction ("fillRect", api<&GraphicsObject::fillRect>);
    addFunction ("drawRoundedRectangle", api<&GraphicsObject::drawRoundedRectangle>);
    addFunction ("fillRoundedRectangle", api<&GraphicsObject::fillRoundedRectangle>);
    addFunction ("drawLine", api<&GraphicsObject::drawLine>);
    addFunction ("drawHorizontalLine", api<&GraphicsObject::drawHorizontalLine>);
    addFunction ("setFont", api<&GraphicsObject::setFont>);
    addFunction ("drawText", api<&GraphicsObject::drawText>);
    addFunction ("drawAlignedText", api<&GraphicsObject::drawAlignedText>);
    addFunction ("setGradientFill", api<&GraphicsObject::setGradientFill>);
    addFunction ("drawEllipse", api<&GraphicsObject::drawEllipse>);
    addFunction ("fillEllipse", api<&GraphicsObject::fillEllipse>);
    addFunction ("drawImage", api<&GraphicsObject::drawImage>);
    addFunction ("drawDropShadow", api<&GraphicsObject::drawDropShadow>);
    addFunction ("addDropShadowFromAlpha", api<&GraphicsObject::addDropShadowFromAlpha>);
    addFunction ("drawTriangle", api<&GraphicsObject::drawTriangle>);
    addFunction ("fillTriangle", api<&GraphicsObject::fillTriangle>);
    addFunction ("fillPath", api<&GraphicsObject::fillPath>);
    addFunction ("drawPath", api<&GraphicsObject::drawPath>);
    addFunction ("rotate", api<&GraphicsObject::rotate>);
    addFunction ("beginLayer", api<&GraphicsObject::beginLayer>);
    addFunction ("gaussianBlur", api<&GraphicsObject::gaussianBlur>);
    addFunction ("boxBlur", api<&GraphicsObject::boxBlur>);
    addFunction ("desaturate", api<&GraphicsObject::desaturate>);
    addFunction ("addNoise", api<&GraphicsObject::addNoise>);
    addFunction ("applyMask", api<&GraphicsObject::applyMask>);
    addFunction ("endLayer", api<&GraphicsObject::endLayer>);
}

//==============================================================================
void GraphicsObject::fillAll (Var colour)
{
    handler.record ([c = colourFromVar (colour)] (juce::Graphics& g) { g.fillAll (c); });
}

void GraphicsObject::setColour (Var colour)
{
    handler.record ([c = colourFromVar (colour)] (juce::Graphics& g) { g.setColour (c); });
}

void GraphicsObject::setOpacity (double opacity)
{
    // Changes the opacity of the current fill, so it has to follow setColour: a later setColour
    // brings its own alpha.
    handler.record ([o = (float) opacity] (juce::Graphics& g) { g.setOpacity (o); });
}

void GraphicsObject::setFont (const juce::String& fontName, Var size)
{
    // Looked up while recording, so the step needs no controller when it plays.
    const auto font = getScriptProcessor()->getController()->getFontFromString (fontName, getNumber (size));
    handler.record ([font] (juce::Graphics& g) { g.setFont (font); });
}

/** [colour1, x1, y1, colour2, x2, y2] */
void GraphicsObject::setGradientFill (Var data)
{
    if (data.size() != 6)
        return reportObjectError ([] { return "A gradient is [colour1, x1, y1, colour2, x2, y2]"; });

    // The false makes the gradient linear. It stays the fill for later shapes and texts until
    // setColour or another gradient replaces it.
    const juce::ColourGradient gradient (colourFromVar (data[0]), getNumber (data[1]), getNumber (data[2]),
                                         colourFromVar (data[3]), getNumber (data[4]), getNumber (data[5]), false);
    handler.record ([gradient] (juce::Graphics& g) { g.setGradientFill (gradient); });
}

//==============================================================================
void GraphicsObject::drawRect (Var area, Var thickness)
{
    // The frame lies inside the area, whereas the outlines of drawEllipse and drawRoundedRectangle
    // are centred on its edge: there a thickness of 4 reaches 2 beyond it.
    handler.record ([a = getRectangleFromVar (area), t = getNumber (thickness)] (juce::Graphics& g) { g.drawRect (a, t); });
}

void GraphicsObject::fillRect (Var area)
{
    handler.record ([a = getRectangleFromVar (area)] (juce::Graphics& g) { g.fillRect (a); });
}

void GraphicsObject::drawRoundedRectangle (Var area, Var cornerSize, Var thickness)
{
    handler.record ([a = getRectangleFromVar (area), c = getNumber (cornerSize), t = getNumber (thickness)] (juce::Graphics& g)
    {
        g.drawRoundedRectangle (a, c, t);
    });
}

void GraphicsObject::fillRoundedRectangle (Var area, Var cornerSize)
{
    handler.record ([a = getRectangleFromVar (area), c = getNumber (cornerSize)] (juce::Graphics& g) { g.fillRoundedRectangle (a, c); });
}

/** Scripts pass both x first, then both y. */
void GraphicsObject::drawLine (Var x1, Var x2, Var y1, Var y2, Var thickness)
{
    // The call drawLine (0, 100, 10, 10, 2) runs from (0, 10) to (100, 10).
    const juce::Line<float> line (getNumber (x1), getNumber (y1), getNumber (x2), getNumber (y2));
    handler.record ([line, t = getNumber (thickness)] (juce::Graphics& g) { g.drawLine (line, t); });
}

void GraphicsObject::drawHorizontalLine (int y, Var left, Var right)
{
    handler.record ([y, l = getNumber (left), r = getNumber (right)] (juce::Graphics& g) { g.drawHorizontalLine (y, l, r); });
}

void GraphicsObject::drawEllipse (Var area, Var thickness)
{
    handler.record ([a = getRectangleFromVar (area), t = getNumber (thickness)] (juce::Graphics& g) { g.drawEllipse (a, t); });
}

void GraphicsObject::fillEllipse (Var area)
{
    handler.record ([a = getRectangleFromVar (area)] (juce::Graphics& g) { g.fillEllipse (a); });
}

//==============================================================================
/** Stretches it to the whole area; a straight line keeps the length 0 that it has on one axis. */
static void fitPath (juce::Path& path, juce::Rectangle<float> area)
{
    const auto bounds = path.getBounds();
    // A length of 0 can't be stretched, and dividing by it would give no finite scale.
    const auto getScale = [] (float wanted, float present) { return present > 0.0f ? wanted / present : 1.0f; };

    // Moving to the origin comes first because scaling works from there. Bounds of [10, 20, 50,
    // 100] in the area [5, 5, 100, 100] scale by 2 and 1: the point (35, 70) goes to (25, 50),
    // then (50, 50), then (55, 55). The proportions of the path aren't kept.
    path.applyTransform (juce::AffineTransform::translation (-bounds.getX(), -bounds.getY())
                             .scaled (getScale (area.getWidth(), bounds.getWidth()), getScale (area.getHeight(), bounds.getHeight()))
                             .translated (area.getPosition()));
}

/** Points up when it isn't turned, and always fills the area. */
static juce::Path createTriangle (juce::Rectangle<float> area, float angle)
{
    juce::Path path;
    path.addTriangle (0.5f, 0.0f, 1.0f, 1.0f, 0.0f, 1.0f);
    // The angle is in radians, clockwise. Turning about the origin moves the triangle away, but
    // fitPath brings it back: a quarter turn in the area [0, 0, 10, 20] puts the tip at (10, 10)
    // and the base on the left edge.
    path.applyTransform (juce::AffineTransform::rotation (angle));
    fitPath (path, area);
    return path;
}

static const PathObject* findPath (const juce::var& value)
{
    // Null for anything but a path object. The pointer is borrowed from the value, so callers copy
    // the path out at once.
    const auto* path = dynamic_cast<PathObject*> (value.getObject());

    if (path == nullptr)
        ScriptComplaint::add ([] { return "There is no path: Content.createPath() makes one"; });

    return path;
}

/** Empty when there is no path. An area is optional. */
static juce::Path getPathFromVar (const juce::var& pathObject, const juce::var& area)
{
    juce::Path path;

    // A copy, so that fitting it below doesn't change the script's own path.
    if (const auto* object = findPath (pathObject))
        path = object->getPath();

    // An area that isn't an array leaves the path at its own coordinates.
    if (area.isArray() && ! path.isEmpty())
        fitPath (path, getRectangleFromVar (area));

    return path;
}

void GraphicsObject::drawTriangle (Var area, Var angle, Var thickness)
{
    handler.record ([path = createTriangle (getRectangleFromVar (area), getNumber (angle)), t = getNumber (thickness)] (juce::Graphics& g)
    {
        g.strokePath (path, juce::PathStrokeType (t));
    });
}

void GraphicsObject::fillTriangle (Var area, Var angle)
{
    handler.record ([path = createTriangle (getRectangleFromVar (area), getNumber (angle))] (juce::Graphics& g) { g.fillPath (path); });
}

void GraphicsObject::drawPath (Var pathObject, Var area, Var thickness)
{
    // Asks for elements and not for size: a straight line has bounds without width or height, and
    // can still be stroked.
    if (const auto path = getPathFromVar (pathObject, area); ! path.isEmpty())
        handler.record ([path, t = getNumber (thickness)] (juce::Graphics& g) { g.strokePath (path, juce::PathStrokeType (t)); });
}

void GraphicsObject::fillPath (Var pathObject, Var area)
{
    // Bounds without width or height enclose nothing to fill.
    if (const auto path = getPathFromVar (pathObject, area); ! path.getBounds().isEmpty())
        handler.record ([path] (juce::Graphics& g) { g.fillPath (path); });
}

//==============================================================================
void GraphicsObject::drawText (const juce::String& text, Var area)
{
    drawAlignedText (text, area, "centred");
}

void GraphicsObject::drawAlignedText (const juce::String& text, Var area, const juce::String& alignment)
{
    handler.record ([text, a = getRectangleFromVar (area), justification = getJustification (alignment)] (juce::Graphics& g)
    {
        // Text that is too wide for the area ends in an ellipsis, which is the default of
        // juce::Graphics::drawText.
        g.drawText (text, a, justification);
    });
}

//==============================================================================
/** Draws the picture as wide as the area; the offset chooses the frame of a strip. */
void GraphicsObject::drawImage (const juce::String& prettyName, Var areaArray, Var, int yOffset)
{
    if (images == nullptr)
        return;

    const auto image = images->findLoadedImage (prettyName);
    const auto area = getRectangleFromVar (areaArray);

    if (image.isNull())
    {
        reportObjectError ([&] { return "No image is loaded as " + prettyName.quoted(); });
        return drawPlaceholder (areaArray);
    }

    // Keeps the division below from dividing by 0, also when the area couldn't be read.
    if (area.getWidth() == 0.0f)
        return;

    // Image pixels for each unit of the area's width. A strip 200 pixels wide in the area [0, 0,
    // 100, 25] has the scale 2, so 50 of its rows are shown. The offset counts image pixels too:
    // with frames of 50 rows, 50 chooses the second one.
    const auto scale = (float) image.getWidth() / area.getWidth();
    // A juce::Image shares its pixels by reference count, so the step keeps the picture alive even
    // after forgetImages.
    handler.record ([image, target = area.toType<int>(), numRows = (int) (area.getHeight() * scale), yOffset] (juce::Graphics& g)
    {
        g.drawImage (image, target.getX(), target.getY(), target.getWidth(), target.getHeight(), 0, yOffset, image.getWidth(), numRows);
    });
}

/** Draws a box that says "XXX" where an image is missing, so that the maker of the instrument sees it at once. */
void GraphicsObject::drawPlaceholder (Var area)
{
    handler.record ([a = getRectangleFromVar (area)] (juce::Graphics& g)
    {
        // Gives the steps that follow their colour and font back.
        const juce::Graphics::ScopedSaveState colourAndFont (g);
        g.setColour (juce::Colours::grey);
        g.fillRect (a);
        g.setColour (juce::Colours::black);
        g.drawRect (a, 1.0f);
        g.setFont (14.0f);
        g.drawText ("XXX", a, juce::Justification::centred);
    });
}

void GraphicsObject::drawDropShadow (Var area, Var colour, int radius)
{
    // The empty last argument is the offset: the shadow spreads evenly to all sides.
    const juce::DropShadow shadow (colourFromVar (colour), juce::jlimit (0, 1000, radius), {});
    handler.record ([shadow, a = getIntRectangleFromVar (area)] (juce::Graphics& g)
    {
        const juce::Graphics::ScopedSaveState colour (g);
        shadow.drawForRectangle (g, a);
    });
}

void GraphicsObject::rotate (Var angle, Var centre)
{
    // Without a valid centre this is (0, 0), after a complaint. The rotation applies to the steps
    // behind it and adds to earlier ones.
    const auto pivot = getPointFromVar (centre);
    handler.record ([t = juce::AffineTransform::rotation (getNumber (angle), pivot.x, pivot.y)] (juce::Graphics& g) { g.addTransform (t); });
}

//==============================================================================
void GraphicsObject::addDropShadowFromAlpha (Var colour, int radius)
{
    // Needs an open layer, or the handler complains and drops it. A radius of 0 counts as 1.
    handler.addPostAction (PostActions::DropShadow { colourFromVar (colour), juce::jlimit (1, 100, radius) });
}

/** Blurs nothing: existing interfaces are drawn for that. The layer only gets an image of its own. */
void GraphicsObject::gaussianBlur (int)
{
    reportObjectError ([] { return "gaussianBlur blurs nothing, but boxBlur does"; });
    // An empty action is enough, because wantsOwnImage just asks whether the layer has post
    // actions.
    handler.addPostAction ([] (DrawActions::PostActionTarget&, juce::Image&, float) {});
}

void GraphicsObject::boxBlur (int radius)
{
    // Post actions keep the order of the calls, so a blur before addNoise looks different from one
    // after it.
    handler.addPostAction (PostActions::BoxBlur { juce::jlimit (1, 100, radius) });
}

void GraphicsObject::desaturate()
{
    handler.addPostAction (PostActions::Desaturate());
}

void GraphicsObject::addNoise (double amount)
{
    // Limited before it is narrowed to float: 1.5 becomes 1.
    handler.addPostAction (PostActions::Noise { (float) juce::jlimit (0.0, 1.0, amount) });
}

void GraphicsObject::applyMask (Var pathObject, Var area, bool invert)
{
    if (const auto* object = findPath (pathObject))
    {
        auto path = object->getPath();
        // The area isn't optional here, unlike in drawPath: without four elements the mask's path
        // shrinks to a point at (0, 0).
        fitPath (path, getRectangleFromVar (area));
        handler.addPostAction (PostActions::Mask { path, invert });
    }
}

} // namespace orva::ScriptingObjects
