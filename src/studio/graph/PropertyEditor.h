#pragma once

#include "studio/graph/PropertyRows.h"

namespace scriptnode
{

/** Property rows below each other, or in two columns. */
class MultiColumnPropertyPanel : public juce::Component
{
public:
    using Rows = std::vector<std::unique_ptr<juce::PropertyComponent>>;

    void setUseTwoColumns (bool shouldUseTwo)       { useTwoColumns = shouldUseTwo; }
    void addProperties (Rows);
    const Rows& getRows() const noexcept            { return properties; }

    /** Of the rows that are visible. */
    int getContentHeight() const;

    void resized() override;

private:
    bool useTwoColumns = true;
    Rows properties;
};

/** Edits the properties of a node, or of a part of it such as a connection. In one column the node's own settings follow. */
class PropertyEditor : public juce::Component
{
public:
    PropertyEditor (NodeBase&, bool useTwoColumns, const juce::ValueTree& data, const juce::Array<juce::Identifier>& hiddenIds = {});
    ~PropertyEditor() override                      { panel.setLookAndFeel (nullptr); }

    MultiColumnPropertyPanel& getPanel() noexcept   { return panel; }

    void resized() override                         { panel.setBounds (getLocalBounds()); }

private:
    OvPropertyPanelLookAndFeel look;
    MultiColumnPropertyPanel panel;
};

} // namespace scriptnode
