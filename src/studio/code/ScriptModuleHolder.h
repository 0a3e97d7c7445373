#pragma once

#include "studio/code/ScriptApiTree.h"
#include "studio/code/ScriptEditorActions.h"

namespace orva
{

/** A script module as its views see it: the running engine, where something is defined, and the menu's actions.

    Views of it must go first. */
class ScriptModuleHolder : public ApiProviderBase::Holder,
                           private ApiProviderBase::ApiComponentBase
{
public:
    /** `showPlace` opens a file that scripts include, or the script itself for an empty name, at a character. */
    ScriptModuleHolder (EditedInstrument&, JavascriptProcessor&, std::function<void (const DebugableObjectBase::Location&)> showPlace);

    ApiProviderBase* getApiProvider() override                  { return module.getApiProvider(); }
    int getCodeFontSize() const override                        { return module.getCodeFontSize(); }
    bool readProvider (const std::function<void (ApiProviderBase&)>& function) override     { return module.readProvider (function); }
    juce::ValueTree buildApiTree() override                     { return createScriptApiTree(); }
    void noteActiveEditor (JavascriptCodeEditor*, int characterIndex) override;
    void gotoDefinition (const juce::String& token, const juce::String& namespaceName) override;

    void extendEditorMenu (juce::PopupMenu& menu, JavascriptCodeEditor* editor, const juce::MouseEvent*) override   { actions.addItems (menu, *editor); }
    void editorMenuItemChosen (int itemId, JavascriptCodeEditor* editor) override                                   { actions.perform (itemId, *editor); }

private:
    void providerRefreshed() override                           { refreshProvider(); }

    EditedInstrument& instrument;
    JavascriptProcessor& module;
    const std::function<void (const DebugableObjectBase::Location&)> showPlace;
    ScriptEditorActions actions;
};

} // namespace orva
