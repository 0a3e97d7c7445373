#include <mutex>
#include <random>
#include "core/pools/FrontendHandler.h"
#include "tests/scripting/ScriptInstance.h"
#include "tests/support/Messages.h"
#include "tests/support/ServedFile.h"
#include "tests/support/player/RunLength.h"

using namespace orva;
using namespace orva::test;

// A server cuts, delays, changes and redirects, while a script downloads, stops, resumes and deletes. Whenever a file is there, it is one
// of the server's versions. As soon as the server behaves, each download can be brought to its end.

namespace
{
    constexpr int numFiles = 6;

    class MoodyServer
    {
    public:
        explicit MoodyServer (juce::int64 seed) : random (static_cast<std::mt19937::result_type> (seed))
        {
            for (int i = 0; i < numFiles; ++i)
                change (i);
        }

        juce::String getAddress() const     { return first.getAddress(); }

        bool hasVersion (int file, const juce::String& content) const
        {
            const std::scoped_lock l (lock);
            return std::find (versions[file].begin(), versions[file].end(), content) != versions[file].end();
        }

        std::atomic<bool> behaves { false };

    private:
        bool isOneOf (int number)           { return random() % static_cast<unsigned> (number) == 0; }

        /** Each line says where it belongs, and sizes repeat. */
        void change (int file)
        {
            juce::String content;
            const auto version = versions[file].size();
            const auto numLines = isOneOf (10) ? 0 : 1000 + static_cast<int> (random() % 3) * 3000;

            for (int line = 0; line < numLines; ++line)
                content << file << "." << static_cast<int> (version) << "." << line << "\n";

            versions[file].push_back (content);
        }

        ServedFile choose (int file)
        {
            if (! behaves && isOneOf (6))
                change (file);

            const auto number = static_cast<int> (versions[file].size());
            const juce::String names[] { "ETag: \"" + juce::String (number) + "\"\r\n",
                                         juce::String::formatted ("Last-Modified: Wed, 01 Jan 2020 %02d:%02d:00 GMT\r\n", number / 60 % 24, number % 60),
                                         "ETag: W/\"same\"\r\n", "" };

            ServedFile answer { versions[file].back(), names[file % 4] };
            answer.saysLength = ! isOneOf (4);

            if (! behaves)
            {
                answer.cutAfter = isOneOf (2) ? static_cast<int> (random() % 60000) : -1;
                answer.longestRest = isOneOf (4) ? 10000 : 1 << 30;
                answer.comparesVersions = ! isOneOf (4);
                answer.pause = [milliseconds = isOneOf (4) ? 8 : 0] { juce::Thread::sleep (milliseconds); };
            }

            return answer;
        }

        void answer (const LocalServer::Request& request, LocalServer::Connection& connection)
        {
            std::unique_lock l (lock);

            if (! behaves && isOneOf (8))
                return connection.answer (302, "elsewhere", "Location: " + (isOneOf (2) ? first : second).getAddress() + request.path + "\r\n");

            if (! behaves && isOneOf (8))
                return connection.answer (503, "later");

            const auto file = choose (request.path.getTrailingIntValue());
            l.unlock();
            file.answer (request, connection);
        }

        mutable std::mutex lock;
        std::mt19937 random;
        std::vector<juce::String> versions[numFiles];
        LocalServer first { [this] (auto& request, auto& connection) { answer (request, connection); } },
                    second { [this] (auto& request, auto& connection) { answer (request, connection); } };
    };

    const char* const downloader =
        "const var folder = FileSystem.getFolder (FileSystem.AppData).getChildFile ('files'); const var files = []; const var downloads = [];"
        "const var changed = function() {};"
        "for (i = 0; i < 6; i++) { files.push (folder.getChildFile ('file' + i)); downloads.push (Server.downloadFile ('file' + i, {}, files[i], changed)); }"
        "const var knob = Content.addKnob ('Action', 0, 0); knob.setRange (0, 100, 1);"
        "inline function countWhole() { local n = 0; for (d in downloads) { n += d.data.finished && d.data.success && isDefined (d.getDownloadedTarget()); } return n; }"
        "var numWhole = 0;"
        "function onControl (number, value)"
        "{"
        "  local i = parseInt (value) % 10; local action = parseInt (value / 10) % 5;"
        "  if (action == 1) { downloads[i].stop(); }"
        "  if (action == 2) { downloads[i].resume(); }"
        "  if (action == 3) { Server.downloadFile ('file' + i, {}, files[i], changed); }"
        "  if (action == 4) { files[i].deleteFileOrDirectory(); }"
        "  numWhole = countWhole();"
        "}";
}

TEST_CASE ("Files from a moody server are whole, whatever a script does meanwhile")
{
    const auto seed = randomTestSeed();
    CAPTURE (seed);
    std::mt19937 random (static_cast<std::mt19937::result_type> (seed));
    MoodyServer server (seed);
    ScriptInstance instance;

    const auto compile = [&] { REQUIRE (instance.compile ("Server.setBaseURL ('" + server.getAddress() + "');" + downloader) == ""); };
    auto act = [&, isOther = false] (int action, int file) mutable
    {
        isOther = ! isOther;    // the same value wouldn't count
        instance.script.setAttribute (0, static_cast<float> (10 * action + file + (isOther ? 50 : 0)), juce::sendNotification);
    };
    const auto folder = FrontendHandler::getAppDataDirectory().getChildFile ("files");
    auto numFound = 0;

    const auto checkFiles = [&]
    {
        for (int i = 0; i < numFiles; ++i)
        {
            if (const juce::FileInputStream input (folder.getChildFile ("file" + juce::String (i))); input.openedOk())
            {
                ++numFound;
                CAPTURE (i);
                REQUIRE (server.hasVersion (i, const_cast<juce::FileInputStream&> (input).readEntireStreamAsString()));
            }
        }
    };

    compile();

    for (const auto end = juce::Time::getMillisecondCounterHiRes() + 1000.0 * randomTestSeconds(); juce::Time::getMillisecondCounterHiRes() < end;)
    {
        if (random() % 200 == 0)
            compile();

        static constexpr int actions[] { 1, 2, 3, 3, 3, 4 };
        act (actions[random() % std::size (actions)], static_cast<int> (random() % numFiles));
        juce::Thread::sleep (static_cast<int> (random() % 5));
        checkFiles();
    }

    CHECK (numFound > 0);
    server.behaves = true;

    CHECK (waitUntil ([&]
    {
        for (int i = 0; i < numFiles; ++i)
            act (3, i);

        return static_cast<int> (instance.get ("numWhole")) == numFiles;
    }, 20000));

    checkFiles();
    CHECK (folder.getNumberOfChildFiles (juce::File::findFiles) == numFiles);
}
