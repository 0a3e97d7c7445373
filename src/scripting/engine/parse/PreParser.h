#pragma once

#include "scripting/engine/lang/TokenIterator.h"
#include "scripting/engine/root/RootObject.h"

namespace orva::script
{

/** A quick pass over a script and the files that it includes. It enters all names that may be used before they are declared. */
class PreParser : private TokenIterator
{
public:
    /** `included` keeps the files of this pass, so that each is entered once. */
    PreParser (const juce::String& code, const juce::String& externalFile, RootObject&, std::vector<IncludeRecord>& included);

    void run();

private:
    void enterNamespace();
    void enterInclude();
    void enterConstant();
    void enterRegister();
    void enterInlineFunction();
    void skipExternal();

    juce::Identifier getName() const;
    DebugableObjectBase::Location getLocation() const   { return { location.source->fileName, location.position }; }

    RootObject& root;
    OrvaSpecialData& specialData;
    JavascriptNamespace* currentNamespace;
    std::vector<IncludeRecord>& includedFiles;
    int braceLevel = 0;
};

} // namespace orva::script
