#include "ui/wrappers/ValuePopup.h"
#include "core/controller/MainController.h"
#include "scripting/graphics/ApiHelpers.h"
#include "ui/wrappers/ControlFont.h"
#include "ui/wrappers/ScriptContentComponent.h"

namespace orva
{

ValuePopupStyle::ValuePopupStyle (const FontRegistry& fonts, const juce::var& object)
{
    const auto get = [&object] (const char* key, const juce::var& defaultValue) { return object.getProperty (key, defaultValue); };
    const auto getNumber = [&] (const char* key, double defaultValue) { return juce::jlimit (0.0, 1000.0, (double) get (key, defaultValue)); };
    const auto getColour = [&] (const char* key, juce::int64 defaultValue) { return ApiHelpers::colourFromVar (get (key, defaultValue)); };

    font = getControlFont (fonts, get ("fontName", "Default").toString(), {}, (float) getNumber ("fontSize", 14.0));
    borderSize = (float) getNumber ("borderSize", 2.0);
    borderRadius = (float) getNumber ("borderRadius", 2.0);
    margin = (int) getNumber ("margin", 3.0);
    border = getColour ("bgColour", 0xffffffff);
    top = getColour ("itemColour", 0xaa222222);
    bottom = getColour ("itemColour2", 0xaa222222);
    text = getColour ("textColour", 0xffffffff);
}

//==============================================================================
ValuePopup::ValuePopup (const ScriptCreatedComponentWrapper& w)
    : wrapper (w), style (*w.getContentComponent().getMainController(), w.getContentComponent().getValuePopupData())
{
    setInterceptsMouseClicks (false, false);
    setAlwaysOnTop (true);
    shadower.setOwner (this);
    setSize (2 * style.margin + 5, 2 * style.margin + (int) style.font.getHeight());
    updateText();
    startTimer (30);
}

void ValuePopup::updateText()
{
    const auto text = wrapper.getTextForValuePopup();

    if (text == currentText)
        return;

    currentText = text;
    setSize ((int) std::ceil (style.font.getStringWidthFloat (text)) + 2 * style.margin + 5, getHeight());
    repaint();
}

void ValuePopup::paint (juce::Graphics& g)
{
    const auto area = getLocalBounds().toFloat();
    const auto box = area.reduced (juce::jmin (style.borderSize, area.getWidth(), area.getHeight()) * 0.5f);

    g.setGradientFill ({ style.top, 0.0f, 0.0f, style.bottom, 0.0f, area.getHeight(), false });
    g.fillRoundedRectangle (box, style.borderRadius);
    g.setColour (style.border);
    g.drawRoundedRectangle (box, style.borderRadius, style.borderSize);

    g.setColour (style.text);
    g.setFont (style.font);
    g.drawText (currentText, area, juce::Justification::centred, true);
}

} // namespace orva
