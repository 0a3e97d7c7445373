#pragma once

#include <functional>
#include <vector>
#include "base/graphics/PostActionTarget.h"
#include "base/notices/WeakListenerList.h"
#include "base/threads/WeakReference.h"

/** The recorded drawing of a script. The script's routine runs once on a scripting thread; the components that show the result
    play the recording as often as they repaint. */
namespace orva::DrawActions
{

/** A step of a drawing. It never changes once it is recorded, except for the image that a player gives it. */
class ActionBase : public juce::ReferenceCountedObject
{
public:
    using Ptr = juce::ReferenceCountedObjectPtr<ActionBase>;

    virtual void draw (juce::Graphics&) = 0;

    /** Whether it changes pixels that are drawn already, and so needs an image as large as the component. */
    virtual bool wantsOwnImage() const          { return false; }

    /** Whether that image starts with what lies behind the component. */
    virtual bool wantsParentSnapshot() const    { return false; }

    /** The image that the player gives the action, and its pixels for each one of the component. Message thread. */
    juce::Image ownImage;
    float ownImageScale = 1.0f;
};

/** Most steps: a function that draws. */
template <typename Function>
class FunctionAction : public ActionBase
{
public:
    explicit FunctionAction (Function f) : function (std::move (f)) {}
    void draw (juce::Graphics& g) override      { function (g); }

private:
    const Function function;
};

//==============================================================================
/** Changes the pixels of a finished layer: blurs, masks and the like. The last argument says how many pixels of the image stand for one of
    the component. */
using PostAction = std::function<void (PostActionTarget&, juce::Image&, float scale)>;

/** Steps that are drawn together. With post actions they have an image of their own. A layer within another one draws into that
    one's image, and its own post actions do nothing. */
class ActionLayer : public ActionBase
{
public:
    explicit ActionLayer (bool startsWithParentSnapshot) : usesParentSnapshot (startsWithParentSnapshot) {}

    void addAction (ActionBase::Ptr action)     { actions.push_back (std::move (action)); }
    void addPostAction (PostAction action)      { postActions.push_back (std::move (action)); }

    void draw (juce::Graphics&) override;
    bool wantsOwnImage() const override         { return ! postActions.empty(); }
    bool wantsParentSnapshot() const override   { return usesParentSnapshot; }

private:
    const bool usesParentSnapshot;
    std::vector<ActionBase::Ptr> actions;
    std::vector<PostAction> postActions;
};

//==============================================================================
/** Collects the actions of one graphics object and hands them to the components that show them. */
class Handler : private juce::AsyncUpdater
{
public:
    class Listener
    {
    public:
        virtual ~Listener() = default;

        /** Message thread: there is a new drawing. */
        virtual void actionsFlushed() = 0;

    private:
        ORVA_WEAK_REFERENCEABLE
    };

    Handler() = default;
    ~Handler() override                         { cancelPendingUpdate(); }

    //==============================================================================
    // Recording. A script may keep its graphics object and draw from any callback

    /** Into the open layer, if there is one. */
    void addAction (ActionBase::Ptr);

    template <typename Function>
    void record (Function function)             { addAction (new FunctionAction<Function> (std::move (function))); }

    void beginLayer (bool startsWithParentSnapshot);
    void endLayer();

    /** For the innermost open layer; does nothing without one. */
    void addPostAction (PostAction);

    /** Drops what was recorded since the last flush. */
    void clearRecorded();

    /** For who plays the drawing at once instead of publishing it. */
    std::vector<ActionBase::Ptr> takeRecorded();

    /** Publishes what was recorded since the last time, also when that is nothing. Closes open layers. */
    void flush();

    //==============================================================================
    /** Any thread: the published drawing. */
    std::vector<ActionBase::Ptr> getActions() const;

    void addListener (Listener* l)              { listeners.add (l); }
    void removeListener (Listener* l)           { listeners.remove (l); }

private:
    void handleAsyncUpdate() override           { listeners.call ([] (Listener& l) { l.actionsFlushed(); }); }

    WeakListenerList<Listener> listeners;
    juce::CriticalSection recording;        ///< guards the two lists that no player sees
    std::vector<ActionBase::Ptr> recordedList;
    juce::ReferenceCountedArray<ActionLayer> layerStack;

    mutable juce::SpinLock lock;
    std::vector<ActionBase::Ptr> paintList;

    ORVA_WEAK_REFERENCEABLE
    JUCE_DECLARE_NON_COPYABLE (Handler)
};

} // namespace orva::DrawActions
