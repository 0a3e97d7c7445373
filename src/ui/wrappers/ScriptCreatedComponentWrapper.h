#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include "scripting/content/ScriptComponent.h"

namespace orva
{

class MacroControlledWidget;
class ScriptContentComponent;
class ValuePopup;

/** Owns the widget of one control of a scripted interface and keeps both in step.

    A type derives from it, makes its widget in its constructor and ends that with `initAllProperties`. In `updateComponent` it
    handles its own properties. Message thread. */
class ScriptCreatedComponentWrapper : private ScriptingApi::ScriptComponent::PropertyListener,
                                      private juce::Timer
{
public:
    using ScriptComponent = ScriptingApi::ScriptComponent;

    /** @param index   of the control in its content; -1 for a control inside another one */
    ScriptCreatedComponentWrapper (ScriptContentComponent&, ScriptComponent&, int index);
    ~ScriptCreatedComponentWrapper() override;

    juce::Component* getComponent() const noexcept          { return component.get(); }
    ScriptComponent& getScriptComponent() const noexcept    { return *scriptComponent; }
    ScriptContentComponent& getContentComponent() const noexcept    { return contentComponent; }

    //==============================================================================
    /** A property has a new value. Place, visibility, parent, colours and tooltip of the widget follow before. */
    virtual void updateComponent (int /*propertyIndex*/, const juce::var& /*newValue*/) {}

    /** The control has announced a new value. */
    virtual void updateValue (const juce::var&) {}

    void updateVisibility();
    void updateBounds();
    void updateTooltip();

    /** Moves the widget into the one that "parentComponent" names. Nothing changes when there is none. */
    void updateParent();

protected:
    /** Controls lie in the order of the script: the later ones over the earlier ones. */
    void moveBehindNext();

    /** Makes the widget, which gets the control's name. */
    template <class Widget, typename... Arguments>
    Widget& makeComponent (Arguments&&... arguments)
    {
        auto widget = std::make_unique<Widget> (std::forward<Arguments> (arguments)...);
        auto& result = *widget;
        setComponent (std::move (widget));
        return result;
    }

    /** Applies all properties but the parent. */
    void initAllProperties();

    /** One of the four colours is another one. Gives them to the widget, by the ids that all looks draw with (see WidgetColourIds). */
    virtual void updateColours();

    /** Makes the widget turn the module's attribute that belongs to the control. The host, which may be recording automation, is told when
        the user holds it. */
    void bindToAttribute (MacroControlledWidget&);

    /** The user has changed the widget: the control gets the value, and its callback runs. */
    void changed (const juce::var& newValue);

    /** The same, as a step that can be undone if the control wants that. */
    void changedAtOnce (const juce::var& newValue);

    virtual juce::String getTooltip() const                 { return getProperty (ScriptingApi::PropertyIndex::tooltip).toString(); }

    juce::var getProperty (int propertyIndex) const         { return scriptComponent->getPropertyByIndex (propertyIndex); }
    juce::Colour getColour (int propertyIndex) const        { return scriptComponent->getColour (propertyIndex); }

    //==============================================================================
    /** Shows what `getTextForValuePopup` says beside the widget, for as long as it is dragged. Call it again to move it. */
    void showValuePopup();

    /** Empty while none is shown. */
    juce::Rectangle<int> getValuePopupBounds() const;

    /** Call it at the end of a drag. */
    void hideValuePopupSoon()                               { startTimer (200); }

    /** Top left of the popup; both areas are relative to the tile that holds the interface. */
    virtual juce::Point<int> getValuePopupPosition (juce::Rectangle<int> /*componentBounds*/) const     { return {}; }
    virtual juce::String getTextForValuePopup() const       { return {}; }

private:
    friend ValuePopup;

    void setComponent (std::unique_ptr<juce::Component>);

    void propertyChanged (int propertyIndex, const juce::var& newValue) override;
    void timerCallback() override;
    void setHeld (bool);

    ScriptContentComponent& contentComponent;
    const ScriptComponent::Ptr scriptComponent;
    const int index;
    bool isHeld = false;
    std::unique_ptr<juce::Component> component;
    std::unique_ptr<ValuePopup> valuePopup;

    JUCE_DECLARE_NON_COPYABLE (ScriptCreatedComponentWrapper)
};

/** For the registry of wrappers, see Wrappers.cpp. */
template <class Wrapper, class Control>
ScriptCreatedComponentWrapper* createComponentWrapper (ScriptContentComponent& content, ScriptingApi::ScriptComponent& control, int index)
{
    return new Wrapper (content, dynamic_cast<Control&> (control), index);
}

} // namespace orva
