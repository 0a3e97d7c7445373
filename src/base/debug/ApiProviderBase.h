#pragma once

#include "base/debug/DebugInformationBase.h"
#include "base/threads/WeakReference.h"

namespace orva
{

class JavascriptCodeEditor;

/** A language engine as code editors, the watch table and hover help see it. Message thread only. */
class ApiProviderBase
{
public:
    class Holder;
    class ApiComponentBase;

    virtual ~ApiProviderBase() = default;

    virtual int getNumDebugObjects() const = 0;

    /** The row at that index, or null. It belongs to the provider. */
    virtual DebugInformationBase* getDebugInformation (int index) = 0;

    /** The badge of a row type. */
    virtual void getColourAndLetterForType (int type, juce::Colour& colour, char& letter);

    /** A line about the token under the mouse, or an empty text. */
    virtual juce::String evaluateForDebugger (const juce::String& token);

    /** The object whose kind or name is the token, or null. */
    virtual DebugableObjectBase* getDebugObject (const juce::String& token);
};

/** Owns a provider and knows the views that show it.

    Editors report to it and ask it what to do; all those hooks do nothing unless overridden. */
class ApiProviderBase::Holder
{
public:
    Holder() = default;
    virtual ~Holder() = default;

    virtual ApiProviderBase* getApiProvider() = 0;

    /** Calls function (provider) while nothing replaces the provider or its rows. False without one, or when it is busy: a script may
        run for long. */
    virtual bool readProvider (const std::function<void (ApiProviderBase&)>& function);

    /** Describes the classes and methods that completion offers; one child per class with one child per
        function, whose properties are "name", "arguments", "description", "returnType" and "typenumber".
        A class with the property "isKindOfValue" has no name that code could write. */
    virtual juce::ValueTree buildApiTree()              { return {}; }

    /** Tells every registered view that the provider has changed. */
    virtual void refreshProvider();

    //==============================================================================
    virtual int getCodeFontSize() const                 { return 15; }
    virtual void noteActiveEditor (JavascriptCodeEditor*, int /*characterIndex*/) {}
    virtual JavascriptCodeEditor* getCurrentEditor()    { return nullptr; }
    virtual void gotoDefinition (const juce::String& /*token*/, const juce::String& /*namespaceName*/) {}

    /** True when the holder has used the key. */
    virtual bool keyPressedInEditor (const juce::KeyPress&, JavascriptCodeEditor*)      { return false; }

    virtual void extendEditorMenu (juce::PopupMenu&, JavascriptCodeEditor*, const juce::MouseEvent*) {}
    virtual void editorMenuItemChosen (int /*itemId*/, JavascriptCodeEditor*) {}
    virtual void paintOverEditor (const juce::Identifier& /*snippet*/, juce::Graphics&, JavascriptCodeEditor*) {}
    virtual void gutterMouseDown (const juce::Identifier& /*snippet*/, JavascriptCodeEditor*, const juce::MouseEvent&) {}

    //==============================================================================
    void addApiView (ApiComponentBase*);
    void removeApiView (ApiComponentBase*);

    /** Repaints all editors that still exist, once per message loop turn however often it is triggered. */
    class RepaintUpdater : public juce::AsyncUpdater
    {
    public:
        ~RepaintUpdater() override              { cancelPendingUpdate(); }

        void addEditor (juce::Component*);
        void removeEditor (juce::Component*);

    private:
        void handleAsyncUpdate() override;

        juce::Array<juce::WeakReference<juce::Component>> editors;
    };

    RepaintUpdater repaintUpdater;

private:
    juce::Array<WeakReference<ApiComponentBase>> views;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (Holder)
};

/** The base of every view that displays a holder's provider. Holder and view may be deleted in any order. */
class ApiProviderBase::ApiComponentBase
{
public:
    explicit ApiComponentBase (Holder*);
    virtual ~ApiComponentBase();

    virtual void providerRefreshed() {}

protected:
    /** Null without a holder, or when it has none. */
    ApiProviderBase* getProvider() const;

    WeakReference<Holder> holder;

private:
    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (ApiComponentBase)
};

} // namespace orva
