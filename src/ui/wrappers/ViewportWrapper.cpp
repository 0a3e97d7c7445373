#include "ui/wrappers/ViewportWrapper.h"

#include "base/system/HostWindow.h"
#include "core/controller/MainController.h"
#include "ui/wrappers/ControlFont.h"
#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

using namespace ScriptingApi;

class ViewportWrapper::ColumnListBoxModel : public juce::ListBoxModel
{
public:
    explicit ColumnListBoxModel (ViewportWrapper& w) : wrapper (w) {}

    int getNumRows() override                                               { return items.size(); }
    void listBoxItemClicked (int row, const juce::MouseEvent&) override     { wrapper.choose (row); }

    /** Not again: after a click the key is meant for the host, and the row may load a sound. */
    void returnKeyPressed (int row) override
    {
        if (row != (int) wrapper.control.getValue())
            wrapper.choose (row);
        else
            HostWindow (*wrapper.list).pressKey (juce::KeyPress (juce::KeyPress::returnKey));
    }

    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool isSelected) override
    {
        if (! juce::isPositiveAndBelow (row, items.size()))
            return;

        const juce::Rectangle<int> area (0, 1, width, height - 2);
        g.setColour (isSelected ? itemColour : bgColour);
        g.fillRect (area);

        if (isSelected)
        {
            g.setColour (itemColour2);
            g.drawRect (area, 1);
        }

        g.setColour (textColour);
        g.setFont (font);
        g.drawText (items[row], 10, 0, width - 20, height, justification);
    }

    juce::StringArray items;
    juce::Font font { EmbeddedFonts::getRegularFont (14.0f) };
    juce::Justification justification { juce::Justification::centredLeft };
    juce::Colour bgColour, itemColour, itemColour2, textColour;

private:
    ViewportWrapper& wrapper;
};

/** Shown in a viewport until a control moves in. */
class EmptyViewportContent : public juce::Component
{
public:
    EmptyViewportContent()      { setSize (4000, 4000); }

    void paint (juce::Graphics& g) override
    {
        g.setGradientFill ({ juce::Colour (0x33ffffff), 0.0f, 0.0f, juce::Colour (0x33000000), (float) getWidth(), (float) getHeight(), false });
        g.fillAll();
        g.setColour (juce::Colour (0x99ffffff));
        g.drawRect (getLocalBounds(), 1);
    }
};

struct ViewportWithTooltip : juce::Viewport, juce::SettableTooltipClient {};

//==============================================================================
ViewportWrapper::ViewportWrapper (ScriptContentComponent& content, ScriptedViewport& v, int i)
    : ScriptCreatedComponentWrapper (content, v, i), control (v)
{
    if (getProperty (ScriptedViewport::Index::useList))
    {
        listModel = std::make_unique<ColumnListBoxModel> (*this);
        list = &makeComponent<juce::ListBox> (juce::String(), listModel.get());
        list->setRowHeight (30);
        list->getViewport()->setScrollOnDragMode (juce::Viewport::ScrollOnDragMode::all);
    }
    else
    {
        viewport = &makeComponent<ViewportWithTooltip>();
        viewport->setViewedComponent (new EmptyViewportContent());
    }

    auto& scrolling = list != nullptr ? *list->getViewport() : *viewport;

    for (auto* bar : { &scrolling.getVerticalScrollBar(), &scrolling.getHorizontalScrollBar() })
        bar->setLookAndFeel (content.getMainController()->getGlobalLookAndFeel());      // scripts may draw them

    initAllProperties();
    updateValue (control.getValue());
}

ViewportWrapper::~ViewportWrapper()
{
    if (list != nullptr)
        list->setModel (nullptr);
}

void ViewportWrapper::updateValue (const juce::var& newValue)
{
    if (list != nullptr)
        list->selectRow (newValue, true);
}

void ViewportWrapper::updateComponent (int propertyIndex, const juce::var& newValue)
{
    if (propertyIndex == ScriptedViewport::Index::useList && (bool) newValue != (list != nullptr))
        getContentComponent().rebuildSoon();
    else if (list != nullptr)
        updateList (propertyIndex);
    else if (propertyIndex == ScriptedViewport::Index::scrollBarThickness)
        viewport->setScrollBarThickness (newValue);
}

void ViewportWrapper::updateList (int propertyIndex)
{
    using Index = ScriptedViewport::Index;

    switch (propertyIndex)
    {
        case Index::items:                  return updateItems();
        case Index::fontName:
        case Index::fontSize:
        case Index::fontStyle:
        case Index::alignment:              return updateFont();
        default:                            return;
    }
}

void ViewportWrapper::updateFont()
{
    using Index = ScriptedViewport::Index;

    listModel->font = getControlFont (*getContentComponent().getMainController(), getProperty (Index::fontName).toString(),
                                      getProperty (Index::fontStyle).toString(), getProperty (Index::fontSize));
    listModel->justification = control.getJustification();
    list->setRowHeight ((int) listModel->font.getHeight() + 15);
    list->updateContent();
    list->repaint();
}

void ViewportWrapper::updateColours()
{
    if (list == nullptr)
        return viewport->setColour (juce::ScrollBar::thumbColourId, getColour (PropertyIndex::itemColour));

    listModel->bgColour = getColour (PropertyIndex::bgColour);
    listModel->itemColour = getColour (PropertyIndex::itemColour);
    listModel->itemColour2 = getColour (PropertyIndex::itemColour2);
    listModel->textColour = getColour (PropertyIndex::textColour);

    list->getViewport()->setColour (juce::ScrollBar::thumbColourId, listModel->itemColour);
    list->setColour (juce::ListBox::backgroundColourId, listModel->bgColour);
    list->setColour (juce::ListBox::outlineColourId, listModel->itemColour2);
    list->repaint();
}

void ViewportWrapper::updateItems()
{
    if (const auto items = control.getItemList(); items != listModel->items)
    {
        listModel->items = items;
        list->deselectAllRows();
    }

    list->updateContent();
    list->repaint();
    updateValue (control.getValue());
}

} // namespace orva
