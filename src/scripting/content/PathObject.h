#pragma once

#include <juce_graphics/juce_graphics.h>
#include "scripting/ScriptingNames.h"
#include "scripting/engine/api/ConstScriptingObject.h"

namespace orva::ScriptingObjects
{

/** A shape that a script builds and panels draw. What draws it copies the path, so the script may go on changing it. */
class PathObject : public ConstScriptingObject
{
public:
    explicit PathObject (ProcessorWithScriptingContent*);

    juce::Identifier getObjectName() const override     { return "Path"; }
    juce::String getDebugValue() const override         { return path.getBounds().toString(); }
    bool objectExists() const override                  { return true; }

    const juce::Path& getPath() const noexcept          { return path; }
    void setPath (const juce::Path& newPath)            { path = newPath; }

    //==============================================================================
    /** Takes the bytes of a stored path, one array element each. */
    void loadFromData (const juce::var& data);
    void closeSubPath()                                 { path.closeSubPath(); }
    void clear()                                        { path.clear(); }

    // Arguments that are no numbers count as 0
    void startNewSubPath (const juce::var& x, const juce::var& y);
    void lineTo (const juce::var& x, const juce::var& y);
    void quadraticTo (const juce::var& controlX, const juce::var& controlY, const juce::var& x, const juce::var& y);

    /** A part of the ellipse in an area [x, y, width, height], in radians from the top, clockwise. */
    void addArc (const juce::var& area, const juce::var& fromAngle, const juce::var& toAngle);

    /** [x, y, width, height] */
    juce::var getBounds (double scaleFactor) const;

private:
    juce::Path path;
};

} // namespace orva::ScriptingObjects
