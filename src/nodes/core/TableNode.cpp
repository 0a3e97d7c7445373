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
    for (auto& voice : voices.getChanged())
    {
        voice.tableIndex = index > -1.0 ? static_cast<int> (juce::jmin (index, 1.0e6)) : -1;
        voice.table = nullptr;
    }
}

SampleLookupTable* TableNode::findTable (int index) const noexcept
{
    return owner != nullptr && index < owner->getNumTables() ? dynamic_cast<SampleLookupTable*> (owner->getTable (index)) : nullptr;
}

void TableNode::reset() noexcept
{
    for (auto& voice : voices.getChanged())
        voice.value.set (0.0);
}

void TableNode::process (ProcessData& block) noexcept
{
    auto& voice = voices.get();

    if (voice.table == nullptr)
        voice.table = findTable (voice.tableIndex);

    if (voice.table == nullptr)
        return;

    voice.value.setIfDifferent (voice.table->getInterpolatedValue (juce::jmin (1.0f, block.getPeak()) * voice.table->getTableSize()));
    block.fill (static_cast<float> (voice.value.get()));
}

namespace core
{
    NodeForms getTable()    { return makeForms<TableNode>(); }
}

} // namespace scriptnode
