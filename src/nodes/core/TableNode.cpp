#include "nodes/core/TableNode.h"
#include "core/data/LookupTableProcessor.h"
#include "nodes/algorithm/OrvaDspNodeBase.h"
#include "nodes/core/CoreNodes.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace scriptnode
{

void TableNode::initialise (NodeBase& node)
{
    owner = dynamic_cast<LookupTableProcessor*> (node.getScriptProcessor());
}

void TableNode::createParameters (ParameterList& list)
{
    if (owner != nullptr)
        list.add ({ "TableIndex", { 0.0, juce::jmax (1.0, static_cast<double> (owner->getNumTables())), 1.0 }, 0.0, [this] (double v) { setTableIndex (v); } });
}

void TableNode::setTableIndex (double index)
{
    tableIndex = index > -1.0 ? static_cast<int> (juce::jmin (index, 1.0e6)) : -1;
    findTable();
}

void TableNode::findTable() noexcept
{
    table = owner != nullptr ? dynamic_cast<SampleLookupTable*> (owner->getTable (tableIndex)) : nullptr;
}

void TableNode::reset() noexcept
{
    for (auto& value : values.getChanged())
        value.set (0.0);
}

void TableNode::process (ProcessData& block) noexcept
{
    if (table == nullptr)
        findTable();

    const auto* readTable = table.load();

    if (readTable == nullptr)
        return;

    auto& value = values.get();
    value.setIfDifferent (readTable->getInterpolatedValue (juce::jmin (1.0f, block.getPeak()) * readTable->getTableSize()));
    block.fill (static_cast<float> (value.get()));
}

namespace core
{
    NodeForms getTable()    { return makeForms<TableNode>(); }
}

} // namespace scriptnode
