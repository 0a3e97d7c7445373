#include "scripting/content/components/ScriptPanel.h"

#include "base/interface/MouseCallbackLevels.h"
#include "base/variables/SharedProperties.h"
#include "core/controller/MainController.h"
#include "core/threads/JavascriptThreadPool.h"
#include "scripting/content/Content.h"
#include "scripting/content/PathObject.h"
#include "scripting/content/components/PropertyChoices.h"
#include "scripting/graphics/ApiHelpers.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva::ScriptingApi
{

using TaskKind = JavascriptThreadPool::Task::Kind;

ScriptPanel::ScriptPanel (Content& c, const juce::Identifier& id, int x, int y)
    : ScriptComponent (c, id, 1),
      graphics (new ScriptingObjects::GraphicsObject (c.getOwner(), this)),
      data (new juce::DynamicObject())
{
    addProperties ({ { "borderSize", 2.0 },
                     { "borderRadius", 6.0 },
                     { "opaque", false },
                     { "allowDragging", false },
                     { "allowCallbacks", mouseCallbackLevelNames[0] },
                     { "popupMenuItems", "" },
                     { "popupOnRightClick", true },
                     { "popupMenuAlign", false },
                     { "selectedPopupIndex", -1 },
                     { "stepSize", 0.0 },
                     { "enableMidiLearn", false },
                     { "holdIsRightClick", true },
                     { "isPopupPanel", false } });

    constexpr juce::int64 border = 0x23ffffff, ground = 0x30000000;

    setDefaultBounds (x, y, 100, 50);
    setDefaults ({ { "saveInPreset", false }, { "isPluginParameter", false },
                   { "textColour", border }, { "itemColour", ground }, { "itemColour2", ground } });
    ScriptPanel::deactivateDefaultProperties();

    addConstant ("data", data);
    registerPanelFunctions();
}

ScriptPanel::~ScriptPanel()
{
    graphics->forgetImages();
    timer->setInterval (-1);
    timer->function.clear();

    if (! juce::MessageManager::existsAndIsLockedByCurrentThread())
        juce::MessageManager::callAsync ([lastOwner = std::move (timer)] {});
}

void ScriptPanel::registerPanelFunctions()
{
    addFunction ("repaint", api<&ScriptPanel::repaint>);
    addFunction ("repaintImmediately", api<&ScriptPanel::repaint>);
    addFunction ("setPaintRoutine", api<&ScriptPanel::setPaintRoutine>);
    addFunction ("setImage", api<&ScriptPanel::setImage>);
    addFunction ("setMouseCallback", api<&ScriptPanel::setMouseCallback>);
    addFunction ("setLoadingCallback", api<&ScriptPanel::setLoadingCallback>);
    addFunction ("setTimerCallback", api<&ScriptPanel::setTimerCallback>);
    addFunction ("startTimer", api<&ScriptPanel::startTimer>);
    addFunction ("stopTimer", api<&ScriptPanel::stopTimer>);
    addFunction ("loadImage", api<&ScriptPanel::loadImage>);
    addFunction ("setDraggingBounds", api<&ScriptPanel::setDraggingBounds>);
    addFunction ("setPopupData", api<&ScriptPanel::setPopupData>);
    addFunction ("setValueWithUndo", api<&ScriptPanel::setPanelValueWithUndo>);
    addFunction ("showAsPopup", api<&ScriptPanel::showAsPopup>);
    addFunction ("closeAsPopup", api<&ScriptPanel::closeAsPopup>);
    addFunction ("setIsModalPopup", api<&ScriptPanel::setIsModalPopup>);
    addFunction ("isVisibleAsPopup", api<&ScriptPanel::isVisibleAsPopup>);
    addFunction ("addChildPanel", api<&ScriptPanel::addChildPanel>);
    addFunction ("removeFromParent", api<&ScriptPanel::removeFromParent>);
    addFunction ("getChildPanelList", api<&ScriptPanel::getChildPanelList>);
    addFunction ("getParentPanel", api<&ScriptPanel::getParentPanel>);
    addFunction ("setMouseCursor", api<&ScriptPanel::setMouseCursor>);
    addFunction ("getAnimationData", api<&ScriptPanel::getAnimationData>);
    addFunction ("setAnimation", api<&ScriptPanel::setAnimation>);
    addFunction ("setAnimationFrame", api<&ScriptPanel::setAnimationFrame>);
}

void ScriptPanel::deactivateDefaultProperties()
{
    ScriptComponent::deactivateDefaultProperties();
    deactivate ({ PropertyIndex::linkedTo });
}

juce::StringArray ScriptPanel::getPropertyChoices (int index) const
{
    return index == Index::allowCallbacks ? mouseCallbackLevelNames : ScriptComponent::getPropertyChoices (index);
}

void ScriptPanel::resetValueToDefault()
{
    setValue (toDouble (getPropertyByIndex (PropertyIndex::defaultValue)));
    repaint();
}

bool ScriptPanel::isShowing (bool checkParents) const
{
    return ScriptComponent::isShowing (checkParents) && (shownAsPopup || ! getPropertyByIndex (Index::isPopupPanel));
}

void ScriptPanel::applyProperty (int index, const juce::var& newValue, juce::NotificationType notification)
{
    const auto appears = index == PropertyIndex::visible && (bool) newValue != (bool) getPropertyByIndex (index);
    ScriptComponent::applyProperty (index, newValue, notification);

    if (appears)
        repaintChildPanels();
}

juce::StringArray ScriptPanel::getPopupMenuItems() const
{
    return PropertyChoices::splitItems (getPropertyByIndex (Index::popupMenuItems).toString());
}

void ScriptPanel::setDraggingBounds (const juce::var& area)
{
    ApiHelpers::getIntRectangleFromVar (area);      // complains if it is none
    draggingBounds.set (area);
    sendUpdate();
}

juce::Rectangle<int> ScriptPanel::getDraggingBounds() const
{
    return ApiHelpers::getIntRectangleFromVar (draggingBounds.get());
}

//==============================================================================
ScriptPanel::NextPaint::NextPaint (ScriptPanel& p) : UpdateDispatcher::Listener (&p.getContent().getUpdateDispatcher()), panel (p) {}

void ScriptPanel::repaint()
{
    using Thread = KillStateHandler::TargetThread;

    if (showsFixedImage)
        return;

    if (paintingThread == juce::Thread::getCurrentThreadId())
        return nextPaint.enqueueListener();

    auto& pool = getController()->getJavascriptThreadPool();
    const auto thread = getController()->getKillStateHandler().getCurrentThread();

    if (thread != Thread::ScriptingThread && thread != Thread::MessageThread && thread != Thread::SampleLoadingThread)
        return pool.addDeferredPaintJob (this);

    auto* owner = getContent().getOwner();

    if (! paintsItself || owner == nullptr || isPaintPending.exchange (true))
        return;

    pool.addJob (TaskKind::LowPriorityCallback, owner->asJavascriptProcessor(), [panel = Ptr (this)] (ScriptTaskTarget*)
    {
        panel->isPaintPending = false;
        return panel->runPaintRoutine();
    });
}

void ScriptPanel::repaintChildPanels()
{
    repaintWithOwnPanels();

    for (auto* component : getContent().getComponents())
        if (auto* panel = dynamic_cast<ScriptPanel*> (component); panel != nullptr && panel->liesIn (*this))
            panel->repaintWithOwnPanels();
}

/** The panels that a script adds to others are no controls of the interface. */
void ScriptPanel::repaintWithOwnPanels()
{
    repaint();

    for (const auto& child : getChildPanels())
        child->repaintWithOwnPanels();
}

bool ScriptPanel::liesIn (const ScriptPanel& other) const
{
    for (auto parent = getParentScriptComponent(); parent != nullptr; parent = parent->getParentScriptComponent())
        if (parent == &other)
            return true;

    return false;
}

juce::Result ScriptPanel::runPaintRoutine()
{
    if (showsFixedImage)
        return juce::Result::ok();

    isOutdated = ! getContent().isInitialised() || getPosition().isEmpty() || ! isShowing();

    if (isOutdated)
        return juce::Result::ok();

    const juce::var arguments[] { graphics.get() };
    paintingThread = juce::Thread::getCurrentThreadId();
    const auto result = paintRoutine.callNow (arguments);
    paintingThread = nullptr;

    if (! showsFixedImage)
        graphics->getHandler().flush();     // also what a failed routine has drawn

    return result;
}

void ScriptPanel::repaintIfOutdated()
{
    if (isOutdated.exchange (false))
        nextPaint.enqueueListener();
}

void ScriptPanel::setPaintRoutine (const juce::var& function)
{
    const auto holder = makeHolder (function, 1, false);
    paintRoutine.set (holder);
    setIsPainted (holder.isCallable() || showsFixedImage);
    repaint();
}

void ScriptPanel::setIsPainted (bool isPainted)
{
    if (paintsItself.exchange (isPainted) != isPainted)
        sendUpdate();       // until then the widget shows its plain box
}

//==============================================================================
WeakCallbackHolder ScriptPanel::makeHolder (const juce::var& function, int numArguments, bool hasPriority)
{
    WeakCallbackHolder holder (getContent().getOwner(), function, numArguments);
    holder.setThisObject (this);
    holder.holdStrongReference();

    if (hasPriority)
        holder.setHighPriority();

    return holder;
}

void ScriptPanel::Callback::set (const WeakCallbackHolder& newHolder)
{
    auto replacement = std::make_shared<const WeakCallbackHolder> (newHolder);
    const juce::ScopedLock sl (lock);
    holder.swap (replacement);
}

void ScriptPanel::Callback::clear()
{
    std::shared_ptr<const WeakCallbackHolder> old;
    const juce::ScopedLock sl (lock);
    holder.swap (old);
}

std::shared_ptr<const WeakCallbackHolder> ScriptPanel::Callback::get() const
{
    const juce::ScopedLock sl (lock);
    return holder;
}

void ScriptPanel::Callback::call (std::span<const juce::var> arguments, RepeatedTask::Token token) const
{
    if (const auto current = get())
        current->call (arguments, std::move (token));
}

juce::Result ScriptPanel::Callback::callNow (std::span<const juce::var> arguments) const
{
    const auto current = get();
    return current != nullptr ? WeakCallbackHolder (*current).callNow (arguments) : juce::Result::ok();
}

void ScriptPanel::mouseCallback (const juce::var& event)
{
    if (getContent().isInitialised())
        mouseFunction.call ({ &event, 1 });
}

void ScriptPanel::setLoadingCallback (const juce::var& function)
{
    const auto holder = makeHolder (function, 1, true);
    auto& samples = getController()->getSampleManager();

    if (holder.isCallable())
    {
        loadingFunction.set (holder);
        samples.addPreloadListener (this);
    }
    else
    {
        samples.removePreloadListener (this);
        loadingFunction.clear();
    }
}

void ScriptPanel::preloadStateChanged (bool isPreloading)
{
    const juce::var argument (isPreloading);
    loadingFunction.call ({ &argument, 1 });
}

void ScriptPanel::suspendTimer (bool shouldBeSuspended)
{
    timer->suspend (shouldBeSuspended);

    for (const auto& child : getChildPanels())
        child->suspendTimer (shouldBeSuspended);
}

void ScriptPanel::PanelTimer::update()
{
    if (const int milliseconds = interval; milliseconds > 0 && ! suspended)
        juce::Timer::startTimer (milliseconds);
    else
        juce::Timer::stopTimer();
}

void ScriptPanel::releaseScriptReferences()
{
    ScriptComponent::releaseScriptReferences();

    timer->setInterval (-1);
    timer->function.clear();
    mouseFunction.clear();
    loadingFunction.clear();
    getController()->getSampleManager().removePreloadListener (this);

    paintRoutine.clear();
    paintsItself = showsFixedImage.load();
    isPaintPending = false;

    // Objects in the data may hold the panel.
    SharedProperties (*data.getDynamicObject()).clear();

    for (const auto& child : getChildPanels())
        child->releaseScriptReferences();
}

//==============================================================================
void ScriptPanel::setMouseCursor (const juce::var& path, const juce::var& colour, const juce::var& hitPoint)
{
    const auto* object = dynamic_cast<ScriptingObjects::PathObject*> (path.getObject());

    if (object == nullptr)
        return reportObjectError ([] { return "pathIcon is not a path"; });

    cursor.set ({ object->getPath(), ApiHelpers::colourFromVar (colour),
                  hitPoint.size() == 2 ? ApiHelpers::getPointFromVar (hitPoint) : cursor.get()->hitPoint });
    sendUpdate();
}

} // namespace orva::ScriptingApi
