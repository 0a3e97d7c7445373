#pragma once

#include "core/pools/ExpansionHandler.h"
#include "ui/expansions/ExpansionPathFactory.h"
#include "ui/tiles/FloatingTileContent.h"
#include "ui/widgets/ChoiceBox.h"
#include "ui/widgets/OrvaShapeButton.h"

namespace orva
{

class ExpansionPopupBase;

/** For makers of expansions: chooses the current one, begins new ones, and opens pages about them. */
class ExpansionEditBar : public FloatingTileContent,
                         public juce::Component,
                         private ExpansionHandler::Listener
{
public:
    explicit ExpansionEditBar (FloatingTile* parent);
    ~ExpansionEditBar() override;

    juce::Identifier getIdentifierForBaseClass() const override     { return "ExpansionEditBar"; }
    bool showTitleInPresentationMode() const override               { return false; }
    int getFixedHeight() const override                             { return 28; }

    void paint (juce::Graphics& g) override                         { g.fillAll (juce::Colour (0xff333333)); }
    void resized() override;

private:
    void expansionPackCreated (Expansion*) override                 { refreshExpansionList(); }
    void expansionPackLoaded (Expansion*) override;

    void refreshExpansionList();
    void createExpansion();
    void showMessage (const juce::String& title, const juce::String& text);
    void showPopup (juce::Button&, std::unique_ptr<ExpansionPopupBase>);

    ExpansionHandler& handler;
    OrvaShapeButton newButton { "New", nullptr, ExpansionPathFactory() }, editButton { "Edit", nullptr, ExpansionPathFactory() },
                    rebuildButton { "Rebuild", nullptr, ExpansionPathFactory() }, encodeButton { "Encode", nullptr, ExpansionPathFactory() };
    ChoiceBox selector { "Expansion Selector" };
};

} // namespace orva
