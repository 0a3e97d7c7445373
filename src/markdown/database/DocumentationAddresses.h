#pragma once

/** Of the online documentation */
namespace orva::documentationAddresses
{

inline constexpr auto server = "https://docs.example.com/";
inline constexpr auto forum = "https://forum.example.com/";

} // namespace orva::documentationAddresses
