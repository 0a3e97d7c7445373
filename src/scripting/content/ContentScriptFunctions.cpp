#include "base/debug/ScriptComplaint.h"
#include "base/text/RegexFunctions.h"
#include "core/controller/MainController.h"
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

    void complainOfMissing (const Content& content, const juce::String& name)
    {
        ScriptComplaint::add ([&]
        {
            juce::StringArray names;

            for (const auto* component : content.getComponents())
                names.add (component->getName().toString());

            return "Component with name " + name + " wasn't found" + suggestName (name, names);
        });
    }

    /** Whether a new width or height counts. */
    bool canResize (bool isInitialising, const juce::var& pixels, int largest, const char* name)
    {
        if (! isInitialising)
            ScriptComplaint::add ([=] { return "the " + juce::String (name) + " can't be changed after onInit()"; });
        else if (toInt (pixels) > largest)
            ScriptComplaint::add ([=] { return "Go easy on the " + juce::String (name) + "! (" + juce::String (largest) + "px is enough)"; });

        return isInitialising && toInt (pixels) <= largest;
    }
}

/** `Content.clear()` removes the functions, so every compilation brings them back. */
void Content::registerScriptFunctions()
{
    if (! getProperties().isEmpty())
        return;

    // A function (Content&, const Arguments&), with a result or without
    const auto add = [this] (const juce::Identifier& name, auto&& function)
    {
        setMethod (name, [function] (const juce::var::NativeFunctionArgs& args) -> juce::var
        {
            auto* content = dynamic_cast<Content*> (args.thisObject.getObject());

            if (content == nullptr)
                return {};

            if constexpr (std::is_void_v<decltype (function (*content, Arguments (args)))>)
                function (*content, Arguments (args));
            else
                return function (*content, Arguments (args));

            return {};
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

    // They give an object value without an object when the name belongs to a control of another type.
    for (const auto& [name, componentType] : types)
        add (name, [&type = componentType] (Content& content, const Arguments& args)
        {
            auto* component = content.addComponent (type, args.getName(), script::toNumber<int> (args[1]), script::toNumber<int> (args[2]));
            return toVar (component != nullptr && component->getObjectName() == type ? component : nullptr);
        });

    //==============================================================================
    add ("getComponent", [] (Content& content, const Arguments& args) -> juce::var
    {
        if (args.size() != 1)
            return {};

        if (const auto component = content.getComponentWithName (args.getText (0)))
            return toVar (component.get());

        complainOfMissing (content, args.getText (0));
        return {};
    });

    add ("getAllComponents", [] (Content& content, const Arguments& args) -> juce::var
    {
        if (args.size() != 1)
            return {};

        const RegexFunctions::Wildcard pattern (args.getText (0));
        juce::Array<juce::var> found;

        for (auto* component : content.getComponents())
            if (pattern.matches (component->getName().toString()))
                found.add (toVar (component));

        return found;
    });

    add ("setPropertiesFromJSON", [] (Content& content, const Arguments& args)
    {
        const auto name = args.getText (0);
        const auto components = content.getComponents();
        const auto first = components.indexOf (name);

        if (first < 0)
            return complainOfMissing (content, name);

        auto names = components[first]->getProperties().getNames();
        names.addArray ({ PropertyIds::id.toString(), PropertyIds::type.toString() });
        ApiHelpers::checkKeys (args[1], names, name);

        for (auto i = first; i >= 0; i = components.indexOfNext (name, i))
            components[i]->setPropertiesFromJSON (args[1]);
    });

    //==============================================================================
    add ("setHeight", [] (Content& content, const Arguments& args)
    {
        if (canResize (content.creationAllowed, args[0], 800, "height"))
            content.height = toInt (args[0]);
    });

    add ("setWidth", [] (Content& content, const Arguments& args)
    {
        if (canResize (content.creationAllowed, args[0], 1280, "width"))
            content.width = toInt (args[0]);
    });

    add ("makeFrontInterface", [] (Content& content, const Arguments& args)
    {
        if (args.size() < 2)
            reportObjectError ([] { return "An interface has a width and a height, such as Content.makeFrontInterface (600, 240)"; });

        content.makeFrontInterface (script::toNumber<int> (args[0]), script::toNumber<int> (args[1]));
    });

    add ("setValuePopupData", [] (Content& content, const Arguments& args)
    {
        ApiHelpers::checkKeys (args[0], { "fontName", "fontSize", "borderSize", "borderRadius", "margin", "bgColour", "itemColour", "itemColour2", "textColour" }, "The value popup");

        if (ScriptComplaint::isListening())
            content.getController()->getFontFromString (args[0].getProperty ("fontName", "Default").toString(), 14.0f);

        content.valuePopupData.set (args[0]);
    });

    add ("makeFullScreenInterface", [] (Content& content, const Arguments&)             { content.makeFrontInterface (1024, 768); });
    add ("setName", [] (Content& content, const Arguments& args)                        { content.setContentName (args.getText (0)); });
    add ("setContentTooltip", [] (Content& content, const Arguments& args)              { content.contentTooltip.set (args.getText (0)); });
    add ("storeAllControlsAsPreset", [] (Content& content, const Arguments& args)       { content.storeAllControlsAsPreset (args.getText (0)); });
    add ("restoreAllControlsFromPreset", [] (Content& content, const Arguments& args)   { content.restoreAllControlsFromPreset (args.getText (0)); });
    add ("clear", [] (Content& content, const Arguments&)                               { content.getProperties().clear(); });
    add ("createPath", [] (Content& content, const Arguments&) -> juce::var             { return new ScriptingObjects::PathObject (content.getOwner()); });

    // Panels are always as sharp as the display, the content shows no colour, and there is no toolbar any more.
    add ("setUseHighResolutionForPanels", [] (Content&, const Arguments&) {});
    add ("setColour", [] (Content&, const Arguments&) {});
    add ("setToolbarProperties", [] (Content&, const Arguments&)                        { reportObjectError ([] { return "2017..."; }); });
}

} // namespace orva::ScriptingApi
