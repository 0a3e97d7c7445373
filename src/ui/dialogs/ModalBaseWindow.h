#pragma once

#include <memory>
#include <juce_gui_basics/juce_gui_basics.h>

namespace orva
{

/** A base of top-level components that can show another one in front of everything else, with a shadow: dialogs of a
    plug-in stay inside its editor, unless that is much smaller. */
class ModalBaseWindow
{
public:
    ModalBaseWindow();
    virtual ~ModalBaseWindow();

    /** The one in which a component is, or to whose dialog it belongs; null when there is none. */
    static ModalBaseWindow* findFor (juce::Component&);

    /** Centres it at its own size, in place of the one that was there. In a window that is too small it is drawn a little smaller, or gets a window of
        its own. */
    void setModalComponent (std::unique_ptr<juce::Component>);
    juce::Component* getModalComponent() const noexcept     { return modalComponent.get(); }
    void clearModalComponent();

    /** For somebody who has lost sight of it behind the host's windows. */
    void bringModalComponentToFront();

protected:
    /** Where it is shown. Windows that zoom their contents name what they zoom. */
    virtual juce::Component& getModalParent();

    juce::DropShadow shadow { juce::Colours::black, 20, {} };

private:
    class OwnWindow;

    std::unique_ptr<juce::Component> modalComponent;
    std::unique_ptr<juce::DropShadower> shadower;
    std::unique_ptr<OwnWindow> ownWindow;

    JUCE_DECLARE_NON_COPYABLE (ModalBaseWindow)
};

} // namespace orva
