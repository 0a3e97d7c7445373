#include "scripting/engine/root/CycleBreaker.h"
#include "base/variables/SharedArray.h"
#include "base/variables/SharedProperties.h"

namespace orva::script
{

template <typename Function>
void CycleBreaker::forEachElement (const juce::var& container, Function&& function)
{
    if (isArray (container))
    {
        for (int i = 0;; ++i)
        {
            juce::var element;

            if (! SharedArray (container).read (i, element))
                return;

            function (element);
        }
    }

    const SharedProperties properties (*getPlainObject (container));

    for (int i = 0; i < properties.size(); ++i)
        function (properties.getValue (i));
}

CycleBreaker::Container* CycleBreaker::find (const juce::var& value)
{
    const auto found = isObject (value) || isArray (value) ? containers.find (bitsOf (value).object) : containers.end();
    return found != containers.end() ? &found->second : nullptr;
}

void CycleBreaker::add (const juce::var& value)
{
    std::vector<juce::var> waiting { value };

    while (! waiting.empty())
    {
        const auto next = std::move (waiting.back());
        waiting.pop_back();

        // Objects of other classes may hold references that can't be seen, so they count as in use.
        if ((isArray (next) || getPlainObject (next) != nullptr) && containers.try_emplace (bitsOf (next).object, Container { next }).second)
            forEachElement (next, [&waiting] (const juce::var& element)
            {
                if (isArray (element) || isObject (element))
                    waiting.push_back (element);
            });
    }
}

void CycleBreaker::countReferences()
{
    for (auto& entry : containers)
        forEachElement (entry.second.value, [this] (const juce::var& element)
        {
            if (auto* container = find (element))
                ++container->numReferences;
        });
}

void CycleBreaker::markWhatIsInUse()
{
    std::vector<Container*> waiting;

    const auto mark = [&waiting] (Container& container)
    {
        if (! std::exchange (container.isInUse, true))
            waiting.push_back (&container);
    };

    for (auto& [object, container] : containers)
        if (object->getReferenceCount() > container.numReferences + 1)      // this list has one
            mark (container);

    while (! waiting.empty())
    {
        const auto* next = waiting.back();
        waiting.pop_back();

        forEachElement (next->value, [&] (const juce::var& element)
        {
            if (auto* container = find (element))
                mark (*container);
        });
    }
}

void CycleBreaker::breakCycles()
{
    countReferences();
    markWhatIsInUse();

    for (auto& entry : containers)
    {
        if (entry.second.isInUse)
            continue;

        if (isArray (entry.second.value))
            SharedArray (entry.second.value).clear();
        else
            SharedProperties (*getPlainObject (entry.second.value)).clear();
    }

    containers.clear();
}

} // namespace orva::script
