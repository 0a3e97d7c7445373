#pragma once

#include "base/threads/Snapshot.h"
#include "base/variables/VarSlot.h"
#include "core/pools/PoolCollection.h"
#include "core/threads/UpdateDispatcher.h"

namespace orva::ScriptingApi
{

class Content;

/** The picture of a control. It keeps its entry of the image pool alive. */
class ComponentImage : private UpdateDispatcher::Listener
{
public:
    explicit ComponentImage (Content&);

    /** Any thread: the audio thread leaves the loading to the message thread. Without a name, or when there is no such image, the
        picture is empty. */
    void load (const juce::String& referenceText);

    /** Any thread. */
    juce::Image get() const;

private:
    void handleUpdate() override;

    MainController& controller;
    VarSlot reference;
    Snapshot<PooledImage> pooledImage;
};

/** The choice that stands for "no filmstrip". */
inline const juce::String defaultSkin ("Use default skin");

} // namespace orva::ScriptingApi
