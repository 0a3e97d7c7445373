#include <algorithm>
#include <cstring>
#include <string>
#include <vector>
#include "nodes/patch/RefCounted.h"

/*  A small patch library. Its patches are texts such as "gain 2 2 Gain Offset": the numbers of channels that go in and come out, and the
    parameters. The sound becomes input * Gain + Offset; patches without an input give the number of the last note while it is held.
    One whose first parameter is called "Memory" adds that number, the position of the wheel, and the first sample of each block that it has heard. */
namespace
{

using namespace soul::patch;

struct Text final : RefCountHelper<String>
{
    explicit Text (std::string t) : text (std::move (t)) {}
    const char* getCharPointer() const override     { return text.c_str(); }

    std::string text;
};

struct Knob final : RefCountHelper<Parameter>
{
    explicit Knob (const std::string& text) : label (new Text (text))
    {
        id = name = unit = label.get();
        minValue = 0.0f;
        maxValue = 2.0f;
        step = 0.0f;
        initialValue = 1.0f;
    }

    void unused4() override {}
    void setValue (float v) override                { value = v; }

    const RefCountingPtr<String> label;
    float value = 1.0f;
};

struct Player final : RefCountHelper<PatchPlayer>
{
    Player (const PatchPlayerConfiguration& c, uint32_t numIn, uint32_t numOut, const std::vector<std::string>& names)
        : configuration (c), input { nullptr, numIn }, output { nullptr, numOut }
    {
        for (const auto& name : names)
        {
            knobs.emplace_back (new Knob (name));
            parameters.push_back (knobs.back().get());
        }
    }

    void unused4() override {}
    void unused6() override {}
    bool isPlayable() const override                { return true; }
    Span<Bus> getInputBuses() const override        { return { &input, &input + (input.numChannels > 0) }; }
    Span<Bus> getOutputBuses() const override       { return { &output, &output + 1 }; }
    Span<Parameter*> getParameters() const override { return { parameters.data(), parameters.data() + parameters.size() }; }
    void reset() override                           { note = heard = wheel = 0.0f; }
    bool isCalled (const char* name) const          { return ! knobs.empty() && std::strcmp (knobs[0]->name->getCharPointer(), name) == 0; }

    bool needsRebuilding (const PatchPlayerConfiguration& c) const override
    {
        return c.sampleRate != configuration.sampleRate || c.maxFramesPerBlock != configuration.maxFramesPerBlock;
    }

    RenderResult render (RenderContext& context) override
    {
        if (isCalled ("Broken"))
            throw std::string ("This patch is broken");

        for (uint32_t i = 0; i < context.numMIDIMessagesIn; ++i)
        {
            const auto& [frameIndex, bytes] = context.incomingMIDI[i];
            const auto type = bytes[0] & 0xf0;

            if (type == 0x90 && frameIndex < context.numFrames)
                note = bytes[1];
            else if ((type == 0x80 && bytes[1] == note) || (type == 0xb0 && bytes[1] == 123))
                note = 0.0f;
            else if (type == 0xb0 && bytes[1] == 1)
                wheel = bytes[2];
        }

        const auto get = [this] (size_t index, float normal) { return index < knobs.size() ? static_cast<Knob*> (knobs[index].get())->value : normal; };

        if (isCalled ("Memory"))
            heard += context.inputChannels[0][0];

        // The first channel is the last: others may be made of it, and it is changed in place
        for (auto c = context.numOutputChannels; c-- > 0;)
            for (uint32_t i = 0; i < context.numFrames; ++i)
                context.outputChannels[c][i] = (context.numInputChannels > 0 ? context.inputChannels[std::min (c, context.numInputChannels - 1)][i] : note)
                                               * get (0, 1.0f) + get (1, 0.0f) + (isCalled ("Memory") ? heard + note + wheel : 0.0f);

        return RenderResult::ok;
    }

    const PatchPlayerConfiguration configuration;
    mutable Bus input, output;
    std::vector<RefCountingPtr<Knob>> knobs;
    mutable std::vector<Parameter*> parameters;
    float note = 0.0f, heard = 0.0f, wheel = 0.0f;
};

struct TextPatch final : RefCountHelper<Patch>
{
    explicit TextPatch (const std::string& text)
    {
        std::vector<std::string> words (1);

        for (const auto character : text)
        {
            if (character == ' ')
                words.emplace_back();
            else
                words.back().push_back (character);
        }

        words.resize (std::max<size_t> (words.size(), 3));
        numInputs = static_cast<uint32_t> (std::atoi (words[1].c_str()));
        numOutputs = static_cast<uint32_t> (std::atoi (words[2].c_str()));
        names.assign (words.begin() + 3, words.end());
    }

    void unused4() override {}
    void unused5() override {}
    void unused6() override {}

    PatchPlayer* compileNewPlayer (const PatchPlayerConfiguration& configuration, CompilerCache* cache, void*, void*, DebugMessageHandler* messages) override
    {
        if (cache != nullptr)
            cache->storeItemInCache ("../gain", "code", 4);

        messages->handleDebugMessage (0, "out", "compiled");
        return new Player (configuration, numInputs, numOutputs, names);
    }

    uint32_t numInputs, numOutputs;
    std::vector<std::string> names;
};

} // namespace

extern "C" __attribute__ ((visibility ("default"))) int getSOULPatchLibraryVersion()      { return libraryVersion; }

extern "C" __attribute__ ((visibility ("default"))) Patch* createSOULPatchBundle (VirtualFile* file, void*)
{
    std::string text (static_cast<size_t> (std::max<int64_t> (0, file->getSize())), ' ');
    file->read (0, text.data(), text.size());
    return text.rfind ("gain", 0) == 0 ? new TextPatch (text) : nullptr;
}
