#pragma once

#include "studio/graph/UserEdit.h"

namespace scriptnode
{

/** Makes an editor for the program of a node. The value holds its text, the buffer handler gives it the module's data. */
using CodeEditorCreator = std::unique_ptr<juce::Component> (*) (NodeBase&, const juce::Value& code);

/** The graph editor knows code editors only by this. Without one, programs can't be edited. */
void setCodeEditorCreator (CodeEditorCreator) noexcept;

/** Shows the program of a node in place of the panel in which the component is. Does nothing for a node without one. */
void showCodeEditor (NodeBase&, juce::Component& caller);

} // namespace scriptnode
