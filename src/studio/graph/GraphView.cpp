#include "studio/graph/GraphView.h"

#include "base/text/EmbeddedFonts.h"

namespace orva
{

GraphView::GraphView (EditedInstrument& i, JavascriptProcessor& m) : instrument (i), module (m)
{
    menu.onChange = [this] { showNetwork (menu.getText()); };
    addChildComponent (menu);
    instrument.getMainController().addScriptListener (this);
    updateMenu();
}

GraphView::~GraphView()
{
    instrument.getMainController().removeScriptListener (this);
}

void GraphView::scriptWasCompiled (JavascriptProcessor* compiled)
{
    if (compiled == &module)
        updateMenu();
}

void GraphView::updateMenu()
{
    const auto shown = menu.getText();
    const auto networks = module.getNetworks();
    menu.clear (juce::dontSendNotification);

    for (const auto& network : networks)
        menu.addItem (network->getNetworkId(), menu.getNumItems() + 1);

    menu.setVisible (networks.size() > 1);

    // The last one is what the module plays.
    const auto isThere = module.findNetwork (shown) != nullptr;
    menu.setText (isThere || networks.empty() ? shown : networks.back()->getNetworkId(), juce::dontSendNotification);
    showNetwork (menu.getText());
}

void GraphView::showNetwork (const juce::String& id)
{
    auto* network = dynamic_cast<scriptnode::DspNetwork*> (module.findNetwork (id).get());

    if (editor != nullptr && network == &editor->getGraph().getNetwork())
        return;

    editor = network != nullptr ? std::make_unique<scriptnode::DspNetworkGraph::ScrollableParent> (*network) : nullptr;

    if (editor != nullptr)
        addAndMakeVisible (*editor);

    resized();
    repaint();
}

void GraphView::resized()
{
    auto area = getLocalBounds();

    if (menu.isVisible())
        menu.setBounds (area.removeFromTop (28).reduced (2).withWidth (240));

    if (editor != nullptr)
        editor->setBounds (area);
}

void GraphView::paint (juce::Graphics& g)
{
    if (editor != nullptr)
        return;

    g.setColour (juce::Colours::white.withAlpha (0.6f));
    g.setFont (EmbeddedFonts::getRegularFont (16.0f));
    g.drawFittedText ("This module has no signal graph. Its script makes one with\n\nconst var graph = Engine.createDspNetwork (\"graph\");",
                      getLocalBounds(), juce::Justification::centred, 3);
}

} // namespace orva
