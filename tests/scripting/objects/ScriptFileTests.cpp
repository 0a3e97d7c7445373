#include "tests/scripting/api/ApiCases.h"
#include "tests/support/Messages.h"
#include "tests/support/ScriptedPrompt.h"

using namespace orva;
using namespace orva::test;

namespace
{
    struct Folder
    {
        Folder()    { folder.createDirectory(); }
        ~Folder()   { folder.deleteRecursively(); }

        const juce::File folder { juce::File::createTempFile ("folder") };
    };

    /** The beginning of the script of each test: the folder as `f`. */
    juce::String getHead (const Folder& f)
    {
        return "const var f = FileSystem.getFolder (FileSystem.UserHome).getChildFile ('" + f.folder.getFullPathName() + "'); ";
    }
}

TEST_CASE ("Scripts read and write files")
{
    const Folder f;
    ScriptInstance instance;

    const std::pair<const char*, const char*> cases[] =
    {
        { "const var x = f.getChildFile ('a/b.wav'); r = x.toString (1) + x.toString (2) + x.toString (x.Filename) + x.toString (4);", "'b.wavb.wav'" },
        { "r = f.getChildFile ('a/b').getParentDirectory().toString (3);", "'a'" },
        { "r = f.isDirectory() && ! f.isFile() && ! f.getChildFile ('x').isFile() && ! f.getChildFile ('x').deleteFileOrDirectory();", "true" },
        { "const var x = f.getChildFile ('x.txt'); r = x.writeString ('a\\nb') && x.isFile(); r = r && x.loadAsString().length == 4;", "true" },
        { "const var x = f.getChildFile ('x.json'); x.writeObject ({ 'a': [1, 2.5, 'b'], 'c': undefined }); r = trace (x.loadAsObject().a[1]);", "'2.5'" },
        { "const var x = f.getChildFile ('x.json'); r = ''; for (value in ['a', 2.5]) { x.writeObject (value); r += trace (x.loadAsObject()); x.writeEncryptedObject (value, 'key'); r += trace (x.loadEncryptedObject ('key')); }", "'\"a\"\"a\"2.52.5'" },
        { "const var x = f.getChildFile ('x.enc'); x.writeEncryptedObject ({ 'a': 5 }, 'key'); r = x.loadEncryptedObject ('key').a + x.loadAsString().substring (0, 3);", "'516.'" },
        { "const var x = f.getChildFile ('x.enc'); r = isDefined (x.loadEncryptedObject ('other')) || isDefined (f.getChildFile ('x.txt').loadAsObject());", "false" },
        { "r = f.getChildFile ('x.txt/y').writeString ('a') || f.getChildFile ('/missing-folder/x.txt').writeString ('a');", "false" },
        { "const var x = f.getChildFile ('new/folder/x.txt'); r = x.writeString ('a') && x.loadAsString() == 'a' && f.getChildFile ('new').deleteFileOrDirectory();", "true" },
        { "r = FileSystem.getFolder (FileSystem.UserPresets).isDirectory();", "true" },
        { "r = FileSystem.findFiles (f, '*.*', false).length + FileSystem.findFiles (f.getChildFile ('x.txt'), '*', true).length;", "3" },
        { "r = isDefined (FileSystem.getFolder (9)) || isDefined (FileSystem.getFolder (-1));", "false" },
        { "r = f.getChildFile ('x.txt').deleteFileOrDirectory() && ! f.getChildFile ('x.txt').isFile();", "true" }
    };

    for (auto& [code, expected] : cases)
        checkApi (instance, { { (getHead (f) + code).toRawUTF8(), expected } });
}

TEST_CASE ("A folder is deleted without what its links lead to")
{
    const Folder f, other;
    other.folder.getChildFile ("kept.txt").replaceWithText ("kept");
    f.folder.getChildFile ("sub/deep").createDirectory();
    f.folder.getChildFile ("sub/file.txt").replaceWithText ("gone");
    other.folder.createSymbolicLink (f.folder.getChildFile ("sub/link"), false);
    f.folder.createSymbolicLink (f.folder.getChildFile ("sub/deep/loop"), false);

    ScriptInstance instance;
    checkApi (instance, { { (getHead (f) + "r = FileSystem.findFiles (f, 'file.txt', true).length > 0 && f.getChildFile ('sub').deleteFileOrDirectory();").toRawUTF8(), "true" } });
    CHECK (f.folder.getNumberOfChildFiles (juce::File::findFilesAndDirectories) == 0);
    CHECK (other.folder.getChildFile ("kept.txt").loadFileAsString() == "kept");
}

TEST_CASE ("A script gets the file that the user chooses, and nothing when there is none")
{
    ControllerParts parts;
    parts.createUserPrompt = [] (MainController&) { return std::make_unique<ScriptedPrompt>(); };
    ScriptInstance instance (std::move (parts));

    const juce::File chosen ("/tmp/chosen.wav");
    auto& prompt = static_cast<ScriptedPrompt&> (instance.getUserPrompt());
    prompt.answers = { ScriptedPrompt::Cancel(), chosen };

    REQUIRE (instance.compile ("var names = []; inline function choose (file) { names.push (file.toString (0)); }"
                               "FileSystem.browse (FileSystem.Desktop, false, '*.wav', choose); FileSystem.browse (77, true, '', choose);") == "");

    CHECK (waitUntil ([&] { return instance.get ("names").size() > 0; }));
    CHECK (instance.get ("names")[0].toString() == chosen.getFullPathName());
    CHECK (prompt.answers.empty());

    prompt.answers = { juce::File ("/tmp/Take 1.5"), juce::File ("/tmp/a.txt"), juce::File ("/tmp/a") };
    REQUIRE (instance.compile ("var names = []; inline function choose (file) { names.push (file.toString (3)); }"
                               "for (patterns in ['*.json;*.txt', '*.json;*.txt', '*']) { FileSystem.browse (FileSystem.Desktop, true, patterns, choose); }") == "");
    CHECK (waitUntil ([&] { return instance.get ("names").size() == 3; }));
    CHECK (juce::StringArray (*instance.get ("names").getArray()).joinIntoString (" ") == "Take 1.5.json a.txt a");
}
