#pragma once

#include "ui/lookandfeel/PresetBrowserLookAndFeel.h"

namespace orva
{

class PresetBrowser;

/** A part of a preset browser. */
class PresetBrowserChildComponentBase
{
public:
    explicit PresetBrowserChildComponentBase (PresetBrowser*);
    virtual ~PresetBrowserChildComponentBase() = default;

    /** The browser's options or its look have changed. */
    virtual void update() {}

    /** Null for one that was made without. */
    PresetBrowser* getBrowser() const;

protected:
    /** The look of the browser that this part belongs to. */
    PresetBrowserLookAndFeelMethods& getBrowserLook() const;

private:
    const juce::Component::SafePointer<juce::Component> browser;
};

} // namespace orva
