#pragma once

#include "base/notices/SafeChangeBroadcaster.h"
#include "ui/lookandfeel/OvPropertyPanelLookAndFeel.h"
#include "ui/lookandfeel/TableHeaderLookAndFeel.h"
#include "ui/tiles/FloatingTileContent.h"

namespace orva
{

/** Base of the panels that list what moves which attribute. Each row can be narrowed to a part of the attribute's range, inverted, and
    removed with the delete key. */
class TableFloatingTileBase : public FloatingTileContent,
                              public juce::Component,
                              private juce::TableListBoxModel,
                              private SafeChangeListener
{
public:
    enum ColumnId
    {
        IndexColumn = 1,
        ParameterColumn,
        InvertedColumn,
        MinColumn,
        MaxColumn
    };

    struct Connection
    {
        juce::String source, parameter;
        juce::NormalisableRange<double> range, fullRange;
        bool isInverted = false;
    };

    ~TableFloatingTileBase() override;

    void settingsLoaded (const juce::var&) override;
    void resized() override;

    /** Changes the lower or the upper end of a row's range, and returns what its editor has to show: the other end when they would
        meet. */
    double applyRangeEdit (int row, ColumnId, double newValue);
    void setRowInverted (int row, bool shouldBeInverted);
    void removeRow (int row);

protected:
    TableFloatingTileBase (FloatingTile* parent, const juce::String& nameOfFirstColumn);

    /** Reads all rows again. To be called at the end of the constructor, and when the model has changed. */
    void refreshTable();

    virtual std::vector<Connection> getConnections() = 0;

    /** The rows are those of the last `getConnections`. */
    virtual void changeConnection (int row, const Connection&) = 0;
    virtual void removeConnection (int row) = 0;

private:
    class RangeSlider;
    class InvertedButton;

    void changeListenerCallback (SafeChangeBroadcaster*) override   { refreshTable(); }
    int getNumRows() override                                       { return (int) connections.size(); }
    void paintRowBackground (juce::Graphics&, int row, int width, int height, bool isSelected) override;
    void paintCell (juce::Graphics&, int row, int column, int width, int height, bool isSelected) override;
    juce::Component* refreshComponentForCell (int row, int column, bool isSelected, juce::Component* existing) override;
    void deleteKeyPressed (int selectedRow) override                { removeRow (selectedRow); }

    std::vector<Connection> connections;
    juce::Colour textColour { 0x7fffffff }, itemColour { 0x7fffffff };
    juce::Font font;
    TableHeaderLookAndFeel headerLook;
    OvPropertyPanelLookAndFeel cellLook;
    juce::TableListBox table;
};

} // namespace orva
