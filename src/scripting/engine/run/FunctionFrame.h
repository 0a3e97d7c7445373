#pragma once

#include <atomic>
#include <vector>
#include "base/variables/NameIndex.h"
#include "scripting/engine/run/Place.h"
#include "scripting/engine/run/Value.h"

namespace orva::script
{

/** The names that a function object's own code gives to variables: "this", its parameters and what it declares with var. */
struct FrameLayout : public juce::ReferenceCountedObject
{
    using Ptr = juce::ReferenceCountedObjectPtr<FrameLayout>;

    /** The place of the name, which is added unless it is there. */
    Place add (const juce::Identifier&);
    Place find (const juce::Identifier&) const noexcept;

    /** Each parameter has a place. Of two with one name the first is found. */
    void addParameter (const juce::Identifier&);

    /** -1 when there is no such name. */
    int indexOf (const juce::Identifier&) const noexcept;

    const std::vector<juce::Identifier>& getNames() const noexcept  { return names; }

    /** While the function is parsed: that of the one in whose code it stands, or null. */
    const FrameLayout* outer = nullptr;

private:
    std::vector<juce::Identifier> names;
    NameIndex places;
};

/** The variables of one running call of a function object.

    The function's own names stand in fixed places; names that others add, such as an inline function that it calls, are
    properties like those of any object. Functions see the variables of their callers, so a frame is also found by name.

    Scripts get hold of a frame as `this`. While its call runs, only the thread that runs it can use it that way. */
class FunctionFrame : public juce::DynamicObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<FunctionFrame>;

    FunctionFrame() = default;
    ~FunctionFrame() override;

    /** `thisObject` is what the code means by `this`. The caller keeps it alive, so it is copied only for who asks. */
    void begin (FrameLayout&, const VarBits& thisObject);

    /** Releases the variables, unless somebody keeps the frame: then they live as long as it does. */
    void end() noexcept;

    std::uintptr_t getOrigin() const noexcept           { return reinterpret_cast<std::uintptr_t> (values.data()); }
    juce::var& operator[] (size_t index) noexcept       { return reinterpret_cast<juce::var&> (values[index]); }

    /** Room for the value of a parameter. */
    Value& getParameter (size_t index) noexcept         { return Value::at (values[index + 1]); }

    /** The variable of that name, or null. */
    juce::var* find (const juce::Identifier&) noexcept;

    /** Whether a variable that was found here is one that the function itself declares. */
    bool isOwn (const juce::var& v) const noexcept      { return &bitsOf (v) >= values.data() && &bitsOf (v) < values.data() + values.size(); }

    /** Whether it belongs to a call of that function. */
    bool isOf (const FrameLayout* function) const noexcept      { return layout == function; }

    //==============================================================================
    bool hasProperty (const juce::Identifier&) const override;
    const juce::var& getProperty (const juce::Identifier&) const override;
    void setProperty (const juce::Identifier&, const juce::var&) override;
    void removeProperty (const juce::Identifier&) override;
    juce::DynamicObject::Ptr clone() override;
    void writeAsJSON (juce::OutputStream&, int indentLevel, bool allOnOneLine, int maximumDecimalPlaces) override;

private:
    void copyThis() noexcept;

    /** The place of one of the function's own names, or null. */
    juce::var* findOwn (const juce::Identifier&) noexcept;
    bool isOpen() const noexcept;
    const juce::var* findOpen (const juce::Identifier&) const noexcept;
    void releaseValues() noexcept;

    FrameLayout::Ptr layout;
    std::vector<VarBits> values;        // the first one is `this`
    VarBits borrowedThis { nullptr, 0 };
    std::atomic<juce::Thread::ThreadID> runningThread { nullptr };
};

} // namespace orva::script
