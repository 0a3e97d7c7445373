#include "scripting/processors/ComplexDataHolder.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

ComplexDataHolder::ComplexDataHolder (MainController* controller) : LookupTableProcessor (controller) {}
ComplexDataHolder::~ComplexDataHolder() = default;

SliderPackData* ComplexDataHolder::getSliderPackData (int index)
{
    auto* object = sliderPacks.get (index);
    return object != nullptr ? &object->getData() : nullptr;
}

const SliderPackData* ComplexDataHolder::getSliderPackData (int index) const
{
    return const_cast<ComplexDataHolder*> (this)->getSliderPackData (index);
}

Table* ComplexDataHolder::getTable (int index) const
{
    auto* object = tables.get (index);
    return object != nullptr ? &object->getTable() : nullptr;
}

//==============================================================================
template <typename Object>
void ComplexDataHolder::addObjects (NumberedObjects<Object>& list, int numToAdd)
{
    for (int i = 0; i < numToAdd; ++i)
        list.add (new Object (dynamic_cast<ProcessorWithScriptingContent*> (this)));
}

template <typename Object>
Object* ComplexDataHolder::getOrCreate (NumberedObjects<Object>& list, int index)
{
    if (index >= list.size())
        addObjects (list, 1);

    return list.get (index);
}

template ScriptingObjects::ScriptSliderPackData* ComplexDataHolder::getOrCreate (NumberedObjects<ScriptingObjects::ScriptSliderPackData>&, int);
template ScriptingObjects::ScriptTableData* ComplexDataHolder::getOrCreate (NumberedObjects<ScriptingObjects::ScriptTableData>&, int);
template ScriptingObjects::ScriptAudioFile* ComplexDataHolder::getOrCreate (NumberedObjects<ScriptingObjects::ScriptAudioFile>&, int);

//==============================================================================
static const juce::Identifier numSliderPacks ("NumSliderPacks"), numTables ("NumTables"), numAudioFiles ("NumAudioFiles");

void ComplexDataHolder::saveObjectCounts (juce::ValueTree& moduleTree) const
{
    const std::pair<const juce::Identifier&, int> counts[] =
    {
        { numSliderPacks, sliderPacks.size() }, { numTables, tables.size() }, { numAudioFiles, audioFiles.size() }
    };

    for (auto& [id, count] : counts)
        if (count > 0)
            moduleTree.setProperty (id, count, nullptr);
}

void ComplexDataHolder::restoreObjects (const juce::ValueTree& moduleTree)
{
    // Objects are small, but the number comes from outside.
    const auto readCount = [&] (const juce::Identifier& id) { return juce::jlimit (0, 1024, static_cast<int> (moduleTree[id])); };

    addObjects (sliderPacks, readCount (numSliderPacks));
    addObjects (tables, readCount (numTables));
    addObjects (audioFiles, readCount (numAudioFiles));
}

} // namespace orva
