#include "ui/dialogs/ModalBaseWindow.h"
#include "ui/dialogs/FitInto.h"

namespace orva
{

class ModalBaseWindow::OwnWindow : public juce::DocumentWindow
{
public:
    OwnWindow (ModalBaseWindow& w, juce::Component& content)
        : DocumentWindow (content.getName(), juce::Colours::black, closeButton, false), owner (w)
    {
        const auto screen = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->userArea;
        const auto largest = juce::jmin ((float) screen.getWidth() / (float) content.getWidth(), (float) screen.getHeight() / (float) (content.getHeight() + titleBar));
        scale = juce::jmin (largest, juce::jmax (1.0f, owner.getModalParent().getTransform().mat00));     // as large as the interface

        setWantsKeyboardFocus (false);      // the dialog in it does
        setUsingNativeTitleBar (true);
        setContentNonOwned (&content, true);
        addToDesktop();
        centreAroundComponent (&owner.getModalParent(), getWidth(), getHeight());
        setVisible (true);
        toFront (true);
    }

    float getDesktopScaleFactor() const override    { return scale * DocumentWindow::getDesktopScaleFactor(); }

    ModalBaseWindow& owner;

private:
    /** Later, since the window deletes itself. */
    void closeButtonPressed() override
    {
        juce::MessageManager::callAsync ([safeThis = SafePointer (this)]
        {
            if (safeThis != nullptr)
                safeThis->owner.clearModalComponent();
        });
    }

    static constexpr int titleBar = 40;
    float scale = 1.0f;
};

ModalBaseWindow::ModalBaseWindow() = default;

ModalBaseWindow::~ModalBaseWindow()
{
    clearModalComponent();
}

ModalBaseWindow* ModalBaseWindow::findFor (juce::Component& component)
{
    for (auto* parent = &component; parent != nullptr; parent = parent->getParentComponent())
    {
        if (auto* window = dynamic_cast<ModalBaseWindow*> (parent))
            return window;

        if (auto* window = dynamic_cast<OwnWindow*> (parent))
            return &window->owner;
    }

    return nullptr;
}

void ModalBaseWindow::clearModalComponent()
{
    shadower.reset();
    ownWindow.reset();
    modalComponent.reset();
}

void ModalBaseWindow::bringModalComponentToFront()
{
    if (ownWindow == nullptr)
        return;

    // Anew, since some window managers don't raise a window that asks for it.
    ownWindow.reset();
    ownWindow = std::make_unique<OwnWindow> (*this, *modalComponent);
}

juce::Component& ModalBaseWindow::getModalParent()
{
    return dynamic_cast<juce::Component&> (*this);
}

void ModalBaseWindow::setModalComponent (std::unique_ptr<juce::Component> newComponent)
{
    constexpr auto smallestLegible = 0.75f;

    clearModalComponent();
    modalComponent = std::move (newComponent);

    auto& parent = getModalParent();
    const auto width = modalComponent->getWidth(), height = modalComponent->getHeight();
    const auto scale = getScaleToFit (parent.getLocalBounds(), width, height);

    if (scale < smallestLegible && ! juce::Desktop::getInstance().getDisplays().displays.isEmpty())
    {
        ownWindow = std::make_unique<OwnWindow> (*this, *modalComponent);
        return;
    }

    parent.addAndMakeVisible (*modalComponent);
    modalComponent->setTransform (juce::AffineTransform::scale (scale));
    modalComponent->setTopLeftPosition ((parent.getLocalBounds().getCentre().toFloat() / scale).toInt() - juce::Point (width / 2, height / 2));

    shadower = std::make_unique<juce::DropShadower> (shadow);
    shadower->setOwner (modalComponent.get());
}

} // namespace orva
