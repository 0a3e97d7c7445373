#include <doctest/doctest.h>
#include "base/network/HttpClient.h"
#include "tests/support/LocalServer.h"

using namespace orva;

static void answerAsTold (const LocalServer::Request& request, LocalServer::Connection& connection)
{
    const auto path = request.path.upToFirstOccurrenceOf ("?", false, false);

    if (path == "/echo")            connection.answer (200, request.method + " " + request.path + " " + request.body + " " + request.getHeader ("X-Key"));
    else if (path == "/moved")      connection.answer (302, "elsewhere", "Location: /echo\r\n");
    else if (path == "/loop")       connection.answer (302, "", "Location: /loop\r\n");
    else if (path == "/file")       connection.answer (302, "", "Location: file:///etc/hostname\r\n");
    else if (path == "/half")       connection.send ("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\n{\"a\": 1}");
    else if (path == "/silent")     connection.keepSilent();
    else if (path == "/empty")      connection.answer (200, "");
    else if (path == "/away")       connection.answer (307, "", "Location: " + request.path.fromFirstOccurrenceOf ("?", false, false) + "/echo\r\n");
    else if (path == "/endless")
    {
        connection.send ("HTTP/1.1 200 OK\r\n\r\n");

        while (connection.isOpen())
            connection.send (juce::String::repeatedString ("x", 10000));
    }
    else                            connection.answer (404, "nothing here");
}

TEST_CASE ("A request brings status and body, and says when the body is not whole")
{
    LocalServer server (answerAsTold);
    HttpClient client;

    const auto url = juce::URL (server.getAddress() + "/echo").withParameter ("a key", "1&2=3").withParameter ("b", juce::String::fromUTF8 ("\xc3\xa4"));
    auto post = HttpRequest::post (url);
    post.headers = "X-Key: secret\nX-Other: 1";

    struct Case { HttpRequest request; int status; bool isComplete; const char* body; };
    const auto get = [&] (const char* path) { return HttpRequest::get (juce::URL (server.getAddress() + path)); };

    const Case cases[] =
    {
        { HttpRequest::get (url), 200, true, "GET /echo?a%20key=1%262%3D3&b=%C3%A4  " },
        { post, 200, true, "POST /echo a%20key=1%262%3D3&b=%C3%A4 secret" },
        { HttpRequest::get (juce::URL (server.getAddress()).getChildURL ("echo?c=1 2").withParameter ("d", "3")), 200, true, "GET /echo?c=1%202&d=3  " },
        { get ("/moved"), 200, true, "GET /echo  " },
        { get ("/loop"), 302, false, "" },
        { get ("/file"), 302, false, "" },
        { get ("/half"), 200, false, "{\"a\": 1}" },
        { get ("/other"), 404, true, "nothing here" },
        { HttpRequest::get (juce::URL ("http://127.0.0.1:1/")), 0, false, "" },
        { HttpRequest::get (juce::URL ("file:///etc/hostname")), 0, false, "" }
    };

    for (auto& [request, status, isComplete, expectedBody] : cases)
    {
        CAPTURE (request.address);
        juce::String body;
        const auto answer = client.fetchText (request, body);
        CHECK (answer.status == status);
        CHECK (answer.isComplete == isComplete);
        CHECK (answer.error.isEmpty() == isComplete);
        CHECK (body == expectedBody);
    }
}

TEST_CASE ("Another server gets none of the request's headers, and nothing that was sent safely")
{
    LocalServer server (answerAsTold), other (answerAsTold);
    HttpClient client;
    juce::String body;

    for (const auto& [target, key] : { std::pair (server.getAddress(), "secret"), { other.getAddress(), "" } })
    {
        auto request = HttpRequest::post (juce::URL (server.getAddress()));
        request.address << "/away?" << target;
        request.formData = "a=b";
        request.headers = "X-Key: secret";
        CHECK (client.fetchText (request, body).status == 200);
        CHECK (body == "POST /echo a=b " + juce::String (key));
    }

    HttpRequest safe { "https://a.b/c", "form", "X-Key: secret" };
    CHECK_FALSE (safe.redirect (302, "http://a.b/d").has_value());
    CHECK (safe.redirect (302, "https://A.b/d")->headers.isNotEmpty());
    CHECK (safe.redirect (302, "https://a.b.c/d")->headers.isEmpty());
    CHECK (safe.redirect (302, "https://a.b@c/d")->headers.isEmpty());
    CHECK_FALSE (safe.redirect (303, "https://a.b/d")->formData.has_value());
}

TEST_CASE ("A silent server holds nobody who wants to go, nor those who wait longer than they asked for")
{
    LocalServer server (answerAsTold);
    auto request = HttpRequest::get (juce::URL (server.getAddress() + "/silent"));

    SUBCASE ("stopped")
    {
        HttpClient client;
        std::thread stopper ([&]
        {
            while (server.getNumRequests() == 0)
                juce::Thread::sleep (1);

            client.stop();
        });

        CHECK (client.send (request).status == 0);
        CHECK (client.send (request).status == 0);      // nor does it begin another one
        CHECK (server.getNumRequests() == 1);
        stopper.join();
    }

    SUBCASE ("stalled")
    {
        request.stallSeconds = 1;
        CHECK_FALSE (HttpClient().send (request).isComplete);
    }
}
