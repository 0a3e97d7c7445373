#pragma once

#include "base/text/EmbeddedFonts.h"
#include "ui/tiles/FloatingTile.h"

namespace orva
{

/** Holds the place of a panel type that doesn't exist yet: it shows its title, and its layout survives. */
class PlaceholderPanel : public FloatingTileContent,
                         public juce::Component
{
public:
    PlaceholderPanel (FloatingTile* parent, const juce::Identifier& typeId) : FloatingTileContent (parent), type (typeId) {}

    juce::Identifier getIdentifierForBaseClass() const override     { return type; }

    void fromDynamicObject (const juce::var& object) override
    {
        FloatingTileContent::fromDynamicObject (object);
        settings = object;
    }

    juce::var toDynamicObject() const override
    {
        auto object = FloatingTileContent::toDynamicObject();

        if (auto* stored = settings.getDynamicObject())
            for (const auto& property : stored->getProperties())
                if (! object.hasProperty (property.name))
                    object.getDynamicObject()->setProperty (property.name, property.value);

        return object;
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (juce::Colours::white.withAlpha (0.5f));
        g.setFont (EmbeddedFonts::getBoldFont (14.0f));
        g.drawText (getBestTitle(), getParentTile() != nullptr ? getParentTile()->getContentBounds() : getLocalBounds(),
                    juce::Justification::centred);
    }

private:
    const juce::Identifier type;
    juce::var settings;
};

} // namespace orva
