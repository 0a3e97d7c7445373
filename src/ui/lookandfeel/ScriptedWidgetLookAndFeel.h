/*
 * Joins the drawing interfaces of JUCE's widgets, number tags, the preset browser, messages and
 * tables in one look, so a single object can serve them together. Drawing and fonts take separate
 * paths. For drawing, draw() is given the name of a script function and reports whether it exists,
 * which leaves the caller to choose the usual look. For fonts, the getters work out the usual font
 * first and pass it to getScriptFont(), which has it at hand when the script's look brings none.
 */
#pragma once

#include "core/controller/ControlledObject.h"
#include "scripting/graphics/ScriptedLookAndFeel.h"
#include "ui/lookandfeel/GlobalOrvaLookAndFeel.h"
#include "ui/lookandfeel/PresetBrowserLookAndFeel.h"
#include "ui/lookandfeel/ScriptedMessageLook.h"
#include "ui/widgets/NumberTag.h"
#include "ui/widgets/TableEditor.h"

namespace orva
{

/** The look of an instance's interface. It lets the functions of its script draw the controls; whatever that has no function for looks as usual.

    A function gets the graphics object and an object that describes the control: its "area", "text", "value", colours
    ("bgColour", "itemColour1", "itemColour2", "textColour") and what else matters to it; see the .cpp file. */
class ScriptedWidgetLookAndFeel : public GlobalOrvaLookAndFeel,
                                  public NumberTag::LookAndFeelMethods,
                                  public PresetBrowserLookAndFeelMethods,
                                  public ScriptedMessageLook,
                                  public TableEditor::LookAndFeelMethods,
                                  private ControlledObject
{
public:
    explicit ScriptedWidgetLookAndFeel (MainController*);

    // JUCE passes the position as a proportion from 0 to 1 and the angles in radians, clockwise
    // from the top. The current angle is therefore startAngle + proportion * (endAngle -
    // startAngle).
    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float proportion, float startAngle, float endAngle, juce::Slider&) override;
    // Here the positions are pixel coordinates along the slider, not proportions as for the rotary
    // slider. The minimum and maximum positions matter to styles with two or three thumbs.
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float sliderPos, float minSliderPos, float maxSliderPos,
                           juce::Slider::SliderStyle, juce::Slider&) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;

    void drawComboBox (juce::Graphics&, int width, int height, bool isButtonDown, int buttonX, int buttonY, int buttonW, int buttonH, juce::ComboBox&) override;
    // The fallback is the inherited comboBoxFont, not a call to the base method as in the other
    // font getters.
    juce::Font getComboBoxFont (juce::ComboBox&) override                       { return getScriptFont (comboBoxFont); }
    // JUCE calls this when the box is laid out, not at each repaint, so whatever is set on the
    // label here stays until the next layout.
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    void drawComboBoxTextWhenNothingSelected (juce::Graphics&, juce::ComboBox&, juce::Label&) override;

    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    // JUCE passes null for the icon or the text colour when the item has none of its own, so both
    // need a check before use.
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool isSeparator, bool isActive, bool isHighlighted,
                            bool isTicked, bool hasSubMenu, const juce::String& text, const juce::String& shortcutKeyText,
                            const juce::Drawable* icon, const juce::Colour* textColour) override;
    // The base class has to be named in this call. Without it the virtual call would come back to
    // this override and never end.
    juce::Font getPopupMenuFont() override                                      { return getScriptFont (GlobalOrvaLookAndFeel::getPopupMenuFont()); }

    // The thumb's start and size are pixels along the bar's direction: y and height when it is
    // vertical, x and width otherwise. JUCE passes a size of 0 when there is no thumb to show.
    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height, bool isVertical, int thumbStart, int thumbSize,
                        bool isMouseOver, bool isMouseDown) override;

    // JUCE paints a text button in two steps, this one first and then drawButtonText() on top of
    // it.
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted, bool isDown) override;
    void drawButtonText (juce::Graphics&, juce::TextButton&, bool isHighlighted, bool isDown) override;
    juce::Font getTextButtonFont (juce::TextButton& b, int height) override     { return getScriptFont (GlobalOrvaLookAndFeel::getTextButtonFont (b, height)); }

    // The text layout arrives finished: the alert window has already built it with the title and
    // message fonts below. A font chosen only while drawing would not change it.
    void drawAlertBox (juce::Graphics&, juce::AlertWindow&, const juce::Rectangle<int>& textArea, juce::TextLayout&) override;
    // JUCE treats a progress outside 0 to 1 as unknown, so it must not be turned into a bar width
    // without a check.
    void drawProgressBar (juce::Graphics&, juce::ProgressBar&, int width, int height, double progress, const juce::String& text) override;
    juce::Font getAlertWindowTitleFont() override                               { return getScriptFont (GlobalOrvaLookAndFeel::getAlertWindowTitleFont()); }
    juce::Font getAlertWindowMessageFont() override                             { return getScriptFont (GlobalOrvaLookAndFeel::getAlertWindowMessageFont()); }
    juce::Font getAlertWindowFont() override                                    { return getScriptFont (GlobalOrvaLookAndFeel::getAlertWindowFont()); }

    void drawNumberTag (juce::Graphics&, juce::Colour&, juce::Rectangle<int> area, int offset, int size, int number) override;

    void drawPresetBrowserBackground (juce::Graphics&, juce::Component& browser) override;
    void drawPresetBrowserColumnBackground (juce::Graphics&, juce::Rectangle<int> listArea, const juce::String& emptyText) override;
    void drawPresetBrowserTag (juce::Graphics&, bool isBlinking, bool isActive, bool isSelected, const juce::String& name, juce::Rectangle<int>) override;
    void drawPresetBrowserDialog (juce::Graphics&, juce::Rectangle<int> area, juce::Rectangle<int> textEntry, const juce::String& title, const juce::String& text) override;
    void drawPresetBrowserListItem (juce::Graphics&, int columnIndex, int rowIndex, const juce::String& name, juce::Rectangle<int>, bool isSelected, bool isInDeleteMode) override;
    void drawPresetBrowserSearchBar (juce::Graphics&, juce::Rectangle<int> area) override;
    // This is a const query without a graphics object, so it cannot go through draw(), which needs
    // one and is not const.
    juce::Colour getTextEntryGround() const override;

    // These fall back to the editor's own look.
    void drawTablePath (juce::Graphics&, TableEditor&, juce::Path&, juce::Rectangle<float> area, float lineThickness) override;
    void drawTablePoint (juce::Graphics&, TableEditor&, juce::Rectangle<float> tablePoint, bool isEdge, bool hover, bool clicked) override;
    void drawTableRuler (juce::Graphics&, TableEditor&, juce::Rectangle<float> area, float lineThickness, double position) override;
    // The answer depends on the script: true without a drawTableRuler function, false with one.
    // The name has to match the script's function exactly, or the ruler's width and its drawing no
    // longer agree.
    bool isTableRulerNarrow() const override                                    { return ! hasFunction ("drawTableRuler"); }

private:
    /** The font of the script's look, if there is one. */
    juce::Font getScriptFont (const juce::Font& otherwise) const;

    // Lets const methods such as isTableRulerNarrow() ask for a function without calling it.
    bool hasFunction (const char* name) const;

    /** Returns false when there is no such function. The members are only made when there is one. */
    template <typename MakeMembers>
    bool draw (juce::Graphics&, const char* function, juce::Component*, MakeMembers&&);

    // Takes its members ready-made and by value, where draw() takes something that makes them on
    // demand. Callers thus build them before it is known whether the function exists.
    bool drawBrowserPart (juce::Graphics&, const char* function, juce::NamedValueSet members);
};

} // namespace orva
