#pragma once

#include "snex/types/TypedValue.h"

namespace snex
{

/** The values between braces, such as { 1, 2.0f, { 3, 4 } }. Don't change a list once a type has it. */
class InitialiserList final : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<InitialiserList>;

    class ChildBase : public juce::ReferenceCountedObject
    {
    public:
        using Ptr = juce::ReferenceCountedObjectPtr<ChildBase>;

        /** Gives the value when there is exactly one. */
        virtual bool getValue (jit::TypedValue&) const = 0;
        virtual InitialiserList::Ptr createChildList() const = 0;
        virtual juce::String toString() const = 0;
    };

    class ImmediateChild;
    class ListChild;

    InitialiserList() = default;

    /** A list with one value. */
    explicit InitialiserList (const jit::TypedValue&);

    void addImmediateValue (const jit::TypedValue&);

    /** Adds what the list holds at this moment. */
    void addChildList (const InitialiserList&);

    int size() const noexcept                       { return children.size(); }

    juce::Result getValue (int index, jit::TypedValue&) const;

    /** The list at that index, or null for a single value. */
    Ptr getChildList (int index) const;

    /** The texts of all children, one after the other. */
    juce::String toString() const;

private:
    juce::ReferenceCountedArray<ChildBase> children;
};

class InitialiserList::ImmediateChild final : public ChildBase
{
public:
    explicit ImmediateChild (const jit::TypedValue& v) : value (v) {}

    bool getValue (jit::TypedValue& result) const override      { result = value; return true; }
    InitialiserList::Ptr createChildList() const override       { return new InitialiserList (value); }
    juce::String toString() const override                      { return value.toString(); }

private:
    const jit::TypedValue value;
};

class InitialiserList::ListChild final : public ChildBase
{
public:
    explicit ListChild (const InitialiserList& l) { list.children = l.children; }

    bool getValue (jit::TypedValue& result) const override      { return list.size() == 1 && list.children.getFirst()->getValue (result); }
    InitialiserList::Ptr createChildList() const override;
    juce::String toString() const override                      { return "{ " + list.toString() + "}"; }

private:
    InitialiserList list;
};

} // namespace snex
