#include "base/text/RegexFunctions.h"
#include "scripting/content/Content.h"
#include "scripting/content/PathObject.h"
#include "scripting/graphics/ApiHelpers.h"

namespace orva::ScriptingApi
{

namespace
{
    /** The arguments that a script has passed to a function; void for those that it has left out. */
    class Arguments
    {
    public:
        explicit Arguments (const juce::var::NativeFunctionArgs& a) : args (a) {}

        int size() const noexcept                       { return args.numArguments; }
        juce::var operator[] (int index) const          { return index < args.numArguments ? args.arguments[index] : juce::var(); }
        juce::String getText (int index) const          { return (*this)[index].toString(); }

        juce::Identifier getName() const
        {
            const auto text = getText (0);
            return text.isNotEmpty() ? juce::Identifier (text) : juce::Identifier();
        }

    private:
        const juce::var::NativeFunctionArgs& args;
    };

    juce::var toVar (ScriptComponent* component)        { return static_cast<juce::ReferenceCountedObject*> (component); }
}

struct Content::ScriptFunctions
{
    static constexpr int maxHeight = 800, maxWidth = 1280;

    /** Gives an object value without an object when the name belongs to a control of another type. */
    static juce::var add (Content& content, const juce::Identifier& type, const Arguments& args)
    {
        auto* component = content.addComponent (type, args.getName(), script::toNumber<int> (args[1]), script::toNumber<int> (args[2]));
        return toVar (component != nullptr && component->getObjectName() == type ? component : nullptr);
    }

    static void complainOfMissing (const Content& content, const juce::String& name)
    {
        reportObjectError ([&]
        {
            juce::StringArray names;

            for (const auto* component : content.getComponents())
                names.add (component->getName().toString());

            return "Component with name " + name + " wasn't found" + suggestName (name, names);
        });
    }

    static juce::var getComponent (Content& content, const Arguments& args)
    {
        if (args.size() != 1)
            return {};

        if (const auto component = content.getComponentWithName (args.getText (0)))
            return toVar (component.get());

        complainOfMissing (content, args.getText (0));
        return {};
    }

    static juce::var getAllComponents (Content& content, const Arguments& args)
    {
        if (args.size() != 1)
            return {};

        const RegexFunctions::Wildcard pattern (args.getText (0));
        juce::Array<juce::var> found;

        for (auto* component : content.getComponents())
            if (pattern.matches (component->getName().toString()))
                found.add (toVar (component));

        return found;
    }

    static juce::var setPropertiesFromJSON (Content& content, const Arguments& args)
    {
        const auto name = args.getText (0);
        const auto components = content.getComponents();
        const auto first = components.indexOf (name);

        if (first < 0)
        {
            complainOfMissing (content, name);
            return {};
        }

        auto names = components[first]->getProperties().getNames();
        names.addArray ({ PropertyIds::id.toString(), PropertyIds::type.toString() });
        ApiHelpers::checkKeys (args[1], names, name);

        for (auto i = first; i >= 0; i = components.indexOfNext (name, i))
            components[i]->setPropertiesFromJSON (args[1]);

        return {};
    }

    //==============================================================================
    static juce::var setHeight (Content& content, const Arguments& args)
    {
        if (! content.creationAllowed)
            reportObjectError ([] { return "the height can't be changed after onInit()"; });
        else if (toInt (args[0]) > maxHeight)
            reportObjectError ([] { return "Go easy on the height! (" + juce::String (maxHeight) + "px is enough)"; });
        else
            content.height = toInt (args[0]);

        return {};
    }

    static juce::var setWidth (Content& content, const Arguments& args)
    {
        if (! content.creationAllowed)
            reportObjectError ([] { return "the width can't be changed after onInit()"; });
        else if (toInt (args[0]) > maxWidth)
            reportObjectError ([] { return "Go easy on the width! (" + juce::String (maxWidth) + "px is enough)"; });
        else
            content.width = toInt (args[0]);

        return {};
    }

    static juce::var makeFrontInterface (Content& content, const Arguments& args)
    {
        if (args.size() < 2)
            reportObjectError ([] { return "An interface has a width and a height, such as Content.makeFrontInterface (600, 240)"; });

        content.makeFrontInterface (script::toNumber<int> (args[0]), script::toNumber<int> (args[1]));
        return {};
    }

    static juce::var makeFullScreenInterface (Content& content, const Arguments&)
    {
        content.makeFrontInterface (1024, 768);
        return {};
    }

    //==============================================================================
    static juce::var setName (Content& content, const Arguments& args)
    {
        content.setContentName (args.getText (0));
        return {};
    }

    static juce::var setContentTooltip (Content& content, const Arguments& args)
    {
        content.contentTooltip.set (args.getText (0));
        return {};
    }

    static juce::var setValuePopupData (Content& content, const Arguments& args)
    {
        ApiHelpers::checkKeys (args[0], { "fontName", "fontSize", "borderSize", "borderRadius", "margin", "bgColour", "itemColour", "itemColour2", "textColour" }, "The value popup");

        if (ScriptComplaint::isListening())
            content.getController()->getFontFromString (args[0].getProperty ("fontName", "Default").toString(), 14.0f);

        content.valuePopupData.set (args[0]);
        return {};
    }

    /** Does nothing: panels are always as sharp as the display. */
    static juce::var setUseHighResolutionForPanels (Content&, const Arguments&)
    {
        return {};
    }

    /** There is no toolbar any more. */
    static juce::var setToolbarProperties (Content&, const Arguments&)
    {
        reportObjectError ([] { return "2017..."; });
        return {};
    }

    /** Controls have colours that a script can set; the content shows none. */
    static juce::var setColour (Content&, const Arguments&)
    {
        return {};
    }

    //==============================================================================
    static juce::var storeAllControlsAsPreset (Content& content, const Arguments& args)
    {
        content.storeAllControlsAsPreset (args.getText (0));
        return {};
    }

    static juce::var restoreAllControlsFromPreset (Content& content, const Arguments& args)
    {
        content.restoreAllControlsFromPreset (args.getText (0));
        return {};
    }

    static juce::var clear (Content& content, const Arguments&)
    {
        content.getProperties().clear();
        return {};
    }

    static juce::var createPath (Content& content, const Arguments&)
    {
        return new ScriptingObjects::PathObject (content.getOwner());
    }
};

//==============================================================================
/** `Content.clear()` removes the functions, so every compilation brings them back. */
void Content::registerScriptFunctions()
{
    if (! getProperties().isEmpty())
        return;

    const auto addMethod = [this] (const juce::Identifier& name, auto&& function)
    {
        setMethod (name, [function] (const juce::var::NativeFunctionArgs& args) -> juce::var
        {
            auto* content = dynamic_cast<Content*> (args.thisObject.getObject());
            return content != nullptr ? function (*content, Arguments (args)) : juce::var();
        });
    };

    static const std::pair<const char*, juce::Identifier> types[]
    {
        { "addButton", "ScriptButton" },
        { "addKnob", "ScriptSlider" },
        { "addLabel", "ScriptLabel" },
        { "addComboBox", "ScriptComboBox" },
        { "addTable", "ScriptTable" },
        { "addImage", "ScriptImage" },
        { "addViewport", "ScriptedViewport" },
        { "addPanel", "ScriptPanel" },
        { "addAudioWaveform", "ScriptAudioWaveform" },
        { "addSliderPack", "ScriptSliderPack" },
        { "addFloatingTile", "ScriptFloatingTile" }
    };

    for (auto& [name, componentType] : types)
        addMethod (name, [&type = componentType] (Content& content, const Arguments& args) { return ScriptFunctions::add (content, type, args); });

    using F = ScriptFunctions;

    static constexpr std::pair<const char*, juce::var (*) (Content&, const Arguments&)> functions[]
    {
        { "setContentTooltip", F::setContentTooltip },
        { "setToolbarProperties", F::setToolbarProperties },
        { "setHeight", F::setHeight },
        { "setWidth", F::setWidth },
        { "makeFrontInterface", F::makeFrontInterface },
        { "makeFullScreenInterface", F::makeFullScreenInterface },
        { "setName", F::setName },
        { "getComponent", F::getComponent },
        { "getAllComponents", F::getAllComponents },
        { "setPropertiesFromJSON", F::setPropertiesFromJSON },
        { "setValuePopupData", F::setValuePopupData },
        { "storeAllControlsAsPreset", F::storeAllControlsAsPreset },
        { "restoreAllControlsFromPreset", F::restoreAllControlsFromPreset },
        { "setUseHighResolutionForPanels", F::setUseHighResolutionForPanels },
        { "setColour", F::setColour },
        { "clear", F::clear },
        { "createPath", F::createPath }
    };

    for (auto& [name, function] : functions)
        addMethod (name, function);
}

} // namespace orva::ScriptingApi
