#include "studio/graph/PropertyEditor.h"

namespace scriptnode
{

void MultiColumnPropertyPanel::addProperties (Rows rows)
{
    for (auto& row : rows)
    {
        addAndMakeVisible (*row);

        row->setColour (juce::TextPropertyComponent::backgroundColourId, fieldColour);
        row->setColour (juce::TextPropertyComponent::textColourId, juce::Colours::black);

        if (auto* content = row->getChildComponent (0))
        {
            content->setColour (juce::ComboBox::backgroundColourId, fieldColour);
            content->setColour (juce::ComboBox::textColourId, juce::Colours::black);
        }

        properties.push_back (std::move (row));
    }
}

int MultiColumnPropertyPanel::getContentHeight() const
{
    auto height = 0, index = 0;

    for (const auto& row : properties)
        if (row->isVisible() && (! useTwoColumns || index++ % 2 == 0))
            height += row->getPreferredHeight();

    return height;
}

void MultiColumnPropertyPanel::resized()
{
    const auto columnWidth = useTwoColumns ? getWidth() / 2 : getWidth();
    auto x = 0, y = 0;
    juce::Component* last = nullptr;

    for (const auto& row : properties)
    {
        if (! row->isVisible())
            continue;

        const auto height = row->getPreferredHeight();
        row->setBounds (x, y, columnWidth, height);
        last = x == 0 ? row.get() : nullptr;

        if (! useTwoColumns || x > 0)
            y += height;

        x = useTwoColumns && x == 0 ? columnWidth : 0;
    }

    // A row that stands alone in its line
    if (last != nullptr)
        last->setSize (getWidth(), last->getHeight());
}

//==============================================================================
PropertyEditor::PropertyEditor (NodeBase& node, bool useTwoColumns, const juce::ValueTree& data, const juce::Array<juce::Identifier>& hiddenIds)
{
    juce::Array<juce::Identifier> ids;
    std::vector<juce::ValueTree> settings;

    {
        const TreeReader lock (node);

        for (int i = 0; i < data.getNumProperties(); ++i)
            if (! hiddenIds.contains (data.getPropertyName (i)))
                ids.add (data.getPropertyName (i));

        // Properties of inner nodes only when they are public
        if (! useTwoColumns)
            for (const auto& setting : node.getValueTree().getChildWithName (PropertyIds::Properties))
                if (static_cast<bool> (setting[PropertyIds::Public]) || ! setting[PropertyIds::ID].toString().containsChar ('.'))
                    settings.push_back (setting);
    }

    MultiColumnPropertyPanel::Rows rows;

    for (const auto& id : ids)
        rows.push_back (makePropertyComponent (node, data, id));

    for (const auto& setting : settings)
        rows.push_back (makeNodePropertyComponent (node, setting));

    look.propertyBackgroundColour = juce::Colour();
    panel.setLookAndFeel (&look);
    panel.setUseTwoColumns (useTwoColumns);
    panel.addProperties (std::move (rows));
    addAndMakeVisible (panel);
    setSize (400, panel.getContentHeight());
}

} // namespace scriptnode
