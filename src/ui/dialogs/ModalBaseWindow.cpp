#include "ui/dialogs/ModalBaseWindow.h"

namespace orva
{

ModalBaseWindow::~ModalBaseWindow()
{
    clearModalComponent();
}

void ModalBaseWindow::clearModalComponent()
{
    shadower.reset();
    modalComponent.reset();
}

void ModalBaseWindow::setModalComponent (std::unique_ptr<juce::Component> newComponent)
{
    auto& window = dynamic_cast<juce::Component&> (*this);

    clearModalComponent();
    modalComponent = std::move (newComponent);
    window.addAndMakeVisible (*modalComponent);
    modalComponent->centreWithSize (modalComponent->getWidth(), modalComponent->getHeight());

    shadower = std::make_unique<juce::DropShadower> (shadow);
    shadower->setOwner (modalComponent.get());
}

} // namespace orva
