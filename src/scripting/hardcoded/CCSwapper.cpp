#include "scripting/hardcoded/CCSwapper.h"
#include "scripting/content/components/ScriptSlider.h"

namespace orva
{

void CCSwapper::onInit()
{
    const auto addKnob = [this] (const char* name, int x)
    {
        auto knob = add<ScriptingApi::ScriptSlider> (name, x, 0);
        knob->setRange (0.0, 127.0, 1.0);
        return knob;
    };

    first = addKnob ("FirstCC", 0);
    second = addKnob ("SecondCC", 140);
    content().setSize (content().getWidth(), 50);
    content().setContentName (getName());
}

void CCSwapper::onController()
{
    // A knob of the instrument that turns them may stand between two numbers.
    const auto number = static_cast<int> (message->getControllerNumber()), a = static_cast<int> (valueOf (*first)), b = static_cast<int> (valueOf (*second));

    if (number == a || number == b)
        currentEvent->setControllerNumber (number == a ? b : a);
}

} // namespace orva
