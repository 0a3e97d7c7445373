#include "Corpus.h"

namespace orva
{

namespace
{

using juce::String;
using juce::ValueTree;

/** The stream form of a tree that was XML before, so all values are texts. */
juce::MemoryBlock toStreamForm (const ValueTree& tree)
{
    juce::MemoryBlock bytes;
    juce::MemoryOutputStream stream (bytes, false);
    ValueTree::fromXml (*tree.createXml()).writeToStream (stream);
    stream.flush();
    return bytes;
}

ValueTree createProcessor (const String& type, const String& id)
{
    return { "Processor", { { "Type", type }, { "ID", id }, { "Bypassed", false } },
             { { "EditorStates", { { "BodyShown", "1" }, { "Visible", "1" }, { "Solo", "0" } } }, { "ChildProcessors", {} } } };
}

const juce::StringArray controlTypes { "ScriptSlider", "ScriptButton", "ScriptLabel", "ScriptComboBox", "ScriptTable", "ScriptSliderPack",
                                       "ScriptImage", "ScriptPanel", "ScriptedViewport", "ScriptAudioWaveform", "ScriptFloatingTile" };

const juce::StringArray controlProperties { "text", "visible", "enabled", "x", "y", "width", "height", "min", "max", "defaultValue", "tooltip",
                                            "bgColour", "itemColour", "itemColour2", "textColour", "macroControl", "saveInPreset",
                                            "isPluginParameter", "pluginParameterName", "isMetaParameter", "linkedTo", "useUndoManager",
                                            "parentComponent", "processorId", "parameterId", "mode", "stepSize", "middlePosition", "suffix",
                                            "filmstripImage", "numStrips", "isVertical", "scaleFactor", "mouseSensitivity", "radioGroup",
                                            "isMomentary", "fontName", "fontSize", "fontStyle", "alignment", "editable", "items", "opaque",
                                            "allowCallbacks", "popupMenuItems", "borderSize", "borderRadius", "ContentType", "Data" };

const juce::StringArray names { "Volume", "Attack", "Release", "Tone", "Drive", "Reverb", "Chorus", "Tremolo", "Rate", "Depth", "Width",
                                "Bell", "Body", "Tine", "Pickup", "Noise", "Pedal", "Velocity", "Tune", "Mix" };

} // namespace

Corpus::Corpus (const juce::File& folder)
{
    modules = juce::StringArray::fromLines (folder.getChildFile ("modules.txt").loadFileAsString().trim());

    for (const auto& line : juce::StringArray::fromLines (folder.getChildFile ("script-api.txt").loadFileAsString().trim()))
        for (const auto& function : juce::StringArray::fromTokens (line.fromFirstOccurrenceOf (" ", false, false), false))
            scriptCalls.add (line.upToFirstOccurrenceOf (" ", false, false) + "." + function);
}

/** A module from a line "Type Attribute=value ...", sound generators with their four chains. */
ValueTree Corpus::createModule (const String& line)
{
    auto words = juce::StringArray::fromTokens (line, false);
    const auto type = words[0];
    words.remove (0);

    auto module = createProcessor (type, pick (names) + (random.nextBool() ? String() : String (random.nextInt (9) + 1)));
    auto children = module.getChildWithName ("ChildProcessors");

    if (words.contains ("VoiceLimit=64"))
    {
        children.appendChild (createProcessor ("MidiProcessorChain", "Midi Processor"), nullptr);
        children.appendChild (createProcessor ("ModulatorChain", "GainModulation"), nullptr);
        children.appendChild (createProcessor ("ModulatorChain", "PitchModulation"), nullptr);
        children.appendChild (createProcessor ("EffectChain", "FX"), nullptr);

        for (int i = 1; i <= 2; ++i)
            children.getChild (i).setProperty ("Intensity", 1.0, nullptr);

        module.appendChild ({ "RoutingMatrix", { { "NumSourceChannels", 2 }, { "Channel0", 0 }, { "Send0", -1 }, { "Channel1", 1 }, { "Send1", -1 } } }, nullptr);
    }

    for (const auto& word : words)
    {
        const auto value = word.fromFirstOccurrenceOf ("=", false, false);
        module.setProperty (word.upToFirstOccurrenceOf ("=", false, false),
                            value.containsOnly ("-.0123456789") ? juce::var (value.getDoubleValue()) : juce::var (value), nullptr);
    }

    return module;
}

Corpus::Samples Corpus::createModules()
{
    Samples samples;

    for (int i = 0; i < 3; ++i)
        for (const auto& line : modules)
            samples.push_back (toStreamForm (createModule (line)));

    return samples;
}

ValueTree Corpus::createControl (int index)
{
    return { "Control", { { "type", pick (controlTypes) }, { "id", pick (names) + String (index) }, { "value", random.nextInt (100) * 0.01 } } };
}

Corpus::Samples Corpus::createUserPresets()
{
    Samples samples;

    for (int i = 0; i < 100; ++i)
    {
        ValueTree preset ("Preset", { { "Version", "1.3.2" } });
        ValueTree content ("Content", { { "Processor", "Interface" } });
        ValueTree storedModules ("Modules");

        for (int c = 0; c < 30; ++c)
            content.appendChild (createControl (c), nullptr);

        for (int m = 0; m < 6; ++m)
        {
            auto module = createModule (pick (modules));
            module.removeChild (module.getChildWithName ("EditorStates"), nullptr);
            storedModules.appendChild (module, nullptr);
        }

        ValueTree automation ("MidiAutomation", {}, { { "Controller", { { "Controller", random.nextInt (128) }, { "Processor", "Interface" },
                                                      { "MacroIndex", -1 }, { "Start", 0.0 }, { "End", 1.0 }, { "FullStart", 0.0 }, { "FullEnd", 1.0 },
                                                      { "Skew", 1.0 }, { "Interval", 0.01 }, { "Attribute", pick (names) }, { "Inverted", false } } } });

        for (const auto& child : { content, storedModules, automation, ValueTree ("MPEData", { { "Enabled", false } }) })
            preset.appendChild (child, nullptr);

        samples.push_back (toStreamForm ({ "PresetFile", { { "FileName", pick (names) + " " + pick (names) }, { "isDirectory", false } }, { preset } }));
    }

    return samples;
}

ValueTree Corpus::createSample (int index, int numMics)
{
    const auto root = 21 + index % 88;
    const auto layer = index / 88 % 4;
    const auto length = 40000 + random.nextInt (800000);

    const auto fileName = [&] (const String& mic)
    {
        return "{PROJECT_FOLDER}" + pick (names) + "_" + String (root) + "_v" + String (layer * 32 + 31) + "_r1" + mic + ".wav";
    };

    ValueTree sample ("sample", { { "Root", root }, { "LoKey", root }, { "HiKey", root + 1 }, { "LoVel", layer * 32 }, { "HiVel", layer * 32 + 31 }, { "RRGroup", 1 } });

    if (numMics == 1)
        sample.setProperty ("FileName", fileName ({}), nullptr);

    const auto addSometimes = [&] (std::initializer_list<std::pair<const char*, int>> properties)
    {
        if (random.nextBool())
            for (const auto& [name, value] : properties)
                sample.setProperty (name, value, nullptr);
    };

    addSometimes ({ { "LowerVelocityXFade", 8 }, { "UpperVelocityXFade", 8 } });
    addSometimes ({ { "ID", index }, { "Volume", 0 }, { "Pan", 0 }, { "Pitch", 0 }, { "Normalized", 0 }, { "NormalizedPeak", 1 } });
    addSometimes ({ { "SampleStart", 0 }, { "SampleEnd", length }, { "SampleStartMod", 0 } });
    addSometimes ({ { "LoopEnabled", 1 }, { "LoopStart", length / 2 }, { "LoopEnd", length }, { "LoopXFade", 4096 } });
    addSometimes ({ { "SampleState", 0 }, { "Reversed", 0 }, { "Duplicate", 0 } });
    addSometimes ({ { "MonolithOffset", random.nextInt (90000000) }, { "MonolithLength", length }, { "SampleRate", 44100 }, { "MonolithSplitIndex", 0 } });

    for (int mic = 0; numMics > 1 && mic < numMics; ++mic)
        sample.appendChild ({ "file", { { "FileName", fileName (mic == 0 ? "_Close" : "_Room") } } }, nullptr);

    return sample;
}

Corpus::Samples Corpus::createSampleMaps()
{
    Samples samples;

    for (int i = 0; i < 200; ++i)
    {
        const auto numMics = 1 + i % 2;

        ValueTree map ("samplemap", { { "ID", pick (names) }, { "SaveMode", "2" }, { "RRGroupAmount", "1" },
                                      { "MicPositions", numMics == 1 ? ";" : "Close;Room;" } });

        for (int s = 0; s < 24; ++s)
            map.appendChild (createSample (random.nextInt (352), numMics), nullptr);

        samples.push_back (toStreamForm (map));
    }

    return samples;
}

String Corpus::createStatement()
{
    const auto name = pick (names);
    const auto call = pick (scriptCalls);
    const auto object = call.upToFirstOccurrenceOf (".", false, false);
    const auto variable = object == object.toLowerCase() ? name + "." + call.fromFirstOccurrenceOf (".", false, false) : call;

    switch (random.nextInt (10))
    {
        case 0:  return "const var " + name + " = Content.getComponent(\"" + name + "\");\n";
        case 1:  return "const var " + name + " = Content.addKnob(\"" + name + "\", " + String (random.nextInt (900)) + ", " + String (random.nextInt (600)) + ");\n";
        case 2:  return name + ".set(\"" + pick (controlProperties) + "\", " + String (random.nextInt (128)) + ");\n";
        case 3:  return "const var " + name + " = Synth.getModulator(\"" + name + "\");\n";
        case 4:  return "reg " + name.toLowerCase() + " = " + variable + "();\n";
        case 5:  return "if (value > 0.5)\n    {\n        " + variable + "(value);\n    }\n";
        case 6:  return "for (i = 0; i < " + name + ".length; i++)\n        " + variable + "(i);\n";
        case 7:  return variable + "(\"" + name + "\", value);\n";
        case 8:  return "return " + variable + "(" + name.toLowerCase() + ");\n";
        default: return variable + "(0);\n";
    }
}

String Corpus::createScript()
{
    String script ("Content.makeFrontInterface(900, 600);\n\n");

    for (int i = 0; i < 12; ++i)
        script << createStatement();

    for (int i = 0; i < 3; ++i)
    {
        const auto name = pick (names);
        script << "\ninline function on" << name << "Control(component, value)\n{\n    local index = 0;\n    " << createStatement()
               << "    " << createStatement() << "}\n\nContent.getComponent(\"" << name << "\").setControlCallback(on" << name << "Control);\n";
    }

    script << "\n" << pick (names) << ".setPaintRoutine(function(g)\n{\n    g.fillAll(this.get(\"bgColour\"));\n    g.setColour(Colours.white);\n"
              "    g.drawAlignedText(this.get(\"text\"), [0, 0, this.getWidth(), this.getHeight()], \"centred\");\n});\n";

    for (const auto* callback : { "onNoteOn()", "onNoteOff()", "onController()", "onControl(number, value)", "onTimer()" })
        script << "function " << callback << "\n{\n    " << createStatement() << "}\n ";

    return script;
}

Corpus::Samples Corpus::createScripts()
{
    Samples samples;

    for (int i = 0; i < 150; ++i)
        samples.push_back (toStreamForm ({ "Script", { { "FileName", pick (names) + ".js" }, { "Content", createScript() } } }));

    return samples;
}

} // namespace orva
