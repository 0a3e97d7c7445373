#pragma once

#include "scripting/content/components/ScriptedViewport.h"
#include "ui/wrappers/ScriptCreatedComponentWrapper.h"

namespace orva
{

/** A scrolling area for another control, or a list whose value is the selected row. */
class ViewportWrapper : public ScriptCreatedComponentWrapper
{
public:
    ViewportWrapper (ScriptContentComponent&, ScriptingApi::ScriptedViewport&, int index);
    ~ViewportWrapper() override;

    void updateComponent (int propertyIndex, const juce::var& newValue) override;
    void updateValue (const juce::var& newValue) override;

private:
    class ColumnListBoxModel;

    void choose (int row)       { changedAtOnce (row); }
    void updateList (int propertyIndex);
    void updateFont();
    void updateColours() override;
    void updateItems();

    ScriptingApi::ScriptedViewport& control;
    std::unique_ptr<ColumnListBoxModel> listModel;      // one of these
    juce::ListBox* list = nullptr;
    juce::Viewport* viewport = nullptr;
};

} // namespace orva
