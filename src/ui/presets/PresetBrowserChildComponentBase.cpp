#include "ui/presets/PresetBrowserChildComponentBase.h"
#include "ui/presets/PresetBrowser.h"

namespace orva
{

PresetBrowserChildComponentBase::PresetBrowserChildComponentBase (PresetBrowser* b) : browser (b) {}

PresetBrowser* PresetBrowserChildComponentBase::getBrowser() const
{
    return static_cast<PresetBrowser*> (browser.getComponent());
}

PresetBrowserLookAndFeelMethods& PresetBrowserChildComponentBase::getBrowserLook() const
{
    return getBrowser()->getBrowserLook();
}

} // namespace orva
