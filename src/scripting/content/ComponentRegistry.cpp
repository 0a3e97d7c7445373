#include "scripting/content/ComponentRegistry.h"

#include <vector>
#include "scripting/content/ComponentWrapperRegistry.h"

namespace orva
{

namespace
{
    /** A short list that is searched by name. */
    template <typename Creator>
    class CreatorList
    {
    public:
        void add (const juce::Identifier& type, Creator creator)
        {
            if (find (type) == nullptr)
                entries.push_back ({ type, creator });
        }

        Creator find (const juce::Identifier& type) const
        {
            for (auto& entry : entries)
                if (entry.first == type)
                    return entry.second;

            return nullptr;
        }

    private:
        std::vector<std::pair<juce::Identifier, Creator>> entries;
    };

    CreatorList<ScriptingApi::ComponentRegistry::Creator>& getComponentTypes()
    {
        static CreatorList<ScriptingApi::ComponentRegistry::Creator> types;
        return types;
    }

    CreatorList<ComponentWrapperRegistry::Creator>& getWrapperTypes()
    {
        static CreatorList<ComponentWrapperRegistry::Creator> types;
        return types;
    }
}

void ComponentWrapperRegistry::add (const juce::Identifier& type, Creator creator)              { getWrapperTypes().add (type, creator); }
ComponentWrapperRegistry::Creator ComponentWrapperRegistry::find (const juce::Identifier& type) { return getWrapperTypes().find (type); }

namespace ScriptingApi
{

void ComponentRegistry::add (const juce::Identifier& type, Creator creator)         { getComponentTypes().add (type, creator); }
ComponentRegistry::Creator ComponentRegistry::find (const juce::Identifier& type)   { return getComponentTypes().find (type); }

} // namespace ScriptingApi

} // namespace orva
