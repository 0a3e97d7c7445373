#include "scripting/graphics/ScriptedLookAndFeel.h"

#include "core/controller/MainController.h"
#include "core/threads/LockHelpers.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingObjects
{

/** What a function has drawn the last time; the component keeps it among its properties, under the function's name. */
struct LastDrawing : public juce::ReferenceCountedObject
{
    std::vector<DrawActions::ActionBase::Ptr> actions;
};

ScriptedLookAndFeel::ScriptedLookAndFeel (ProcessorWithScriptingContent* p)
    : ConstScriptingObject (p, p->asProcessor(), 0), owner (p->asProcessor()), controller (p->getController()), graphics (new GraphicsObject (p, nullptr))
{
    font.set (juce::Font (14.0f));
    addFunction ("registerFunction", api<&ScriptedLookAndFeel::registerFunction>);
    addFunction ("setGlobalFont", api<&ScriptedLookAndFeel::setGlobalFont>);
}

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
void ScriptedLookAndFeel::registerFunction (const juce::String& name, const juce::var& function)
{
    auto holder = std::make_shared<WeakCallbackHolder> (getScriptProcessor(), function, 2);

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
}

void ScriptedLookAndFeel::setGlobalFont (const juce::String& name, double size)
{
    font.set (controller->getFontFromString (name, (float) size));
}

ScriptedLookAndFeel::Function ScriptedLookAndFeel::findFunction (const juce::Identifier& name) const
{
    const auto list = functions.get();

    for (const auto& [id, function] : *list)
        if (id == name && function->isCallable())
            return function;

    return nullptr;
}

static constexpr auto longestWait = 0.01;      // for a busy script

juce::var ScriptedLookAndFeel::callFunction (const juce::Identifier& name, const juce::var& object)
{
    const auto function = findFunction (name);
    juce::var result;

    if (function != nullptr)
        if (const LockHelpers::TryLock lock (*controller, LockHelpers::Type::ScriptLock, longestWait); lock.isLocked())
            WeakCallbackHolder (*function).callNow ({ &object, 1 }, &result);

    return result;
}

bool ScriptedLookAndFeel::callDrawFunction (juce::Graphics& g, const juce::Identifier& name, const juce::var& drawObject, juce::Component* component)
{
    const auto function = findFunction (name);

    if (function == nullptr)
        return false;

    juce::ReferenceCountedObjectPtr<LastDrawing> drawing;

    if (const LockHelpers::TryLock lock (*controller, LockHelpers::Type::ScriptLock, longestWait); lock.isLocked())
    {
        const juce::var arguments[] { graphics.get(), drawObject };
        WeakCallbackHolder (*function).callNow (arguments);

        drawing = new LastDrawing();
        drawing->actions = graphics->getHandler().takeRecorded();

        if (component != nullptr)
            component->getProperties().set (name, drawing.get());
    }
    else if (component != nullptr)
    {
        drawing = dynamic_cast<LastDrawing*> (component->getProperties()[name].getObject());
        component->repaint();
    }

    if (drawing == nullptr)
        return false;

    for (const auto& action : drawing->actions)
        action->draw (g);

    return true;
}

} // namespace orva::ScriptingObjects
