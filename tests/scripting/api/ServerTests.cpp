#include "base/network/ConnectionProbe.h"
#include "core/pools/FrontendHandler.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/Messages.h"
#include "tests/support/ServedFile.h"

using namespace orva;
using namespace orva::test;

namespace
{
    const juce::String content = juce::String::repeatedString ("0123456789abcdef", 4096);

    const auto* const version = "ETag: \"1\"\r\n";

    void answerAsScriptsNeed (const LocalServer::Request& request, LocalServer::Connection& connection)
    {
        const auto path = request.path.upToFirstOccurrenceOf ("?", false, false);

        if (path == "/api/echo")            connection.answer (200, "{\"text\": \"" + request.method + " " + request.path.fromFirstOccurrenceOf ("?", false, false)
                                                                    + request.body + " " + request.getHeader ("X-Key") + "\"}");
        else if (path == "/api/text")       connection.answer (200, "no JSON");
        else if (path == "/api/half")       connection.send ("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n{\"a\": 1}");
        else if (path == "/api/denied")     connection.answer (403, "{\"reason\": 5}");
        else if (path == "/api/silent")     connection.keepSilent();
        else if (path == "/api/a%20file")   ServedFile { content, version }.answer (request, connection);
        else if (path == "/api/unmeasured") ServedFile { content, version, -1, 1 << 30, false }.answer (request, connection);
        else if (path == "/api/slow")
        {
            ServedFile { content, version, 5000 }.answer (request, connection);
            connection.keepSilent();
        }
        else
            connection.answer (404, "{}");
    }

    struct ServerInstance
    {
        ServerInstance() : server (answerAsScriptsNeed) {}

        /** The beginning of the script of each test. */
        juce::String getHead() const
        {
            return "Server.setBaseURL ('" + address + "'); var results = []; inline function keep (status, answer) { results.push (status + ' ' + trace (answer)); } ";
        }

        bool waitForResults (int number)
        {
            return waitUntil ([&] { return instance.get ("results").size() >= number; });
        }

        juce::String getResult (int index)      { return instance.get ("results")[index].toString().removeCharacters ("\r\n "); }

        LocalServer server;
        juce::String address { server.getAddress() + "/api" };
        ScriptInstance instance;
    };
}

TEST_CASE ("Scripts get the answer to each request, also when there is none")
{
    ServerInstance s;
    REQUIRE (s.instance.compile (s.getHead()
        + "Server.callWithGET ('none', {}, 5);"     // no function
          "Server.callWithGET ('echo', { 'a': 1, 'b c': '&' }, keep);"
          "Server.setHttpHeader ('X-Key: 7');"
          "Server.callWithPOST ('echo', { 'a': 1 }, keep);"
          "Server.callWithGET ('text', {}, keep);"
          "Server.callWithGET ('half', {}, keep);"
          "Server.callWithGET ('denied', {}, keep);"
          "Server.setBaseURL ('http://127.0.0.1:1');"
          "Server.callWithGET ('echo', {}, keep);") == "");

    REQUIRE (s.waitForResults (6));
    CHECK (s.getResult (0) == "200{\"text\":\"GETa=1&b%20c=%26\"}");
    CHECK (s.getResult (1) == "200{\"text\":\"POSTa=17\"}");
    CHECK (s.getResult (2).startsWith ("500{\"error\":"));
    CHECK (s.getResult (3).startsWith ("500{\"error\":"));
    CHECK (s.getResult (4) == "403{\"reason\":5}");
    CHECK (s.getResult (5) == "0{}");
}

TEST_CASE ("Objects and arrays are sent as JSON")
{
    ServerInstance s;
    REQUIRE (s.instance.compile (s.getHead() + "Server.callWithPOST ('echo', { 'a': [1, 'b'], 'c': { 'd': 2.5 }, 'e': true }, keep);") == "");
    REQUIRE (s.waitForResults (1));

    const auto sent = juce::URL::removeEscapeChars (s.getResult (0));
    CHECK (sent.contains ("a=[1, \"b\"]&c={\"d\": 2.5}&e=1"));
}

//==============================================================================
namespace
{
    /** A script that fetches a file, and says so. Its knob stops the download (1), resumes it (2) or asks for it once more (3). */
    struct DownloadingInstance : ServerInstance
    {
        void download (const juce::String& path)
        {
            REQUIRE (instance.compile (getHead()
                + "const var changed = function() { results.push ((this.data.finished ? 'end ' : 'news ') + this.data.success + this.isRunning()); };"
                  "const var target = FileSystem.getFolder (FileSystem.AppData).getChildFile ('new/folder/file');"
                  "const var download = Server.downloadFile ('" + path + "', {}, target, changed);"
                  "var progress = 0; var answer = 0; var hasTarget = false;"
                  "const var knob = Content.addKnob ('Action', 0, 0); knob.setRange (0, 10, 1);"
                  "function onControl (number, value)"
                  "{ progress = download.getProgress(); hasTarget = isDefined (download.getDownloadedTarget());"
                  "  answer = value == 1 ? download.stop() : value == 2 ? download.resume() : value == 3 ? Server.downloadFile ('" + path + "', {}, target, changed) == download : 0; }") == "");
        }

        /** Returns what the script was told. */
        bool act (int action)
        {
            instance.script.setAttribute (0, (float) action, juce::sendNotification);
            return static_cast<bool> (instance.get ("answer"));
        }

        bool waitForEnd (bool success)
        {
            const auto wanted = "end " + juce::String (success ? 1 : 0) + "0";
            return waitUntil ([&] { const auto results = instance.get ("results"); return results.size() > 0 && results[results.size() - 1].toString() == wanted; });
        }

        const juce::File target = FrontendHandler::getAppDataDirectory().getChildFile ("new/folder/file");
    };
}

TEST_CASE ("Downloads say how they go, and bring whole files into new folders")
{
    for (const auto* path : { "a file", "unmeasured" })
    {
        CAPTURE (std::string (path));
        DownloadingInstance s;
        s.download (path);
        CHECK (s.waitForEnd (true));
        CHECK (s.target.loadFileAsString() == content);
        CHECK_FALSE (s.act (2));
        CHECK (static_cast<double> (s.instance.get ("progress")) == 1.0);
        CHECK (static_cast<bool> (s.instance.get ("hasTarget")));
        CHECK (s.instance.get ("results").size() >= 2);        // one before its end, which may have come when the script gets its turn
        s.target.getParentDirectory().getParentDirectory().deleteRecursively();
    }

    DownloadingInstance s;
    s.download ("none");
    CHECK (s.waitForEnd (false));
    CHECK_FALSE (s.target.exists());
}

TEST_CASE ("A download that was cut off or stopped goes on when the script asks for it")
{
    std::atomic<bool> isBroken { true };
    DownloadingInstance s;
    LocalServer server ([&] (auto& request, auto& connection) { ServedFile { content, version, isBroken ? 20000 : -1 }.answer (request, connection); });
    s.address = server.getAddress();

    for (const auto action : { 2, 3 })
    {
        isBroken = true;
        s.download ("file");
        CHECK (s.waitForEnd (false));
        isBroken = false;
        CHECK (s.act (action));
        CHECK (s.waitForEnd (true));
        CHECK (s.target.loadFileAsString() == content);
        s.target.deleteFile();
    }
}

TEST_CASE ("A download is stopped whoever else is waited for, and closing the instance waits for nobody")
{
    auto closed = std::make_unique<DownloadingInstance>();

    {
        auto& s = *closed;
        s.download ("slow");
        REQUIRE (s.waitForResults (2));
        REQUIRE (s.instance.compile (s.getHead()
            + "const var none = Server.downloadFile ('slow', {}, FileSystem.getFolder (FileSystem.UserHome).getChildFile ('lib.so'), 5);"
              "Server.callWithGET ('silent', {}, keep);"
              "const var changed = function() { results.push ((this.getFullURL().indexOf ('second') > 0 ? 'second ' : 'first ') + this.data.finished); };"
              "const var folder = FileSystem.getFolder (FileSystem.AppData);"
              "const var first = Server.downloadFile ('slow', {}, folder.getChildFile ('1'), changed);"
              "const var second = Server.downloadFile ('second', {}, folder.getChildFile ('2'), changed);"
              "const var knob = Content.addKnob ('Stop', 0, 0); knob.setRange (0, 10, 1);"
              "function onControl(number, value) { value == 1 ? second.stop() : value == 2 ? first.stop() : 0; }") == "");

        CHECK (! s.instance.get ("none").isObject());      // native code stays on the server
        REQUIRE (s.waitForResults (2));
        s.act (1);
        REQUIRE (s.waitForResults (3));
        CHECK (s.getResult (2) == "second1");
        s.act (2);
        REQUIRE (s.waitForResults (4));
        CHECK (s.getResult (3) == "first1");

        const auto numRequests = s.server.getNumRequests();
        s.instance.compile (s.getHead() + "Server.callWithGET ('silent', {}, keep); Server.downloadFile ('slow', {}, FileSystem.getFolder (0).getChildFile ('1'), keep);");
        CHECK (waitUntil ([&] { return s.server.getNumRequests() == numRequests + 2; }));
    }

    const auto start = juce::Time::getMillisecondCounterHiRes();
    closed = nullptr;
    CHECK (juce::Time::getMillisecondCounterHiRes() - start < 1000.0);
}

TEST_CASE ("A script that lags behind a download hears of its end once")
{
    ServerInstance s;
    REQUIRE (s.instance.compile (s.getHead()
        + "const var changed = function() { results.push (this.data.finished); };"
          "const var download = Server.downloadFile ('a file', {}, FileSystem.getFolder (FileSystem.AppData).getChildFile ('1'), changed);"
          "while (! isDefined (download.getDownloadedTarget())) {}"
          "for (i = 0; i < 300000; i++) {}") == "");     // until the download has told it

    REQUIRE (s.waitForResults (3));
    CHECK (s.getResult (0) == "0");
    CHECK (s.getResult (1) == "0");
    CHECK (s.getResult (2) == "1");
}

TEST_CASE ("A download whose server falls silent fails after ten seconds, and the next one begins")
{
    ServerInstance s;
    REQUIRE (s.instance.compile (s.getHead()
        + "const var folder = FileSystem.getFolder (FileSystem.AppData); const var changed = function() { if (this.data.finished) { results.push (this.data.success); } };"
          "const var first = Server.downloadFile ('slow', {}, folder.getChildFile ('1'), changed);"
          "const var second = Server.downloadFile ('a file', {}, folder.getChildFile ('2'), changed);") == "");

    const auto start = juce::Time::getMillisecondCounter();
    REQUIRE (waitUntil ([&] { return s.instance.get ("results").size() == 2; }, 60000));
    CHECK (juce::Time::getMillisecondCounter() - start >= 9900);
    CHECK (s.getResult (0) == "0");
    CHECK (s.getResult (1) == "1");
}

TEST_CASE ("Instances that fetch one file at the same time all get it whole, from one transfer")
{
    std::atomic<int> numPieces { 0 };

    LocalServer server ([&] (auto& request, auto& connection)
    {
        ServedFile file { content, version };
        file.pause = [&] { ++numPieces; juce::Thread::sleep (30); };
        file.answer (request, connection);
    });

    ScriptInstance instances[2];

    for (auto& instance : instances)
        REQUIRE (instance.compile ("Server.setBaseURL ('" + server.getAddress() + "'); var isWhole = false;"
                                   "const var target = FileSystem.getFolder (FileSystem.AppData).getChildFile ('file');"
                                   "Server.downloadFile ('file', {}, target, function() { if (this.data.success) { isWhole = target.loadAsString().length == "
                                   + juce::String (content.length()) + "; } });") == "");

    for (auto& instance : instances)
        CHECK (waitUntil ([&] { return static_cast<bool> (instance.get ("isWhole")); }));

    CHECK (numPieces < 2 * content.length() / 8000);
}

TEST_CASE ("A script learns whether the computer is online")
{
    ServerInstance s;
    ConnectionProbe::replaceAddresses ({ "http://127.0.0.1:1/", s.server.getAddress() + "/nowhere" });
    s.instance.compile ("var online = Server.isOnline();");
    CHECK (static_cast<bool> (s.instance.get ("online")));

    ConnectionProbe::replaceAddresses ({ "http://127.0.0.1:1/" });
    s.instance.compile ("var online = Server.isOnline();");
    CHECK (! static_cast<bool> (s.instance.get ("online")));
    ConnectionProbe::replaceAddresses ({});
}
