#include <doctest/doctest.h>

#include "tests/support/Messages.h"
#include "tests/support/ScriptedPrompt.h"
#include "tests/support/TestHome.h"
#include "tests/ui/panels/PanelFixture.h"
#include "ui/expansions/ExpansionEditBar.h"
#include "ui/expansions/ExpansionPopups.h"

using namespace orva;
using namespace orva::test;

namespace
{
    /** Coded when its folder holds "info.oxi". */
    struct ShownPack : Expansion
    {
        using Expansion::Expansion;

        juce::Result initialise() override
        {
            data = juce::ValueTree ("Info", { { "Name", getRootFolder().getFileName() }, { "Version", "1.2" }, { "Maker", "Me" } });
            return juce::Result::ok();
        }

        ExpansionType getExpansionType() const override                     { return getInfoFile (getRootFolder(), Intermediate).existsAsFile() ? Intermediate : FileBased; }
        juce::File getSubDirectory (SubDirectories kind) const override     { return getRootFolder().getChildFile (getIdentifier (kind)); }
    };

    struct ShownPacks : HeadlessInstance
    {
        ShownPacks() : HeadlessInstance (createParts())
        {
            setRoot (std::make_unique<ModulatorSynthChain> (this, "Root", 8));
            expansions.setExpansionFactory ([this] (const juce::File& folder) { return std::make_unique<ShownPack> (this, folder); });

            for (auto* name : { "Air", "Bells" })
            {
                REQUIRE (getFolder (name).getChildFile ("AudioFiles").createDirectory().wasOk());
                REQUIRE (getFolder (name).getChildFile ("expansion_info.xml").replaceWithText ("<Info/>"));
            }

            expansions.createAvailableExpansions();
        }

        static ControllerParts createParts()
        {
            auto parts = WidgetTestInstance::createParts();
            parts.createUserPrompt = [] (MainController&) { return std::make_unique<ScriptedPrompt>(); };
            return parts;
        }

        juce::File getFolder (const juce::String& name)     { return expansions.getExpansionFolder().getChildFile (name); }

        ExpansionHandler& expansions = getExpansionHandler();
    };
}

TEST_CASE ("Expansion bar: chooses the current expansion and opens its page")
{
    PanelFixture<ExpansionEditBar, ShownPacks> f ({ 600, 500 }, R"({"Type": "ExpansionEditBar"})");
    f.panel().setSize (200, 28);

    const auto find = [&] (const char* name) -> juce::Component&
    {
        for (auto* child : f.panel().getChildren())
            if (child->getName() == name)
                return *child;

        throw std::runtime_error ("no such control");
    };

    CHECK (find ("New").getBounds() == juce::Rectangle<int> (3, 3, 28, 22));
    CHECK (find ("Expansion Selector").getBounds() == juce::Rectangle<int> (45, 2, 54, 24));
    CHECK (find ("Encode").getBounds() == juce::Rectangle<int> (169, 3, 28, 22));

    auto& selector = dynamic_cast<juce::ComboBox&> (find ("Expansion Selector"));
    CHECK (selector.getNumItems() == 3);
    CHECK (selector.getItemId (0) == 4096);
    f.instance.expansions.setCurrentExpansion ("Air");
    CHECK (waitUntil ([&] { return selector.getText() == "Air"; }));
    selector.setSelectedId (4096);
    CHECK (waitUntil ([&] { return f.instance.expansions.getCurrentExpansion() == nullptr; }));
    selector.setSelectedId (2);
    CHECK (waitUntil ([&] { return f.instance.expansions.getCurrentExpansion() != nullptr; }));
    CHECK (f.instance.expansions.getCurrentExpansion()->getName() == "Bells");

    f.window.click (find ("Edit"), { 14.0f, 11.0f });
    const auto findPage = [&]
    {
        ExpansionPopupBase* page = nullptr;

        for (auto* popup : f.tile.getChildren())
            for (auto* child : popup->getChildren())
                page = page != nullptr ? page : dynamic_cast<ExpansionPopupBase*> (child);

        return page;
    };

    REQUIRE (waitUntil ([&] { return findPage() != nullptr; }));
    CHECK (findPage()->getName() == "Edit Bells");
}

TEST_CASE ("Expansion bar: refreshing shows what it found, and what can't become an expansion is said")
{
    PanelFixture<ExpansionEditBar, ShownPacks> f ({ 600, 500 }, R"({"Type": "ExpansionEditBar"})");
    f.panel().setSize (600, 28);
    f.instance.expansions.setCurrentExpansion ("Air");

    const auto click = [&] (const char* name)
    {
        for (auto* child : f.panel().getChildren())
            if (child->getName() == name)
                f.window.click (*child, { 14.0f, 11.0f });
    };

    const auto findPage = [&]
    {
        for (auto* popup : f.tile.getChildren())
            for (auto* child : popup->getChildren())
                if (auto* page = dynamic_cast<ExpansionHandlerPopup*> (child))
                    return page;

        return static_cast<ExpansionHandlerPopup*> (nullptr);
    };

    click ("Rebuild");
    REQUIRE (waitUntil ([&] { return findPage() != nullptr && findPage()->isShowing(); }));
    const auto choir = f.instance.getFolder ("Choir");
    REQUIRE (choir.createDirectory().wasOk());
    REQUIRE (choir.getChildFile ("expansion_info.xml").replaceWithText ("<Info/>"));
    const auto height = findPage()->getHeight();
    f.window.click (*findPage(), { 50.0f, 25.0f });
    pumpMessages (50);
    REQUIRE (findPage() != nullptr);
    CHECK (findPage()->getHeight() > height);

    auto& prompt = static_cast<ScriptedPrompt&> (f.instance.getUserPrompt());
    prompt.answers = { f.instance.getFolder ("Air") };
    click ("New");
    CHECK (waitUntil ([&] { return ! prompt.shown.empty() && prompt.shown.back().text.contains ("holds an expansion pack already"); }));
    f.instance.expansions.setExpansionFactory (nullptr);
    click ("New");
    CHECK (waitUntil ([&] { return prompt.shown.back().text == "This instrument has no kind of expansion pack."; }));
}

TEST_CASE ("Expansion pages: the list, and the way back to an editable expansion")
{
    ShownPacks instance;
    instance.expansions.encryptionKey = "secret";
    instance.expansions.setCurrentExpansion ("Bells");

    const auto text = ExpansionHandlerPopup (&instance).createText();
    CHECK (text.contains ("There are 2 expansions that have been initialised successfully.  \n"));
    CHECK (text.contains ("| Air | File-Based |\n| **Bells** | File-Based |\n"));
    CHECK_FALSE (text.contains ("secret"));

    const auto coded = instance.getFolder ("Bells").getChildFile ("info.oxi");

    for (const auto numKept : { 1, 2 })
    {
        REQUIRE (coded.replaceWithText ("coded"));
        ExpansionEditPopup popup (&instance);
        popup.initialise();
        CHECK (popup.getWidth() == 350);

        for (auto* child : popup.getChildren())
            if (auto* button = dynamic_cast<juce::TextButton*> (child); button != nullptr && button->isVisible())
                button->triggerClick();

        auto& prompt = static_cast<ScriptedPrompt&> (instance.getUserPrompt());
        prompt.answers = { true };
        CHECK (waitUntil ([&] { return ! coded.exists(); }));
        CHECK (instance.getFolder ("Bells").findChildFiles (juce::File::findFiles, false, "*.locked*").size() == numKept);
    }
}
