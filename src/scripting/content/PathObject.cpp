#include "scripting/content/PathObject.h"

#include "base/variables/SharedArray.h"
#include "scripting/graphics/ApiHelpers.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

using ApiHelpers::getNumber;

PathObject::PathObject (ProcessorWithScriptingContent* owner)
    : ConstScriptingObject (owner, owner != nullptr ? owner->asProcessor() : nullptr, 0)
{
    addFunction ("loadFromData", api<&PathObject::loadFromData>);
    addFunction ("closeSubPath", api<&PathObject::closeSubPath>);
    addFunction ("clear", api<&PathObject::clear>);
    addFunction ("startNewSubPath", api<&PathObject::startNewSubPath>);
    addFunction ("lineTo", api<&PathObject::lineTo>);
    addFunction ("quadraticTo", api<&PathObject::quadraticTo>);
    addFunction ("addArc", api<&PathObject::addArc>);
    addFunction ("getBounds", api<&PathObject::getBounds>);
}

void PathObject::loadFromData (const juce::var& data)
{
    if (! data.isArray())
        return reportObjectError ([] { return "The data of a path is an array of numbers"; });

    juce::MemoryOutputStream bytes;

    for (auto& element : SharedArray (data).copy())
        bytes.writeByte (static_cast<char> (toInt (element)));

    path.clear();
    path.loadPathFromData (bytes.getData(), bytes.getDataSize());

    if (! path.getBounds().isFinite())
        path.clear();
}

void PathObject::startNewSubPath (const juce::var& x, const juce::var& y)
{
    path.startNewSubPath (getNumber (x), getNumber (y));
}

void PathObject::lineTo (const juce::var& x, const juce::var& y)
{
    path.lineTo (getNumber (x), getNumber (y));
}

void PathObject::quadraticTo (const juce::var& controlX, const juce::var& controlY, const juce::var& x, const juce::var& y)
{
    path.quadraticTo (getNumber (controlX), getNumber (controlY), getNumber (x), getNumber (y));
}

void PathObject::addArc (const juce::var& area, const juce::var& fromAngle, const juce::var& toAngle)
{
    // The arc is drawn in small steps, which would never reach a very large angle.
    const auto getAngle = [] (const juce::var& angle) { return juce::jlimit (-1000.0f, 1000.0f, getNumber (angle)); };
    const auto ellipse = ApiHelpers::getRectangleFromVar (area);

    path.addArc (ellipse.getX(), ellipse.getY(), ellipse.getWidth(), ellipse.getHeight(), getAngle (fromAngle), getAngle (toAngle), true);
}

juce::var PathObject::getBounds (double scaleFactor) const
{
    const auto bounds = path.getBoundsTransformed (juce::AffineTransform::scale (static_cast<float> (scaleFactor)));
    return juce::Array<juce::var> { bounds.getX(), bounds.getY(), bounds.getWidth(), bounds.getHeight() };
}

} // namespace orva::ScriptingObjects
