#include "ui/tiles/FloatingTileContent.h"

#include "base/text/EmbeddedFonts.h"
#include "core/controller/MainController.h"
#include "ui/tiles/ResizableFloatingTileContainer.h"

namespace orva
{

namespace
{
    enum ContentProperty { typeKey, titleKey, styleDataKey, colourDataKey, layoutDataKey, fontKey, fontSizeKey };
}

FloatingTileContent::FloatingTileContent (FloatingTile* p) : styleData (new juce::DynamicObject()), parent (p)
{
}

FloatingTileContent::~FloatingTileContent() = default;

FloatingTileContent::Setting& FloatingTileContent::addSetting (const juce::Identifier& key, const juce::var& defaultValue, GetSetting get, SetSetting set)
{
    return settings.emplace_back (Setting { key, defaultValue, std::move (get), std::move (set) });
}

const FloatingTileContent::Setting* FloatingTileContent::findSetting (int index) const
{
    return juce::isPositiveAndBelow (index - numContentProperties, settings.size()) ? &settings[(size_t) (index - numContentProperties)] : nullptr;
}

//==============================================================================
juce::var FloatingTileContent::toDynamicObject() const
{
    juce::var object (new juce::DynamicObject());
    storePropertyInObject (object, typeKey, getIdentifierForBaseClass().toString());
    storePropertyInObject (object, titleKey, customTitle, "");
    storePropertyInObject (object, styleDataKey, styleData);
    storePropertyInObject (object, fontKey, fontName);
    storePropertyInObject (object, fontSizeKey, (double) fontSize);

    if (auto* tile = getParentTile())
        storePropertyInObject (object, layoutDataKey, tile->getLayoutData().toDynamicObject());

    storePropertyInObject (object, colourDataKey, colourData.toDynamicObject());

    for (int i = numContentProperties; const auto& setting : settings)
        storePropertyInObject (object, i++, setting.get(), setting.isWrittenAtDefault ? juce::var() : setting.defaultValue);

    return object;
}

void FloatingTileContent::fromDynamicObject (const juce::var& object)
{
    customTitle = getPropertyWithDefault (object, titleKey).toString();
    styleData = getPropertyWithDefault (object, styleDataKey);
    fontName = getPropertyWithDefault (object, fontKey).toString();
    fontSize = (float) getPropertyWithDefault (object, fontSizeKey);
    colourData.fromDynamicObject (getPropertyWithDefault (object, colourDataKey));

    if (auto* tile = getParentTile())
        tile->getLayoutData().fromDynamicObject (getPropertyWithDefault (object, layoutDataKey));

    for (int i = numContentProperties; const auto& setting : settings)
        if (const auto value = getPropertyWithDefault (object, i++); setting.set != nullptr)
            setting.set (value);

    settingsLoaded (object);
}

juce::var FloatingTileContent::getDefaultProperty (int index) const
{
    if (const auto* setting = findSetting (index))
        return setting->defaultValue;

    switch (index)
    {
        case titleKey:      return "";
        case styleDataKey:  return new juce::DynamicObject();
        case colourDataKey: return colourData.toDynamicObject();
        case fontKey:       return "Oxygen Bold";
        case fontSizeKey:   return 14.0;
        default:            return {};
    }
}

juce::Identifier FloatingTileContent::getDefaultablePropertyId (int index) const
{
    static const juce::Identifier ids[] { "Type", "Title", "StyleData", "ColourData", "LayoutData", "Font", "FontSize" };

    if (juce::isPositiveAndBelow (index, numContentProperties))
        return ids[index];

    const auto* setting = findSetting (index);
    return setting != nullptr ? setting->key : juce::Identifier();
}

//==============================================================================
juce::String FloatingTileContent::getBestTitle() const
{
    if (dynamicTitle.isNotEmpty())
        return dynamicTitle;

    return customTitle.isNotEmpty() ? customTitle : getTitle();
}

int FloatingTileContent::getFixedSizeInParent() const
{
    const auto* tile = getParentTile();

    if (const auto* container = tile != nullptr ? dynamic_cast<ResizableFloatingTileContainer*> (tile->getParentContainer()) : nullptr)
        return container->isVertical() ? getFixedHeight() : getFixedWidth();

    return 0;
}

juce::Font FloatingTileContent::getFont() const
{
    const auto* controller = getMainController();
    return fontName.isNotEmpty() && controller != nullptr ? controller->getFontFromString (fontName, fontSize)
                                                          : EmbeddedFonts::getBoldFont (14.0f);
}

FloatingTile* FloatingTileContent::getParentTile() const
{
    return parent.getComponent();
}

void FloatingTileContent::setParentTile (FloatingTile& newParent)
{
    parent = &newParent;
}

MainController* FloatingTileContent::getMainController() const
{
    const auto* tile = getParentTile();
    return tile != nullptr ? tile->getMainController() : nullptr;
}

juce::Rectangle<int> FloatingTileContent::getPanelBounds()
{
    const auto* tile = getParentTile();
    return tile != nullptr && tile->getContent() == this ? tile->getContentBounds() : getComponent().getLocalBounds();
}

void FloatingTileContent::colourScrollBars (juce::Viewport& viewport) const
{
    constexpr juce::uint8 alpha = 0x66;

    for (auto* bar : { &viewport.getVerticalScrollBar(), &viewport.getHorizontalScrollBar() })
        bar->setColour (juce::ScrollBar::thumbColourId, findPanelColour (PanelColourId::textColour).withAlpha (alpha));
}

juce::Component& FloatingTileContent::getComponent()
{
    return dynamic_cast<juce::Component&> (*this);
}

} // namespace orva
