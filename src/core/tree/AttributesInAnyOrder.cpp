#include "core/tree/AttributesInAnyOrder.h"
#include <algorithm>

namespace orva
{

thread_local AttributesInAnyOrder* AttributesInAnyOrder::current = nullptr;

void AttributesInAnyOrder::set (Processor& processor, const Attribute& attribute, float value, const std::function<void (const Attribute&, float)>& setNow)
{
    auto& module = modules[&processor];

    if (module.processor != &processor)     // another one may have stood at this address
        module = { &processor, {} };

    const auto read = [&] (const Attribute& a) { return a.access.get (processor); };
    const auto valueBefore = read (attribute);
    setNow (attribute, value);

    const auto known = std::find_if (module.given.begin(), module.given.end(), [&] (auto& g) { return g.attribute == &attribute; });

    if (known != module.given.end())
    {
        known->value = value;
        known->valueRead = read (attribute);
        return;
    }

    std::vector<Given*> tooEarly;

    for (auto& g : module.given)
        if (g.attribute > &attribute && read (*g.attribute) != g.valueRead)
            tooEarly.push_back (&g);

    // The value that it had before stays as it was.
    if (! tooEarly.empty())
    {
        setNow (attribute, valueBefore);

        for (auto* g : tooEarly)
            setNow (*g->attribute, g->valueBefore);

        setNow (attribute, value);

        for (auto* g : tooEarly)
        {
            g->valueBefore = read (*g->attribute);
            setNow (*g->attribute, g->value);
            g->valueRead = read (*g->attribute);
        }
    }

    module.given.push_back ({ &attribute, valueBefore, value, read (attribute) });
}

} // namespace orva
