#pragma once

#include <atomic>
#include <vector>
#include <memory>
#include "base/variables/NameIndex.h"
#include "base/variables/ShortLock.h"
#include "base/variables/VarBits.h"

namespace orva::script
{

/** A value that scripts read without copying or locking it: it is never changed but replaced by a new one.

    The old one is kept until no script can be using it; see RootObject::releaseRetired. */
class Constant
{
public:
    struct Cell
    {
        juce::var value;
        Cell* next = nullptr;
    };

    /** Takes the cells that were replaced. */
    class Retired
    {
    public:
        ~Retired()      { deleteAll (takeAll()); }

        bool isEmpty() const noexcept   { return first.load (std::memory_order_relaxed) == nullptr; }
        Cell* takeAll() noexcept;
        void giveBack (Cell*) noexcept;
        static void deleteAll (Cell*) noexcept;

    private:
        friend class Constant;

        ShortLock lock;
        std::atomic<Cell*> first { nullptr };
    };

    explicit Constant (const juce::Identifier& n, const juce::var& initial) : name (n), cell (new Cell { initial }) {}
    ~Constant()                                     { delete cell.load(); }

    /** Only for code that runs in a lane. */
    const juce::var& get() const noexcept           { return cell.load (std::memory_order_acquire)->value; }

    /** For everyone else. */
    juce::var getCopy (Retired&) const;

    void set (const juce::var& newValue, Retired&);

    const juce::Identifier name;

private:
    std::atomic<Cell*> cell;

    JUCE_DECLARE_NON_COPYABLE (Constant)
};

/** The constants of a namespace in the order of their declaration. They never move. */
class ConstantStore
{
public:
    Constant* find (const juce::Identifier&) const noexcept;
    Constant& add (const juce::Identifier&, const juce::var& initial);
    void clear() noexcept                           { places.clear(); constants.clear(); }

    int size() const noexcept                       { return static_cast<int> (constants.size()); }
    Constant& operator[] (int index) const noexcept { return *constants[static_cast<size_t> (index)]; }

private:
    std::vector<std::unique_ptr<Constant>> constants;
    NameIndex places;
};

} // namespace orva::script
