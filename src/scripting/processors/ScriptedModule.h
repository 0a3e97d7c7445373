#pragma once

#include <deque>
#include "core/threads/LockHelpers.h"
#include "scripting/content/Content.h"
#include "scripting/processors/JavascriptProcessor.h"
#include "scripting/processors/ProcessorWithScriptingContent.h"

namespace orva
{

/** Base of all script modules but the MIDI processor: the base of an effect, a modulator or a synthesiser, with a script
    and with signal graphs.

    Their attributes are the controls of the interface, or the parameters of the graph in their place. */
template <class ModuleBase>
class ScriptedModule : public JavascriptProcessor,
                       public ProcessorWithScriptingContent,
                       public ModuleBase
{
public:
    juce::Path getSymbol() const override                       { return createScriptSymbol(); }

    juce::ValueTree exportAsValueTree() const override
    {
        auto tree = ModuleBase::exportAsValueTree();

        if (const auto controls = exportContent(); controls.isValid())
            tree.appendChild (controls, nullptr);

        saveScript (tree);
        return tree;
    }

    void restoreFromValueTree (const juce::ValueTree& tree) override
    {
        ModuleBase::restoreFromValueTree (tree);
        restoreScriptState (tree);
        restoreControlValues (tree);
    }

    void restoreOwnState (const juce::ValueTree& state) override
    {
        ModuleBase::restoreFromValueTree (state);
        restoreScriptValues (state, this->getStartFor (state));     // first, since controls may turn the same parameters
        restoreContent (state.getChildWithName ("Content"));
    }

    void startHasEnded() override                               { getScriptingContent()->rememberStart(); }

    void prepareToPlay (double sampleRate, int samplesPerBlock) override
    {
        ModuleBase::prepareToPlay (sampleRate, samplesPerBlock);
        prepareScript();
    }

    void treeWasPrepared() override                             { runWaitingPreparation(); }

    //==============================================================================
    float getAttribute (int index) const override
    {
        float value = 0.0f;
        withParameters ([&] (ScriptParameterHandler& parameters) { value = parameters.getParameter (index); });
        return value;
    }

    void setInternalAttribute (int index, float newValue) override
    {
        withParameters ([=] (ScriptParameterHandler& parameters) { parameters.setParameter (index, newValue); });
    }

    juce::Identifier getIdentifierForParameterIndex (int index) const override
    {
        juce::Identifier id;

        withParameters ([&] (ScriptParameterHandler& parameters)
        {
            if (juce::isPositiveAndBelow (index, parameters.getNumParameters()))
                id = parameters.getParameterId (index);
        });

        return id;
    }

    float getDefaultValue (int index) const override            { return getControlDefaultValue (index); }

    int getNumAttributes() const override
    {
        int number = 0;
        withParameters ([&] (ScriptParameterHandler& parameters) { number = parameters.getNumParameters(); });
        return number;
    }

    int indexOfAttribute (const juce::String& name) const override
    {
        int index = -1;
        withParameters ([&] (ScriptParameterHandler& parameters) { index = parameters.findParameter (name); });
        return index;
    }

    //==============================================================================
    using JavascriptProcessor::getSnippet;

    SnippetDocument* getSnippet (int index) override
    {
        return juce::isPositiveAndBelow (index, getNumSnippets()) ? &snippets[static_cast<size_t> (index)] : nullptr;
    }

    int getNumSnippets() const override                         { return static_cast<int> (snippets.size()); }

    /** "onControl" is the last one. */
    int getControlCallbackIndex() const override                { return getNumSnippets() - 1; }

protected:
    struct Callback { const char* name; const char* parameterNames = ""; };

    template <typename... Arguments>
    ScriptedModule (MainController* c, std::initializer_list<Callback> callbacks, Arguments&&... arguments)
        : JavascriptProcessor (c), ProcessorWithScriptingContent (c), ModuleBase (c, std::forward<Arguments> (arguments)...)
    {
        for (auto& callback : callbacks)
            snippets.emplace_back (callback.name, callback.parameterNames);

        createContent();
        this->editorStateIds.add ("contentShown");

        for (auto& callback : callbacks)
            this->editorStateIds.add (callback.name + juce::String ("Open"));
    }

    /** First thing in the destructor of each module. */
    void releaseScript()
    {
        deleteEngine();
        releaseContent();
    }

    /** Whether the parameters of the active graph take the place of the controls. */
    virtual bool showsParametersOf (const ScriptNetwork& network) const     { return network.forwardsControlsToParameters(); }

    /** With the module's own sample rate and block size. */
    virtual void prepareNetwork (ScriptNetwork& network)
    {
        network.prepareToPlay (this->getSampleRate(), this->getLargestBlockSize());
    }

    /** The number of the callback "prepareToPlay", or -1. */
    virtual int getPreparationCallbackIndex() const             { return -1; }

    /** A new script may have made a new graph. */
    void afterCompilation() override                            { prepareScript(); }

private:
    template <typename Function>
    void withParameters (Function&& function) const
    {
        auto isServed = false;

        withActiveNetwork ([&] (ScriptNetwork& network)
        {
            if ((isServed = showsParametersOf (network)))
                function (network.getParameterHandler());
        });

        if (! isServed)
            function (const_cast<ScriptedModule&> (*this).getContentParameterHandler());
    }

    void prepareScript()
    {
        if (this->getSampleRate() <= 0.0)
            return;

        if (const auto network = getActiveNetwork())
            prepareNetwork (*network);

        // A success here would hide the error of a script that couldn't be compiled.
        preparationWaits = getPreparationCallbackIndex() >= 0 && wasCompiled();
        runWaitingPreparation();
    }

    /** The tree is prepared under the audio lock, under which no script can run. Then this is called once more. */
    void runWaitingPreparation()
    {
        auto* controller = this->getMainController();

        if (! LockHelpers::canTake (controller, LockHelpers::Type::ScriptLock) || ! preparationWaits.exchange (false))
            return;

        const LockHelpers::SafeLock lock (controller, LockHelpers::Type::ScriptLock);
        const juce::var arguments[] { this->getSampleRate(), this->getLargestBlockSize() };
        runCallback (getPreparationCallbackIndex(), arguments);
    }

    std::deque<SnippetDocument> snippets;       // which can't be moved
    std::atomic<bool> preparationWaits { false };
};

} // namespace orva
