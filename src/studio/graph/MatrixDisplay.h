#pragma once

#include "core/effects/RoutableProcessor.h"
#include "nodes/network/NodeBase.h"

namespace scriptnode
{

/** Which channel of a routing node goes where: a row for each that comes in, a column for each that goes out. A click connects them,
    a right-click makes a second destination. */
class MatrixDisplay : public juce::Component
{
public:
    MatrixDisplay (NodeBase&, RoutableProcessor::MatrixData&);

    /** Repaints what has changed. */
    void update();

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    juce::Rectangle<int> getCell (int source, int destination) const;
    juce::String describe() const;

    const NodeBase::Ptr node;
    RoutableProcessor::MatrixData& matrix;
    juce::String shown;
};

} // namespace scriptnode
