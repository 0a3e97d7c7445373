#include "markdown/providers/FileBasedImageProvider.h"
#include "markdown/providers/GlobalPathProvider.h"
#include "markdown/providers/URLImageProvider.h"
#include "tests/support/LocalServer.h"
#include "tests/support/TestHome.h"

#include <doctest/doctest.h>

using namespace orva;
using juce::String;

TEST_CASE ("pictures are no wider than their page and their link allow")
{
    MarkdownParser page ({});
    page.setImageProvider (std::make_unique<MarkdownParser::FileBasedImageProvider> (&page, test::testFile ("markdown/pages")));
    page.setImageProvider (std::make_unique<MarkdownParser::GlobalPathProvider> (&page));

    struct Case { const char* link; float pageWidth; int width, height; };

    const Case cases[] {
        { "/images/keys.png", 1000.0f, 140, 60 },
        { "/images/keys.png", 70.0f, 70, 30 },
        { "/images/keys.png:50%", 100.0f, 50, 21 },
        { "/images/keys.png:35px", 100.0f, 35, 15 },
        { "/images/keys.png", 5.0f, 10, 10 },
        { "/images/keys.png", 0.0f, 0, 0 },
        { "/images/icon_warning:32px", 100.0f, 32, 32 },
        { "/images/icon_unknown", 100.0f, 100, 40 },        // "Empty"
        { "/../pages/images/keys.png", 100.0f, 100, 40 },
    };

    for (auto& c : cases)
    {
        CAPTURE (std::string (c.link));
        const auto image = page.getImage ({ {}, c.link }, c.pageWidth);
        CHECK (image.getWidth() == c.width);
        CHECK (image.getHeight() == c.height);
    }
}

TEST_CASE ("pictures of the web are fetched once, and missing ones are asked for once")
{
    juce::MemoryBlock picture;
    test::testFile ("markdown/pages/images/keys.png").loadFileAsData (picture);

    LocalServer server ([&] (auto& request, auto& connection)
    {
        if (request.path != "/a/keys.png")
            return connection.answer (404, "<html>");

        connection.send ("HTTP/1.1 200 OK\r\nContent-Length: " + String (picture.getSize()) + "\r\n\r\n");
        connection.send (picture.getData(), picture.getSize());
    });

    const auto folder = test::testHome().getChildFile ("web");
    MarkdownParser::URLImageProvider provider (nullptr, folder);
    const auto getWidth = [&] (const char* path) { return provider.getImage ({ {}, server.getAddress() + path }, 500.0f).getWidth(); };

    CHECK (getWidth ("/a/keys.png") == 140);
    CHECK (getWidth ("/a/keys.png") == 140);
    CHECK (server.getNumRequests() == 1);
    CHECK (getWidth ("/missing.png") == 0);
    CHECK (getWidth ("/missing.png") == 0);
    CHECK (server.getNumRequests() == 2);
    CHECK (getWidth ("/../../outside.png") == 0);
    CHECK (folder.getNumberOfChildFiles (juce::File::findFiles, "*") == 0);
    CHECK (folder.getChildFile ("127.0.0.1/a").getNumberOfChildFiles (juce::File::findFiles) == 1);
    CHECK (server.getNumRequests() == 2);
}
