#include "scripting/engine/root/RootObject.h"
#include "base/debug/ScriptComplaint.h"
#include "scripting/engine/nodes/BlockStatement.h"
#include "scripting/engine/parse/BlockCheck.h"
#include "scripting/engine/parse/ExpressionTreeBuilder.h"
#include "scripting/engine/root/CycleBreaker.h"

namespace orva::script
{

juce::DynamicObject& Scope::getObject() const noexcept
{
    return frame != nullptr ? static_cast<juce::DynamicObject&> (*frame) : root;
}

//==============================================================================
RootObject::Ptr HomeScript::get() const
{
    const juce::SpinLock::ScopedLockType l (lock);

    if (root == nullptr)
        throw juce::String ("The script of this function was deleted");

    return root;
}

void HomeScript::clear() noexcept
{
    const juce::SpinLock::ScopedLockType l (lock);
    root = nullptr;
}

//==============================================================================
RootObject::RootObject (ScriptEnvironment::Ptr e) : environment (std::move (e)), specialData (*this, retiredConstants), builtins (*this) {}
RootObject::~RootObject() = default;

RootObject::Run::Run (RootObject& root)
    : lane (root.getLane (root.environment->getCurrentLane())),
      entry (lane, lane.lane == Lane::audio ? root.secondsAllowedForAudio.load() : root.secondsAllowed.load()),
      scope (root, lane)
{
    if (! entry.isInside())
        throw juce::String ("The script engine is stopped or busy");

    // Complaints of native code from before this run have no place in this script
    if (entry.isOutermost() && ScriptComplaint::isListening())
        ScriptComplaint::takeAll();
}

RootObject::Run::~Run()
{
    if (entry.isOutermost() && lane.lane != Lane::audio)
        scope.root.releaseRetired();
}

/** Replaced constants may still be read by the other lanes, and by nobody once each of them was seen idle. */
void RootObject::releaseRetired() noexcept
{
    if (retiredConstants.isEmpty())
        return;

    auto* cells = retiredConstants.takeAll();

    for (auto& lane : lanes)
        if (lane.isRunning() && ! lane.isRunningOnThisThread())
            return retiredConstants.giveBack (cells);

    Constant::Retired::deleteAll (cells);
}

//==============================================================================
void RootObject::execute (const juce::String& code, bool allowConstDeclarations)
{
    Run run (*this);
    std::unique_ptr<BlockStatement> block;

    {
        const juce::ScopedLock lock (parseLock);
        ExpressionTreeBuilder parser (code, {}, *this, run.scope.run);

        if (allowConstDeclarations)
            parser.preprocessNamespaces();
        else
            checkBlocks (*parser.location.source);

        block = parser.parseScript (allowConstDeclarations);
    }

    auto& statements = *block;

    if (allowConstDeclarations)
        declaringCode.push_back (std::move (block));

    statements.perform (run.scope, nullptr);
}

juce::var RootObject::evaluate (const juce::String& code)
{
    Run run (*this);
    ExpPtr expression;

    {
        const juce::ScopedLock lock (parseLock);
        ExpressionTreeBuilder parser (code, {}, *this, run.scope.run);
        parser.preprocessNamespaces();
        expression = parser.parseExpression();
    }

    return expression->getResult (run.scope);
}

//==============================================================================
void RootObject::stop()
{
    constexpr int maxMilliseconds = 5000;

    for (auto& lane : lanes)
        lane.requestStop();

    for (auto& lane : lanes)
        for (int i = 0; i < maxMilliseconds && lane.isRunning() && ! lane.isRunningOnThisThread(); ++i)
            juce::Thread::sleep (1);
}

bool RootObject::isRunning() const noexcept
{
    return std::any_of (lanes.begin(), lanes.end(), [] (auto& lane) { return lane.isRunning(); });
}

bool RootObject::isRunningOnThisThread() const noexcept
{
    return std::any_of (lanes.begin(), lanes.end(), [] (auto& lane) { return lane.isRunningOnThisThread(); });
}

void RootObject::extendDeadline (double seconds)
{
    getLane (environment->getCurrentLane()).extendDeadline (seconds);
}

juce::String RootObject::describe (const CodeLocation& place) const
{
    return place.toString (specialData.scriptName.isNotEmpty() ? specialData.scriptName : "onInit");
}

void RootObject::reportOnce (const CodeLocation& place, const juce::String& text, bool isWarning)
{
    reportOnce (describe (place) + ": " + text, isWarning);
}

void RootObject::reportOnce (const juce::String& report, bool isWarning)
{
    {
        const juce::ScopedLock lock (reportLock);

        if (! reports.insert (report).second)
            return;
    }

    isWarning ? environment->warn (report) : environment->report (report);
}

void RootObject::clear()
{
    home->clear();

    CycleBreaker cycles;
    specialData.addValuesTo (cycles);

    for (int i = 0; i < getVariables().size(); ++i)
        cycles.add (getVariables()[i].value.get());

    specialData.clear();
    declaringCode.clear();
    clearValues();
    cycles.breakCycles();
}

bool RootObject::checkOwnReferences (ThreadData& data, const juce::Identifier&)
{
    data.progress.showStatus ("Checking root variables");

    for (int i = 0; i < getVariables().size(); ++i)
    {
        auto& variable = getVariables()[i];

        if (! checkReferencesOfVar (data, variable.value.get(), variable.name) || data.progress.shouldStop())
            return false;
    }

    return specialData.checkOwnReferences (data, "rootNamespace");
}

//==============================================================================
juce::String Error::toString (const RootObject& root, const juce::Identifier& callbackId)
{
    if (root.specialData.callStackEnabled)
        return message + " \n:\t\t\t" + callbackId + "() - " + getEncodedLocation() + "\n";

    juce::String prefix;

    if (auto* callback = root.specialData.findCallback (callbackId); callback != nullptr && locationName.isEmpty() && callbackId.toString() != "onInit")
    {
        locationName = callback->getDebugName();
        prefix = locationName + " - ";
    }

    return prefix + getLocationString() + ": " + message + " ";
}

} // namespace orva::script
