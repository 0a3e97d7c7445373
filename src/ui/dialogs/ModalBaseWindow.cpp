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

juce::Component& ModalBaseWindow::getModalParent()
{
    return dynamic_cast<juce::Component&> (*this);
}

void ModalBaseWindow::setModalComponent (std::unique_ptr<juce::Component> newComponent)
{
    clearModalComponent();
    modalComponent = std::move (newComponent);
    getModalParent().addAndMakeVisible (*modalComponent);
    modalComponent->centreWithSize (modalComponent->getWidth(), modalComponent->getHeight());

    shadower = std::make_unique<juce::DropShadower> (shadow);
    shadower->setOwner (modalComponent.get());
}

} // namespace orva
