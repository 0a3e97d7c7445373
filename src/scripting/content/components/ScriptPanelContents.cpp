// The images, popups, panels and animations that a panel shows beside its paint routine.

#include "scripting/content/components/ScriptPanel.h"

#include "base/variables/SharedProperties.h"
#include "core/controller/MainController.h"
#include "core/pools/PoolCollection.h"
#include "scripting/content/Content.h"
#include "scripting/content/components/PanelChecks.h"
#include "scripting/graphics/ApiHelpers.h"

namespace orva::ScriptingApi
{

juce::Image ScriptPanel::findLoadedImage (const juce::String& prettyName) const
{
    const auto images = loadedImages.get();

    for (const auto& entry : *images)
        if (entry.prettyName == prettyName)
            return entry.image.getData() != nullptr ? *entry.image.getData() : juce::Image();

    return {};
}

void ScriptPanel::loadImage (const juce::String& imageName, const juce::String& prettyName)
{
    const auto image = PoolHelpers::loadImageFromReference (*getController(), imageName);

    if (! image)
        return;

    auto images = *loadedImages.get();
    std::erase_if (images, [&] (auto& entry) { return entry.prettyName == prettyName; });
    images.push_back ({ image, prettyName });
    loadedImages.set (std::move (images));
}

/** Shows a part of the image that has the shape of the panel: one frame of a strip. */
void ScriptPanel::setImage (const juce::String& prettyName, int xOffset, int yOffset)
{
    paintRoutine.clear();
    showsFixedImage = true;
    setIsPainted (true);

    const auto image = findLoadedImage (prettyName);

    if (image.isNull())
        reportObjectError ([&] { return "No image is loaded as " + prettyName.quoted(); });

    if (xOffset != 0 && yOffset != 0)
        reportObjectError ([] { return "Can't offset both dimensions. Either x or y must be 0"; });

    auto& handler = graphics->getHandler();
    handler.clearRecorded();
    handler.record ([this, image, xOffset, yOffset] (juce::Graphics& g)
    {
        const auto area = getPosition();    // which may have changed since
        auto part = image.getBounds();

        if (area.isEmpty() || (xOffset != 0 && yOffset != 0))
            return;

        if (xOffset == 0)
        {
            part.setHeight ((int) (image.getWidth() * (double) area.getHeight() / area.getWidth()));
            part.setY (juce::jmin (yOffset, image.getHeight() - part.getHeight()));
        }
        else
        {
            part.setWidth ((int) (image.getHeight() * (double) area.getWidth() / area.getHeight()));
            part.setX (juce::jmin (xOffset, image.getWidth() - part.getWidth()));
        }

        g.drawImageWithin (image.getClippedImage (part), 0, 0, area.getWidth(), area.getHeight(), juce::RectanglePlacement::centred);
    });
    handler.flush();
}

//==============================================================================
void ScriptPanel::setPopupData (const juce::var& newData, const juce::var& position)
{
    auto result = juce::Result::ok();
    popup.set ({ newData, ApiHelpers::getIntRectangleFromVar (position, &result) });

    if (result.failed())
        throw result.getErrorMessage();

    PanelChecks::check (newData, *getController());
    sendUpdate();
}

void ScriptPanel::showAsPopup (bool closeOtherPopups)
{
    if (closeOtherPopups)
        for (auto* component : getContent().getComponents())
            if (auto* panel = dynamic_cast<ScriptPanel*> (component))
                panel->closePopupsExcept (*this);

    shownAsPopup = true;
    repaintChildPanels();
    sendUpdate();
}

void ScriptPanel::closePopupsExcept (const ScriptPanel& other)
{
    if (shownAsPopup && this != &other)
        closeAsPopup();

    for (const auto& child : getChildPanels())
        child->closePopupsExcept (other);
}

void ScriptPanel::closeAsPopup()
{
    shownAsPopup = false;
    repaintChildPanels();
    sendUpdate();
}

//==============================================================================
juce::var ScriptPanel::addChildPanel()
{
    const Ptr child (new ScriptPanel (getContent(), {}, 3, 4));
    child->parentPanel = this;

    auto children = getChildPanels();
    children.push_back (child);
    childPanels.set (std::move (children));

    sendSubComponentChangeMessage (child.get(), true);
    return child.get();
}

bool ScriptPanel::removeFromParent()
{
    const Ptr parent (parentPanel.get()), self (this);

    if (parent == nullptr)
        return false;

    auto siblings = parent->getChildPanels();
    siblings.erase (std::remove (siblings.begin(), siblings.end(), self), siblings.end());
    parent->childPanels.set (std::move (siblings));
    parentPanel = nullptr;

    parent->sendSubComponentChangeMessage (this, false);
    return true;
}

juce::var ScriptPanel::getChildPanelList() const
{
    juce::Array<juce::var> list;

    for (const auto& child : getChildPanels())
        list.add (child.get());

    return list;
}

juce::var ScriptPanel::getParentPanel() const
{
    return parentPanel != nullptr ? juce::var (parentPanel.get()) : juce::var();
}

//==============================================================================
void ScriptPanel::setAnimation (const juce::String& text)
{
    if (text.isEmpty())
        animation.set (nullptr);
    else
        animation.set (new RLottieAnimation (RLottieManager::getOrCreate (getController()).get(), text));

    updateAnimationData();
    sendUpdate();
}

void ScriptPanel::setAnimationFrame (int frame)
{
    if (const auto current = getAnimation())
    {
        current->setFrame (frame);
        updateAnimationData();
        graphics->getHandler().flush();     // the widget repaints
    }
}

juce::var ScriptPanel::getAnimationData()
{
    updateAnimationData();
    return animationData.get();
}

/** A script may hold on to the object and find the present frame in it. */
void ScriptPanel::updateAnimationData()
{
    const auto current = getAnimation();

    if (animationData.get().getDynamicObject() == nullptr)
        animationData.set (new juce::DynamicObject());

    const auto object = animationData.get();
    SharedProperties members (*object.getDynamicObject());
    members.write ("active", current != nullptr && current->isValid());
    members.write ("currentFrame", current != nullptr ? current->getFrame() : 0);
    members.write ("numFrames", current != nullptr ? current->getNumFrames() : 0);
    members.write ("frameRate", current != nullptr ? juce::var (current->getFrameRate()) : juce::var (0));
}

} // namespace orva::ScriptingApi
