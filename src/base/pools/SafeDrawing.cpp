// JUCE draws whatever an SVG says: dashes without number, elements that use themselves, and files of this machine.

#include "base/checked/CheckedInput.h"
#include "base/pools/SafeDecoding.h"

#include <cmath>
#include <cstring>
#include <map>

namespace orva
{

namespace
{
using Xml = juce::XmlElement;

constexpr int maxElements = 1 << 15;
constexpr int maxRules = 1 << 12;           // of styles
constexpr int maxColours = 1 << 10;         // of one gradient, which sorts them
constexpr int maxTransformation = 1 << 12;  // characters, the rest of which is copied for each step
constexpr int maxStyle = 1 << 14;           // the same for each property
constexpr float maxCoordinate = 1.0e6f;     // curves are cut into as many lines as floats can tell apart
constexpr double maxDashes = 1.0e5;
constexpr float maxPictureSize = 10000.0f;
constexpr double maxWork = 2.0e8;           // a few seconds
constexpr double maxSearches = 2.0e6;       // elements that are passed on the way to those which others name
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

/** JUCE sorts or copies some lists again for each item, so these must be short. */
bool areListsShort (Xml& svg)
{
    int numElements = 0;
    auto areShort = true;

    forEachElement (svg, [&] (Xml& element)
    {
        const auto isGradient = element.getTagNameWithoutNamespace().endsWith ("Gradient");
        areShort = areShort && ++numElements <= maxElements && ! (isGradient && element.getNumChildElements() > maxColours)
                && element.getStringAttribute ("style").length() <= maxStyle
                && element.getStringAttribute ("transform").length() <= maxTransformation && element.getStringAttribute ("gradientTransform").length() <= maxTransformation;
    });

    return areShort;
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
/** The declarations of each class, in the order in which JUCE finds them: the last text comes first. */
std::map<juce::String, juce::String> readStyles (Xml& svg, int& numRules)
{
    // A class without these has them by default, whatever is around the element.
    constexpr auto defaults = ";stroke-width:1;font-size:15;stop-opacity:1;";
    std::map<juce::String, juce::String> styles;

    forEachElement (svg, [&] (Xml& element)
    {
        if (element.getTagNameWithoutNamespace() != "style")
            return;

        const auto text = element.getAllSubText();
        std::string_view rest (text.toRawUTF8(), text.getNumBytesAsUTF8());
        std::map<juce::String, juce::String> found;

        for (; numRules <= maxRules && rest.find ('}') != rest.npos; ++numRules)
        {
            const auto rule = rest.substr (0, rest.find ('}'));
            const auto body = rule.find ('{');
            rest.remove_prefix (rule.size() + 1);

            if (body == rule.npos)
                continue;

            const auto toText = [] (std::string_view t) { return juce::String::fromUTF8 (t.data(), static_cast<int> (t.size())); };

            for (const auto& selector : juce::StringArray::fromTokens (toText (rule.substr (0, body)), ",", {}))
                if (selector.containsChar ('.'))
                    found[selector.fromLastOccurrenceOf (".", false, false).trim().toLowerCase()] << toText (rule.substr (body + 1)) << defaults;
        }

        for (const auto& [name, declarations] : found)
            styles[name] = declarations + styles[name];
    });

    return styles;
}

/** JUCE looks through all styles for each property of each element. An element with a style of its own has no class there. */
bool resolveStyles (Xml& svg)
{
    int numRules = 0;
    const auto styles = readStyles (svg, numRules);

    forEachElement (svg, [&] (Xml& element)
    {
        if (const auto style = styles.find (element.getStringAttribute ("class").toLowerCase()); style != styles.end() && element.getStringAttribute ("style").isEmpty())
            element.setAttribute ("style", style->second);

        element.removeAttribute ("class");

        if (element.getTagNameWithoutNamespace() == "style")
            element.deleteAllChildElements();
    });

    return numRules <= maxRules;
}

/** JUCE asks all parts of a group for their place whenever one of them changes, and looks through the whole drawing for what an element
    names. So there are no large groups afterwards, and gradients and clips come first. */
class Arrangement
{
public:
    static void apply (Xml& svg)
    {
        Arrangement arrangement;
        arrangement.arrange (svg, false);

        if (! arrangement.named.empty())
        {
            auto definitions = std::make_unique<Xml> ("defs");
            prepend (*definitions, arrangement.named);
            svg.prependChildElement (definitions.release());
        }
    }

private:
    using Elements = std::vector<Xml*>;

    static void prepend (Xml& parent, const Elements& children)
    {
        for (auto child = children.rbegin(); child != children.rend(); ++child)
            parent.prependChildElement (*child);
    }

    void arrange (Xml& parent, bool isClipped)
    {
        constexpr size_t largestGroup = 64;
        const auto tag = parent.getTagNameWithoutNamespace();
        Elements children;
        isClipped = isClipped || parent.hasAttribute ("clip-path") || parent.getStringAttribute ("style").contains ("clip-path");

        while (auto* child = parent.getFirstChildElement())
        {
            parent.removeChildElement (child, false);
            const auto childTag = child->getTagNameWithoutNamespace();
            const auto isDefinition = childTag == "linearGradient" || childTag == "radialGradient" || childTag == "clipPath";
            (isDefinition ? named : children).push_back (child);

            if (! isDefinition)
                arrange (*child, isClipped);
        }

        // JUCE would clip the new groups once more.
        while (children.size() > largestGroup && ! isClipped && (tag == "svg" || tag == "g" || tag == "a"))
        {
            Elements groups;

            for (size_t start = 0; start < children.size(); start += largestGroup)
            {
                groups.push_back (new Xml ("g"));
                prepend (*groups.back(), { children.begin() + static_cast<std::ptrdiff_t> (start), children.begin() + static_cast<std::ptrdiff_t> (juce::jmin (children.size(), start + largestGroup)) });
            }

            children.swap (groups);
        }

        prepend (parent, children);
    }

    Elements named;
};

//==============================================================================
/** Estimates what JUCE reads, in characters. For each element it goes through the attributes of all that are around it, and it copies the
    clip, the gradient or the path which one of these names: a small file can ask for gigabytes. */
class Workload
{
public:
    explicit Workload (Xml& svg)
    {
        forEachElement (svg, [this] (Xml& element)
        {
            ++numElements;

            if (const auto& id = element.getStringAttribute ("id"); id.isNotEmpty())
                ofIds.try_emplace (id, Named { .position = numElements });
        });

        // Elements that are named may name others: a clip has paths, these have gradients, and a gradient has the colours of another.
        for (int level = 0; level < 4; ++level)
        {
            numPassed = 0.0;
            total = measure (svg, 0.0);
        }
    }

    bool isBearable() const { return total <= maxWork && numPassed <= maxSearches; }

private:
    struct Named
    {
        int position = 0;
        double work = 0.0;
    };

    double measure (const juce::String& value, bool isLink)
    {
        const auto* next = value.toRawUTF8();
        auto sum = static_cast<double> (std::strlen (next));

        while ((next = isLink ? next : strcasestr (next, "url")) != nullptr && (next = std::strchr (next, '#')) != nullptr)
        {
            const auto* first = juce::CharPointer_UTF8 (next + 1).findEndOfWhitespace().getAddress();
            next = first + std::strcspn (first, endsOfId);
            const auto named = ofIds.find (juce::String (juce::CharPointer_UTF8 (first), juce::CharPointer_UTF8 (next)).trimEnd());
            sum += named != ofIds.end() ? costOfCopying * named->second.work : 0.0;
            numPassed += named != ofIds.end() ? named->second.position : numElements;
        }

        return sum;
    }

    double measure (const Xml& xml, double around)
    {
        around += ofElement;

        for (int i = 0; i < xml.getNumAttributes(); ++i)
            around += measure (xml.getAttributeValue (i), xml.getAttributeName (i) == "xlink:href");

        auto sum = around;

        for (const auto* child : xml.getChildIterator())
            sum += measure (*child, around);

        if (const auto& id = xml.getStringAttribute ("id"); id.isNotEmpty())
            ofIds[id].work = juce::jmax (ofIds[id].work, sum);

        return sum;
    }

    static constexpr double ofElement = 100.0, costOfCopying = 8.0;     // measured, where reading a character is 1

    std::map<juce::String, Named> ofIds;
    double total = 0.0, numPassed = 0.0;
    int numElements = 0;
};

//==============================================================================
/** A property stands in an attribute of its name, or in the attribute "style". Names that only begin with it go, too. */
void removeProperty (Xml& xml, const char* name)
{
    for (int i = xml.getNumAttributes(); --i >= 0;)
    {
        const auto attribute = xml.getAttributeName (i);
        auto value = xml.getAttributeValue (i).toStdString();

        if (attribute.startsWith (name))
        {
            xml.removeAttribute (attribute);
        }
        else if (auto found = value.find (name); found != value.npos)
        {
            for (; found != value.npos; found = value.find (name, found))
                value[found] = '-';

            xml.setAttribute (attribute, juce::String::fromUTF8 (value.data(), static_cast<int> (value.size())));
        }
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

    for (auto styles = xml.getStringAttribute ("style"); styles.contains (name);)
    {
        styles = styles.fromFirstOccurrenceOf (name, false, false);
        most = juce::jmax (most, countDashes (styles.fromFirstOccurrenceOf (":", false, false).initialSectionNotContaining (";}"), length));
    }

    return most;
}

/** The length of all lines of a drawing, or a negative number when some lie outside of any picture. */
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

/** Measures the drawing without its strokes and fills: JUCE would follow each line and look for gradients before anybody knows how long they
    are. */
double measureLines (const Xml& svg)
{
    auto outlines = svg;

    forEachElement (outlines, [] (Xml& element)
    {
        removeProperty (element, "stroke");
        removeProperty (element, "fill");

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

    if (xml == nullptr || ! resolveStyles (*xml) || ! areListsShort (*xml))
        return nullptr;

    forEachElement (*xml, makeHarmless);
    Arrangement::apply (*xml);
    const auto length = Workload (*xml).isBearable() ? measureLines (*xml) : -1.0;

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
