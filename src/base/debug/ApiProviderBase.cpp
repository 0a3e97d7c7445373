#include "base/debug/ApiProviderBase.h"

namespace orva
{

void ApiProviderBase::getColourAndLetterForType (int, juce::Colour& colour, char& letter)
{
    colour = juce::Colours::white;
    letter = 'U';
}

juce::String ApiProviderBase::evaluateForDebugger (const juce::String& token)
{
    if (auto* object = getDebugObject (token))
        return object->getDebugDataType() + " " + object->getDebugName() + ": " + object->getDebugValue();

    return {};
}

DebugableObjectBase* ApiProviderBase::getDebugObject (const juce::String& token)
{
    if (token.isEmpty())
        return nullptr;

    const juce::Identifier id (token);

    for (int i = 0; i < getNumDebugObjects(); ++i)
        if (auto* row = getDebugInformation (i))
            if (auto* object = row->getObject())
                if ((object->getObjectName() == id || object->getInstanceName() == id) && ! object->isHiddenFromLookup())
                    return object;

    return nullptr;
}

//==============================================================================
bool ApiProviderBase::Holder::readProvider (const std::function<void (ApiProviderBase&)>& function)
{
    auto* provider = getApiProvider();

    if (provider != nullptr)
        function (*provider);

    return provider != nullptr;
}

void ApiProviderBase::Holder::refreshProvider()
{
    // A copy, because a view may register or delete others.
    for (auto& view : juce::Array<WeakReference<ApiComponentBase>> (views))
        if (view != nullptr)
            view->providerRefreshed();
}

void ApiProviderBase::Holder::addApiView (ApiComponentBase* view)
{
    views.addIfNotAlreadyThere (view);
}

void ApiProviderBase::Holder::removeApiView (ApiComponentBase* view)
{
    views.removeIf ([view] (auto& v) { return v == nullptr || v == view; });
}

void ApiProviderBase::Holder::RepaintUpdater::addEditor (juce::Component* editor)
{
    editors.addIfNotAlreadyThere (editor);
}

void ApiProviderBase::Holder::RepaintUpdater::removeEditor (juce::Component* editor)
{
    editors.removeIf ([editor] (auto& e) { return e == nullptr || e == editor; });
}

void ApiProviderBase::Holder::RepaintUpdater::handleAsyncUpdate()
{
    for (auto& editor : editors)
        if (editor != nullptr)
            editor->repaint();
}

//==============================================================================
ApiProviderBase::ApiComponentBase::ApiComponentBase (Holder* h) : holder (h)
{
    if (h != nullptr)
        h->addApiView (this);
}

ApiProviderBase::ApiComponentBase::~ApiComponentBase()
{
    if (holder != nullptr)
        holder->removeApiView (this);
}

ApiProviderBase* ApiProviderBase::ApiComponentBase::getProvider() const
{
    return holder != nullptr ? holder->getApiProvider() : nullptr;
}

} // namespace orva
