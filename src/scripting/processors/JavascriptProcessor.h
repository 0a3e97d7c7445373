#pragma once

#include "base/debug/ApiProviderBase.h"
#include "core/threads/ScriptTaskTarget.h"
#include "scripting/engine/OrvaJavascriptEngine.h"
#include "scripting/processors/ComplexDataHolder.h"
#include "scripting/processors/FileChangeListener.h"
#include "scripting/processors/SnippetDocument.h"

namespace orva
{

/** The part of a script module that keeps the script and runs it.

    The script is kept as one text for each callback. Every compilation makes a new engine, gives it the API classes of the
    module's type, runs "onInit", and then lets the audio thread in. A thread may use the engine while it holds the script lock,
    or on the audio thread through `getEngineForThisThread`.

    A module derives from this, from ProcessorWithScriptingContent and from a module base. Its destructor calls `deleteEngine`
    before anything that the script may use goes. */
class JavascriptProcessor : public FileChangeListener,
                            public OrvaJavascriptEngine::Breakpoint::Listener,
                            public ComplexDataHolder,
                            public ApiProviderBase::Holder,
                            public ScriptTaskTarget,
                            private ScriptEnvironment
{
public:
    using SnippetDocument = orva::SnippetDocument;

    struct SnippetResult
    {
        juce::Result result = juce::Result::ok();
        int callbackIndex = 0;      // where the compilation stopped; the number of callbacks when it succeeded
    };

    using ResultCallback = std::function<void (const SnippetResult&)>;

    explicit JavascriptProcessor (MainController*);
    ~JavascriptProcessor() override;

    //==============================================================================
    /** Any thread: compiles while no voice plays, and reports on the message thread. */
    void compileScript (ResultCallback = {});

    /** True when the present engine has run "onInit" to its end. */
    bool wasCompiled() const noexcept       { return compiled; }

    /** The text is empty when the last compilation or callback succeeded. */
    juce::Result getLastResult() const override;

    //==============================================================================
    /** Callbacks in the order of their numbers, "onInit" first. Null outside. */
    virtual SnippetDocument* getSnippet (int index) = 0;
    const SnippetDocument* getSnippet (int index) const     { return const_cast<JavascriptProcessor*> (this)->getSnippet (index); }
    virtual int getNumSnippets() const = 0;

    /** Splits a whole script at its "function onNoteOn(" and so on. A text without one of them changes nothing. */
    bool splitScriptIntoCallbacks (const juce::String& script, bool clearUndoHistory);

    /** Appends all callbacks, each followed by the separator. */
    void joinCallbacksToScript (juce::String& script, const juce::String& separator = {}) const;

    /** Reads a whole script that was packed into a text. */
    bool readCompressedScript (const juce::String& packedScript);

    /** The text with its include statements replaced by the files. Each file is inserted once. */
    juce::String expandIncludeStatements (const juce::String& code, juce::Array<juce::File>& includedFiles) const;

    //==============================================================================
    /** Writes the script, its interface and the numbers of its data objects into the module's tree. */
    void saveScript (juce::ValueTree& moduleTree) const;

    /** Reads them, and compiles unless the instance compiles all scripts later. */
    void restoreScriptState (const juce::ValueTree& moduleTree);

    /** "UIData", with one "ContentProperties" tree for each kind of device. */
    juce::ValueTree getInterfaceData() const                { return interfaceData; }

    /** The interface for this device; invalid when there is none. */
    juce::ValueTree getContentPropertiesForDevice() const;

    //==============================================================================
    /** With the script lock held. */
    OrvaJavascriptEngine* getScriptEngine() const noexcept  { return engine.get(); }

    /** The engine that the calling thread may use now: on the audio thread none while a script is compiled. */
    OrvaJavascriptEngine* getEngineForThisThread() const noexcept;

    /** Runs a callback of the script, if it has one, and keeps its error. */
    void runCallback (int callbackIndex, std::span<const juce::var> arguments = {});

    /** Runs an inline function of the script and keeps its error. */
    void runInlineFunction (const juce::var& function, std::span<const juce::var> arguments);

    /** What a run of the script came to, for getLastResult. */
    void setLastResult (const juce::Result&);

    //==============================================================================
    struct BreakpointMark
    {
        int snippetIndex = 0, line = 0;
        bool hit = false;
    };

    std::vector<BreakpointMark> breakpoints;

    void addBreakpointListener (OrvaJavascriptEngine::Breakpoint::Listener*);
    void removeBreakpointListener (OrvaJavascriptEngine::Breakpoint::Listener*);
    void breakpointWasHit (int index) override;

    //==============================================================================
    void watchedFileChanged() override                      { compileScript(); }
    ApiProviderBase* getApiProvider() override              { return engine.get(); }
    int getCodeFontSize() const override;
    void gotoDefinition (const juce::String& token, const juce::String& namespaceName) override;

    Processor* getTaskProcessor() noexcept override;
    void extendTimeOut (int milliseconds) override;

protected:
    /** Registers the objects that scripts of this type of module may use, in their order. */
    virtual void registerApiClasses (OrvaJavascriptEngine&) = 0;

    /** Called after every successful compilation, on the thread that compiled. */
    virtual void afterCompilation() {}

    /** First thing in the destructor of every module: the script ends, and nothing runs it any more. */
    void deleteEngine();

private:
    script::Lane getCurrentLane() const override;
    juce::String getEmbeddedScript (const juce::String& name) const override;

    SnippetResult compileInternal();
    std::unique_ptr<OrvaJavascriptEngine> createEngine();
    void replaceEngine (std::unique_ptr<OrvaJavascriptEngine>);
    void setEngineForAudio (OrvaJavascriptEngine*);
    SnippetResult executeSnippets();
    void reportCompilation (const SnippetResult&);
    void watchIncludedFiles (const SnippetResult&);
    ProcessorWithScriptingContent& getContentPart() const;
    void restoreInterface (const juce::ValueTree& moduleTree);
    void restoreScript (const juce::String& storedScript);

    MainController* const mainController;
    std::unique_ptr<OrvaJavascriptEngine> engine;
    std::atomic<OrvaJavascriptEngine*> engineForAudio { nullptr };    // changed under the audio lock
    Relaxed<bool> compiled { false };
    bool keepsPendingValues = false;

    mutable juce::SpinLock resultLock;
    std::atomic<bool> hasFailed { false };
    juce::String errorMessage;

    juce::String externalScriptName;
    juce::ValueTree interfaceData { "UIData" };
    juce::ValueTree networkData;      // of signal graphs, written back as it was read
    juce::Array<juce::WeakReference<OrvaJavascriptEngine::Breakpoint::Listener>> breakpointListeners;

    JUCE_DECLARE_WEAK_REFERENCEABLE (JavascriptProcessor)
    JUCE_DECLARE_NON_COPYABLE (JavascriptProcessor)
};

} // namespace orva
