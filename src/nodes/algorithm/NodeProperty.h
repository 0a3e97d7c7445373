#pragma once

#include "base/threads/Relaxed.h"
#include "nodes/NodeNames.h"

namespace scriptnode
{

/** A setting of a node that is no parameter: nothing modulates it, scripts reach it with `set` and `get`.

    Its value is stored in the "Properties" of the node's tree. The node tells of every change, whoever made it. */
class NodeProperty
{
public:
    NodeProperty (const juce::Identifier& propertyId, const juce::var& initial, bool shouldBePublic = false);
    virtual ~NodeProperty();

    /** Finds the stored value or stores the default, and takes it over.

        An algorithm inside a compound node has to wait until that one has given it an id: then call this again without
        arguments. */
    void initialise (NodeBase* nodeToUse = nullptr, OrvaDspBase* owner = nullptr);

    /** Called by the node, on the thread that changes the value, and once by `initialise`. */
    virtual void valueChanged (const juce::var& newValue) = 0;

    const juce::Identifier& getId() const noexcept       { return id; }

    /** Invalid until it is initialised. */
    const juce::ValueTree& getTree() const noexcept      { return tree; }

protected:
    /** Once it is initialised. */
    NodeBase& getNode() const noexcept                   { return *node; }

    /** Changes the stored value, or only the property's own when no node has it. */
    void store (const juce::var& newValue);

private:
    const juce::Identifier id;
    const juce::var defaultValue;
    const bool isPublic;

    NodeBase* node = nullptr;
    OrvaDspBase* algorithm = nullptr;
    juce::ValueTree tree;

    JUCE_DECLARE_NON_COPYABLE (NodeProperty)
};

/** A property of type bool, int, float or juce::String. The audio thread may read all but texts. */
template <typename Type>
class NodePropertyT : public NodeProperty
{
public:
    using Callback = std::function<void (const juce::var&)>;

    NodePropertyT (const juce::Identifier& propertyId, Type initial, Callback c = {})
        : NodeProperty (propertyId, initial), value (initial), callback (std::move (c))
    {
    }

    Type get() const                     { return value; }
    void set (const Type& newValue)      { store (newValue); }

private:
    void valueChanged (const juce::var& newValue) override
    {
        if constexpr (std::is_same_v<Type, juce::String>)
            value = newValue.toString();
        else if constexpr (std::is_floating_point_v<Type>)
            value = std::isfinite (static_cast<Type> (newValue)) ? static_cast<Type> (newValue) : Type();
        else
            value = static_cast<Type> (newValue);

        if (callback != nullptr)
            callback (newValue);
    }

    std::conditional_t<std::is_same_v<Type, juce::String>, juce::String, Relaxed<Type>> value;
    const Callback callback;
};

} // namespace scriptnode
