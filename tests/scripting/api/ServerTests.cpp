#include "base/network/ConnectionProbe.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/LocalServer.h"
#include "tests/support/Messages.h"

using namespace orva;
using namespace orva::test;

namespace
{
    const juce::String content = juce::String::repeatedString ("0123456789abcdef", 4096);

    /** Like some servers, it sends a rest in pieces of the given length. */
    void answerRange (const LocalServer::Request& request, LocalServer::Connection& connection, int longestPiece)
    {
        const auto start = request.getHeader ("Range").fromFirstOccurrenceOf ("=", false, false).getIntValue();
        const auto size = juce::String (content.length());

        if (start == 0)
            connection.answer (200, content);
        else if (start >= content.length())
            connection.answer (416, "", "Content-Range: bytes */" + size + "\r\n");
        else
        {
            const auto end = juce::jmin (content.length(), start + longestPiece);
            connection.answer (206, content.substring (start, end), "Content-Range: bytes " + juce::String (start) + "-" + juce::String (end - 1) + "/" + size + "\r\n");
        }
    }

    void answerAsScriptsNeed (const LocalServer::Request& request, LocalServer::Connection& connection)
    {
        const auto path = request.path.upToFirstOccurrenceOf ("?", false, false);

        if (path == "/api/echo")            connection.answer (200, "{\"text\": \"" + request.method + " " + request.path.fromFirstOccurrenceOf ("?", false, false)
                                                                    + request.body + " " + request.getHeader ("X-Key") + "\"}");
        else if (path == "/api/text")       connection.answer (200, "no JSON");
        else if (path == "/api/half")       connection.send ("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n{\"a\": 1}");
        else if (path == "/api/denied")     connection.answer (403, "{\"reason\": 5}");
        else if (path == "/api/silent")     connection.keepSilent();
        else if (path == "/api/a%20file")   answerRange (request, connection, content.length());
        else if (path == "/api/pieces")     answerRange (request, connection, 30000);
        else if (path == "/api/whole")      connection.answer (200, content);
        else if (path == "/api/broken")     connection.send ("HTTP/1.1 200 OK\r\nContent-Length: 100000\r\n\r\n" + content.substring (0, 5000));

        else if (path == "/api/slow")
        {
            connection.send ("HTTP/1.1 200 OK\r\nContent-Length: " + juce::String (content.length()) + "\r\n\r\n" + content.substring (0, 5000));
            connection.keepSilent();
        }
        else
            connection.answer (404, "{}");
    }

    struct ServerInstance
    {
        ServerInstance() : server (answerAsScriptsNeed) {}

        /** What stands before the script of each test. */
        juce::String getHead() const
        {
            return "Server.setBaseURL ('" + server.getAddress() + "/api'); var results = []; inline function keep (status, answer) { results.push (status + ' ' + trace (answer)); } ";
        }

        bool waitForResults (int number)
        {
            return waitUntil ([&] { return instance.get ("results").size() >= number; });
        }

        juce::String getResult (int index)      { return instance.get ("results")[index].toString().removeCharacters ("\r\n "); }

        LocalServer server;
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

TEST_CASE ("Downloads say how they go, and a resumed one is the whole file")
{
    struct Case { const char* path; int existing; bool ends; bool success; int length; };

    const auto size = content.length();

    const Case cases[] =
    {
        { "a file", 0, true, true, size },
        { "a file", 20000, true, true, size },
        { "a file", size, true, true, size },       // nothing is missing
        { "pieces", 20000, true, true, size },
        { "whole", size, true, true, size },
        { "whole", 20000, false, false, 20000 },    // a server that knows no ranges
        { "none", 0, true, false, 0 },
        { "broken", 0, true, false, 5000 }
    };

    for (auto& [path, existing, ends, success, length] : cases)
    {
        CAPTURE (std::string (path));
        CAPTURE (existing);

        const juce::TemporaryFile folder;
        const auto target = folder.getFile();
        target.appendText (content.substring (0, existing));

        ServerInstance s;
        REQUIRE (s.instance.compile (s.getHead()
            + "var n = 0; const var changed = function() { n += 1; if (this.data.finished) { results.push (this.data.success); } };"
              "const var target = FileSystem.getFolder (FileSystem.UserHome).getChildFile ('" + target.getFullPathName() + "');"
              "const var download = Server.downloadFile ('" + path + "', {}, target, changed);"
              "var isSame = Server.downloadFile ('" + path + "', {}, target, changed) == download;") == "");

        CHECK (static_cast<bool> (s.instance.get ("isSame")));

        if (ends)
        {
            REQUIRE (s.waitForResults (1));
            CHECK (static_cast<bool> (s.instance.get ("results")[0]) == success);
        }
        else
        {
            CHECK (waitUntil ([&] { return s.server.getNumRequests() > 0; }));
            juce::Thread::sleep (50);
        }

        CHECK (target.getSize() == length);

        if (success)
            CHECK (target.loadFileAsString() == content);
    }
}

TEST_CASE ("Instances that fetch one file at the same time all get it whole")
{
    const juce::TemporaryFile folder;
    std::atomic<bool> isAnswered { false };

    LocalServer server ([&] (auto& request, auto& connection)
    {
        if (request.getHeader ("Range").isNotEmpty())
            return answerRange (request, connection, content.length());

        connection.send ("HTTP/1.1 200 OK\r\nContent-Length: " + juce::String (content.length()) + "\r\n\r\n" + content.substring (0, 20000));
        isAnswered = true;
        juce::Thread::sleep (300);
        connection.send (content.substring (20000));
    });

    ScriptInstance instances[2];

    for (auto& instance : instances)
    {
        REQUIRE (instance.compile ("Server.setBaseURL ('" + server.getAddress() + "'); var isWhole = false;"
                                   "const var target = FileSystem.getFolder (FileSystem.UserHome).getChildFile ('" + folder.getFile().getFullPathName() + "');"
                                   "Server.downloadFile ('file', {}, target, function() { if (this.data.success) { isWhole = target.loadAsString().length == "
                                   + juce::String (content.length()) + "; } });") == "");
        CHECK (waitUntil ([&] { return isAnswered.load(); }));
    }

    for (auto& instance : instances)
        CHECK (waitUntil ([&] { return static_cast<bool> (instance.get ("isWhole")); }));

    CHECK (folder.getFile().loadFileAsString() == content);
}

TEST_CASE ("A download is stopped and goes on; closing the instance waits for nobody")
{
    const juce::TemporaryFile folder;
    auto closed = std::make_unique<ServerInstance>();

    {
        auto& s = *closed;
        REQUIRE (s.instance.compile (s.getHead()
            + "const var none = Server.downloadFile ('slow', {}, FileSystem.getFolder (FileSystem.UserHome).getChildFile ('lib.so'), 5);"
              "const var changed = function() { results.push (this.isRunning()); };"
              "const var target = FileSystem.getFolder (FileSystem.UserHome).getChildFile ('" + folder.getFile().getFullPathName() + "');"
              "const var download = Server.downloadFile ('slow', {}, target, changed);"
              "const var knob = Content.addButton ('Stop', 0, 0);"
              "function onControl(number, value) { value ? download.stop() : download.resume(); }") == "");

        CHECK (! s.instance.get ("none").isObject());      // native code stays on the server
        REQUIRE (s.waitForResults (2));
        s.instance.script.setAttribute (0, 1.0f, juce::sendNotification);
        REQUIRE (s.waitForResults (3));
        CHECK (! static_cast<bool> (s.instance.get ("results")[2]));
        CHECK (folder.getFile().getSize() == 5000);

        s.instance.script.setAttribute (0, 0.0f, juce::sendNotification);
        CHECK (waitUntil ([&] { return s.server.getNumRequests() == 2; }));

        s.instance.compile (s.getHead() + "Server.callWithGET ('silent', {}, keep); Server.downloadFile ('slow', {}, FileSystem.getFolder (0), keep);");
        CHECK (waitUntil ([&] { return s.server.getNumRequests() == 3; }));
    }

    const auto start = juce::Time::getMillisecondCounterHiRes();
    closed = nullptr;
    CHECK (juce::Time::getMillisecondCounterHiRes() - start < 1000.0);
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
