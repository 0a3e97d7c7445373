#include <doctest/doctest.h>
#include "base/network/FileDownload.h"
#include "tests/support/FullDisk.h"
#include "tests/support/ServedFile.h"
#include "tests/support/TestHome.h"

using namespace orva;
using Result = FileDownload::Result;

namespace
{
    struct Download
    {
        Result fetch (const std::function<void (HttpRequest&)>& change = {})
        {
            auto request = HttpRequest::get (juce::URL (server.getAddress() + "/file"));

            if (change != nullptr)
                change (request);

            ranges.clear();
            return FileDownload (request, target).fetch();
        }

        int getNumFiles() const     { return target.getParentDirectory().getNumberOfChildFiles (juce::File::findFiles); }

        ServedFile file;
        juce::StringArray ranges;
        const juce::File target = test::testHome().getChildFile ("file");
        LocalServer server { [this] (auto& request, auto& connection)
        {
            ranges.add (request.getHeader ("Range"));
            file.answer (request, connection);
        } };
    };

    const auto oldContent = juce::String::repeatedString ("old ", 5000), newContent = juce::String::repeatedString ("new ", 5000);
}

TEST_CASE ("Only the rest of the same version is asked for and taken")
{
    const auto* const date = "Last-Modified: Wed, 01 Jan 2020 00:00:00 GMT\r\n";
    const auto* const justNow = "Last-Modified: Wed, 01 Jan 2020 00:00:59 GMT\r\nDate: Wed, 01 Jan 2020 00:01:00 GMT\r\n";

    struct Case { juce::String first, second; bool compares, isContinued; const char* ranges; };

    const Case cases[] =
    {
        { "ETag: \"1\"\r\n", "ETag: \"1\"\r\n", true, true, "bytes=8000-" },
        { "ETag: \"1\"\r\n", "ETag: \"2\"\r\n", true, false, "bytes=8000-" },
        { "ETag: \"1\"\r\n", "ETag: \"2\"\r\n", false, false, "bytes=8000-," },
        { "ETag: W/\"1\"\r\n", "ETag: W/\"1\"\r\n", true, false, "" },
        { date, date, true, true, "bytes=8000-" },
        { date, "Last-Modified: Thu, 02 Jan 2020 00:00:00 GMT\r\n", false, false, "bytes=8000-," },
        { justNow, justNow, true, false, "" },      // it may have changed once more
        { "", "", true, false, "" }
    };

    for (auto& [first, second, compares, isContinued, ranges] : cases)
    {
        CAPTURE (first);
        CAPTURE (second);

        Download d;
        d.target.replaceWithText ("what was there before");
        d.file = { oldContent, first, 8000 };
        CHECK (d.fetch() == Result::failed);
        CHECK (d.target.loadFileAsString() == "what was there before");

        d.file = { newContent, second };
        d.file.comparesVersions = compares;
        CHECK (d.fetch() == Result::complete);
        CHECK (d.target.loadFileAsString() == (isContinued ? oldContent.substring (0, 8000) + newContent.substring (8000) : newContent));
        CHECK (d.ranges.joinIntoString (",") == ranges);
        CHECK (d.getNumFiles() == 1);
        d.target.deleteFile();
    }
}

TEST_CASE ("A file that is there is fetched again only when it has changed, here or there")
{
    Download d;
    d.file = { oldContent, "ETag: \"1\"\r\n" };
    CHECK (d.fetch() == Result::complete);
    const auto time = d.target.getLastModificationTime();

    d.file.cutAfter = 5000;
    CHECK (d.fetch() == Result::complete);      // nobody waits for the rest
    CHECK (d.target.loadFileAsString() == oldContent);

    d.target.replaceWithText (newContent);
    d.target.setLastModificationTime (time);
    CHECK (d.fetch() == Result::failed);
    d.file.cutAfter = -1;
    CHECK (d.fetch() == Result::complete);
    CHECK (d.target.loadFileAsString() == oldContent);

    d.file = { newContent, "ETag: \"2\"\r\n" };
    CHECK (d.fetch() == Result::complete);
    CHECK (d.target.loadFileAsString() == newContent);
}

TEST_CASE ("Whatever a server sends, a file is whole or not there")
{
    Download d;
    d.file = { newContent, "ETag: \"1\"\r\n" };

    SUBCASE ("without its length")
    {
        d.file.saysLength = false;
        CHECK (d.fetch() == Result::complete);
        CHECK (d.target.loadFileAsString() == newContent);
    }

    SUBCASE ("cut without its length")
    {
        d.file.saysLength = false;
        d.file.cutAfter = 8000;
        CHECK (d.fetch() == Result::failed);
        CHECK_FALSE (d.target.exists());
    }

    SUBCASE ("the rest in pieces")
    {
        d.file.cutAfter = 100;
        CHECK (d.fetch() == Result::failed);
        d.file.cutAfter = -1;
        d.file.longestRest = 7000;
        CHECK (d.fetch() == Result::complete);
        CHECK (d.target.loadFileAsString() == newContent);
        CHECK (d.ranges.size() == 3);
    }

    SUBCASE ("the rest announced, and then nothing")
    {
        d.file.cutAfter = 8000;
        CHECK (d.fetch() == Result::failed);
        d.file.cutAfter = 0;
        CHECK (d.fetch() == Result::failed);
        d.file.cutAfter = -1;
        CHECK (d.fetch() == Result::complete);
        CHECK (d.ranges.joinIntoString (",") == "bytes=8000-");      // the part was kept
        CHECK (d.target.loadFileAsString() == newContent);
    }

    SUBCASE ("while somebody empties the folder")
    {
        FileDownload first (HttpRequest::get (juce::URL (d.server.getAddress())), d.target);
        const auto part = d.target.getSiblingFile ("file.part");
        first.progresses = [&] (auto, auto) { part.deleteFile(); part.replaceWithText ("of another download"); };
        CHECK (first.fetch() == Result::failed);
        CHECK_FALSE (d.target.exists());
        CHECK (part.loadFileAsString() == "of another download");
    }

    SUBCASE ("an empty one")
    {
        d.file.content = {};
        CHECK (d.fetch() == Result::complete);
        CHECK (d.target.existsAsFile());
    }

    SUBCASE ("more than it says")
    {
        LocalServer server ([] (auto&, auto& connection)
        {
            connection.send ("HTTP/1.1 200 OK\r\n\r\n");

            while (connection.isOpen())
                connection.send (juce::String::repeatedString ("x", 10000));
        });

        CHECK (d.fetch ([&] (auto& request) { request.address = server.getAddress(); request.longestUnannounced = 100000; }) == Result::failed);
        CHECK (d.getNumFiles() == 0);
    }

    SUBCASE ("more than the disk holds")
    {
        LocalServer server ([] (auto&, auto& connection) { connection.send ("HTTP/1.1 200 OK\r\nContent-Length: 1000000000000000\r\n\r\nabc"); });
        CHECK (d.fetch ([&] (auto& request) { request.address = server.getAddress(); }) == Result::failed);
        CHECK (d.getNumFiles() == 0);

        const test::ScopedFileSizeLimit fullDisk (1000);
        CHECK (d.fetch() == Result::failed);
        CHECK_FALSE (d.target.exists());
    }

    SUBCASE ("into a folder that isn't there")
    {
        CHECK (FileDownload (HttpRequest::get (juce::URL (d.server.getAddress())), test::testHome().getChildFile ("missing/file")).fetch() == Result::failed);
        CHECK (d.server.getNumRequests() == 0);
    }
}

TEST_CASE ("Two downloads never write one file at the same time")
{
    Download d;
    d.file = { newContent, "ETag: \"1\"\r\n" };
    std::optional<Result> second;
    FileDownload first (HttpRequest::get (juce::URL (d.server.getAddress())), d.target);
    first.begins = [&] (auto, auto) { second = d.fetch(); };

    CHECK (first.fetch() == Result::complete);
    CHECK (second == Result::inUse);
    CHECK (d.target.loadFileAsString() == newContent);
}
