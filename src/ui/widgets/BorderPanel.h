#pragma once

#include "base/threads/WeakReference.h"
#include "core/controller/RLottieAnimation.h"
#include "scripting/graphics/DrawActions.h"
#include "ui/widgets/LayerPictures.h"
#include "ui/widgets/MouseCallbackComponent.h"

namespace orva
{

/** The component of a script panel. It shows the panel's animation, or what the script has drawn, or else a plain box. As a
    popup it has a close button. */
class BorderPanel : public MouseCallbackComponent,
                    public juce::SettableTooltipClient,
                    private DrawActions::Handler::Listener
{
public:
    /** The handler of the panel's graphics object, or null. */
    explicit BorderPanel (DrawActions::Handler*);
    ~BorderPanel() override;

    struct Style
    {
        juce::Colour itemColour { 0xffffffff }, itemColour2 { 0xffffffff }, textColour { 0xff000000 };
        float borderRadius = 0.0f, borderSize = 1.0f;
    };

    /** Of the plain box: a gradient between the item colours with an outline in the text colour. */
    void setStyle (const Style&);

    /** Plays the script's drawing instead of the box. */
    void setUsesPaintRoutine (bool);

    /** An opaque panel with a paint routine is kept as a picture, unless it is larger than a screen: what moves in front of it
        costs no more than itself. */
    void setIsOpaque (bool);

    void setIsPopupPanel (bool);

    /** Called by the close button of a popup. */
    std::function<void()> onClose;

    /** Called when the script's drawing is about to be shown. */
    std::function<void()> onPaint;

    /** Null for none. */
    void setAnimation (RLottieAnimation::Ptr);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void actionsFlushed() override      { repaint(); }

    void updateCaching();
    void drawBox (juce::Graphics&);
    void playActions (juce::Graphics&);
    void drawLayer (juce::Graphics&, DrawActions::ActionBase&);

    Style style;
    RLottieAnimation::Ptr animation;
    bool usesPaintRoutine = false, isPopupPanel = false;
    juce::ImageButton closeButton;
    const WeakReference<DrawActions::Handler> handler;
    const juce::SharedResourcePointer<LayerPictures> layerPictures;
};

} // namespace orva
