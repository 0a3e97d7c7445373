#pragma once

#include <functional>
#include <memory>
#include <vector>
#include <juce_gui_basics/juce_gui_basics.h>
#include "ui/tiles/PanelColours.h"

namespace orva
{

class FloatingTile;
class MainController;
struct PanelFactory;

/** Base of everything that a FloatingTile can hold. Each panel is also a juce::Component.

    A panel's JSON object is a node of the interface's layout. The constructor of a panel lists the settings that it has
    beside those of all panels, and the base reads and writes them:

        addSetting ("ShowIcon", true, showIcon);            // a member
        addSetting ("Length", 100, [this] { return bar.getLength(); }, [this] (const juce::var& v) { bar.setLength (v); });

    What takes several of them at once, or the colours and the font, is done in `settingsLoaded`.

    A new type needs a line in base/interface/PanelTypes.h and one in ui/panels/PanelCreators.cpp. */
class FloatingTileContent : public ObjectWithDefaultProperties
{
public:
    using PanelColourId = orva::PanelColourId;
    using ColourHolder = PanelColours;
    using Factory = PanelFactory;

    static constexpr int numContentProperties = 7;

    /** Panels that nobody has put into a tile have no parent. */
    explicit FloatingTileContent (FloatingTile* parent);
    ~FloatingTileContent() override;

    /** The panel's type in PanelTypes.h. */
    virtual juce::Identifier getIdentifierForBaseClass() const = 0;

    juce::var toDynamicObject() const override;
    void fromDynamicObject (const juce::var&) override;
    juce::var getDefaultProperty (int index) const override;
    int getNumDefaultableProperties() const override            { return numContentProperties + (int) settings.size(); }
    juce::Identifier getDefaultablePropertyId (int index) const override;

    //==============================================================================
    virtual juce::String getTitle() const                       { return getIdentifierForBaseClass().toString(); }

    /** The text of the tile's title bar: a title set while running, else the layout's, else `getTitle`. */
    juce::String getBestTitle() const;

    const juce::String& getCustomTitle() const noexcept         { return customTitle; }
    void setCustomTitle (const juce::String& newTitle)          { customTitle = newTitle; }
    void setDynamicTitle (const juce::String& newTitle)         { dynamicTitle = newTitle; }

    virtual bool showTitleInPresentationMode() const            { return true; }

    //==============================================================================
    /** Tiles were added to or taken from the container that holds this panel's tile. */
    virtual void siblingsChanged()                              {}

    /** 0 for a panel that may have any size. */
    virtual int getFixedWidth() const                           { return 0; }
    virtual int getFixedHeight() const                          { return 0; }

    /** The fixed extent along the axis of the tile's container. */
    int getFixedSizeInParent() const;

    //==============================================================================
    juce::Colour findPanelColour (PanelColourId id) const noexcept              { return colourData.get (id); }
    void setDefaultPanelColour (PanelColourId id, juce::Colour colour)          { colourData.setDefault (id, colour); }

    juce::Font getFont() const;

    const juce::var& getStyleData() const noexcept              { return styleData; }

    //==============================================================================
    FloatingTile* getParentTile() const;

    /** For tiles, which hand their panels to each other. */
    void setParentTile (FloatingTile&);

    /** The parent tile's; null without one. */
    MainController* getMainController() const;

    juce::Component& getComponent();

    /** Where the panel lays itself out: all of it but what the title bar of its tile covers. */
    juce::Rectangle<int> getPanelBounds();

protected:
    using GetSetting = std::function<juce::var()>;
    using SetSetting = std::function<void (const juce::var&)>;

    struct Setting
    {
        juce::Identifier key;
        juce::var defaultValue;             ///< what a layout without the key gives
        GetSetting get;
        SetSetting set;                     ///< none when `settingsLoaded` does it
        bool isWrittenAtDefault = true;
    };

    Setting& addSetting (const juce::Identifier& key, const juce::var& defaultValue, GetSetting, SetSetting = {});

    template <typename Value>
    Setting& addSetting (const juce::Identifier& key, const juce::var& defaultValue, Value& member)
    {
        return addSetting (key, defaultValue, [&member] { return juce::var (member); }, [&member] (const juce::var& v) { member = static_cast<Value> (v); });
    }

    /** The panel has the settings of a layout, which are read with `getPropertyWithDefault (layout, "Key")`. Panels that are
        a base for others are called by them. */
    virtual void settingsLoaded (const juce::var& /*layout*/)   {}

    /** Gives the scroll bars of a panel's list the layout's text colour. */
    void colourScrollBars (juce::Viewport&) const;

private:
    const Setting* findSetting (int index) const;

    std::vector<Setting> settings;          ///< those behind the ones of all panels
    PanelColours colourData;
    juce::String fontName;
    float fontSize = 14.0f;
    juce::var styleData;
    juce::Component::SafePointer<FloatingTile> parent;
    juce::String customTitle, dynamicTitle;

    JUCE_DECLARE_NON_COPYABLE (FloatingTileContent)
};

} // namespace orva
