#include "nodes/network/ModulationSourceNode.h"
#include "nodes/network/DspNetwork.h"

namespace scriptnode
{

void ModulationHistory::clear() noexcept
{
    std::fill (values.begin(), values.end(), 0.0f);
    position = 0;
    numNew = 0;
}

void ModulationHistory::write (float value, int numValues) noexcept
{
    isWriting = true;
    numValues = juce::jmin (numValues, size);
    auto index = position.get();

    for (int i = 0; i < numValues; ++i)
    {
        values[static_cast<size_t> (index)] = value;
        index = (index + 1) % size;
    }

    position = index;
    numNew = numNew + numValues;
    isWriting = false;
}

bool ModulationHistory::read (std::span<float> destination) noexcept
{
    if (isWriting || destination.size() != static_cast<size_t> (size))
        return false;

    const auto oldest = values.begin() + position.get();
    std::copy (values.begin(), oldest, std::copy (oldest, values.end(), destination.begin()));
    numNew = 0;
    return true;
}

//==============================================================================
class ModulationSourceNode::Target : public ConnectionBase
{
public:
    Target (ModulationSourceNode& s, const juce::ValueTree& tree) : ConnectionBase (s, tree), source (s)
    {
        DspHelpers::updateInvertedProperty (tree);
    }

    bool isModulationTarget() const override    { return true; }

    /** False when there is no such parameter. A target that isn't in the graph is disabled until it is. */
    bool follow (DspNetwork& network)
    {
        findTarget (network);

        if (target == nullptr)
            return false;

        if (hasMoved (network))
        {
            wasDisabled = ! wasDisabled;
            data.setProperty (PropertyIds::Enabled, ! wasDisabled, nullptr);
        }

        return true;
    }

    bool hasMoved (const DspNetwork& network) const
    {
        const auto* node = target->getParentNode();
        return node != nullptr && network.isInGraph (*node) == wasDisabled;
    }

    bool isEnabled() const                      { return data.getProperty (PropertyIds::Enabled, true); }

    Route createRoute()
    {
        auto set = createSetter();

        if (const auto& function = getExpression(); function != nullptr)
        {
            const auto calculate = [function, set] (double value) { set (function (value)); };
            return { calculate, calculate, target, term };
        }

        return { DspHelpers::getFunctionFrom0To1ForRange (DspHelpers::getRangeFromValueTree (data), data[PropertyIds::Inverted], set), set, target, term };
    }

private:
    ParameterRange getRangeOfTarget() const override
    {
        auto range = ConnectionBase::getRangeOfTarget();
        range.skew = source.sendsEvenValues() ? 1.0 : range.skew;
        return range;
    }

    const ModulationSourceNode& source;
    bool wasDisabled = false;
};

//==============================================================================
ModulationSourceNode::ModulationSourceNode (DspNetwork& network, const juce::ValueTree& tree) : NodeBase (network, tree)
{
    getModulationTargetTree();
}

ModulationSourceNode::~ModulationSourceNode()    { delete history; }

juce::ValueTree ModulationSourceNode::getModulationTargetTree()
{
    auto tree = getValueTree();
    return tree.getOrCreateChildWithName (PropertyIds::ModulationTargets, nullptr);
}

ConnectionBase* ModulationSourceNode::findConnectionTo (const NodeParameter& parameter) const
{
    const auto found = std::find_if (targets.begin(), targets.end(), [&] (auto& t) { return t->getTargetParameter() == &parameter; });
    return found != targets.end() ? found->get() : nullptr;
}

void ModulationSourceNode::partChanged (const juce::ValueTree& part)
{
    NodeBase::partChanged (part);

    if (part.hasType (PropertyIds::ModulationTargets) || part.hasType (PropertyIds::ModulationTarget))
        getNetwork()->followConnectionsOf (*this);
}

void ModulationSourceNode::rebuildTargets (DspNetwork& network)
{
    decltype (targets) newTargets;
    const auto tree = getModulationTargetTree();

    for (const auto& child : tree)
    {
        const auto known = std::find_if (targets.begin(), targets.end(), [&] (auto& t) { return t->getValueTree() == child; });
        const auto target = known != targets.end() ? *known : new Target (*this, child);

        if (target->follow (network))
            newTargets.push_back (target);
    }

    targets.swap (newTargets);
    hasOldRoutes = true;
}

void ModulationSourceNode::connectTargets()
{
    if (! std::exchange (hasOldRoutes, false))
        return;

    std::vector<Route> newRoutes, newTargets;

    for (auto& target : targets)
    {
        const auto hasChanged = target->hasChanged();

        if (! target->isEnabled())
            continue;

        newRoutes.push_back (target->createRoute());

        if (hasChanged)
            newTargets.push_back (newRoutes.back());
    }

    {
        const NetworkLock::ScopedLockType lock (getLink().networkLock);
        routes.swap (newRoutes);
    }

    for (const auto& route : newTargets)
        sendPresentValues (route);
}

void ModulationSourceNode::sendPresentValues (const Route& route)
{
    const auto firstVoice = sentValues.size() == 1 && getLink().isPolyphonic ? VoiceIndex::allVoices : 0;

    for (size_t voice = 0; voice < sentValues.size(); ++voice)
    {
        const ScopedVoice scope (getLink(), firstVoice + static_cast<int> (voice));     // no newer value comes between

        if (const auto value = sentValues[voice])
            route.send (*value, scalesValues);
    }
}

void ModulationSourceNode::setResting (bool shouldRest)
{
    if (resting == shouldRest)
        return;

    {
        const NetworkLock::ScopedLockType lock (getLink().networkLock);
        resting = shouldRest;
    }

    if (auto* shown = history.load(); shown != nullptr && shouldRest)
        shown->write (0.0f, ModulationHistory::size);
}

void ModulationSourceNode::addTargetsTo (ParameterDrivers& drivers) const
{
    for (auto& target : targets)
        if (target->isEnabled() && ! resting)
            target->addTo (drivers);
}

bool ModulationSourceNode::hasMovedTargets (const DspNetwork& network) const
{
    // A connection may have waited for a node that has come now.
    return getValueTree().getChildWithName (PropertyIds::ModulationTargets).getNumChildren() != static_cast<int> (targets.size())
        || std::any_of (targets.begin(), targets.end(), [&] (auto& target) { return target->hasMoved (network); });
}

//==============================================================================
void ModulationSourceNode::prepare (const PrepareSpecs& specs)
{
    if (! isModulationSource())
        return;

    sentValues.resize (getLink().isPolyphonic && ! isSharedByVoices() ? VoiceIndex::numSlots : 1);

    if (auto* shown = history.load())
        shown->clear();

    if (specs.sampleRate > 0.0)
        valuesPerSample = ModulationHistory::valuesPerSecond / specs.sampleRate;
}

ModulationHistory* ModulationSourceNode::getHistory()
{
    if (history == nullptr && isModulationSource())
        NetworkEdit::run (getLink(), [self = juce::ReferenceCountedObjectPtr (this)] (DspNetwork&)
        {
            if (self->history == nullptr)
                self->history = new ModulationHistory();
        });

    return history;
}

void ModulationSourceNode::sendValueToTargets (int numSamples, double value)
{
    if (auto* shown = history.load(); shown != nullptr && numSamples > 0 && ! resting && getLink().voiceIndex.isShown())
    {
        historyTime += numSamples * valuesPerSample;
        const auto numValues = static_cast<int> (historyTime);
        historyTime -= numValues;
        shown->write (static_cast<float> (value), numValues);
    }

    if (scalesValues)
        value = value > 0.0 ? juce::jmin (value, 1.0) : 0.0;

    for (const auto& route : routes)
        route.send (value, scalesValues);

    for (auto& sent : getVoices())
        sent = value;

    lastModValue = value;
}

/** The voices that a change by this thread concerns. */
std::span<std::optional<double>> ModulationSourceNode::getVoices() noexcept
{
    return getLink().voiceIndex.getChanged (std::span (sentValues));
}

void ModulationSourceNode::forgetSentValues()
{
    const NetworkLock::ScopedLockType lock (getLink().networkLock);

    // Where the voices share one value, it may still be true for the others.
    if (sentValues.size() > 1 || ! isStartingVoice())
        for (auto& sent : getVoices())
            sent.reset();

    for (const auto& route : routes)
        route.parameter->clearModulationValues (*route.term);
}

juce::String ModulationSourceNode::createCppClass (bool isOuterClass)
{
    const auto name = NodeBase::createCppClass (isOuterClass);
    return getModulationTargetTree().getNumChildren() > 0 ? "wrap::mod<" + name + ">" : name;
}

} // namespace scriptnode
