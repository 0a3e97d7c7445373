#include "ui/lookandfeel/ScriptedMessageLook.h"
#include "core/controller/MainController.h"
#include "scripting/engine/api/CallbackArgument.h"
#include "scripting/graphics/ApiHelpers.h"
#include "scripting/graphics/ScriptedLookAndFeel.h"

namespace orva
{

using ScriptingObjects::ScriptedLookAndFeel;

static juce::var createScriptObject (const juce::NamedValueSet& members)
{
    juce::DynamicObject::Ptr object (new CallbackArgument());

    for (const auto& member : members)
        object->setProperty (member.name, member.value);

    return object.get();
}

MarkdownStyleData ScriptedMessageLook::getMessageTextStyle()
{
    auto style = LookAndFeelMethods::getMessageTextStyle();
    const auto script = ScriptedLookAndFeel::getCurrent (controller);

    if (script == nullptr)
        return style;

    const auto toVar = [] (juce::Colour colour) { return juce::var ((juce::int64) colour.getARGB()); };
    const auto answer = script->callFunction ("getAlertWindowMarkdownStyleData", createScriptObject ({
        { "textColour", toVar (style.textColour) },
        { "codeColour", toVar (style.codeColour) },
        { "linkColour", toVar (style.linkColour) },
        { "headlineColour", toVar (style.headlineColour) },
        { "headlineFont", style.boldFont.getTypefaceName() },
        { "font", style.font.getTypefaceName() },
        { "fontSize", style.fontSize } }));

    if (answer.getDynamicObject() == nullptr)
        return style;

    const auto getFont = [&] (const char* id, const juce::Font& present)
    {
        const auto name = answer.getProperty (id, "Default").toString();
        return name == present.getTypefaceName() ? present : controller.getFontFromString (name, style.boldFont.getHeight());
    };

    style.textColour = ApiHelpers::colourFromVar (answer["textColour"]);
    style.linkColour = ApiHelpers::colourFromVar (answer["linkColour"]);
    style.codeColour = ApiHelpers::colourFromVar (answer["codeColour"]);
    style.headlineColour = ApiHelpers::colourFromVar (answer["headlineColour"]);
    style.boldFont = getFont ("headlineFont", style.boldFont);
    style.font = getFont ("font", style.font);
    style.fontSize = juce::jlimit (1.0f, 200.0f, ApiHelpers::getNumber (answer["fontSize"]));
    return style;
}

juce::Image ScriptedMessageLook::createIconImage (MessageWithIcon::Icon icon)
{
    const auto usual = LookAndFeelMethods::createIconImage (icon);
    const auto script = ScriptedLookAndFeel::getCurrent (controller);

    if (script == nullptr || usual.isNull())
        return usual;

    static constexpr const char* names[] { "Info", "Warning", "Question", "Error", "" };
    const auto object = createScriptObject ({ { "type", names[(int) icon] },
                                              { "area", juce::Array<juce::var> { 0, 0, usual.getWidth(), usual.getHeight() } } });

    juce::Image drawn (juce::Image::ARGB, usual.getWidth(), usual.getHeight(), true);
    juce::Graphics g (drawn);

    if (! script->callDrawFunction (g, "drawAlertWindowIcon", object))
        return usual;

    return (int) object["type"] == -1 ? juce::Image() : drawn;
}

} // namespace orva
