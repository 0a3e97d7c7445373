#pragma once

#include "nodes/algorithm/WrapperNode.h"
#include "nodes/compiled/SimpleJit.h"

namespace scriptnode::core
{

/** Edits the formula of a node. Green: it is in use. Red: what is wrong with it stands below. Yellow: so does what C++ would compute otherwise. */
class SimpleJitComponent final : public juce::Component,
                                 private juce::TextEditor::Listener,
                                 private juce::Value::Listener
{
public:
    SimpleJitComponent (WrapperNode&, const simple_jit&);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void textEditorReturnKeyPressed (juce::TextEditor&) override;
    void textEditorFocusLost (juce::TextEditor& e) override         { textEditorReturnKeyPressed (e); }
    void textEditorEscapeKeyPressed (juce::TextEditor&) override    { valueChanged (code); }
    void valueChanged (juce::Value&) override;

    WrapperNode& node;
    const simple_jit& formula;
    juce::Value code;
    juce::String errorMessage, warning;
    juce::TextEditor editor;
};

} // namespace scriptnode::core
