#include "core/data/LookupTableProcessor.h"
#include "core/controller/MainController.h"
#include "core/factory/ValueText.h"

namespace orva
{

LookupTableProcessor::LookupTableProcessor (MainController* controller, std::initializer_list<const char*> keys)
    : savedKeys (keys.begin(), keys.end()), ownConverter (valueToPercentText)
{
    tableChangeBroadcaster.enablePooledUpdate (&controller->getUIUpdater());
}

void LookupTableProcessor::saveTables (juce::ValueTree& tree) const
{
    for (size_t i = 0; i < savedKeys.size(); ++i)
        if (const auto curve = getTable (static_cast<int> (i))->exportData(); isTableInUse() || curve.isNotEmpty())
            tree.setProperty (savedKeys[i], curve, nullptr);
}

void LookupTableProcessor::restoreTables (const juce::ValueTree& tree)
{
    for (size_t i = 0; i < savedKeys.size(); ++i)
        getTable (static_cast<int> (i))->restoreData (tree[savedKeys[i]]);
}

//==============================================================================
void LookupTableProcessor::addValueTextConverter (Converter converter, Processor* source)
{
    if (source == dynamic_cast<Processor*> (this))
    {
        ownConverter = std::move (converter);
    }
    else
    {
        std::erase_if (sourceConverters, [=] (auto& s) { return s.source == nullptr || s.source == source; });
        sourceConverters.push_back ({ std::move (converter), source });
    }

    applyValueTextConverter();
}

void LookupTableProcessor::removeValueTextConverter (const Processor* source)
{
    std::erase_if (sourceConverters, [=] (auto& s) { return s.source == nullptr || s.source == source; });
    applyValueTextConverter();
}

void LookupTableProcessor::applyValueTextConverter()
{
    const auto& converterInForce = sourceConverters.size() == 1 ? sourceConverters.front().converter : ownConverter;

    for (int i = 0; i < getNumTables(); ++i)
        getTable (i)->yConverter = converterInForce;
}

void LookupTableProcessor::sendTableIndexChangeMessage (bool synchronous, const Table* table, float position)
{
    if (const auto* module = dynamic_cast<const Processor*> (this); module != nullptr && module->isSilenced())
        return;

    ReadPosition newPosition { -1, position };

    for (int i = 0; i < getNumTables(); ++i)
        if (getTable (i) == table)
            newPosition.tableIndex = i;

    lastReadPosition = newPosition;

    if (synchronous)
        tableChangeBroadcaster.sendSynchronousChangeMessage();
    else
        tableChangeBroadcaster.sendPooledChangeMessage();
}

} // namespace orva
