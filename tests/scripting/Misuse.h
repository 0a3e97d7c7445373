/*
 * Calls randomly chosen functions of script objects with arguments drawn from a fixed pool of
 * unsuitable values. One callAll takes an ApiClass and finds functions by their slots, the other
 * takes a dynamic object and finds them among its properties. Both end in call, which draws the
 * arguments and catches the strings that functions throw as errors.
 */
#pragma once

#include "scripting/content/PathObject.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/player/RunLength.h"

namespace orva::test
{

/** Calls functions with arguments that make no sense. */
class Misuse
{
public:
    // The given seed is added to that of the run, so that several users in one run can draw
    // different sequences.
    Misuse (ScriptInstance& i, int seed) : instance (i), path (new ScriptingObjects::PathObject (&instance.script)), random (randomTestSeed() + seed)
    {
        juce::DynamicObject::Ptr object (new juce::DynamicObject());
        object->setProperty ("Type", "Keyboard");

        // The pool is filled once: the path must exist by now, and the callback is the one that
        // the script has at this moment.
        values = { {}, juce::var::undefined(), 0, -1, 3, 1.0e30, -0.5, std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity(),
                   true, "", "addKnob", "centred", "0xFF00FF00", juce::Array<juce::var>(), juce::Array<juce::var> { 10, 20, 30, 40 },
                   juce::Array<juce::var> { -1.0e9, 0, 1.0e30, 5 }, juce::Array<juce::var> { "a", object.get(), 3, 4, 5, 6 },
                   object.get(), path.get(), instance.get ("callback") };
    }

    void callAll (ApiClass& object, int numRounds)
    {
        juce::Array<juce::Identifier> names;
        object.getAllFunctionNames (names);

        for (auto* name : { "openWebsite", "show", "browse", "isOnline" })      // they really do
            names.removeFirstMatchingValue (name);

        for (int i = 0; i < numRounds * names.size(); ++i)
        {
            // Draws with repetition, so numRounds is an average for each function and some may not
            // be called at all.
            const auto slot = object.findSlot (names[random.nextInt (names.size())]);

            if (instance.getKillStateHandler().isOnAudioThread() && ! object.runsOnAudioThread (slot))
                continue;       // scripts call these on theirs

            call ([&] (const juce::var* arguments) { object.invokeSlot (slot, arguments); });
        }
    }

    void callAll (juce::DynamicObject& object, int numRounds)
    {
        // Calls go through a copy, since a method might change the properties of its own object
        // during the loop. The var counts as an owner, so the caller must hold a reference too, or
        // the object is deleted when self goes.
        const juce::NamedValueSet methods (object.getProperties());
        const juce::var self (&object);

        for (int i = 0; i < numRounds * methods.size(); ++i)
        {
            const auto& method = methods.getValueAt (random.nextInt (methods.size())).getNativeFunction();
            // Tells the method that it has 0 to 3 arguments, so it also meets too few.
            call ([&] (const juce::var* arguments) { method ({ self, arguments, random.nextInt (4) }); });
        }
    }

    /** How often threads that work at once do so. */
    static int getNumRounds()       { return isLongRun() ? 10000 : 200; }

    ScriptInstance& instance;
    const juce::ReferenceCountedObjectPtr<ScriptingObjects::PathObject> path;
    juce::Array<juce::var> values;
    juce::Random random;

private:
    template <typename Function>
    void call (Function&& function)
    {
        // Filled up to the maximum, whatever number of arguments the function takes.
        juce::var arguments[ApiClass::maxArguments];

        for (auto& argument : arguments)
            argument = values[random.nextInt (values.size())];

        try
        {
            function (arguments);
        }
        catch (const juce::String&) {}      // becomes an error of the script
    }
};

} // namespace orva::test
