#include "nodes/algorithm/HardcodedNode.h"
#include "nodes/algorithm/OrvaDspBase.h"
#include "nodes/network/DspHelpers.h"
#include "nodes/network/NodeBase.h"

namespace scriptnode
{

CombinedParameter::CombinedParameter (const ParameterData& inner) : callback (inner.callback), id (inner.id), value { inner.defaultValue } {}

double CombinedParameter::Input::get() const
{
    return DspHelpers::convertFrom0To1 (range, converter != nullptr ? converter (value) : value);
}

CombinedParameter::Input* CombinedParameter::find (const juce::Identifier& operation)
{
    const auto name = operation.toString();
    return name == "SetValue" ? &value : name == "Multiply" ? &factor : name == "Add" ? &offset : nullptr;
}

void CombinedParameter::change (Input& input, double newValue)
{
    input.value = newValue;

    if (callback != nullptr)
        callback (value.get() * factor.get() + offset.get());
}

void CombinedParameter::setRange (const juce::Identifier& operation, const ParameterRange& range)
{
    if (auto* input = find (operation))
        input->range = range;
}

void CombinedParameter::addConversion (const juce::Identifier& converter, const juce::Identifier& operation)
{
    if (auto* input = find (operation))
        input->converter = DspHelpers::getConverter (converter);
}

//==============================================================================
void HardcodedNode::registerNode (OrvaDspBase& inner, const juce::String& id)
{
    ParameterList list;

    if (auto* compound = inner.getAsHardcodedNode())
    {
        inner.createParameters (list);
        nodes.insert (nodes.end(), compound->nodes.begin(), compound->nodes.end());
        nodes.push_back ({ &inner, id });
    }
    else
    {
        nodes.push_back ({ &inner, id });    // by this name it finds its properties
        inner.createParameters (list);
    }

    for (auto& parameter : list)
    {
        parameter.id = id + "." + parameter.id;
        internalParameterList.add (std::move (parameter));
    }
}

OrvaDspBase* HardcodedNode::findNode (const juce::String& id) const
{
    const auto found = std::find_if (nodes.begin(), nodes.end(), [&id] (const auto& n) { return n.id == id; });
    return found != nodes.end() ? found->algorithm : nullptr;
}

juce::String HardcodedNode::getNodeId (const OrvaDspBase* inner) const
{
    const auto found = std::find_if (nodes.begin(), nodes.end(), [inner] (const auto& n) { return n.algorithm == inner; });
    return found != nodes.end() ? found->id : juce::String();
}

//==============================================================================
void HardcodedNode::setParameterDefault (const juce::String& id, double value)
{
    for (auto& parameter : internalParameterList)
    {
        if (parameter.id == id)
        {
            parameter.setDefaultValue (value);
            parameter.callUnscaled (value);
            return;
        }
    }
}

void HardcodedNode::setParameterDefaults (std::initializer_list<std::pair<const char*, double>> values)
{
    for (const auto& [id, value] : values)
        setParameterDefault (id, value);
}

void HardcodedNode::setNodeProperty (const juce::String& id, const juce::var& value)
{
    auto property = node->getValueTree().getChildWithName (PropertyIds::Properties).getChildWithProperty (PropertyIds::ID, id);

    if (property.isValid())
    {
        property.setProperty (PropertyIds::Value, value, nullptr);
        property.setProperty (PropertyIds::Public, false, nullptr);
    }
}

ParameterData HardcodedNode::getParameter (const juce::String& id, const ParameterRange& range) const
{
    const auto* found = std::find_if (internalParameterList.begin(), internalParameterList.end(), [&id] (const auto& p) { return p.id == id; });
    auto parameter = found != internalParameterList.end() ? *found : ParameterData ("undefined");
    parameter.range = range;
    return parameter;
}

CombinedParameter& HardcodedNode::getCombinedParameter (const juce::String& id, const ParameterRange& range, const juce::Identifier& operation)
{
    const auto parameter = getParameter (id, range);
    auto found = std::find_if (combinedParameters.begin(), combinedParameters.end(), [&] (const auto& c) { return c->getId() == parameter.id; });

    if (found == combinedParameters.end())
        found = combinedParameters.insert (found, std::make_unique<CombinedParameter> (parameter));

    (*found)->setRange (operation, range);
    return **found;
}

void HardcodedNode::addParameter (ParameterList& list, const ParameterData& parameter)
{
    parameter.callUnscaled (parameter.defaultValue);
    list.add (parameter);
}

} // namespace scriptnode
