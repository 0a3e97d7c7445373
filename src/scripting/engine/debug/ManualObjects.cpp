#include "scripting/engine/debug/ManualObjects.h"
#include "base/debug/SettableDebugInfo.h"
#include "base/text/EmbeddedFonts.h"

namespace orva
{

namespace
{
    struct EventProperty { const char* name; const char* type; const char* description; };

    constexpr EventProperty eventProperties[] =
    {
        { "mouseDownX",     "int",      "The x - position of the mouse click" },
        { "mouseDownY",     "int",      "the y - position of the mouse click" },
        { "x",              "int",      "the current mouse x - position" },
        { "y",              "int",      "the current mouse y - position" },
        { "clicked",        "bool",     "true if the mouse is currently clicked" },
        { "doubleClick",    "bool",     "true if the mouse is currently double clicked" },
        { "rightClick",     "bool",     "true if the mouse is currently right clicked" },
        { "mouseUp",        "bool",     "true if the mouse was released" },
        { "drag",           "bool",     "true if the mouse is currently dragged" },
        { "dragX",          "int",      "the drag x - delta from the start" },
        { "dragY",          "int",      "the drag y - delta from the start" },
        { "insideDrag",     "bool",     "true if the mouse is being dragged inside the component" },
        { "hover",          "bool",     "true if the mouse is hovering the component" },
        { "result",         "int",      "the result of the popup menue" },
        { "itemText",       "String",   "the chosen line of the popup menu, as it stands in the list" },
        { "shiftDown",      "bool",     "true if the shift modifier is pressed" },
        { "cmdDown",        "bool",     "true if the cmd modifier is pressed" },
        { "altDown",        "bool",     "true if the alt modifier is pressed" },
        { "ctrlDown",       "bool",     "true if the ctrl modifier is pressed" }
    };
}

void ManualEventObject::getAllConstantNames (juce::Array<juce::Identifier>& names) const
{
    for (auto& property : eventProperties)
        names.add (property.name);
}

std::unique_ptr<DebugInformationBase> ManualEventObject::getDebugInformationForProperty (const juce::Identifier& id)
{
    for (auto& property : eventProperties)
    {
        if (id.toString() == property.name)
        {
            auto row = std::make_unique<SettableDebugInfo>();
            row->type = 2;
            row->typeValue = property.type;
            row->name = row->codeToInsert = juce::String ("event.") + property.name;
            row->category = "Event Callback property";
            row->description.append (juce::String ("\n") + property.description, EmbeddedFonts::getBoldFont (14.0f));
            return row;
        }
    }

    return {};
}

} // namespace orva
