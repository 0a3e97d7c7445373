#include "core/factory/ModuleRegistry.h"
#include <map>

namespace orva
{

namespace
{
    std::map<juce::Identifier, ModuleRegistry::Creator>& getCreators()
    {
        static std::map<juce::Identifier, ModuleRegistry::Creator> creators;
        return creators;
    }
}

void ModuleRegistry::add (const juce::Identifier& typeId, Creator creator)
{
    getCreators()[typeId] = creator;
}

bool ModuleRegistry::contains (const juce::Identifier& typeId)
{
    return getCreators().count (typeId) > 0;
}

juce::StringArray ModuleRegistry::getTypes()
{
    juce::StringArray types;

    for (const auto& [typeId, creator] : getCreators())
        types.add (typeId.toString());

    types.sort (false);
    return types;
}

std::unique_ptr<Processor> ModuleRegistry::create (const juce::Identifier& typeId, const ModuleArguments& arguments)
{
    const auto found = getCreators().find (typeId);
    return found != getCreators().end() ? found->second (arguments) : nullptr;
}

} // namespace orva
