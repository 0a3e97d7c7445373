#pragma once

#include "base/threads/WeakReference.h"
#include "core/controller/ControlledObject.h"
#include "core/pools/ExpansionHandler.h"
#include "markdown/renderer/MarkdownRenderer.h"
#include "ui/lookandfeel/BlackTextButtonLookAndFeel.h"
#include "ui/lookandfeel/OvPropertyPanelLookAndFeel.h"

namespace orva
{

/** A page about expansions below a strip with controls. It closes itself when another expansion becomes the current one. */
class ExpansionPopupBase : public juce::Component,
                           public ControlledObject,
                           private ExpansionHandler::Listener
{
public:
    explicit ExpansionPopupBase (MainController*);
    ~ExpansionPopupBase() override;

    /** Builds the page and takes the size that it needs. To be called once, before the popup is shown. */
    virtual void initialise() = 0;

    void paint (juce::Graphics&) override;

protected:
    void setPage (const juce::String& markdown, int pageWidth, int newTopHeight);
    juce::Rectangle<int> getStrip() const               { return getLocalBounds().withHeight (juce::jmin (getHeight(), topHeight)); }

    ExpansionHandler& handler;
    BlackTextButtonLookAndFeel buttonLook;

private:
    void expansionPackLoaded (Expansion*) override;

    MarkdownRenderer page;
    WeakReference<Expansion> shownCurrent;    ///< the current expansion when the page was made
    int topHeight = 0;
};

/** All expansions, and what went wrong with the others. */
class ExpansionHandlerPopup : public ExpansionPopupBase
{
public:
    explicit ExpansionHandlerPopup (MainController*);
    ~ExpansionHandlerPopup() override;

    void initialise() override;
    void resized() override;

    juce::String createText() const;

private:
    juce::TextButton resetButton { "Reset encryption" }, refreshButton { "Refresh expansions" };
};

/** The properties and the contents of the current expansion. */
class ExpansionEditPopup : public ExpansionPopupBase
{
public:
    explicit ExpansionEditPopup (MainController*);
    ~ExpansionEditPopup() override;

    void initialise() override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void unlock();

    WeakReference<Expansion> expansion;
    OvPropertyPanelLookAndFeel propertyLook;
    juce::PropertyPanel properties;
    juce::TextButton unlockButton { "Unlock" };
};

} // namespace orva
