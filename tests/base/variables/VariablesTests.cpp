#include "base/variables/SharedArray.h"
#include "base/variables/SharedProperties.h"

#include <doctest/doctest.h>
#include <map>
#include <thread>

using namespace orva;

/** Everything in this folder stands on the memory layout of JUCE's values and containers. */
TEST_CASE ("Values and containers are laid out as the short cuts expect")
{
    CHECK (bitsOf (juce::var (-5)).int32 == -5);
    CHECK (bitsOf (juce::var (juce::int64 (1) << 40)).int64 == juce::int64 (1) << 40);
    CHECK (bitsOf (juce::var (2.5)).real == 2.5);
    CHECK (bitsOf (juce::var (true)).boolean);

    juce::DynamicObject::Ptr object (new juce::DynamicObject());
    CHECK (bitsOf (juce::var (object.get())).object == object.get());

    const juce::var values[] = { {}, juce::var::undefined(), 1, juce::int64 (1), 1.0, true, "a", object.get(), juce::Array<juce::var>(),
                                 juce::var (juce::var::NativeFunction()) };

    for (auto& a : values)
        for (auto& b : values)
            CHECK ((bitsOf (a).type == bitsOf (b).type) == a.hasSameTypeAs (b));

    juce::Array<juce::var> array { 1, "two", 3.0 };
    array.ensureStorageAllocated (100);
    const auto& list = reinterpret_cast<const ListBits<VarBits>&> (array);
    CHECK (list.numUsed == 3);
    CHECK (list.numAllocated >= 100);
    CHECK (list.elements[0].int32 == 1);

    object->setProperty ("x", 7);
    object->setProperty ("y", "text");
    CHECK (SharedProperties (*object).size() == 2);
    CHECK (SharedProperties (*object).getName (1).toString() == "y");
    CHECK (SharedProperties (*object).getValue (0) == juce::var (7));
}

TEST_CASE ("Arrays and objects are the same for JUCE and for the shared operations")
{
    const juce::var value (juce::Array<juce::var> { 1, "two" });
    SharedArray array (value);

    for (int i = 0; i < 100; ++i)
        array.add (juce::String (i));

    array.insert (1, 2.5);
    array.remove (0);
    CHECK (array.replace (1, "changed"));
    CHECK_FALSE (array.replace (102, 0));
    CHECK (value.size() == 102);
    CHECK (value[0] == juce::var (2.5));
    CHECK (value[1] == juce::var ("changed"));
    CHECK (value[101] == juce::var ("99"));

    value.getArray()->add ("end");
    CHECK (array.copy().getLast() == juce::var ("end"));
    array.clear();
    CHECK (value.size() == 0);

    juce::DynamicObject object;
    SharedProperties properties (object);

    for (int i = 0; i < 20; ++i)
        properties.write ("p" + juce::String (i), juce::String (i));

    properties.write ("p3", 3);
    object.setProperty ("p20", 20);
    CHECK (object.getProperty ("p3") == juce::var (3));
    CHECK (properties.getValue (20) == juce::var (20));
}

TEST_CASE ("An object with thousands of properties finds each of them, whoever has changed it")
{
    juce::Random random (1);
    juce::ReferenceCountedObjectPtr<IndexedObject> object (new IndexedObject());
    SharedProperties properties (*object);
    std::map<juce::String, int> expected;

    for (int i = 0; i < 30000; ++i)
    {
        const auto name = "p" + juce::String (random.nextInt (3000));

        if (const auto action = random.nextInt (10000); action < 8000)
            properties.write (name, expected[name] = i);
        else if (action < 9800)
            object->setProperty (name, expected[name] = i);
        else if (action < 9990)
            object->removeProperty (name), expected.erase (name);
        else
            action % 2 == 0 ? properties.clear() : object->getProperties().clear(), expected.clear();

        const auto wanted = "p" + juce::String (random.nextInt (3000));
        const auto found = expected.find (wanted);
        juce::var value;

        REQUIRE (properties.read (wanted, value) == (found != expected.end()));
        REQUIRE ((found == expected.end() || value == juce::var (found->second)));
        REQUIRE (properties.size() == (int) expected.size());
    }

    for (auto& [name, value] : properties.copy())
        CHECK (value == juce::var (expected.at (name.toString())));
}

TEST_CASE ("Several threads share variables, arrays and objects")
{
    VariableObject::Ptr variables (new VariableObject());
    const juce::var list (juce::Array<juce::var> { 0, 1, 2, 3 });
    juce::DynamicObject::Ptr object (new IndexedObject());
    std::atomic<int> numTorn { 0 };
    std::vector<std::thread> threads;

    for (int t = 0; t < 4; ++t)
    {
        threads.emplace_back ([&, t]
        {
            const juce::String text ("a text of thread " + juce::String (t));
            auto& slot = variables->getVariables().findOrAdd ("shared");

            for (int i = 0; i < 5000; ++i)
            {
                slot.set (i % 2 == 0 ? juce::var (text) : juce::var (t * 1000.0));
                SharedArray (list).replace (i % 4, text);
                SharedProperties (*object).write ("p" + juce::String (i % 40), text);
                variables->getVariables().findOrAdd ("v" + juce::String (i % 200)).set (i);

                juce::var element;
                SharedArray (list).read (t, element);
                const auto value = slot.get();

                if (! (value.isDouble() || value.toString().startsWith ("a text")) || element.isVoid())
                    ++numTorn;

                if (i % 50 == 0)
                    SharedArray (list).add (i);
            }
        });
    }

    for (auto& thread : threads)
        thread.join();

    CHECK (numTorn == 0);
    CHECK (variables->getVariables().size() == 201);
    CHECK (SharedProperties (*object).size() == 40);
}
