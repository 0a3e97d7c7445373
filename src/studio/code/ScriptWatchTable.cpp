#include "studio/code/ScriptWatchTable.h"

#include "base/text/EmbeddedFonts.h"

namespace orva
{

ScriptWatchTable::ScriptWatchTable() : ApiComponentBase (nullptr)
{
    setName ("Watch Script Variable");
    setOpaque (true);

    auto& header = table.getHeader();
    header.addColumn ("Type", typeColumn, 30, 30, 30);
    header.addColumn ("Data Type", dataTypeColumn, 100, 100, 100);
    header.addColumn ("Name", nameColumn, 180, 60, 200);
    header.addColumn ("Value", valueColumn, 180, 150, -1);
    header.setStretchToFitActive (true);
    header.setLookAndFeel (&headerLookAndFeel);
    headerLookAndFeel.headerFont = EmbeddedFonts::getBoldFont (14.0f);

    table.setModel (this);
    table.setHeaderHeight (22);
    table.setOutlineThickness (0);
    table.getViewport()->setScrollBarsShown (true, false, false, false);
    table.setColour (juce::ListBox::backgroundColourId, juce::Colour (0x04ffffff));
    table.addMouseListener (this, true);
    addAndMakeVisible (table);

    filterEditor.addListener (this);
    filterEditor.setColour (juce::TextEditor::backgroundColourId, juce::Colour (0x33ffffff));
    filterEditor.setColour (juce::TextEditor::focusedOutlineColourId, juce::Colour (0xff90ffb1));
    filterEditor.setFont (EmbeddedFonts::getRegularFont (13.0f));
    filterEditor.setSelectAllWhenFocused (true);
    filterEditor.setTitle ("Filter");
    addAndMakeVisible (filterEditor);
}

ScriptWatchTable::~ScriptWatchTable()
{
    table.setModel (nullptr);
    table.getHeader().setLookAndFeel (nullptr);
}

void ScriptWatchTable::setHolder (ApiProviderBase::Holder* newHolder)
{
    if (holder != nullptr)
        holder->removeApiView (this);

    holder = newHolder;

    if (holder != nullptr)
    {
        holder->addApiView (this);
        rebuildLines();
        startTimer (400);
    }
    else
    {
        allRows.clear();
        table.updateContent();
        stopTimer();
        repaint();
    }
}

void ScriptWatchTable::rebuildLines()
{
    if (holder == nullptr)
        return;

    const auto read = [this] (ApiProviderBase& provider)
    {
        allRows.clear();

        for (int i = 0; i < provider.getNumDebugObjects(); ++i)
        {
            if (auto* info = provider.getDebugInformation (i))
            {
                // Objects of the engine itself, such as API classes, are no values
                const auto dataType = info->getTextForDataType();
                WatchRow row { dataType == "undefined" && info->getObject() != nullptr ? info->getTextForType() : dataType, info->getTextForName(), info->getTextForValue(), {}, 0 };
                provider.getColourAndLetterForType (info->getType(), row.colour, row.letter);
                allRows.push_back (std::move (row));
            }
        }
    };

    mustRebuild = ! holder->readProvider (read);

    if (! mustRebuild)
        applySearchFilter();
}

void ScriptWatchTable::applySearchFilter()
{
    const auto filter = filterEditor.getText();
    visibleRows.clear();

    for (size_t i = 0; i < allRows.size(); ++i)
        if (filter.isEmpty() || allRows[i].name.containsIgnoreCase (filter))
            visibleRows.push_back (static_cast<int> (i));

    table.updateContent();

    if (resizeToContent)
        setSize (getWidth(), table.getHeaderHeight() + getNumRows() * table.getRowHeight() + 24);

    repaint();
}

void ScriptWatchTable::timerCallback()
{
    if (mustRebuild)
        rebuildLines();
    else
        refreshChangeStatus();
}

void ScriptWatchTable::refreshChangeStatus()
{
    if (holder == nullptr)
        return;

    const auto previous = changedRows;

    holder->readProvider ([this] (ApiProviderBase& provider)
    {
        changedRows.clear();

        for (int i = 0; i < getNumRows(); ++i)
        {
            const auto index = visibleRows[static_cast<size_t> (i)];
            const auto* info = provider.getDebugInformation (index);

            if (info == nullptr || ! juce::isPositiveAndBelow (index, allRows.size()))
                continue;

            if (auto value = info->getTextForValue(), &shown = allRows[static_cast<size_t> (index)].value; value != shown)
            {
                shown = value;
                changedRows.setBit (i);
            }
        }
    });

    if (previous != changedRows || ! changedRows.isZero())
        repaint();
}

//==============================================================================
const ScriptWatchTable::WatchRow* ScriptWatchTable::getRow (int visibleIndex) const
{
    const auto index = juce::isPositiveAndBelow (visibleIndex, visibleRows.size()) ? static_cast<size_t> (visibleRows[static_cast<size_t> (visibleIndex)]) : 0;
    return index < allRows.size() ? &allRows[index] : nullptr;
}

juce::String ScriptWatchTable::getCellText (int row, int column) const
{
    const auto* shown = getRow (row);

    if (shown == nullptr || column == typeColumn)
        return {};

    return column == dataTypeColumn ? shown->dataType : column == nameColumn ? shown->name : shown->value;
}

void ScriptWatchTable::withSelectedRow (const std::function<void (DebugInformationBase&)>& function)
{
    const auto selected = table.getSelectedRow();
    const auto index = juce::isPositiveAndBelow (selected, visibleRows.size()) ? visibleRows[static_cast<size_t> (selected)] : 0;

    if (holder != nullptr)
        holder->readProvider ([&] (ApiProviderBase& provider)
        {
            if (auto* info = provider.getDebugInformation (index))
                function (*info);
        });
}

void ScriptWatchTable::mouseDown (const juce::MouseEvent& event)
{
    if (event.mods.isRightButtonDown())
        withSelectedRow ([&] (auto& row) { row.forwardSecondaryMouseAction (event, &table); });
}

void ScriptWatchTable::mouseDoubleClick (const juce::MouseEvent& event)
{
    withSelectedRow ([&] (auto& row) { row.forwardPrimaryMouseAction (event, this); });
}

//==============================================================================
void ScriptWatchTable::resized()
{
    table.getHeader().resizeAllColumnsToFit (getWidth());
    table.setBounds (0, 24, getWidth(), juce::jmax (0, getHeight() - 24));
    filterEditor.setBounds (24, 0, getWidth() - 24, 23);
}

void ScriptWatchTable::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff262626));
    g.setColour (juce::Colour (0xff353535));
    g.fillRect (0, 0, getWidth(), 25);

    juce::Path lens, glass;
    lens.addEllipse (4.0f, 0.0f, 8.0f, 8.0f);
    lens.startNewSubPath (5.2f, 6.8f);
    lens.lineTo (0.0f, 12.0f);
    juce::PathStrokeType (1.6f).createStrokedPath (glass, lens);
    g.setColour (juce::Colour (0x99ffffff));
    g.fillPath (glass, glass.getTransformToScaleToFit (4.0f, 4.0f, 16.0f, 16.0f, true));
}

void ScriptWatchTable::paintRowBackground (juce::Graphics& g, int row, int, int, bool isSelected)
{
    if (row % 2 == 1)
        g.fillAll (juce::Colour (0x0cffffff));

    if (isSelected)
        g.fillAll (juce::Colour (0x44000000));
}

/** The end of a variable's name says more than its start, which may be the function that it is local to. */
static juce::String shortenName (const juce::String& name, const juce::Font& monospaced, int width)
{
    const auto numCharacters = static_cast<int> (static_cast<float> (width) / monospaced.getStringWidthFloat ("m"));
    return name.length() <= numCharacters || name.containsChar ('(') ? name : "..." + name.getLastCharacters (juce::jmax (0, numCharacters - 3));
}

void ScriptWatchTable::paintCell (juce::Graphics& g, int row, int column, int width, int height, bool)
{
    g.setColour (juce::Colour (0x19000000));
    g.fillRect (0, 0, width, 1);

    const auto* shown = getRow (row);

    if (shown == nullptr)
        return;

    if (column == typeColumn)
    {
        const auto size = juce::jmin (width, height) - 4;
        const auto badge = juce::Rectangle<int> ((width - size) / 2, 2, size, size).toFloat();
        g.setColour (shown->colour);
        g.fillRoundedRectangle (badge, 5.0f);
        g.setColour (juce::Colour (0x66ffffff));
        g.drawRoundedRectangle (badge, 5.0f, 1.0f);
        g.setColour (juce::Colours::white);
        g.setFont (EmbeddedFonts::getBoldFont (14.0f));

        if (shown->letter != 0)
            g.drawText (juce::String::charToString (static_cast<juce::juce_wchar> (shown->letter)), badge, juce::Justification::centred);

        return;
    }

    const auto font = EmbeddedFonts::getMonospacedFont (14.0f);
    const auto text = getCellText (row, column);
    g.setColour (changedRows[row] ? juce::Colours::orangered : juce::Colours::white);
    g.setFont (font);
    g.drawFittedText (column == nameColumn ? shortenName (text, font, width - 10) : text, 5, 0, width - 10, height,
                      juce::Justification::centredLeft, 1, 0.8f);
}

} // namespace orva
