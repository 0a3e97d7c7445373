// JUCE draws whatever an SVG says: dashes without number, elements that use themselves, and files of this machine.

#include "base/checked/CheckedInput.h"
#include "base/pools/SafeDecoding.h"

#include <cmath>
#include <cstring>
#include <unordered_map>

namespace orva
{

namespace
{
using Xml = juce::XmlElement;

constexpr int maxElements = 1 << 15;        // each may look for another one among all
constexpr float maxCoordinate = 1.0e6f;     // curves are cut into as many lines as floats can tell apart
constexpr double maxDashes = 1.0e5;
constexpr float maxPictureSize = 10000.0f;
constexpr double maxWork = 2.0e8;           // a few seconds
constexpr char endsOfId[] = " \t\r\n\v\f;,()'\"{}#";

template <typename Function>
void forEachElement (Xml& xml, const Function& function)
{
    function (xml);

    for (auto* child : xml.getChildIterator())
        forEachElement (*child, function);
}

/** Another file of the same picture, since JUCE reads it itself. Empty when it isn't a part of the drawing. */
juce::String copyPicture (const juce::String& link)
{
    juce::MemoryOutputStream bytes, copy;

    if (! link.startsWith ("data:") || ! juce::Base64::convertFromBase64 (bytes, link.fromFirstOccurrenceOf (",", false, false).removeCharacters ("\t\n\r ")))
        return {};

    juce::MemoryInputStream input (bytes.getData(), bytes.getDataSize(), false);
    const auto picture = SafeDecoding::readImage (input);

    return picture.isValid() && juce::PNGImageFormat().writeImageToStream (picture, copy) ? "data:image/png;base64," + juce::Base64::toBase64 (copy.getData(), copy.getDataSize())
                                                                                          : juce::String();
}

void makeHarmless (Xml& xml)
{
    const auto tag = xml.getTagNameWithoutNamespace();

    // JUCE reads on behind a path that ends amid a horizontal or vertical line. This one ends with a move to nowhere.
    if (xml.hasAttribute ("d"))
        xml.setAttribute ("d", xml.getStringAttribute ("d") + " M");

    // Nothing uses an element that uses others, or whose id doesn't end where a reference does.
    if (tag == "use" || xml.getStringAttribute ("id").containsAnyOf (endsOfId))
        xml.removeAttribute ("id");

    // Groups have no place in a clip. They might be clipped by it themselves.
    if (tag == "clipPath")
        for (auto* child : xml.getChildIterator())
            if (const auto name = child->getTagNameWithoutNamespace(); name == "g" || name == "svg" || name == "a" || name == "switch")
                child->setTagName ("defs");

    if (tag == "image")
    {
        xml.setAttribute ("xlink:href", copyPicture (xml.getStringAttribute ("xlink:href")));

        for (auto* size : { "width", "height" })
            if (const auto value = xml.getStringAttribute (size).getFloatValue(); ! (value >= 1.0f && value <= maxPictureSize))
                xml.removeAttribute (size);
    }
}

//==============================================================================
/** Estimates what JUCE reads, in characters. For each element it goes through the attributes of all that are around it, and it copies the clip, the
    gradient or the path which one of these names: a small file can ask for gigabytes. */
class Workload
{
public:
    explicit Workload (Xml& svg)
    {
        juce::String styles;

        forEachElement (svg, [&] (Xml& element)
        {
            ++numElements;

            if (element.getTagNameWithoutNamespace() == "style")
                styles << element.getAllSubText() << "\n";
        });

        // What is named may name others: a clip has paths, these have gradients, and one gradient has the colours of another.
        for (int level = 0; level < 4; ++level)
        {
            ofStyles = measure (styles);
            total = measure (svg, 0.0);
        }
    }

    double getTotal() const { return total; }

private:
    double measure (const juce::String& value, bool isLink = false) const
    {
        const auto* next = value.toRawUTF8();
        auto sum = static_cast<double> (std::strlen (next));

        while ((next = isLink ? next : strcasestr (next, "url")) != nullptr && (next = std::strchr (next, '#')) != nullptr)
        {
            const auto* first = juce::CharPointer_UTF8 (next + 1).findEndOfWhitespace().getAddress();
            next = first + std::strcspn (first, endsOfId);
            const auto named = ofIds.find (juce::String (juce::CharPointer_UTF8 (first), juce::CharPointer_UTF8 (next)).trimEnd());
            sum += numElements + (named != ofIds.end() ? costOfCopying * named->second : 0.0);      // it is looked for among all
        }

        return sum;
    }

    double measure (const Xml& xml, double around)
    {
        around += ofElement + (xml.hasAttribute ("class") ? ofStyles : 0.0);

        for (int i = 0; i < xml.getNumAttributes(); ++i)
            around += measure (xml.getAttributeValue (i), xml.getAttributeName (i) == "xlink:href");

        auto sum = around;

        for (const auto* child : xml.getChildIterator())
            sum += measure (*child, around);

        if (const auto& id = xml.getStringAttribute ("id"); id.isNotEmpty())
            ofIds[id] = juce::jmax (ofIds[id], sum);

        return sum;
    }

    static constexpr double ofElement = 100.0, costOfCopying = 8.0;     // measured, where reading a character is 1

    std::unordered_map<juce::String, double> ofIds;
    double ofStyles = 0.0, total = 0.0;
    int numElements = 0;
};

//==============================================================================
/** A property stands in an attribute of its name, in the attribute "style", or in a text of styles. Names that only begin with it go, too. */
void removeProperty (Xml& xml, const juce::String& name)
{
    if (xml.isTextElement())
        return xml.setText (xml.getText().replace (name, "-"));

    for (int i = xml.getNumAttributes(); --i >= 0;)
    {
        const auto attribute = xml.getAttributeName (i), value = xml.getAttributeValue (i);

        if (attribute.startsWith (name))
            xml.removeAttribute (attribute);
        else if (value.contains (name))
            xml.setAttribute (attribute, value.replace (name, "-"));
    }
}

//==============================================================================
/** How many dashes the list makes of a line, or of any part that a reader may take for it. */
double countDashes (const juce::String& list, double length)
{
    double sum = 0.0, most = 0.0;
    int number = 0;

    for (const auto& text : juce::StringArray::fromTokens (list, ", \t\r\n", {}))
    {
        const auto value = text.containsChar ('%') ? 0.0 : text.getDoubleValue();
        sum += juce::jmax (0.001, value);       // JUCE's length of a dot

        if (++number > 1 || value > 0.0)
            most = juce::jmax (most, length * number / sum);
    }

    return most;
}

double countDashes (const Xml& xml, double length)
{
    static const juce::String name ("stroke-dasharray");
    double most = countDashes (xml.getStringAttribute (name), length);

    for (auto styles = xml.isTextElement() ? xml.getText() : xml.getStringAttribute ("style"); styles.contains (name);)
    {
        styles = styles.fromFirstOccurrenceOf (name, false, false);
        most = juce::jmax (most, countDashes (styles.fromFirstOccurrenceOf (":", false, false).initialSectionNotContaining (";}"), length));
    }

    return most;
}

/** Of all lines of a drawing, or a negative number when some lie outside of any picture. */
double measureLines (juce::Component& drawing)
{
    double length = 0.0;

    if (auto* shape = dynamic_cast<juce::DrawablePath*> (&drawing))
    {
        const auto bounds = shape->getPath().getBounds();

        for (const auto value : { bounds.getX(), bounds.getY(), bounds.getRight(), bounds.getBottom() })
            if (! (std::abs (value) <= maxCoordinate))
                return -1.0;

        length = shape->getPath().getLength();
    }

    for (auto* child : drawing.getChildren())
    {
        const auto ofChild = measureLines (*child);

        if (ofChild < 0.0)
            return ofChild;

        length += ofChild;
    }

    return length;
}

/** Without strokes JUCE follows no line before it is asked to. */
double measureLines (const Xml& svg)
{
    auto outlines = svg;

    forEachElement (outlines, [] (Xml& element)
    {
        removeProperty (element, "stroke");

        if (element.getTagNameWithoutNamespace() == "clipPath")
            element.setTagName ("g");
    });

    const auto drawing = juce::Drawable::createFromSVG (outlines);
    return drawing != nullptr ? measureLines (*drawing) : -1.0;
}
} // namespace

std::unique_ptr<juce::Drawable> SafeDecoding::readDrawing (const juce::String& svg)
{
    const auto xml = checked::parseXml (svg);
    int numElements = 0;

    if (xml == nullptr)
        return nullptr;

    forEachElement (*xml, [&numElements] (Xml& element)
    {
        ++numElements;
        makeHarmless (element);
    });

    const auto length = numElements <= maxElements && Workload (*xml).getTotal() <= maxWork ? measureLines (*xml) : -1.0;

    if (length < 0.0)
        return nullptr;

    double numDashes = 0.0;
    forEachElement (*xml, [&] (Xml& element) { numDashes = juce::jmax (numDashes, countDashes (element, length)); });

    if (numDashes > maxDashes)
        forEachElement (*xml, [] (Xml& element) { removeProperty (element, "stroke-dasharray"); });

    auto drawing = juce::Drawable::createFromSVG (*xml);
    const auto bounds = drawing != nullptr ? drawing->getDrawableBounds() : juce::Rectangle<float>();
    return bounds.getWidth() <= maxCoordinate && bounds.getHeight() <= maxCoordinate ? std::move (drawing) : nullptr;
}

} // namespace orva
