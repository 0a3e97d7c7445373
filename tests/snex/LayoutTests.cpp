/*
 * Checks how the data of a compiled program is laid out, shown as text and set up again in another
 * block, and how types and numbers are handled around it. Places are measured as the distance in
 * bytes from data.getData(), so the tests don't depend on where the block lies in memory.
 */
#include "snex/types/SpanType.h"
#include "tests/snex/support/Programs.h"

using namespace snex::jit;

TEST_CASE ("Signal language: where members lie")
{
    snex::test::Program program ("int a = 1; double b = 2.0; struct P { int x = 3; double y = 4.0; float z = 5.0f; }; P p; span<P, 2> ps; wrap<4> w = { 6 }; dyn<P> d = ps;");
    REQUIRE (program.getError() == "");

    const auto& data = program.functionClass->getData();
    // Gives the distance of a variable from the start of the data, or that of a member if its name
    // is given, which is looked up as a child of the variable.
    const auto offset = [&] (const char* name, const char* member = "")
    {
        const NamespacedIdentifier id (name);
        return (int) ((char*) data.getDataPointer (*member != 0 ? id.getChildId (member) : id) - data.getData());
    };

    // The int a fills bytes 0 to 3, and the double moves up from 4 to 8. P takes 20 bytes: x at 0,
    // y at 8 and z at 16, with nothing added after z. So p runs from 16 to 36, ps follows
    // directly, and w comes after two more P, 40 bytes later.
    CHECK (offset ("b") == 8);
    CHECK (offset ("p") == 16);
    CHECK (offset ("p", "y") == 24);
    CHECK (offset ("p", "z") == 32);
    CHECK (offset ("ps") == 36);
    CHECK (offset ("w") == 36 + 40);
    CHECK (data.getDataPointer (NamespacedIdentifier ("q")) == nullptr);

    juce::String text;
    int indentation = 0;
    const auto& spans = data.findVariable (NamespacedIdentifier ("ps"))->getType();
    spans.complexType->dumpTable (text, indentation, data.getData(), data.getData() + offset ("ps"));
    CHECK (text.startsWith ("  Span[0]: \n    int P::x{ Value: 3, Size: 4, Offset: 36, Absolute: "));
    CHECK (text.contains ("double P::y{ Value: 4., Size: 8, Offset: 44, "));

    // Each block has a view of its own span.
    juce::HeapBlock<char> other (data.getDataSize(), true);
    data.initialiseBlock (other);
    // The view d keeps its address 8 bytes into itself. It must point to ps in other and not to ps
    // in data, or two blocks would write into the same elements.
    CHECK (*(char**) (other + offset ("d") + 8) == other + offset ("ps"));
}

TEST_CASE ("Signal language: showing many elements takes no longer than they are")
{
    snex::test::Program program ("span<float, 20000> s; dyn<float> d = s;");
    const auto& data = program.functionClass->getData();
    const auto start = juce::Time::getMillisecondCounter();

    // Both the span and the view of it are shown, and each text must reach the last element,
    // 19999.
    for (const auto* const member : data.getMembers())
    {
        juce::String text;
        int indentation = 0;
        member->getType().complexType->dumpTable (text, indentation, data.getData(), data.getData() + member->position);
        CHECK (text.contains ("float [19999]{ Value: 0.f, Size: 4, "));
    }

    CHECK (juce::Time::getMillisecondCounter() - start < 10000);       // it was minutes
}

TEST_CASE ("Signal language: the second variable of a name changes nothing")
{
    snex::test::Program program ("span<int, 2> s; int d = 7; int e = 8; dyn<int> d = s;");
    REQUIRE (program.getError() == "");
    // The first definition counts. Setting up the view as well would write over d and over e right
    // behind it.
    CHECK (*(int*) program.functionClass->getData().getDataPointer (NamespacedIdentifier ("d")) == 7);
    CHECK (*(int*) program.functionClass->getData().getDataPointer (NamespacedIdentifier ("e")) == 8);
}

TEST_CASE ("Signal language: one type, one object")
{
    // Compared again after the inner block, when the program is gone: a type that something still
    // held would leave the number higher.
    const auto numBefore = ComplexType::numInstances.load();

    {
        snex::test::Program program ("span<float, 8> a; span<float, 8> b; float4 c; span<float, 4> d; using T = float4; T e;");
        const auto& data = program.functionClass->getData();
        const auto getType = [&] (const char* name) { return data.findVariable (NamespacedIdentifier (name))->getType(); };

        CHECK (getType ("a").complexType == getType ("b").complexType);
        // float4 is another name for the span of four floats, so c and d share one object,
        // whichever name they were declared with.
        CHECK (getType ("c").complexType == getType ("d").complexType);
        CHECK (getType ("e").toString() == "float4");
    }

    CHECK (ComplexType::numInstances == numBefore);
}

TEST_CASE ("Signal language: numbers as text")
{
    // Whole numbers keep their point, which marks them as double, and digits beyond the precision
    // shown are rounded away: 20.0000001 becomes "20.".
    for (const auto& [number, text] : { std::pair (100.0, "100."), std::pair (2.5, "2.5"), std::pair (20.0000001, "20."), std::pair (1.0e-10, "1e-10"), std::pair (-0.25, "-0.25"),
                                        std::pair (1.0e30, "1e+30") })
        CHECK (TypedValue (number).toString() == text);
}
