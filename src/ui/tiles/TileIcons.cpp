#include "ui/tiles/TileIcons.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orva::TileIcons
{

namespace
{
    struct OptionIcon
    {
        int option;
        const char* shape;
    };

    constexpr auto sampler  = "M2 10h2v4H2z M6 6h2v12H6z M10 3h2v18h-2z M14 7h2v10h-2z M18 10h2v4h-2z",
                   keys     = "M2 4h20v16H2z M7 4h2v9H7z M15 4h2v9h-2z M11 4h2v9h-2z",
                   script   = "M8 5l2 2-5 5 5 5-2 2-7-7z M16 5l7 7-7 7-2-2 5-5-5-5z";

    /** Areas within others are holes. */
    constexpr OptionIcon optionIcons[]
    {
        { 2,     "M2 2h6v2H4v4H2z M22 2v6h-2V4h-4V2z M2 22v-6h2v4h4v2z M22 22h-6v-2h4v-4h2z" },
        { 3,     "M12 5C7 5 3 8 1 12C3 16 7 19 12 19C17 19 21 16 23 12C21 8 17 5 12 5z M12 8L16 12L12 16L8 12z" },
        { 5,     "M2 3h20v8H2z M2 13h20v8H2z" },
        { 6,     "M3 2h8v20H3z M13 2h8v20h-8z" },
        { 7,     "M2 4h8v4h12v12H2z M12 4h4v2h-4z M18 4h4v2h-4z" },
        { 8,     "M4 2h16v20H4z M7 7h10v2H7z M7 11h10v2H7z M7 15h6v2H7z" },
        { 9,     "M3 17L16 4l4 4L7 21H3z" },
        { 10,    "M2 5h7l2 3h11v12H2z" },
        { 15,    "M2 4h5v16H2z M9 4h6v16H9z M17 4h5v16h-5z M11 7h2v2h-2z M11 11h2v2h-2z" },
        { 16,    sampler },
        { 17,    "M2 20L8 4h3L17 20h-3L9.500 8 5 20z" },
        { 18,    "M2 11h4l3-7 5 15 3-8h5v2h-4l-4 11L9 9l-2 4H2z" },
        { 19,    "M2 18h4V6h6v12h4V6h6v2h-4v12h-8V8H8v12H2z" },
        { 20,    sampler },
        { 21,    keys },
        { 25,    "M2 2h2v15C11 17 12 4 22 4v2C13 6 12 19 4 19v1h18v2H2z" },
        { 26,    "M2 12h4v10H2z M7 5h4v17H7z M12 9h4v13h-4z M17 15h4v7h-4z" },
        { 27,    "M2 12L7 5l5 10 5-6 5 5v3l-5-5-5 7L7 9l-5 7z" },
        { 34,    script },
        { 35,    script },
        { 36,    script },
        { 59,    keys },
        { 60,    "M2 5h20v14H2z M5 16V8h2l2 3 2-3h2v8h-2v-5l-2 3-2-3v5z M16 8h2v4h2l-3 4-3-4h2z" },
        { 10001, "M12 2L22 12L12 22L2 12z M12 7L17 12L12 17L7 12z" }
    };

    juce::Path parse (const char* shape)
    {
        auto path = juce::Drawable::parseSVGPath (shape);
        path.setUsingNonZeroWinding (false);
        return path;
    }
}

juce::Path createClose()        { return parse ("M4 6L6 4L12 10L18 4L20 6L14 12L20 18L18 20L12 14L6 20L4 18L10 12z"); }
juce::Path createFoldArrow()    { return parse ("M7 4L17 12L7 20z"); }
juce::Path createResizeGrip()   { return parse ("M12 2L17 8H7z M4 10H20V11.500H4z M4 12.500H20V14H4z M7 16H17L12 22z"); }
juce::Path createAddRow()       { return parse ("M2 5H14V9H2z M2 11H14V15H2z M18 7H20V10H23V12H20V15H18V12H15V10H18z"); }
juce::Path createAddColumn()    { return parse ("M2 4H6V18H2z M8 4H12V18H8z M17 8H19V11H22V13H19V16H17V13H14V11H17z"); }
juce::Path createInformation()  { return parse ("M2 3H22V18H13L8 22V18H2z M11 5H13V7H11z M11 9H13V16H11z"); }

juce::Path createForOption (int option)
{
    for (const auto& icon : optionIcons)
        if (icon.option == option)
            return parse (icon.shape);

    return {};
}

} // namespace orva::TileIcons
