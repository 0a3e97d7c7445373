#include "scripting/content/ComponentProperties.h"

#include "scripting/content/PropertyIndex.h"

namespace orva::ScriptingApi
{

ComponentProperties::ComponentProperties (juce::ValueTree storedNode) : node (std::move (storedNode)) {}

//==============================================================================
void ComponentProperties::add (std::initializer_list<Definition> definitions)
{
    for (auto& definition : definitions)
    {
        list.emplace_back().id = definition.id;
        setDefault (size() - 1, definition.defaultValue);
    }

    jassert (size() <= maxProperties);
}

void ComponentProperties::setDefaults (std::initializer_list<Definition> definitions)
{
    for (auto& definition : definitions)
        setDefault (indexOf (definition.id), definition.defaultValue);
}

juce::var ComponentProperties::clean (int index, const juce::var& stored) const
{
    const auto usual = getDefault (index);
    const auto isNumber = (usual.isDouble() || usual.isInt()) && index != PropertyIndex::macroControl;      // macros have names

    if (! isNumber || stored.isInt())
        return stored;

    const auto number = static_cast<double> (stored);
    return std::isnormal (static_cast<float> (number)) ? number : 0.0;
}

void ComponentProperties::setDefault (int index, const juce::var& value)
{
    auto& property = at (index);
    property.defaultValue = value;
    const auto* stored = node.getPropertyPointer (property.id);
    property.value.set (stored != nullptr ? clean (index, *stored) : value);
}

//==============================================================================
int ComponentProperties::indexOf (const juce::Identifier& id) const noexcept
{
    for (int i = 0; i < size(); ++i)
        if (at (i).id == id)
            return i;

    return -1;
}

int ComponentProperties::indexOf (juce::StringRef name) const noexcept
{
    for (int i = 0; i < size(); ++i)
        if (at (i).id == name)
            return i;

    return -1;
}

juce::Identifier ComponentProperties::getId (int index) const
{
    return exists (index) ? at (index).id : juce::Identifier();
}

juce::StringArray ComponentProperties::getNames() const
{
    juce::StringArray names;

    for (auto& property : list)
        names.add (property.id.toString());

    return names;
}

juce::var ComponentProperties::get (int index) const
{
    return exists (index) ? at (index).value.get() : juce::var();
}

bool ComponentProperties::set (int index, const juce::var& newValue)
{
    if (! exists (index))
        return false;

    auto& property = at (index);
    const auto oldValue = property.value.get();
    const auto& value = property.isDefault (newValue) && ! property.isPosition() ? property.defaultValue : newValue;

    property.value.set (value);
    property.unsaved = true;
    return ! oldValue.equalsWithSameType (value);
}

//==============================================================================
void ComponentProperties::setActive (int index, bool shouldBeActive)    { at (index).active = shouldBeActive; }
bool ComponentProperties::isActive (int index) const                    { return exists (index) && at (index).active; }
void ComponentProperties::markAsScripted (int index)                    { at (index).scripted = true; }
bool ComponentProperties::isScripted (int index) const                  { return exists (index) && at (index).scripted; }

void ComponentProperties::clearScriptedMarks()
{
    for (auto& property : list)
        property.scripted = false;
}

//==============================================================================
void ComponentProperties::save()
{
    for (auto& property : list)
    {
        if (! property.unsaved.exchange (false))
            continue;

        const auto value = property.value.get();

        if (property.isDefault (value) && ! property.isPosition())
            node.removeProperty (property.id, nullptr);
        else if (node.isValid())
            node.setProperty (property.id, value, nullptr);
    }
}

/** Compares texts as texts: for juce::var any one without a number in it equals 0 and false. */
bool ComponentProperties::Property::isDefault (const juce::var& v) const
{
    return v.isString() ? defaultValue.toString() == v.toString() : defaultValue == v;
}

bool ComponentProperties::Property::isPosition() const noexcept
{
    return id == PropertyIds::x || id == PropertyIds::y || id == PropertyIds::width || id == PropertyIds::height;
}

} // namespace orva::ScriptingApi
