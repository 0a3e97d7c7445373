#include "scripting/engine/nodes/ControlFlow.h"
#include "base/variables/SharedArray.h"
#include "base/variables/SharedProperties.h"
#include "scripting/engine/nodes/Assignments.h"
#include "scripting/engine/run/DeepValues.h"
#include "scripting/engine/run/ObjectKind.h"

namespace orva::script
{

StatementResult LoopStatement::perform (Scope& scope, juce::var* returnedValue)
{
    const auto holds = [&] { return limit != nullptr ? limit->LessThanOp::isTrue (scope) : condition->isTrue (scope); };

    initialiser->perform (scope, nullptr);
    const UnqualifiedName::Counting counting (counterOfScript, scope);

    for (bool skipsTest = isDoLoop;; scope.run.checkTime (location))
    {
        if (! std::exchange (skipsTest, false) && ! holds())
            return StatementResult::normal;

        if (const auto result = body->perform (scope, returnedValue); result != StatementResult::normal)
        {
            if (result == StatementResult::returned)        return result;
            if (result == StatementResult::breakRequested)  return StatementResult::normal;

            skipsTest = isDoLoop;       // `continue` starts the next round of a do loop without looking at its condition
        }

        if (counter == nullptr || ! counter->tryToCount (scope))
            iterator->perform (scope, nullptr);
    }
}

//==============================================================================
static int countIterations (const juce::var& iterable, const CodeLocation& location)
{
    if (isArray (iterable))
        return SharedArray (iterable).size();

    const ObjectKind kind (iterable);

    if (auto* buffer = kind.getBuffer())
        return buffer->size;

    if (auto* object = kind.getDynamicObject())
        return SharedProperties (*object).size();

    location.throwError ("no iterable type");
}

StatementResult ForInStatement::perform (Scope& scope, juce::var* returnedValue)
{
    /** Restores the loop around this one, however the loop ends. */
    struct Nesting
    {
        Nesting (Scope& s, ForInRun& run) noexcept : scope (s)      { run.outer = std::exchange (scope.currentLoop, &run); }
        ~Nesting() noexcept                                         { scope.currentLoop = scope.currentLoop->outer; }
        Scope& scope;
    };

    ForInRun run { iterator, iterable->getResult (scope) };
    const auto numIterations = countIterations (run.object, location);
    const Nesting nesting (scope, run);

    for (; run.index < numIterations; ++run.index)
    {
        const auto result = body->perform (scope, returnedValue);

        if (result == StatementResult::returned)        return result;
        if (result == StatementResult::breakRequested)  break;

        scope.run.checkTime (location);
    }

    return StatementResult::normal;
}

ForInRun* LoopStatement::IteratorName::findRun (const Scope& scope) const noexcept
{
    auto* run = scope.currentLoop;

    while (run != nullptr && run->iterator != name)
        run = run->outer;

    return run;
}

bool LoopStatement::IteratorName::isElementOf (const Scope& scope, const juce::var& array) const noexcept
{
    const auto* run = findRun (scope);
    return run != nullptr && bitsOf (run->object).object == bitsOf (array).object;
}

const juce::var& LoopStatement::IteratorName::evaluate (Scope& scope, Value& newValue)
{
    const auto* run = findRun (scope);

    if (run == nullptr)
        return newValue.setUndefined();

    if (isArray (run->object))
    {
        if (! SharedArray (run->object).read (run->index, newValue.clear()))
            location.throwError ("Loop iterator index invalid. Do not change the array in a for...in loop");

        return newValue.get();
    }

    const ObjectKind kind (run->object);

    if (auto* buffer = kind.getBuffer())
        return newValue.set (static_cast<double> (buffer->getSample (run->index)));

    if (auto* object = kind.getDynamicObject())
        return newValue.make ([&] { return SharedProperties (*object).getName (run->index).toString(); });

    location.throwError ("Illegal iterator target");
}

void LoopStatement::IteratorName::assign (Scope& scope, const juce::var& value)
{
    const auto* run = findRun (scope);

    if (run == nullptr)
        return;

    if (isArray (run->object))
    {
        if (SharedArray array (run->object); ! array.replace (run->index, value))
            array.add (value);

        return;
    }

    const ObjectKind kind (run->object);

    if (auto* buffer = kind.getBuffer())
        buffer->setSample (run->index, static_cast<float> (toDouble (value)));
    else if (auto* object = kind.getDynamicObject())
        SharedProperties (*object).setValue (run->index, value);
}

//==============================================================================
StatementResult ReturnStatement::perform (Scope& scope, juce::var* returnedValue)
{
    if (returnedValue != nullptr)
        returnValue.getInto (scope, Value::at (bitsOf (*returnedValue)));

    return StatementResult::returned;
}

//==============================================================================
CaseStatement::~CaseStatement()
{
    delete values.load();
}

const std::vector<juce::var>& CaseStatement::getValues (Scope& scope)
{
    if (const auto* known = values.load (std::memory_order_acquire))
        return *known;

    auto labels = std::make_unique<std::vector<juce::var>>();

    for (auto& condition : conditions)
        labels->push_back (condition->getResult (scope));

    // When two lanes get here at once, the first one's labels count.
    const std::vector<juce::var>* expected = nullptr;

    if (values.compare_exchange_strong (expected, labels.get()))
        return *labels.release();

    return *expected;
}

bool CaseStatement::matches (Scope& scope, const juce::var& value)
{
    for (auto& label : getValues (scope))
        if (atPlace (location, [&] { return isEqual (value, label); }))
            return true;

    return false;
}

StatementResult SwitchStatement::perform (Scope& scope, juce::var* returnedValue)
{
    const auto value = condition->getResult (scope);

    for (auto& clause : cases)
    {
        if (! clause->matches (scope, value))
            continue;

        const auto result = clause->body->perform (scope, returnedValue);

        if (result == StatementResult::returned)        return result;
        if (result == StatementResult::breakRequested)  return StatementResult::normal;
    }

    if (defaultCase != nullptr && defaultCase->body->perform (scope, returnedValue) == StatementResult::returned)
        return StatementResult::returned;

    return StatementResult::normal;
}

} // namespace orva::script
