#pragma once

#include <memory>
#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A base of top-level components that can show another one in front of everything else, with a shadow: dialogs of a
    plug-in stay inside its editor. */
class ModalBaseWindow
{
public:
    ModalBaseWindow() = default;
    virtual ~ModalBaseWindow();

    /** Centres it at its own size, in place of the one that was there. */
    void setModalComponent (std::unique_ptr<juce::Component>);
    juce::Component* getModalComponent() const noexcept     { return modalComponent.get(); }
    void clearModalComponent();

protected:
    /** Where it is shown. Windows that zoom their contents name what they zoom. */
    virtual juce::Component& getModalParent();

    juce::DropShadow shadow { juce::Colours::black, 20, {} };

private:
    std::unique_ptr<juce::Component> modalComponent;
    std::unique_ptr<juce::DropShadower> shadower;

    JUCE_DECLARE_NON_COPYABLE (ModalBaseWindow)
};

} // namespace orva
