#pragma once

#include <optional>
#include "base/data/Table.h"
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"
#include "core/tree/Processor.h"
#include "ui/widgets/CopyPasteTarget.h"

namespace orva
{

class LookupTableProcessor;

/** Shows and edits a curve.

    A press on empty space adds a point, a drag moves one (with Shift only up and down), the wheel bends the segment under the
    mouse, and a right-click or a double-click removes a point. The module that reads the curve hears of a change when the
    mouse is released: from the press until then, all is one step to undo. A ruler follows the place where it reads. */
class TableEditor : public juce::Component,
                    public juce::SettableTooltipClient,
                    public SafeChangeListener,
                    public CopyPasteTarget,
                    public Table::Updater::Listener
{
public:
    enum ColourIds
    {
        bgColour = 0x400,       ///< these four are those of the flat look
        lineColour,
        fillColour,
        rulerColour,
        overlayTextId,          ///< the box that shows the value of a dragged point
        overlayBgColour
    };

    struct LookAndFeelMethods
    {
        virtual ~LookAndFeelMethods() = default;
        virtual void drawTablePath (juce::Graphics&, TableEditor&, juce::Path&, juce::Rectangle<float> area, float lineThickness) = 0;
        virtual void drawTablePoint (juce::Graphics&, TableEditor&, juce::Rectangle<float> tablePoint, bool isEdge, bool hover, bool clicked) = 0;
        virtual void drawTableRuler (juce::Graphics&, TableEditor&, juce::Rectangle<float> area, float lineThickness, double position) = 0;

        /** Whether the ruler covers no more than a few pixels around its position: only they are painted then when it moves. */
        virtual bool isTableRulerNarrow() const     { return true; }
    };

    /** Takes all colours from the editor. */
    struct FlatTableLookAndFeel : public juce::LookAndFeel_V3,
                                  public LookAndFeelMethods
    {
        void drawTablePath (juce::Graphics&, TableEditor&, juce::Path&, juce::Rectangle<float> area, float lineThickness) override;
        void drawTablePoint (juce::Graphics&, TableEditor&, juce::Rectangle<float> tablePoint, bool isEdge, bool hover, bool clicked) override;
        void drawTableRuler (juce::Graphics&, TableEditor&, juce::Rectangle<float> area, float lineThickness, double position) override;
    };

    /** Pale, without a background. */
    struct OrvaTableLookAndFeel : public juce::LookAndFeel_V3,
                                  public LookAndFeelMethods
    {
        void drawTablePath (juce::Graphics&, TableEditor&, juce::Path&, juce::Rectangle<float> area, float lineThickness) override;
        void drawTablePoint (juce::Graphics&, TableEditor&, juce::Rectangle<float> tablePoint, bool isEdge, bool hover, bool clicked) override;
        void drawTableRuler (juce::Graphics&, TableEditor&, juce::Rectangle<float> area, float lineThickness, double position) override;
    };

    /** Told what the user does, in pixels of the editor and in values of the curve. */
    class Listener
    {
    public:
        virtual ~Listener() = default;
        virtual void pointDragStarted (juce::Point<int> position, float index, float value) = 0;
        virtual void pointDragEnded() = 0;
        virtual void pointDragged (juce::Point<int> position, float index, float value) = 0;
        virtual void curveChanged (juce::Point<int> position, float curveValue) = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    /** Without a table it edits one of its own, without an undo manager nothing can be undone. */
    explicit TableEditor (juce::UndoManager* = nullptr, Table* = nullptr);
    ~TableEditor() override;

    void setEditedTable (Table*);
    Table* getEditedTable() const noexcept                      { return editedTable.get(); }

    /** The ruler follows this module from now on. With an index its table is edited as well. */
    void connectToLookupTableProcessor (Processor*, int tableIndex = -1);

    /** Dragged points snap to these x values, from 0 to 1. */
    void setSnapValues (const juce::Array<float>& newValues)    { snapValues = newValues; }

    void setTableLookAndFeel (bool shouldBeFlat);

    /** Draws instead of the editor's own look, which stays its component look. */
    void setScriptedLookAndFeel (juce::LookAndFeel*);

    juce::String textWithoutTable = "No table";

    /** The text of a point's position while it is dragged. */
    std::function<juce::String (float x, float y)> valueTextFunction;
    juce::String getValueText (float x, float y) const;

    /** Off where the owner shows the values in its own way. */
    void setValuePopupEnabled (bool shouldShowValue) noexcept   { showsValuePopup = shouldShowValue; }

    void addListener (Listener* l)                              { listeners.add (l); }
    void removeListener (Listener* l)                           { listeners.remove (l); }

    //==============================================================================
    /** Moves the ruler, 0 to 1. */
    void indexChanged (float newPosition) override;
    void changeListenerCallback (SafeChangeBroadcaster*) override;

    juce::String getCopyPasteTypeName() const override          { return "Table Data"; }
    void copySelection() override;
    void pasteOverSelection() override;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics& g) override         { drawSelectionOutline (g, *this); }
    void resized() override;

private:
    class DragPoint;
    class Ruler;
    class TableAction;

    struct Contents
    {
        juce::Array<Table::GraphPoint> points;
        juce::String values;            ///< of a discrete table, where they don't follow from the points
    };

    bool canBeEdited() const                                    { return isEnabled() && editedTable != nullptr; }
    int findSegmentEnd (int x) const;
    int snap (int x) const;
    juce::Point<int> getPosition (Table::GraphPoint) const;
    Table::GraphPoint getGraphPoint (juce::Point<int>) const;

    void createDragPoints();
    void startDrag (DragPoint&);
    void endDrag();
    DragPoint& addDragPoint (juce::Point<int>);
    void removeDragPoint (DragPoint*);
    void updateTable();
    void updateTableToPathTransform();
    Contents getContents() const;
    void beginEdit();
    void endEdit();
    void paintValuePopup (juce::Graphics&, const DragPoint&);
    LookAndFeelMethods& getDrawingMethods();

    juce::UndoManager* const undoManager;
    std::unique_ptr<juce::LookAndFeel> tableLook;
    LookAndFeelMethods* scriptedLook = nullptr;             ///< draws instead of the editor's own
    MidiTable fallbackTable;
    WeakReference<Table> editedTable;
    WeakReference<Processor> connectedModule;
    juce::Font font;
    juce::Path path;
    juce::Array<float> snapValues;
    WeakListenerList<Listener> listeners;
    bool showsValuePopup = true;

    std::vector<std::unique_ptr<DragPoint>> dragPoints;     ///< from left to right
    juce::Component::SafePointer<DragPoint> draggedPoint;
    float dragStartX = 0.0f;                                ///< of the point, from 0 to 1
    std::optional<Contents> contentsBefore;                 ///< while somebody edits
    std::unique_ptr<Ruler> ruler;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (TableEditor)
};

} // namespace orva
