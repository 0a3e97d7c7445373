#include "tests/support/Messages.h"
#include "tests/support/Mouse.h"
#include "tests/support/Pictures.h"
#include "tests/support/player/RunLength.h"
#include "tests/ui/WidgetTestInstance.h"
#include "tests/ui/wrappers/ScriptedInterface.h"

using namespace orva;

namespace
{
    using ScriptComponent = ScriptingApi::ScriptComponent;

    /** One control of each kind, which the script, the host and presets change. */
    struct ChangingInterface : public test::ScriptedInterface
    {
        ChangingInterface() : ScriptedInterface (R"(
            const var controls = [Content.addButton ("Button", 0, 0), Content.addComboBox ("Menu", 0, 0), Content.addImage ("Image", 0, 0),
                                  Content.addKnob ("Knob", 0, 0), Content.addLabel ("Label", 0, 0), Content.addPanel ("Panel", 0, 0),
                                  Content.addSliderPack ("Sliders", 0, 0), Content.addTable ("Table", 0, 0), Content.addViewport ("List", 0, 0),
                                  Content.addAudioWaveform ("Audio", 0, 0), Content.addPanel ("Painted", 0, 0)];

            for (c in controls)
            {
                c.set ("width", 100);
                c.set ("height", 60);
                c.set ("saveInPreset", true);
            }

            controls[1].set ("items", "One\nTwo\nThree");
            controls[8].set ("useList", true);
            controls[8].set ("items", "One\nTwo\nThree");
            controls[10].setPaintRoutine (function (g)
            {
                g.fillAll (this.get ("bgColour"));
                g.setColour (0xFFFF0000);
                g.fillRect ([0, 0, this.getWidth() * this.getValue(), 20]);
            });
        )", {}, test::WidgetTestInstance::createParts()) {}

        /** A new value of the kind that the property has. */
        juce::var chooseProperty (const ScriptComponent& control, int index)
        {
            const auto name = control.getProperties().getId (index).toString();
            const auto value = control.getPropertyByIndex (index);
            const auto choices = control.getPropertyChoices (index);

            if (! choices.isEmpty())
                return choices[random.nextInt (choices.size())];

            if (name.containsIgnoreCase ("colour"))
                return (juce::int64) (0xff000000 | (juce::uint32) random.nextInt (0xffffff));

            if (value.isBool())
                return random.nextBool();

            if (value.isString())
                return name == "items" ? "Four\nFive" + juce::String (random.nextInt (9)) : "Text " + juce::String (random.nextInt (99));

            if (name == "x" || name == "y")
                return random.nextInt (200);

            return name == "width" || name == "height" ? juce::var (40 + random.nextInt (80)) : juce::var (1 + random.nextInt (12));
        }

        /** Returns what it has done. */
        juce::String change (ScriptComponent& control, int index)
        {
            const auto value = (float) random.nextInt (4) / 3.0f;

            switch (random.nextInt (6))
            {
                case 0:     script.setControlValue (index, value);                          return "the host sets " + juce::String (value);
                case 1:     control.setValue (value); control.changed();                    return "the script sets " + juce::String (value);

                case 2:
                {
                    auto preset = script.exportContent();
                    preset.getChildWithProperty ("id", control.getName().toString()).setProperty ("value", value, nullptr);
                    script.restoreContent (preset);
                    return "a preset sets " + juce::String (value);
                }

                default:
                {
                    const auto property = random.nextInt (control.getProperties().size());
                    const auto id = control.getProperties().getId (property);

                    // These properties need other modules.
                    if (juce::StringArray ("processorId", "parameterId", "macroControl").contains (id.toString()))
                        return {};

                    const auto newValue = chooseProperty (control, property);

                    // Other controls that hold some have parts of their own, before or behind them.
                    if (id.toString() == "parentComponent" && ! juce::StringArray ("", "Panel", "Painted").contains (newValue.toString()))
                        return {};

                    // Parents and links are no mere assignments.
                    if (random.nextBool() && ! juce::StringArray ("parentComponent", "linkedTo").contains (id.toString()))
                    {
                        control.writeAtIndex (property, newValue);
                        return id.toString() + " = " + newValue.toString();
                    }

                    control.setScriptObjectPropertyWithChangeMessage (id, newValue);
                    return id.toString() + " becomes " + newValue.toString();
                }
            }
        }

        juce::Random random;
    };
}

static bool looksSame (juce::Component& present, juce::Component& expected)
{
    return test::describeDifference (test::takePicture (present), test::takePicture (expected), { .differingPixels = 0.001 }).isEmpty();
}

TEST_CASE ("an open window shows what a new one would")
{
    const auto seed = test::randomTestSeed();
    MESSAGE ("ORVA_SEED=", seed);

    ChangingInterface f;
    f.random.setSeed (seed);
    const auto controls = f.script.getScriptingContent()->getComponents();
    std::map<int, juce::StringArray> changes;
    const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * test::randomTestSeconds();

    while (juce::Time::getMillisecondCounterHiRes() < end)
    {
        for (int i = 0; i < controls.size(); ++i)
            if (const auto text = f.change (*controls[i], i); text.isNotEmpty())
                changes[i].insert (0, text);     // the latest first

        auto fresh = std::make_unique<ScriptContentComponent> (&f.script);
        fresh->setSize (400, 300);

        const auto isSame = [&] (int i)
        {
            auto& present = *f.interface->getWrappers()[(size_t) i]->getComponent();
            auto& expected = *fresh->getWrappers()[(size_t) i]->getComponent();

            return present.isVisible() == expected.isVisible() && present.getParentComponent()->getName() == expected.getParentComponent()->getName()
                   && (! expected.isVisible() || looksSame (present, expected));
        };

        auto areAllSame = true;
        test::pumpMessages (80);

        for (int i = 0; i < controls.size(); ++i)
        {
            if (! test::waitUntil ([&] { return isSame (i); }, 1000))
            {
                areAllSame = false;
                FAIL_CHECK (controls[i]->getName().toString().toStdString(), ": ", changes[i].joinIntoString (", ").toStdString());
            }
        }

        // Places, and who lies in front
        if (areAllSame && ! test::waitUntil ([&] { return looksSame (*f.interface, *fresh); }, 1000))
        {
            areAllSame = false;
            juce::String all;

            for (const auto& [i, texts] : changes)
                all << controls[i]->getName().toString() << ": " << texts.joinIntoString (", ") << "; ";

            FAIL_CHECK (all.toStdString());
        }

        if (! areAllSame)
        {
            f.interface = std::move (fresh);
            changes.clear();
        }
    }
}
