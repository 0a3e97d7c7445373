#include "scripting/graphics/ScriptedLookAndFeel.h"

#include "core/controller/MainController.h"
#include "core/threads/JavascriptThreadPool.h"
#include "core/threads/LockHelpers.h"
#include "scripting/content/Content.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

using Drawing = std::vector<DrawActions::ActionBase::Ptr>;

/** The last drawings of the functions, for a component or for all that is drawn without one. */
struct ScriptedLookAndFeel::Drawings : public juce::ReferenceCountedObject
{
    /** A component keeps its own ones among its properties. */
    static Drawings& of (juce::Component& component)
    {
        static const juce::Identifier id ("scriptDrawings");
        auto& properties = component.getProperties();

        if (! properties.contains (id))
            properties.set (id, new Drawings());

        return *static_cast<Drawings*> (properties[id].getObject());
    }

    /** The points of a curve and the rows of a list are drawn by one function. */
    static juce::String getKey (const juce::Identifier& function, const juce::var& drawObject, bool withText)
    {
        auto key = function.toString();

        for (const auto* place : { "area", "tablePoint" })
            if (const auto area = drawObject[place]; area.isArray())
                for (const auto& number : *area.getArray())
                    key << ' ' << (int) number;

        return withText ? key + drawObject["text"].toString() : key;
    }

    void set (const juce::String& key, Drawing drawing)
    {
        constexpr size_t largestSize = 500;

        if (last.size() >= largestSize)
            last.clear();

        last[key] = std::move (drawing);
    }

    std::map<juce::String, Drawing> last;
};

static constexpr float defaultFontHeight = 14.0f;

ScriptedLookAndFeel::ScriptedLookAndFeel (ProcessorWithScriptingContent* p)
    : ConstScriptingObject (p, p->asProcessor(), 0), owner (p->asProcessor()), controller (p->getController()), graphics (new GraphicsObject (p, nullptr)),
      drawings (new Drawings())
{
    font.set (juce::Font (defaultFontHeight));
    addFunction ("registerFunction", api<&ScriptedLookAndFeel::registerFunction>);
    addFunction ("setGlobalFont", api<&ScriptedLookAndFeel::setGlobalFont>);
}

ScriptedLookAndFeel::~ScriptedLookAndFeel() = default;

ScriptedLookAndFeel::Ptr ScriptedLookAndFeel::getCurrent (MainController& controller)
{
    return dynamic_cast<ScriptedLookAndFeel*> (controller.getCurrentScriptLookAndFeel().get());
}

ScriptedLookAndFeel::Ptr ScriptedLookAndFeel::getOrCreate (ProcessorWithScriptingContent* script)
{
    auto& controller = *script->getController();
    auto current = getCurrent (controller);

    if (current == nullptr || current->owner == nullptr)
    {
        current = new ScriptedLookAndFeel (script);
        controller.setCurrentScriptLookAndFeel (current.get());
    }

    return current;
}

//==============================================================================
const juce::StringArray& ScriptedLookAndFeel::getFunctionNames()
{
    static const juce::StringArray names { "drawRotarySlider", "drawLinearSlider", "drawToggleButton", "drawComboBox", "drawPopupMenuBackground", "drawPopupMenuItem",
                                           "drawScrollbar", "drawDialogButton", "drawAlertWindow", "drawAlertWindowIcon", "getAlertWindowMarkdownStyleData", "drawNumberTag",
                                           "drawPresetBrowserBackground", "drawPresetBrowserColumnBackground", "drawPresetBrowserTag", "drawPresetBrowserDialog",
                                           "drawPresetBrowserListItem", "drawPresetBrowserSearchBar", "drawTablePath", "drawTablePoint", "drawTableRuler" };
    return names;
}

void ScriptedLookAndFeel::registerFunction (const juce::String& name, const juce::var& function)
{
    if (owner == nullptr)       // another script still has the look of a module that was removed
        return;

    auto holder = std::make_shared<WeakCallbackHolder> (getScriptProcessor(), function, 2);

    if (! getFunctionNames().contains (name))
        reportObjectError ([&] { return "Nothing is drawn by " + name.quoted() + suggestName (name, getFunctionNames()); });

    if (name.isEmpty() || ! holder->isCallable())
        return;

    holder->holdStrongReference();
    holder->setThisObject (this);

    auto list = *functions.get();
    const juce::Identifier id (name);
    const auto existing = std::find_if (list.begin(), list.end(), [&] (auto& entry) { return entry.first == id; });

    if (existing != list.end())
        existing->second = std::move (holder);
    else
        list.emplace_back (id, std::move (holder));

    functions.set (std::move (list));
    repaintOpenWindows();
}

void ScriptedLookAndFeel::setGlobalFont (const juce::String& name, double size)
{
    const auto newFont = controller->getFontFromString (name, (float) size);
    const auto looksDifferent = newFont != getFont();
    font.set (newFont);

    if (looksDifferent)         // a function that draws may call this each time
        repaintOpenWindows();
}

void ScriptedLookAndFeel::repaintOpenWindows() const
{
    if (owner != nullptr && getScriptProcessor()->getScriptingContent()->isInitialised())       // else they are drawn when the interface is there
        controller->repaintWindows();
}

ScriptedLookAndFeel::Function ScriptedLookAndFeel::findFunction (const juce::Identifier& name) const
{
    const auto list = functions.get();

    for (const auto& [id, function] : *list)
        if (id == name && function->isCallable())
            return function;

    return nullptr;
}

juce::var ScriptedLookAndFeel::callFunction (const juce::Identifier& name, const juce::var& object)
{
    const auto function = findFunction (name);

    if (function == nullptr)
        return {};

    const auto longestWait = controller->getJavascriptThreadPool().getPainting().getLongestWait();

    if (const LockHelpers::TryLock lock (*controller, LockHelpers::Type::ScriptLock, longestWait); lock.isLocked())
    {
        juce::var result;
        WeakCallbackHolder (*function).callNow ({ &object, 1 }, &result);
        answers.set (name, result);
    }

    return answers[name];
}

bool ScriptedLookAndFeel::callDrawFunction (juce::Graphics& g, const juce::Identifier& name, const juce::var& drawObject, juce::Component* component)
{
    const auto function = findFunction (name);

    if (function == nullptr)
        return false;

    auto& lastDrawings = component != nullptr ? Drawings::of (*component) : *drawings;
    const auto key = Drawings::getKey (name, drawObject, component == nullptr);
    auto& painting = controller->getJavascriptThreadPool().getPainting();

    if (const LockHelpers::TryLock lock (*controller, LockHelpers::Type::ScriptLock, painting.getLongestWait()); lock.isLocked())
    {
        const juce::var arguments[] { graphics.get(), drawObject };
        WeakCallbackHolder (*function).callNow (arguments);
        lastDrawings.set (key, graphics->getHandler().takeRecorded());
    }
    else
    {
        painting.repaintLater (component);
    }

    const auto drawing = lastDrawings.last.find (key);

    if (drawing == lastDrawings.last.end())
        return false;

    for (const auto& action : drawing->second)
        action->draw (g);

    return true;
}

} // namespace orva::ScriptingObjects
