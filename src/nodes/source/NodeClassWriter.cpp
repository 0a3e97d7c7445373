#include "nodes/source/NodeClassWriter.h"

#include "base/trees/ValueTreeConversion.h"
#include "nodes/compiled/JitNodes.h"
#include "nodes/network/DspHelpers.h"
#include "nodes/network/MacroParameter.h"
#include "nodes/network/ModulationSourceNode.h"
#include "nodes/source/CodeHelpers.h"
#include "snex/runtime/Compiler.h"
#include "snex/runtime/JitExpression.h"

namespace scriptnode
{

using CodeHelpers::formatDouble;
using CodeHelpers::makeIdentifier;

static juce::String quote (const juce::String& text)
{
    return "\"" + text.replace ("\\", "\\\\").replace ("\"", "\\\"").replace ("\r", "\\r").replace ("\n", "\\n") + "\"";
}

static juce::String writeTitle (const juce::String& title)
{
    return "// " + title + " " + juce::String::repeatedString ("=", juce::jmax (0, 80 - title.length())) + "\n";
}

static juce::String writeRange (const ParameterRange& range)
{
    return "{ " + formatDouble (range.start) + ", " + formatDouble (range.end) + ", " + formatDouble (range.interval) + ", " + formatDouble (range.skew) + " }";
}

static ParameterRange makeFullRange()
{
    ParameterRange range (0.0, 1.0);
    range.interval = 0.0;
    return range;
}

/** An empty body gives "{}" on the same line. */
static juce::String writeFunction (const juce::String& head, const juce::String& body)
{
    return head + (body.isEmpty() ? juce::String (" {}") : "\n{\n" + body + "}");
}

static juce::String writeSnippetFunction (const juce::ValueTree& tree)
{
    return writeFunction ("String getSnippetText() const override", "return " + quote (orva::compressValueTree (tree)) + ";\n") + "\n\n";
}

/** Four blanks for each level. Namespaces don't count as one. */
static juce::String indent (const juce::String& text)
{
    juce::String result;
    auto depth = 0;
    auto followsNamespace = false;

    for (const auto& line : juce::StringArray::fromLines (text))
    {
        const auto trimmed = line.trim();

        if (trimmed.startsWithChar ('}'))
            depth = juce::jmax (0, depth - 1);

        if (! line.startsWith ("private:") && ! line.startsWith ("public:"))
            result << juce::String::repeatedString ("    ", depth);

        result << line << "\r\n";

        if (trimmed.startsWithChar ('{') && ! line.containsChar ('}') && ! followsNamespace)
            ++depth;

        followsNamespace = line.startsWith ("namespace");
    }

    return result;
}

//==============================================================================
static bool hasPolyphonicNodes (const NodeContainer& container)
{
    const auto children = container.getChildren();

    return container.isPolyphonic() && std::any_of (children.begin(), children.end(), [] (const auto& child)
    {
        const auto* inner = child->asContainer();
        return inner != nullptr ? hasPolyphonicNodes (*inner) : child->isPolyphonic();
    });
}

static juce::String writeAlias (const juce::String& name, const juce::String& type, const juce::StringArray& arguments)
{
    return "using " + name + " = " + type + "<" + arguments.joinIntoString (", ") + ">;\n";
}

/** The types of the containers, the inner ones first. */
static juce::String writeAliases (const NodeContainer& container)
{
    const auto path = container.getValueTree()[PropertyIds::FactoryPath].toString();
    juce::String text;
    juce::StringArray arguments;

    for (const auto& child : container.getChildren())
    {
        if (const auto* inner = child->asContainer())
            text << writeAliases (*inner);

        const auto& tree = child->getValueTree();
        auto name = child->createCppClass (false);

        if (tree[PropertyIds::DynamicBypass].toString().isNotEmpty())
            name = "bypass::yes<" + name + ">";
        else if (tree[PropertyIds::Bypassed])
            name = "skip<" + name + ">";

        if (static_cast<bool> (tree[PropertyIds::LockNumChannels]) || path == "container.multi")
            name = "fix<" + juce::String (static_cast<int> (tree[PropertyIds::NumChannels])) + ", " + name + ">";

        arguments.add (name);
    }

    const auto name = makeIdentifier (container.getNodeId()) + "_";
    return text + (arguments.isEmpty() ? "using " + name + " = core::empty;\n" : writeAlias (name, path.replace (".", "::"), arguments));
}

//==============================================================================
/** A program that has never been right stays as it is: whoever compiles the class learns why. */
static juce::String writeCodeAsCpp (const juce::ValueTree& properties)
{
    const auto code = PlayedText::get (properties.getChildWithProperty (PropertyIds::ID, "Code"), PropertyIds::Value);
    snex::jit::GlobalScope scope;
    scope.addOptimizationPass ("ConstantFolding");      // as in the node
    const auto text = snex::jit::Compiler (scope).writeAsCpp (code);
    return text.isNotEmpty() ? text : code;
}

/** The text of a program, as a class. */
static juce::String writeProgram (NodeBase& node, int numVoices, bool isRegistered)
{
    const auto id = makeIdentifier (node.getNodeId());
    auto* program = dynamic_cast<JitNodeBase*> (&node);
    const auto callbacks = program->getInternalJitNode().getUsedCallbacks();

    const auto getName = [] (int callback)
    {
        static constexpr std::array names { "Channel", "Frame", "Sample" };
        return juce::String (juce::isPositiveAndBelow (callback, names.size()) ? names[static_cast<size_t> (callback)] : "Inactive");
    };

    auto code = writeCodeAsCpp (node.getValueTree().getChildWithName (PropertyIds::Properties));

    if (! code.endsWithChar ('\n'))
        code << "\n";

    const auto body = writeTitle ("Definitions") + "\nSET_ORVA_NODE_ID (" + quote (node.getNodeId()) + ");\n"
                      + "SET_ORVA_FRAME_CALLBACK (" + getName (callbacks[0]) + ");\nSET_ORVA_BLOCK_CALLBACK (" + getName (callbacks[1]) + ");\n\n"
                      + writeTitle ("SNEX code body") + code
                      + writeTitle ("Autogenerated empty functions") + "\n" + writeSnippetFunction (node.getValueTree());

    juce::StringArray lines;

    for (const auto& line : juce::StringArray::fromLines (body))
        lines.add (line.trimCharactersAtStart ("\t"));

    return "\nnamespace " + id + "_impl\n{\n\nstruct instance: public jit_base\n{\n" + lines.joinIntoString ("\n") + "};\n"
           + (! isRegistered ? "" : numVoices < 2 ? "REGISTER_MONO_SNEX;\n" : "REGISTER_POLY_SNEX;\n") + "\n}\n\n"
           + writeAlias (id, "hardcoded_jit", { id + "_impl::instance", numVoices == 1 ? "1" : "NUM_POLYPHONIC_VOICES" });
}

juce::String NodeClassWriter::writeProgramClass (NodeBase& node, int numVoices)
{
    return indent (writeProgram (node, numVoices, true));
}

static juce::String writeInnerPrograms (const NodeContainer& container)
{
    juce::String text;

    for (const auto& child : container.getChildren())
    {
        if (const auto* inner = child->asContainer())
            text << writeInnerPrograms (*inner);
        else if (dynamic_cast<JitNodeBase*> (child.get()) != nullptr)
            text << writeProgram (*child, container.isPolyphonic() ? numPolyVoices : 1, false);
    }

    return text;
}

//==============================================================================
NodeClassWriter::NodeClassWriter (const NodeContainer& container) : outer (container)
{
    collect (outer, {});
}

void NodeClassWriter::collect (const NodeContainer& container, const juce::Array<int>& path)
{
    auto index = 0;

    for (const auto& child : container.getChildren())
    {
        auto childPath = path;
        childPath.add (index++);
        nodes.push_back (child);

        if (const auto* inner = child->asContainer())
            collect (*inner, childPath);
        else
            paths.emplace_back (child.get(), childPath);
    }
}

juce::String NodeClassWriter::findPath (const NodeBase& node) const
{
    for (const auto& [found, path] : paths)
    {
        if (found != &node)
            continue;

        juce::StringArray indexes;

        for (auto index : path)
            indexes.add (juce::String (index));

        return "FIND_NODE(obj, " + indexes.joinIntoString (", ") + ")";
    }

    return {};
}

juce::String NodeClassWriter::write() const
{
    const auto id = makeIdentifier (outer.getNodeId());
    const auto isPolyphonic = hasPolyphonicNodes (outer);

    const auto body = writeIdentity() + "\n" + writeSnippetFunction (outer.getValueTree())
                      + writeFunction ("void createParameters(Array<ParameterData>& data)", writeParameters()) + "\n\n";

    const auto programs = writeInnerPrograms (outer);

    const auto definition = (programs.isEmpty() ? juce::String() : writeTitle ("Inner SNEX classes") + programs + "\n")
                            + writeTitle ("Template Alias Definition") + writeAliases (outer) + "\n"
                            + (isPolyphonic ? "template <int NV> " : "") + "struct instance: public hardcoded<" + id + "_>\n{\n"
                            + (isPolyphonic ? "static constexpr int NumVoices = NV;\n\n" : "") + body + "};\n";

    const auto text = "\nnamespace " + id + "_impl\n{\n\n" + indent (definition) + (isPolyphonic ? "REGISTER_POLY;\n" : "REGISTER_MONO;\n") + "\n}\n\n";

    if (isPolyphonic)
        return text + "DEFINE_EXTERN_NODE_TEMPLATE (" + id + ", " + id + "_poly, " + id + "_impl::instance);\n"
               + "DEFINE_EXTERN_NODE_TEMPIMPL (" + id + "_impl::instance);\n";

    return text + "\nusing " + id + " = " + id + "_impl::instance;\n";
}

juce::String NodeClassWriter::writeIdentity() const
{
    const auto type = outer.getValueTree()[PropertyIds::FactoryPath].toString().fromFirstOccurrenceOf (".", false, false);
    const auto saysThatItIsNoSource = type == "chain" || type == "split" || type == "multi" || type == "midichain" || type.startsWith ("frame");

    return (hasPolyphonicNodes (outer) ? "SET_ORVA_POLY_NODE_ID (" : "SET_ORVA_NODE_ID (") + quote (outer.getNodeId()) + ");\n"
           + "GET_SELF_AS_OBJECT (instance);\n"
           + (saysThatItIsNoSource ? "SET_ORVA_NODE_IS_MODULATION_SOURCE (false);\n" : "");
}

/** The text of a setting's value. */
static juce::String writeValue (const juce::var& value)
{
    if (value.isBool())                         return static_cast<bool> (value) ? "true" : "false";
    if (value.isString())                       return quote (value.toString());
    if (value.isInt() || value.isInt64())       return value.toString();
    if (value.isDouble())                       return CodeHelpers::formatShortest (value);

    return quote ("undefined");
}

juce::String NodeClassWriter::writeParameters() const
{
    auto text = writeTitle ("Node Registration");

    for (const auto& path : paths)
        text << "registerNode(" << findPath (*path.first) << ", " << quote (path.first->getNodeId()) << ");\n";

    text << "\n" << writeTitle ("Parameter Initalisation");

    for (const auto& node : nodes)
        for (const auto& parameter : node->getParameters())
            text << "setParameterDefault(" << quote (node->getNodeId() + "." + parameter->getParameterId()) << ", " << formatDouble (parameter->getValue()) << ");\n";

    text << "\n" << writeTitle ("Setting node properties");

    for (const auto& node : nodes)
        for (const auto& setting : node->getValueTree().getChildWithName (PropertyIds::Properties))
            if (const auto id = setting[PropertyIds::ID].toString(); id != "Code" || dynamic_cast<JitNodeBase*> (node.get()) == nullptr)
                text << "setNodeProperty(" << quote (node->getNodeId() + "." + id) << ", " << writeValue (setting[PropertyIds::Value]) << ", "
                     << (setting[PropertyIds::Public] ? "true" : "false") << ");\n";

    juce::String modulation, callbacks;

    for (const auto& node : nodes)
    {
        modulation << writeModulationSource (*node);

        if (node->asContainer() != nullptr)
            for (const auto& parameter : node->getParameters())
                callbacks << writeTitle ("Internal parameter definition") << writeMacroParameter (*node, *parameter, true);
    }

    for (const auto& parameter : outer.getParameters())
        callbacks << writeMacroParameter (outer, *parameter, false);

    if (modulation.isNotEmpty())
        text << "\n" << writeTitle ("Internal Modulation") << modulation;

    if (callbacks.isNotEmpty())
        text << "\n" << writeTitle ("Parameter Callbacks") << callbacks;

    return text;
}

//==============================================================================
static juce::String getTargetName (const juce::ValueTree& connection)
{
    return quote (connection[PropertyIds::NodeId].toString() + "." + connection[PropertyIds::ParameterId].toString());
}

/** Whether several macro parameters set the same target. */
bool NodeClassWriter::isDrivenTwice (const juce::ValueTree& connection) const
{
    for (const auto& node : nodes)
        for (const auto& parameter : node->getParameters())
            if (parameter->matchesConnection (connection))
                return parameter->getConnectedMacroParameters().size() > 1;

    return false;
}

NodeClassWriter::Target NodeClassWriter::readTarget (const juce::ValueTree& connection, const juce::String& variable) const
{
    const auto formula = PlayedText::get (connection, PropertyIds::Expression);
    const auto operation = connection[PropertyIds::OpType].toString();
    auto expression = formula.isNotEmpty() ? snex::JitExpression::writeAsCpp (formula).replace ("Math.", "omath::") : juce::String();

    // Macro parameters send the plain value when a formula has never been right
    if (expression.isEmpty() && formula.isNotEmpty() && connection.hasType (PropertyIds::Connection))
        expression = "input";

    return { variable, operation != "SetValue" || isDrivenTwice (connection) ? operation : juce::String(), expression,
             expression.isEmpty() && static_cast<bool> (connection[PropertyIds::Inverted]) };
}

juce::String NodeClassWriter::writeMacroParameter (const NodeBase& node, const NodeParameter& parameter, bool isInner) const
{
    const auto range = DspHelpers::getRangeFromValueTree (parameter.getValueTree());
    const auto isNormalised = range.start == 0.0 && range.end == 1.0 && range.skew == 1.0;
    const auto name = (isInner ? node.getNodeId() + "." : juce::String()) + parameter.getParameterId();

    juce::String text, body;
    juce::StringArray captures;
    text << "ParameterData p(" << quote (name) << ", " << writeRange (range) << ");\n";

    if (const auto value = parameter.getValue(); value != 0.0)
        text << "p.setDefaultValue(" << formatDouble (value) << ");\n";

    text << "\n";

    if (! isNormalised)
        body << "input = outer.convertTo0to1(input);\n";

    auto number = 0;

    for (const auto& connection : parameter.getValueTree().getChildWithName (PropertyIds::Connections))
    {
        const auto isBypass = MacroParameter::isSwitch (connection);
        const auto target = readTarget (connection, (isBypass ? "bypass_target" : "param_target") + juce::String (++number));
        const auto isCombined = target.operation.isNotEmpty();
        const auto hasExpression = target.expression.isNotEmpty();
        const auto converter = hasExpression ? juce::String ("Identity") : connection[PropertyIds::Converter].toString();
        const auto hasRange = ! hasExpression && (converter == "SubtractFromOne" || DspHelpers::getConverter (converter) == nullptr);

        text << "auto " << target.variable << " = " << (isCombined ? "getCombinedParameter(" : "getParameter(") << getTargetName (connection) << ", "
             << writeRange (hasRange ? DspHelpers::getRangeFromValueTree (connection) : makeFullRange())
             << (isCombined ? ", " + quote (target.operation) : juce::String()) << ");\n";

        if (converter != "Identity")
            text << target.variable << (isCombined ? "->" : ".") << "addConversion(ConverterIds::" << converter << (isCombined ? ", " + quote (target.operation) : juce::String()) << ");\n";

        captures.add (target.variable);
        auto input = hasExpression ? target.expression : (target.isInverted ? "1.0 - input" : juce::String ("input"));

        if (converter == "Decibel2Gain" && ! isNormalised)
            input = "outer.convertFrom0to1(input)";     // which takes decibels
        else if (const auto scale = MacroParameter::getSwitchScale (range); isBypass && scale != 1.0)
            input << " * " << formatDouble (scale);

        if (! isBypass)
            body << target.variable << (isCombined ? "->" + target.operation : juce::String()) << "(" << input << ");\n";
        else if (! hasExpression)
            body << target.variable << ".setBypass(" << input << ");\n";
    }

    if (! isNormalised)
        captures.add ("outer = p.range");

    text << "\np.setCallback(" << writeFunction (" [" + captures.joinIntoString (", ") + "](double input)", body) << ");\n"
         << (isInner ? "internalParameterList" : "data") << ".add(std::move(p)); \n";

    return "{\n" + text + "}\n";
}

juce::String NodeClassWriter::writeModulationSource (NodeBase& node) const
{
    auto* source = node.asModulationSource();
    const auto targets = node.getValueTree().getChildWithName (PropertyIds::ModulationTargets);

    if (source == nullptr || targets.getNumChildren() == 0)
        return {};

    juce::String text, body;
    juce::StringArray captures;

    for (const auto& connection : targets)
    {
        const auto target = readTarget (connection, "mod_target" + juce::String (captures.size() + 1));
        const auto hasExpression = target.expression.isNotEmpty();

        text << "auto " << target.variable << " = getParameter(" << getTargetName (connection) << ", "
             << writeRange (hasExpression ? makeFullRange() : DspHelpers::getRangeFromValueTree (connection)) << ");\n";

        captures.add (target.variable);
        body << target.variable << (hasExpression || ! source->hasScaledValues() ? ".callUnscaled(" : "(")
             << (hasExpression ? target.expression : (target.isInverted ? "1.0 - input" : juce::String ("input"))) << ");\n";
    }

    text << writeFunction ("auto f =  [" + captures.joinIntoString (", ") + "](double input)", body) << ";\n\n"
         << "\nsetInternalModulationParameter(" << findPath (node) << ", f);\n";

    return "{\n" + text + "}\n";
}

} // namespace scriptnode
