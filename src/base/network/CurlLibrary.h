#pragma once

#define CURL_DISABLE_TYPECHECK 1
#include <curl/curl.h>

namespace orva
{

/** The functions of libcurl, which is opened by the first request. */
struct CurlLibrary
{
    /** Null when the machine has no libcurl. */
    static const CurlLibrary* get();

    decltype (&::curl_easy_init) easyInit;
    decltype (&::curl_easy_setopt) easySetopt;
    decltype (&::curl_easy_getinfo) easyGetinfo;
    decltype (&::curl_easy_strerror) easyStrerror;
    decltype (&::curl_easy_cleanup) easyCleanup;
    decltype (&::curl_getdate) getDate;
    decltype (&::curl_slist_append) slistAppend;
    decltype (&::curl_slist_free_all) slistFreeAll;
    decltype (&::curl_multi_init) multiInit;
    decltype (&::curl_multi_add_handle) multiAddHandle;
    decltype (&::curl_multi_remove_handle) multiRemoveHandle;
    decltype (&::curl_multi_perform) multiPerform;
    decltype (&::curl_multi_poll) multiPoll;
    decltype (&::curl_multi_wakeup) multiWakeup;
    decltype (&::curl_multi_info_read) multiInfoRead;
    decltype (&::curl_multi_cleanup) multiCleanup;
};

} // namespace orva
