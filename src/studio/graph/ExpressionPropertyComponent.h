#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace scriptnode
{

/** The curve of a formula for the values from 0 to 1. A click shows it large, with its numbers. It is red when the formula is wrong, and yellow when
    C++ would compute something else. */
class ExpressionDisplay : public juce::Component,
                          public juce::SettableTooltipClient,
                          private juce::Value::Listener
{
public:
    ExpressionDisplay (const juce::Value&, bool isSmall);

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    void valueChanged (juce::Value&) override       { readFormula(); rebuildPath(); }
    void readFormula();
    void rebuildPath();
    void paintValues (juce::Graphics&) const;
    void paintHover (juce::Graphics&) const;

    juce::Value formula;
    const bool isSmall;
    const int numValues;
    juce::Label errorLabel;
    bool isValid = false, hasWarning = false;
    std::vector<double> values;
    juce::Range<double> range;
    juce::Path path;
    float hoverX = -1.0f;
};

/** A formula, which Return stores, and its display. */
class ExpressionPropertyComponent : public juce::PropertyComponent,
                                    private juce::KeyListener
{
public:
    ExpressionPropertyComponent (const juce::String& name, const juce::Value&);

    void refresh() override {}

private:
    struct Content : public juce::Component
    {
        void resized() override;

        std::vector<juce::Component*> parts;
    };

    using juce::Component::keyPressed;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;

    juce::Value formula;
    juce::TextEditor editor;
    ExpressionDisplay display;
    Content content;
};

} // namespace scriptnode
