#include "base/network/CurlLibrary.h"
#include <dlfcn.h>
#include <optional>

namespace orva
{

static std::optional<CurlLibrary> openCurl()
{
    // It stays open for good: a look-up that was given up may still run in it.
    auto* const library = dlopen ("libcurl.so.4", RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);

    if (library == nullptr)
        return {};

    auto isWhole = true;

    const auto find = [&] (auto& function, const char* name)
    {
        function = reinterpret_cast<std::remove_reference_t<decltype (function)>> (dlsym (library, name));
        isWhole = isWhole && function != nullptr;
    };

    CurlLibrary curl {};
    find (curl.easyInit, "curl_easy_init");
    find (curl.easySetopt, "curl_easy_setopt");
    find (curl.easyGetinfo, "curl_easy_getinfo");
    find (curl.easyStrerror, "curl_easy_strerror");
    find (curl.easyCleanup, "curl_easy_cleanup");
    find (curl.getDate, "curl_getdate");
    find (curl.slistAppend, "curl_slist_append");
    find (curl.slistFreeAll, "curl_slist_free_all");
    find (curl.multiInit, "curl_multi_init");
    find (curl.multiAddHandle, "curl_multi_add_handle");
    find (curl.multiRemoveHandle, "curl_multi_remove_handle");
    find (curl.multiPerform, "curl_multi_perform");
    find (curl.multiPoll, "curl_multi_poll");
    find (curl.multiWakeup, "curl_multi_wakeup");
    find (curl.multiInfoRead, "curl_multi_info_read");
    find (curl.multiCleanup, "curl_multi_cleanup");

    decltype (&::curl_global_init) globalInit = nullptr;
    find (globalInit, "curl_global_init");

    if (! isWhole || globalInit (CURL_GLOBAL_DEFAULT) != CURLE_OK)
        return {};

    return curl;
}

const CurlLibrary* CurlLibrary::get()
{
    static const auto library = openCurl();
    return library ? &*library : nullptr;
}

} // namespace orva
