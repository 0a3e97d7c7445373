#pragma once

namespace orva
{

/** The product that this program plays. Its settings, presets and samples are found by these names. */
struct ProductInfo
{
    static constexpr const char* maker = "Quenvick Audio";
    static constexpr const char* name = "Bellquist EP";
    static constexpr const char* version = "1.3.2";

    /** Of Orva. */
    static constexpr const char* frameworkVersion = "2.1.0";

    /** The version of the sample archives that belong to it. */
    static constexpr const char* archiveVersion = "1.0.0";
};

} // namespace orva
